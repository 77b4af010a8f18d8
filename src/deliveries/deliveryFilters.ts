import type { DeliveryNote } from './deliveryRecord';
import type { StockTransfer } from './transfers/stockTransfer';

/** What the lists show of the rows that were read. Searches go by what people copy from a document: accents count. */

interface Row {
  warehouseId?: string | null;
  deletedAt?: string | null;
}

/** The documents of a warehouse, and those of none. */
export const inWarehouse = <T extends Row>(rows: readonly T[], warehouseId: string | null): T[] =>
  rows.filter((row) => !row.deletedAt && (!warehouseId || !row.warehouseId || String(row.warehouseId) === warehouseId));

export function searchDocuments<T extends Pick<DeliveryNote, 'clientName' | 'number'>>(
  rows: readonly T[],
  search: string,
): readonly T[] {
  const query = search.toLowerCase();
  return query ? rows.filter(({ clientName, number }) => holds(query, clientName, number)) : rows;
}

/** A transfer belongs to its destination alone. */
export const transfersTo = (transfers: readonly StockTransfer[], warehouseId: string | null): StockTransfer[] =>
  transfers.filter(({ toWarehouseId }) => !warehouseId || String(toWarehouseId) === warehouseId);

export function searchTransfers(transfers: readonly StockTransfer[], search: string): readonly StockTransfer[] {
  const query = search.trim().toLowerCase();
  if (!query) return transfers;
  return transfers.filter(({ number, fromWarehouseName, toWarehouseName }) =>
    holds(query, number, fromWarehouseName, toWarehouseName),
  );
}

const holds = (query: string, ...texts: unknown[]): boolean =>
  texts.some((text) =>
    String(text ?? '')
      .toLowerCase()
      .includes(query),
  );
