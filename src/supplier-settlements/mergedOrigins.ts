import { findOut, readStored } from '../journal/verifierEnregistrement';
import { parseList, recordsOf } from '../kit/reads/recordValues';
import { remembered } from '../kit/remembered';
import { type PurchaseOrder, readPurchaseOrder } from '../purchasing/purchaseOrder';
import type { OriginalDocuments, SupplierSettlement } from '../purchasing/supplierRecord';
import { bonDeBaseDuBordereau, trimmed } from './settlementRecord';

/**
 * A settlement takes over the documents of those that are merged into it. Each of them still knows for which purchase order it
 * was made, and the invoice of that order never leaves it.
 */

/** "none": there is no such order. "unread": nobody could tell yet. */
export type BaseOrder = PurchaseOrder | 'none' | 'unread';

/** What is known of the settlements merged into one. */
export interface DonneesOrigines {
  /** All merged settlements of the supplier, by id. */
  lignes: ReadonlyMap<string, SupplierSettlement>;
  /** The orders for which the merged ones were made, by id. */
  bons: ReadonlyMap<string, BaseOrder>;
}

/** The same as a page holds it. "none": nothing was merged into the settlement. */
export type OriginData = DonneesOrigines | 'none' | 'unread';

const MOST_MERGES = 50;

/** From which settlement the document came; empty when it was entered here. */
export const bordereauOrigine = (settlement: SupplierSettlement, documentId: string): string =>
  originsOf(settlement).get(String(documentId)) ?? '';

/** By document. One settlement is asked for each of its rows. */
const originsOf = remembered((settlement: SupplierSettlement): ReadonlyMap<string, string> => {
  const origins = new Map<string, string>();
  if (parseList(settlement.mergedFrom).length === 0) return origins;
  for (const { settlementId, documentIds } of originalsOf(settlement)) {
    for (const id of parseList(documentIds)) {
      if (!origins.has(String(id))) origins.set(String(id), trimmed(settlementId));
    }
  }
  return origins;
});

const originalsOf = ({ originalDocuments }: SupplierSettlement) =>
  recordsOf<OriginalDocuments>(parseList(originalDocuments));

/** The settlements that the document has passed through, the nearest first. */
export function chaineOrigines(
  settlement: SupplierSettlement,
  documentId: string,
  find: (id: string) => SupplierSettlement | undefined,
): SupplierSettlement[] {
  const chain: SupplierSettlement[] = [];
  const visited = new Set([String(settlement.id)]);
  let current: SupplierSettlement | undefined = settlement;
  while (chain.length < MOST_MERGES) {
    const id = bordereauOrigine(current, documentId);
    if (!id || visited.has(id)) break;
    visited.add(id);
    current = find(id);
    if (!current) break;
    chain.push(current);
  }
  return chain;
}

// ---------- Reading ----------

export const hasOrigins = (settlement: SupplierSettlement): boolean =>
  parseList(settlement.mergedFrom).length > 0 && originalsOf(settlement).length > 0;

export const mergedSettlementsOf = (
  { supplierId }: Pick<SupplierSettlement, 'supplierId'>,
  settlements: readonly SupplierSettlement[],
): readonly SupplierSettlement[] =>
  settlements.filter((other) => other.status === 'merged' && String(other.supplierId) === String(supplierId));

/** `merged`: the merged settlements of its supplier. */
export async function readOrigins(
  settlement: SupplierSettlement,
  merged: readonly SupplierSettlement[],
): Promise<DonneesOrigines> {
  const lignes = new Map(merged.map((origin) => [String(origin.id), origin]));
  const orderIds = new Set<string>();
  const walked = new Set<SupplierSettlement>([settlement]);
  // The set grows while it is walked.
  for (const current of walked) {
    for (const { settlementId } of originalsOf(current)) {
      const origin = lignes.get(trimmed(settlementId));
      if (origin) walked.add(origin);
    }
    const orderId = current !== settlement && bonDeBaseDuBordereau(current);
    if (orderId) orderIds.add(orderId);
  }
  const orders = [...orderIds].map(async (id) => [id, await readBaseOrder(id)] as const);
  return { lignes, bons: new Map(await Promise.all(orders)) };
}

/** The order for which a settlement was made. Never fails. */
export async function readBaseOrder(id: string): Promise<BaseOrder> {
  const order = await findOut<BaseOrder>(
    async () => {
      const row = await readStored('purchase_orders', id);
      return row ? readPurchaseOrder(row) : 'none';
    },
    () => 'none',
  );
  return order ?? 'unread';
}
