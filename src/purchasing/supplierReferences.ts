import { checkReferences, type Reference, type ResultatControle } from '../kit/controleSuppression';

/** Whether a supplier may be deleted. */
export function controlerFournisseur(id: string): Promise<ResultatControle> {
  const rows = (table: string) => ({ table, where: { supplierId: id } });
  const references: Reference[] = [
    { rows: rows('product_suppliers'), phrase: 'produits (fournisseur lié)' },
    {
      field: 'settlements',
      rows: rows('supplier_settlements'),
      phrase: 'des bordereaux',
      one: (n) => `${n} bordereau`,
      many: (n) => `${n} bordereaux`,
    },
    {
      field: 'documents',
      rows: rows('supplier_documents'),
      phrase: 'des documents',
      one: (n) => `${n} document`,
      many: (n) => `${n} documents`,
    },
    {
      field: 'purchaseOrders',
      rows: rows('purchase_orders'),
      phrase: 'des bons de commande',
      one: (n) => `${n} bon de commande`,
      many: (n) => `${n} bons de commande`,
    },
  ];
  return checkReferences(references, { entity: 'supplier', id });
}
