/** What the form of a purchase order shows beside the entry: all of it follows from the entry and the lists that were read. */
import { planAchatOuvert } from '../../products/colisAchatParDefaut';
import type { WarehouseStockRow } from '../../products/productRecord';
import { type LineStandings, lineStandings, type PurchaseChoice } from '../order-lines/closedLines';
import {
  type DestinationWarehousePlan,
  findWarehouse,
  planDestinationWarehouses,
  warehouseLabel,
} from '../order-lines/destinationWarehouse';
import { depositsOf, type EntryContent, type Lines } from '../order-lines/orderLines';
import { computePackagingLines, type MissingPackagingSheet } from '../order-lines/purchaseDeposits';
import type { PurchaseReferences } from '../order-lines/purchaseReferences';
import { currentTransportFee, type TransportFee } from '../order-lines/transportFee';
import type { PurchaseOrder } from '../purchaseOrder';
import { computeOrderTotals, type PurchaseOrderTotals } from '../purchaseTotals';

export interface PurchaseFigures {
  transport: TransportFee;
  deposits: Lines;
  problems: readonly string[];
  missing: readonly MissingPackagingSheet[];
  totals: PurchaseOrderTotals;
}

export function purchaseFigures(
  { lines, transport }: Pick<EntryContent, 'lines' | 'transport'>,
  references: PurchaseReferences,
  stored: PurchaseOrder | undefined,
): PurchaseFigures {
  const before = stored ? depositsOf(stored) : [];
  const computed = references.isLoaded
    ? computePackagingLines(lines, references, before)
    : { lines: before, problems: [], missing: [] };
  const fee = currentTransportFee(transport, lines);
  return {
    transport: fee,
    deposits: computed.lines,
    problems: computed.problems,
    missing: computed.missing,
    totals: computeOrderTotals(lines, computed.lines, fee.total),
  };
}

/** What may be bought for the warehouse of the order, and which warehouse that is. */
export interface PurchasePlan {
  warehouses: DestinationWarehousePlan;
  choice: PurchaseChoice;
  /** An order that never had one. */
  isWarehouseOptional: boolean;
}

export function purchasePlan(
  warehouseId: string | null,
  stored: PurchaseOrder | undefined,
  user: { allowedIds: readonly string[] | null; activeId: string | null },
  warehouses: PurchaseReferences['warehouses'],
  switches: PurchaseReferences['switches'],
  rules: PurchaseReferences['rules'],
): PurchasePlan {
  const list = warehouses ?? [];
  const planFor = (id: string | null) => planAchatOuvert(rules, switches, id, warehouses);
  const labelOf = (id: string | null) => warehouseLabel(findWarehouse(list, id), id);
  const storedId = stored?.warehouseId || null;
  return {
    warehouses: planDestinationWarehouses({ ...user, warehouses: list, currentId: warehouseId }),
    choice: {
      warehouseId,
      plan: planFor(warehouseId),
      warehouse: labelOf(warehouseId),
      stored: stored && {
        lines: stored.lines,
        warehouseId: storedId,
        plan: planFor(storedId),
        warehouse: labelOf(storedId),
      },
    },
    isWarehouseOptional: stored !== undefined && storedId === null,
  };
}

export const standingsOf = (lines: Lines, { choice }: PurchasePlan): LineStandings => lineStandings(lines, choice);

export interface WarehouseStock {
  stock: number;
  prevu: number;
}

/** The stock of the products in one warehouse; a product without a row has none. */
export function warehouseStocks(
  rows: readonly WarehouseStockRow[],
  warehouseId: string,
): ReadonlyMap<string, WarehouseStock> {
  const stocks = new Map<string, WarehouseStock>();
  for (const row of rows) {
    if (row.itemType !== 'product' || String(row.warehouseId) !== warehouseId || row.deletedAt) continue;
    const quantity = Number(row.quantity) || 0;
    const forecast = row.forecastQuantity == null ? Number.NaN : Number(row.forecastQuantity);
    const before = stocks.get(row.itemId);
    stocks.set(row.itemId, {
      stock: (before?.stock ?? 0) + quantity,
      prevu: (before?.prevu ?? 0) + (Number.isFinite(forecast) ? forecast : quantity),
    });
  }
  return stocks;
}
