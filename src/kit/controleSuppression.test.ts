import { beforeEach, expect, test, vi } from 'vitest';
import {
  confirmerSuppression,
  controlerBouteille,
  controlerCasier,
  controlerClient,
  controlerConditionnement,
  controlerFournisseur,
  controlerLienFournisseurProduit,
  controlerProduit,
  type ResultatControle,
} from './controleSuppression';

const apiRequest = vi.fn();
vi.mock('../link/apiRequest', () => ({ apiRequest: (...args: unknown[]) => apiRequest(...args) }));

/** What each path answers; an `Error` fails. Lists that are not named are empty. */
let answers: Record<string, unknown>;
const NOTHING = {
  settlements: false,
  invoices: false,
  creditNotes: false,
  payments: false,
  deliveryNotes: false,
  orders: false,
  documents: false,
  purchaseOrders: false,
};
const report = (fields: object) => ({ '/_operations/check-references': { ...NOTHING, ...fields } });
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

test('a record that nothing refers to may be deleted', async () => {
  const checks = [
    controlerClient('C1'),
    controlerFournisseur('F1'),
    controlerProduit('P1'),
    controlerConditionnement('K1'),
    controlerCasier('X1'),
    controlerBouteille('B1'),
    controlerLienFournisseurProduit('F1', 'P1'),
  ];
  expect(await Promise.all(checks)).toEqual(checks.map(() => ({ ok: true })));
});

test('what refers to a customer or a supplier is counted, or at least named', async () => {
  answers = {
    ...report({ payments: true, invoices: true, orders: true }),
    '/invoices/count': { count: 1234 },
    '/payments/count': { count: 1 },
    '/orders/count': new Error('Lien coupé'),
  };
  expect(await controlerClient('C1')).toEqual(lies('1\u202f234 factures', '1 paiement', 'des commandes'));
  expect(apiRequest).toHaveBeenCalledWith('/payments/count', { method: 'POST', body: { where: { clientId: 'C1' } } });

  answers = { ...report({ purchaseOrders: true }), '/product_suppliers/query': [{}] };
  expect(await controlerFournisseur('F1')).toEqual(lies('produits (fournisseur lié)', 'des bons de commande'));
});

test('what mentions a product or a packaging is named in its order', async () => {
  answers = { ...report({ invoices: true }), '/purchase_orders/query': [{}], '/orders/query': [{}] };
  expect(await controlerProduit('P1')).toEqual(lies('commandes', 'factures', 'bons de commande'));
  expect(apiRequest).toHaveBeenCalledWith('/orders/query', {
    method: 'POST',
    body: { where: { lines: { $like: '%"P1"%' } }, limit: 1 },
  });
  expect(await controlerConditionnement('K1')).toEqual(lies('commandes', 'bons de commande'));
});

test.each([
  ['a report without a field', { '/_operations/check-references': { ...NOTHING, creditNotes: undefined } }],
  ['a field that is no true or false', report({ creditNotes: 'true' })],
  ['no report', { '/_operations/check-references': null }],
  ['a request that fails', { '/_operations/check-references': new Error('Lien coupé') }],
])('%s lets no deletion go on', async (_case, answer) => {
  answers = answer;
  expect(await controlerClient('C1')).toEqual(VERIFICATION);
});

test('a list that cannot be read lets no deletion go on', async () => {
  answers = { '/products/query': { error: 'x' } };
  expect(await controlerCasier('X1')).toEqual(VERIFICATION);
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
