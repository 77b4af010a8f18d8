import { toNumber } from '../../src/kit/cents';
import type { DocumentLine } from '../../src/slips/slipRecord';
import type { Office } from '../area';
import { refuse } from '../refusal';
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
import { THRESHOLDS } from '../samples/suppliers';
import type { AnyRow, Row } from '../table';

/** How much of an item lies in one warehouse. */
export interface WarehouseStock extends Row {
  warehouseId: string;
  itemType: ItemType;
  itemId: string;
  quantity: number;
}

/** A line says when its pieces came back in another one already. */
export type StockLine = DocumentLine & { skipStockAdjust?: boolean };

type ItemType = 'product' | 'bottle' | 'crate';

/** What the business sells, and the bottles and crates that come back to it. */
export function stock({ collection, size, time }: Office) {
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
}

/** Brings the lines of a document into a warehouse, or out of it. */
export function stockBook({ collection }: Office) {
  const places = collection<WarehouseStock>('warehouse_stock');

  const add = (itemType: ItemType, itemId: string, quantity: number, warehouseId: string) => {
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
  };

  return function move(lines: readonly StockLine[], warehouseId: string, direction: 1 | -1): void {
    for (const line of lines) {
      const quantity = direction * toNumber(line.quantity);
      if (line.skipStockAdjust) continue;
      if (line.bottleId) add('bottle', line.bottleId, quantity, warehouseId);
      else if (line.crateId) add('crate', line.crateId, quantity, warehouseId);
      else if (line.productId) add('product', line.productId, quantity * (line.unitsPerPackage || 1), warehouseId);
    }
  };
}
