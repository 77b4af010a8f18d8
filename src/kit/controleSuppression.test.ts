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
let reponses: Record<string, unknown>;
const RIEN = {
  settlements: false,
  invoices: false,
  creditNotes: false,
  payments: false,
  deliveryNotes: false,
  orders: false,
  documents: false,
  purchaseOrders: false,
};
const rapport = (champs: object) => ({ '/_operations/check-references': { ...RIEN, ...champs } });
const lies = (...liens: string[]) => ({ ok: false, cause: 'liens', liens });
const VERIFICATION = {
  ok: false,
  cause: 'verification',
  message: 'Vérification impossible (réseau) : rien n’a été supprimé. Réessayez avec une connexion stable.',
};

beforeEach(() => {
  reponses = rapport({});
  apiRequest.mockReset();
  apiRequest.mockImplementation(async (path: string) => {
    const reponse = path in reponses ? reponses[path] : [];
    if (reponse instanceof Error) throw reponse;
    return reponse;
  });
});

test('a record that nothing refers to may be deleted', async () => {
  const controles = [
    controlerClient('C1'),
    controlerFournisseur('F1'),
    controlerProduit('P1'),
    controlerConditionnement('K1'),
    controlerCasier('X1'),
    controlerBouteille('B1'),
    controlerLienFournisseurProduit('F1', 'P1'),
  ];
  expect(await Promise.all(controles)).toEqual(controles.map(() => ({ ok: true })));
});

test('what refers to a customer or a supplier is counted, or at least named', async () => {
  reponses = {
    ...rapport({ payments: true, invoices: true, orders: true }),
    '/invoices/count': { count: 1234 },
    '/payments/count': { count: 1 },
    '/orders/count': new Error('Lien coupé'),
  };
  expect(await controlerClient('C1')).toEqual(lies('1\u202f234 factures', '1 paiement', 'des commandes'));
  expect(apiRequest).toHaveBeenCalledWith('/payments/count', { method: 'POST', body: { where: { clientId: 'C1' } } });

  reponses = { ...rapport({ purchaseOrders: true }), '/product_suppliers/query': [{}] };
  expect(await controlerFournisseur('F1')).toEqual(lies('produits (fournisseur lié)', 'des bons de commande'));
});

test('what mentions a product or a packaging is named in its order', async () => {
  reponses = { ...rapport({ invoices: true }), '/purchase_orders/query': [{}], '/orders/query': [{}] };
  expect(await controlerProduit('P1')).toEqual(lies('commandes', 'factures', 'bons de commande'));
  expect(apiRequest).toHaveBeenCalledWith('/orders/query', {
    method: 'POST',
    body: { where: { lines: { $like: '%"P1"%' } }, limit: 1 },
  });
  expect(await controlerConditionnement('K1')).toEqual(lies('commandes', 'bons de commande'));
});

test.each([
  ['a report without a field', { '/_operations/check-references': { ...RIEN, creditNotes: undefined } }],
  ['a field that is no true or false', rapport({ creditNotes: 'true' })],
  ['no report', { '/_operations/check-references': null }],
  ['a request that fails', { '/_operations/check-references': new Error('Lien coupé') }],
])('%s lets no deletion go on', async (_cas, reponse) => {
  reponses = reponse;
  expect(await controlerClient('C1')).toEqual(VERIFICATION);
});

test('a list that cannot be read lets no deletion go on', async () => {
  reponses = { '/products/query': { error: 'x' } };
  expect(await controlerCasier('X1')).toEqual(VERIFICATION);
});

test('the user is told why, and can check again', async () => {
  const echec = VERIFICATION as ResultatControle;
  const questions: { title: string; message?: unknown; confirmLabel?: string }[] = [];
  const demander = (resultats: ResultatControle[], reponse: boolean) =>
    confirmerSuppression({
      controler: async () => resultats.shift()!,
      confirmer: async (question) => {
        questions.push(question);
        return reponse;
      },
      texteLiens: (liens) => `Ce client est lié à : ${liens.join(', ')}. Désactivez-le plutôt.`,
    });

  expect(await demander([echec, { ok: true }], true)).toBe(true);
  expect(await demander([echec, { ok: true }], false)).toBe(false);
  expect(await demander([lies('des factures', '1 avoir') as ResultatControle], true)).toBe(false);
  expect(questions.map(({ confirmLabel }) => confirmLabel)).toEqual(['Réessayer', 'Réessayer', 'OK']);
  expect(questions[2]!.message).toBe('Ce client est lié à : des factures, 1 avoir. Désactivez-le plutôt.');
});
