import { randomUUID } from 'node:crypto';
import { toNumber } from '../../src/kit/cents';
import type { SlipLine } from '../../src/slips/slipRecord';
import type { Office } from '../area';
import { refuse } from '../refusal';
import { calendarOf } from '../samples/calendar';
import {
  BOTTLES,
  CRATES,
  DENOMINATIONS,
  FAMILIES,
  PACKAGING_PRICES,
  PACKAGINGS,
  PRICING_CATEGORIES,
  PRODUCT_PRICES,
  PRODUCTS,
  STOCK,
} from '../samples/catalogue';
import { manyPrices, manyProducts, manyStockRows } from '../samples/large';
import { sampleStockMovements } from '../samples/stockMovements';
import { THRESHOLDS } from '../samples/suppliers';
import type { AnyRow, Row } from '../table';

/** How much of an item lies in one warehouse. */
export interface WarehouseStock extends Row {
  warehouseId: string;
  itemType: ItemType;
  itemId: string;
  quantity: number;
  minStock?: number;
  maxStock?: number;
}

/** One change of a quantity. */
export interface StockMovement extends Row {
  type: string;
  itemType: string;
  itemId: string;
  quantity: number;
  warehouseId?: string | null;
  /** Where a transfer goes. */
  toWarehouseId?: string | null;
  stockKind?: 'empty' | 'full';
  documentType?: string;
  documentId?: string;
  date: string;
  userName?: string;
  description?: string;
}

/** What the history tells about a document that moves stock. */
type MovedBy = Partial<Pick<StockMovement, 'type' | 'documentType' | 'documentId' | 'userName' | 'description'>>;

/** A line says when its pieces came back in another one already. */
export type StockLine = SlipLine & { skipStockAdjust?: boolean };

export type ItemType = 'product' | 'bottle' | 'crate';

/** What the business sells, and the bottles and crates that come back to it. */
export function stock(office: Office) {
  const { clock, collection, size, time } = office;
  const samples = {
    products: PRODUCTS,
    product_families: FAMILIES,
    product_packagings: PACKAGINGS,
    bottles: BOTTLES,
    crates: CRATES,
    denominations: DENOMINATIONS,
    pricing_categories: PRICING_CATEGORIES,
    product_category_prices: PRODUCT_PRICES,
    packaging_category_prices: PACKAGING_PRICES,
  };
  for (const [name, rows] of Object.entries<readonly AnyRow[]>(samples)) {
    for (const row of rows) collection(name).insert({ createdAt: time(200), updatedAt: time(200), ...row });
  }
  const places = collection<WarehouseStock>('warehouse_stock');
  for (const itemType of ['product', 'bottle', 'crate'] as const) {
    for (const [warehouseId, itemId, quantity] of STOCK[itemType]) {
      const id = `${warehouseId}-${itemId}`;
      places.insert({
        id: places.get(id) ? `${id}-2` : id,
        warehouseId,
        itemType,
        itemId,
        quantity,
        ...THRESHOLDS[id],
      });
    }
  }
  if (size === 'large') {
    collection('products').insertLater(manyProducts);
    collection('product_category_prices').insertLater(manyPrices);
    places.insertLater(manyStockRows);
  }
  const calendar = calendarOf(clock.now());
  const movementsOfP1 = size === 'large' ? 100_000 : undefined;
  collection<StockMovement>('stock_movements').insertLater(() => sampleStockMovements(calendar, movementsOfP1));

  const move = stockBook(office);
  const moveOne = (itemId: string, quantity: number, warehouseId: string, direction: 1 | -1, documentType: string) => {
    const isIn = (kind: string) => collection(kind).get(itemId) !== undefined;
    const field = isIn('bottles') ? 'bottleId' : isIn('crates') ? 'crateId' : 'productId';
    move([{ [field]: itemId, quantity }], warehouseId, direction, { documentType });
  };
  return {
    /** Another station sells so many units of an article, bottle or crate. */
    sell: (itemId: string, quantity: number, warehouseId = '3') =>
      moveOne(itemId, quantity, warehouseId, -1, 'delivery_note'),
    receive: (itemId: string, quantity: number, warehouseId = '3') =>
      moveOne(itemId, quantity, warehouseId, 1, 'transfer'),
    /** How much of it lies there. */
    at: (warehouseId: string, itemId: string): number =>
      places.query({ where: { warehouseId, itemId } }).reduce((sum, { quantity }) => sum + quantity, 0),
  };
}

/** How much of an item lies in a warehouse: it may have several rows there. */
export const stockAt = ({ collection }: Office, warehouseId: string, itemType: string, itemId: string): number =>
  collection<WarehouseStock>('warehouse_stock')
    .query({ where: { warehouseId, itemType, itemId } })
    .reduce((sum, { quantity }) => sum + quantity, 0);

/**
 * Brings pieces of one item into a warehouse, or out of it. Nothing else changes a quantity: whoever counts learns of a move
 * from the row that each one leaves in the history.
 */
export function itemBook({ collection, stamp }: Office) {
  const places = collection<WarehouseStock>('warehouse_stock');
  const movements = collection<StockMovement>('stock_movements');

  return function add(itemType: ItemType, itemId: string, quantity: number, warehouseId: string, by: MovedBy): void {
    const items = collection(`${itemType}s`);
    const field = itemType === 'product' ? 'actualStock' : 'stock';
    const item = items.get(itemId);
    // Lines taken over from elsewhere name no item of this business.
    if (!item) return;
    const after = toNumber(item[field]) + quantity;
    if (after < 0) refuse(409, 'Stock insuffisant.');
    items.update(itemId, { [field]: after });

    const id = `${warehouseId}-${itemId}`;
    const place = places.get(id) ?? places.insert({ id, warehouseId, itemType, itemId, quantity: 0 });
    places.update(id, { quantity: place.quantity + quantity });
    movements.insert({
      id: `SM-${randomUUID()}`,
      type: quantity < 0 ? 'out' : 'in',
      itemType,
      itemId,
      quantity: Math.abs(quantity),
      warehouseId,
      date: stamp(),
      ...by,
    });
  };
}

/** The same for the lines of a document. */
export function stockBook(office: Office) {
  const add = itemBook(office);

  return function move(lines: readonly StockLine[], warehouseId: string, direction: 1 | -1, by: MovedBy = {}): void {
    for (const line of lines) {
      const quantity = direction * toNumber(line.quantity);
      if (line.skipStockAdjust) continue;
      if (line.bottleId) add('bottle', line.bottleId, quantity, warehouseId, by);
      else if (line.crateId) add('crate', line.crateId, quantity, warehouseId, by);
      else if (line.productId) add('product', line.productId, quantity * (line.unitsPerPackage || 1), warehouseId, by);
    }
  };
}
