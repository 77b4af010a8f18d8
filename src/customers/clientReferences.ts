import { checkReferences, type Reference, type ResultatControle } from '../kit/controleSuppression';

/** Whether a customer may be deleted. */
export function controlerClient(id: string): Promise<ResultatControle> {
  const rows = (table: string) => ({ table, where: { clientId: id } });
  const references: Reference[] = [
    {
      field: 'settlements',
      rows: rows('settlement_slips'),
      phrase: 'des bordereaux',
      one: (n) => `${n} bordereau`,
      many: (n) => `${n} bordereaux`,
    },
    {
      field: 'invoices',
      rows: rows('invoices'),
      phrase: 'des factures',
      one: (n) => `${n} facture`,
      many: (n) => `${n} factures`,
    },
    {
      field: 'creditNotes',
      rows: rows('credit_notes'),
      phrase: 'des avoirs',
      one: (n) => `${n} avoir`,
      many: (n) => `${n} avoirs`,
    },
    {
      field: 'payments',
      rows: rows('payments'),
      phrase: 'des paiements',
      one: (n) => `${n} paiement`,
      many: (n) => `${n} paiements`,
    },
    {
      field: 'deliveryNotes',
      rows: rows('delivery_notes'),
      phrase: 'des bons de livraison',
      one: (n) => `${n} bon de livraison`,
      many: (n) => `${n} bons de livraison`,
    },
    {
      field: 'orders',
      rows: rows('orders'),
      phrase: 'des commandes',
      one: (n) => `${n} commande`,
      many: (n) => `${n} commandes`,
    },
  ];
  return checkReferences(references, { entity: 'client', id });
}
