import { expect, test, vi } from 'vitest';
import {
  controlerBouteille,
  controlerCasier,
  controlerConditionnement,
  controlerLienFournisseurProduit,
  controlerProduit,
} from './productReferences';

/** The lists that hold something, besides the invoices of the reference report. */
const filled = new Set<string>();
vi.mock('../link/apiRequest', () => ({
  apiRequest: async (path: string) =>
    path.endsWith('check-references')
      ? { invoices: filled.size > 0, deliveryNotes: false }
      : filled.has(path)
        ? [{}]
        : [],
}));

test('what mentions a product, or what belongs to one, is named in its order', async () => {
  const checks = () =>
    Promise.all([
      controlerProduit('P1'),
      controlerConditionnement('K1'),
      controlerCasier('X1'),
      controlerBouteille('B1'),
      controlerLienFournisseurProduit('F1', 'P1'),
    ]);
  expect(await checks()).toEqual([1, 2, 3, 4, 5].map(() => ({ ok: true })));

  for (const table of ['purchase_orders', 'orders', 'products']) filled.add(`/${table}/query`);
  const found = (await checks()).map((result) => 'liens' in result && result.liens);
  expect(found).toEqual([
    ['commandes', 'factures', 'bons de commande'],
    ['commandes', 'bons de commande'],
    ['produits (casier de vente)'],
    ['produits (consigne)'],
    ['bons de commande'],
  ]);
});
