import type { Office } from '../area';
import { refuse } from '../refusal';

/** Where a record may still be used: [collection, field], or a product inside the lines of a document. */
const USES: Record<string, Record<string, readonly [string, ...string[]]>> = {
  client: {
    settlements: ['settlement_slips', 'clientId'],
    invoices: ['invoices', 'clientId'],
    creditNotes: ['credit_notes', 'clientId'],
    payments: ['payments', 'clientId'],
    deliveryNotes: ['delivery_notes', 'clientId'],
    orders: ['orders', 'clientId'],
  },
  supplier: {
    settlements: ['supplier_settlements', 'supplierId'],
    documents: ['supplier_documents', 'supplierId'],
    purchaseOrders: ['purchase_orders', 'supplierId'],
  },
  product: { invoices: ['invoices', 'lines'], deliveryNotes: ['delivery_notes', 'lines'] },
  treasury: {
    movements: ['treasury_movements', 'treasuryId'],
    transfers: ['treasury_transfers', 'fromTreasuryId', 'toTreasuryId'],
    receipts: ['treasury_receipts', 'treasuryId'],
  },
};

/** Answers the question that comes before a deletion: is the record still used? */
export function references(office: Office) {
  for (const [name] of Object.values(USES).flatMap((uses) => Object.values(uses))) office.collection(name);

  office.call<{ entity: string; id: string }>('POST /_operations/check-references', ({ body: { entity, id } }) =>
    usesOf(office, entity, id),
  );
}

/** For each kind of use whether there is one. */
export function usesOf({ collection }: Office, entity: string, id: string): Record<string, boolean> {
  const uses = USES[entity] ?? refuse(400, `Unknown entity: ${entity}`);
  const isUsed = ([name, ...fields]: readonly string[]) =>
    fields.some((field) => {
      const wanted = field === 'lines' ? { $like: `%"${id}"%` } : id;
      return collection(name!).count({ [field]: wanted }) > 0;
    });
  return Object.fromEntries(Object.entries(uses).map(([use, where]) => [use, isUsed(where)]));
}
