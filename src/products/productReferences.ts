/** Whether a product and what belongs to it may be deleted. */
import { checkReferences, mentions, type ResultatControle } from '../kit/controleSuppression';

export const controlerProduit = (id: string): Promise<ResultatControle> =>
  checkReferences(
    [
      { phrase: 'commandes', rows: { table: 'orders', where: mentions(id) } },
      { phrase: 'bons de livraison', field: 'deliveryNotes' },
      { phrase: 'factures', field: 'invoices' },
      { phrase: 'bons de commande', rows: { table: 'purchase_orders', where: mentions(id) } },
    ],
    { entity: 'product', id },
  );

export const controlerConditionnement = (id: string): Promise<ResultatControle> =>
  checkReferences([
    { phrase: 'commandes', rows: { table: 'orders', where: mentions(id) } },
    { phrase: 'factures', rows: { table: 'invoices', where: mentions(id) } },
    { phrase: 'bons de livraison', rows: { table: 'delivery_notes', where: mentions(id) } },
    { phrase: 'bons de commande', rows: { table: 'purchase_orders', where: mentions(id) } },
  ]);

export const controlerCasier = (id: string): Promise<ResultatControle> =>
  checkReferences([
    { phrase: 'produits (casier de vente)', rows: { table: 'products', where: { saleCrateId: id } } },
    { phrase: 'packagings fournisseurs', rows: { table: 'supplier_packagings', where: { purchaseCrateId: id } } },
  ]);

export const controlerBouteille = (id: string): Promise<ResultatControle> =>
  checkReferences([{ phrase: 'produits (consigne)', rows: { table: 'products', where: { bottleId: id } } }]);

export const controlerLienFournisseurProduit = (supplierId: string, productId: string): Promise<ResultatControle> =>
  checkReferences([
    { phrase: 'bons de commande', rows: { table: 'purchase_orders', where: { supplierId, ...mentions(productId) } } },
  ]);
