import type { Office } from '../area';
import { refuse } from '../refusal';

/** A collection, and the fields that may name the record; lists of lines hold it somewhere inside. */
type Place = readonly [collection: string, ...fields: string[]];

/** Where a record may still be used. */
const USES: Record<string, Record<string, Place>> = {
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
  packaging: {
    orders: ['orders', 'lines'],
    returns: ['orders', 'returns'],
    invoices: ['invoices', 'lines'],
    deliveryNotes: ['delivery_notes', 'lines'],
    creditNotes: ['credit_notes', 'lines'],
    transfers: ['stock_transfers', 'lines'],
    purchaseOrders: ['purchase_orders', 'lines'],
  },
  treasury: {
    movements: ['treasury_movements', 'treasuryId'],
    transfers: ['treasury_transfers', 'fromTreasuryId', 'toTreasuryId'],
    receipts: ['treasury_receipts', 'treasuryId'],
  },
};

/** Answers the question that comes before a deletion: is the record still used? */
export function references(office: Office) {
  for (const [name] of Object.values(USES).flatMap((uses) => Object.values(uses))) office.collection(name);

  office.call<{ entity: string; id: string }>('POST /_operations/check-references', ({ body: { entity, id } }) => {
    const counts = countUses(office, entity, id);
    // How often a package is used decides what may be done with it; elsewhere whether there is a use.
    if (entity === 'packaging') return { verifie: true, ...counts, total: sum(counts) };
    return Object.fromEntries(Object.entries(counts).map(([use, count]) => [use, count > 0]));
  });
}

export const isUsed = (office: Office, entity: string, id: string): boolean => sum(countUses(office, entity, id)) > 0;

export function countUses({ collection }: Office, entity: string, id: string): Record<string, number> {
  const uses = USES[entity] ?? refuse(400, `Unknown entity: ${entity}`);
  const count = ([name, ...fields]: Place) =>
    fields.reduce((total, field) => {
      const isList = field === 'lines' || field === 'returns';
      return total + collection(name).count({ [field]: isList ? { $like: `%"${id}"%` } : id });
    }, 0);
  return Object.fromEntries(Object.entries(uses).map(([use, place]) => [use, count(place)]));
}

export const sum = (counts: Record<string, number>) => Object.values(counts).reduce((total, count) => total + count, 0);
