import { expect, test } from 'vitest';
import { formaterCodeServeur } from './codeServeur';

test.each([
  ['', ''],
  ['e', 'E'],
  ['erp', 'ERP'],
  ['ERP-', 'ERP'],
  ['ERP-H', 'ERP-H'],
  ['hwn7rd3plq', 'ERP-HWN7R-D3PLQ'],
  [' erp hwn7r d3plq\n', 'ERP-HWN7R-D3PLQ'],
  ['ERP-HWN7R-D3PLQXY', 'ERP-HWN7R-D3PLQ'],
  ['ERP-HOWI0N17R', 'ERP-HWN7R'],
  // The code of an older server computer stays as it is, up to its last character.
  ['erp-a01b-10io', 'ERP-A01B-10IO'],
  ['ERP-A01B-', 'ERP-A01B-'],
  ['ERP-A01B-10IOX', 'ERP-ABX'],
])('the server code %j reads %j', (text, form) => {
  expect(formaterCodeServeur(text)).toBe(form);
});
