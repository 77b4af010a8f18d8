import { beforeEach, expect, test, vi } from 'vitest';
import { ErreurApi } from '../link/errors';
import {
  checkReferences,
  confirmerSuppression,
  deleteRecord,
  mentions,
  type Reference,
  type ResultatControle,
} from './controleSuppression';

const apiRequest = vi.fn();
vi.mock('../link/apiRequest', () => ({ apiRequest: (...args: unknown[]) => apiRequest(...args) }));

/** What each path answers; an `Error` fails. Lists that are not named are empty. */
let answers: Record<string, unknown>;
const report = (fields: object) => ({
  '/_operations/check-references': { invoices: false, payments: false, orders: false, ...fields },
});
const lies = (...liens: string[]) => ({ ok: false, cause: 'liens', liens });
const VERIFICATION = {
  ok: false,
  cause: 'verification',
  message: 'Vérification impossible (réseau) : rien n’a été supprimé. Réessayez avec une connexion stable.',
};

beforeEach(() => {
  answers = report({});
  apiRequest.mockReset();
  apiRequest.mockImplementation(async (path: string) => {
    const answer = path in answers ? answers[path] : [];
    if (answer instanceof Error) throw answer;
    return answer;
  });
});

const rows = (table: string) => ({ table, where: { clientId: 'C1' } });
const REFERENCES: Reference[] = [
  { phrase: 'avoirs', rows: { table: 'credit_notes', where: mentions('C1') } },
  ...['invoices', 'payments', 'orders'].map((table) => ({
    phrase: `des ${table}`,
    field: table,
    rows: rows(table),
    one: (n: string) => `${n} of ${table}`,
    many: (n: string) => `${n} ${table}`,
  })),
];
const check = () => checkReferences(REFERENCES, { entity: 'client', id: 'C1' });

test('what refers to a record is named in its order, and counted where it can be', async () => {
  expect(await check()).toEqual({ ok: true });
  answers = {
    ...report({ payments: true, invoices: true, orders: true }),
    '/credit_notes/query': [{}],
    '/invoices/count': { count: 1234 },
    '/payments/count': { count: 1 },
    '/orders/count': new Error('Lien coupé'),
  };
  expect(await check()).toEqual(lies('avoirs', '1\u202f234 invoices', '1 of payments', 'des orders'));
  expect(apiRequest).toHaveBeenCalledWith('/payments/count', { method: 'POST', body: { where: { clientId: 'C1' } } });
  expect(apiRequest).toHaveBeenCalledWith('/credit_notes/query', {
    method: 'POST',
    body: { where: { lines: { $like: '%"C1"%' } }, limit: 1 },
  });
});

test.each([
  ['a report without a field', report({ invoices: undefined })],
  ['a field that is no true or false', report({ invoices: 'true' })],
  ['no report', { '/_operations/check-references': null }],
  ['a request that fails', { '/_operations/check-references': new Error('Lien coupé') }],
  ['a list that cannot be read', { ...report({}), '/credit_notes/query': { error: 'x' } }],
])('%s lets no deletion go on', async (_case, answer) => {
  answers = answer;
  expect(await check()).toEqual(VERIFICATION);
});

test.each([
  // what the deletion answers, what the record answers then, whether it is gone
  [new ErreurApi(404, 'Introuvable'), {}, true],
  [new ErreurApi(0, 'Perdue', { peutEtreEnregistre: true }), new ErreurApi(404, 'Introuvable'), true],
  [new ErreurApi(0, 'Perdue', { peutEtreEnregistre: true }), {}, false],
  [new ErreurApi(500, 'Erreur'), new ErreurApi(0, 'Lien coupé'), false],
  [new ErreurApi(409, 'Encore utilisée'), new ErreurApi(404, 'Introuvable'), false],
])('a deletion that ends with %o, the record then being %o', async (failure, record, isGone) => {
  apiRequest.mockRejectedValueOnce(failure);
  answers = { '/treasuries/T1': record };
  const deletion = deleteRecord('treasuries', 'T1');
  if (isGone) await deletion;
  else await expect(deletion).rejects.toBe(failure);
});

test('the user is told why, and can check again', async () => {
  const failure = VERIFICATION as ResultatControle;
  const questions: { title: string; message?: unknown; confirmLabel?: string }[] = [];
  const ask = (results: ResultatControle[], answer: boolean) =>
    confirmerSuppression({
      controler: async () => results.shift()!,
      confirmer: async (question) => {
        questions.push(question);
        return answer;
      },
      texteLiens: (references) => `Ce client est lié à : ${references.join(', ')}. Désactivez-le plutôt.`,
    });

  expect(await ask([failure, { ok: true }], true)).toBe(true);
  expect(await ask([failure, { ok: true }], false)).toBe(false);
  expect(await ask([lies('des factures', '1 avoir') as ResultatControle], true)).toBe(false);
  expect(questions.map(({ confirmLabel }) => confirmLabel)).toEqual(['Réessayer', 'Réessayer', 'OK']);
  expect(questions[2]!.message).toBe('Ce client est lié à : des factures, 1 avoir. Désactivez-le plutôt.');
});
