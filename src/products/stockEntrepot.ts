import { toNumber } from '../kit/cents';
import type { WarehouseStockRow } from './productRecord';

type Rows = readonly WarehouseStockRow[] | null | undefined;
type WarehouseId = string | null | undefined;

/** The quantities in one warehouse, by item id. An item without a row has none. */
export type StocksParArticle = Record<WarehouseStockRow['itemType'], Map<string, number>>;

export function stocksEntrepotParArticle(rows: Rows, warehouseId: WarehouseId): StocksParArticle {
  const stocks: StocksParArticle = { product: new Map(), crate: new Map(), bottle: new Map() };
  for (const row of (warehouseId && rows) || []) {
    if (row.warehouseId === warehouseId) addTo(stocks[row.itemType], row.itemId, row.quantity);
  }
  return stocks;
}

/**
 * The stock of one product here, as its own page shows it, and the rows of the other warehouses. Null when the rows
 * could not be read.
 */
export function stockEntrepotCourant(
  rows: Rows,
  warehouseId: WarehouseId,
  unreadable: boolean,
): { courant: number | null; autres: WarehouseStockRow[] } {
  if (unreadable) return { courant: null, autres: [] };
  // The thresholds are edited on the first row: the page shows that row, where lists add all of them up.
  const here = rows?.find((row) => row.warehouseId === warehouseId);
  return {
    courant: toNumber(here?.quantity),
    autres: (rows ?? []).filter((row) => row.warehouseId !== warehouseId),
  };
}

/**
 * The quantities of the products by warehouse. A large business has 30,000 rows: one map in another is built ten times
 * as fast as one with joined keys, and gives a product's warehouses without a walk over all rows.
 */
export type ProductStocks = ReadonlyMap<string, ReadonlyMap<string, number>>;

export function productStocks(rows: Rows): ProductStocks {
  const stocks = new Map<string, Map<string, number>>();
  for (const { itemType, itemId, warehouseId, quantity } of rows ?? []) {
    if (itemType !== 'product' || !itemId || !warehouseId) continue;
    let byWarehouse = stocks.get(itemId);
    if (!byWarehouse) {
      byWarehouse = new Map();
      stocks.set(itemId, byWarehouse);
    }
    addTo(byWarehouse, warehouseId, quantity);
  }
  return stocks;
}

export interface ProductStock {
  /** Over all warehouses. */
  current: number;
  /** In the active warehouse; over all when there is none. */
  warehouse: number;
  /** The other warehouses that hold some, the fullest first. */
  others: { whId: string; qty: number }[];
}

export function stockOfProduct(stocks: ProductStocks, productId: string, warehouseId: WarehouseId): ProductStock {
  const entries = [...(stocks.get(productId) ?? [])];
  const current = entries.reduce((sum, [, quantity]) => sum + quantity, 0);
  return {
    current,
    warehouse: warehouseId ? (stocks.get(productId)?.get(warehouseId) ?? 0) : current,
    others: entries
      .filter(([id, quantity]) => id !== warehouseId && quantity > 0)
      .map(([whId, qty]) => ({ whId, qty }))
      .sort((a, b) => b.qty - a.qty),
  };
}

/** How urgent it looks: nothing left, little left, enough. */
export const stockTone = (quantity: number): 'danger' | 'warning' | 'success' =>
  quantity <= 0 ? 'danger' : quantity < 10 ? 'warning' : 'success';

/** Rows of a kind that this version does not know have no map. */
function addTo(stocks: Map<string, number> | undefined, id: string, quantity: unknown): void {
  stocks?.set(id, (stocks.get(id) ?? 0) + toNumber(quantity));
}
