import { beforeEach, expect, test, vi } from 'vitest';
import { answers, forgetReads, unreachable } from '../../tests/support/reads';
import { ErreurApi } from '../link/errors';
import { documentPresent, verifierDocument } from './verifierEnregistrement';

vi.mock('../link/apiRequest', () => import('../../tests/support/reads'));
beforeEach(forgetReads);

const record = { id: 'x', deletedAt: null };

test.each([
  ['a live record', record, true],
  ['a deleted one', { id: 'x', deletedAt: '2027-01-04T08:00:00.000Z' }, false],
  ['an empty answer', null, false],
  ['something else than a record', [record], null],
  ['no answer', unreachable, null],
  ['a server failure', new ErreurApi(500, 'Erreur'), null],
])('a record counts as recorded, absent or unknown: %s', async (_, answer, result) => {
  answers.set('/payments/a%2Fb', answer);
  expect(await documentPresent('payments', 'a/b')).toBe(result);
  expect(await verifierDocument('payments', 'a/b', 'Trouvé')).toEqual(result && { message: 'Trouvé' });
  expect(await documentPresent('payments', 'none')).toBe(false);
});
