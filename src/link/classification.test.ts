import { expect, test } from 'vitest';
import { estEcriture, POST_LECTURE_SEULE } from './classification';

test.each([
  [undefined, '/api/clients', false],
  ['head', '/api/clients', false],
  ['POST', '/api/clients/query', false],
  ['post', '/api/treasuries/count?x=/a', false],
  ['POST', '/api/_operations/dashboard?v=2', false],
  ['POST', '/api/_operations/settlement-add-payment', true],
  ['POST', '/api/clients/c1/query', true],
  ['POST', '/api/clients?then=/query', true],
  ['PATCH', '/api/clients/query', true],
  ['delete', '/api/clients/c1', true],
])('%s %s writes: %s', (method, path, writes) => {
  expect(estEcriture(method, path)).toBe(writes);
});

test('the list of reading calls is the one agreed with the server computer', () => {
  expect(POST_LECTURE_SEULE.size).toBe(41);
});
