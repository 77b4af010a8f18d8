/** What a warehouse runs short of, and how much of it to order from one supplier. It asks nobody and keeps nothing. */
import { toNumber } from '../../kit/cents';
import { nameOrder } from '../../kit/lists/nameOrder';
import type { DocumentLine } from '../../orders/orderRecord';
import {
  appliquerAchatMinimum,
  colisAchatDefaut,
  estOuvertAchat,
  nouvelIdLigne,
  type PlanAchat,
} from '../../products/colisAchatParDefaut';
import type { Product } from '../../products/productRecord';
import { labelWithUnits } from '../order-lines/lineCommands';
import type { ById } from '../order-lines/orderLines';
import { linePriceOf, type SupplierCatalog } from '../order-lines/supplierCatalogue';
import { lineWithQuantity } from '../purchaseTotals';

/** In units. */
export interface ProductStock {
  currentStock: number;
  /** Once all that is ordered has come in, and all that is promised has left. */
  projectedStock: number;
  minStock: number;
  maxStock: number;
  pendingIn: number;
  pendingOut: number;
}

/** One product in one warehouse, as the server computer works it out. */
export interface ProjectedStockItem extends Partial<ProductStock> {
  productId: string;
}

/** An article that runs short, and what to order of it. */
export interface ReplenishLine
  extends ProductStock,
    Pick<DocumentLine, 'supplierPackagingId' | 'supplierPackagingLabel'> {
  productId: string;
  product: Product;
  /** In packages, as worked out. */
  suggestedQty: number;
  /** The same until the user changes it. */
  quantity: number;
  /** Of one package, or of one unit without one. */
  unitPrice: number;
  discount: number;
  vatRate: number;
  unitsPerPackage: number;
  /** In packages; null for none. */
  minPurchaseQty: number | null;
}

/** Up to which stock is ordered: the highest, the lowest, or a share of the highest. */
export type ReplenishMode = 'toMax' | 'toMin' | 'custom';

export interface ReplenishAim {
  mode: ReplenishMode;
  /** Of the highest stock, for "custom". */
  percent: number;
}

/** Of each product, in the order in which they come. */
function stockByProduct(items: readonly ProjectedStockItem[]): Map<string, ProductStock> {
  const stocks = new Map<string, ProductStock>();
  for (const item of items) {
    const before = stocks.get(item.productId) ?? NO_STOCK;
    const sum = (field: keyof ProductStock) => before[field] + toNumber(item[field]);
    stocks.set(item.productId, {
      currentStock: sum('currentStock'),
      projectedStock: sum('projectedStock'),
      minStock: sum('minStock'),
      maxStock: sum('maxStock'),
      pendingIn: sum('pendingIn'),
      pendingOut: sum('pendingOut'),
    });
  }
  return stocks;
}

const NO_STOCK: ProductStock = {
  currentStock: 0,
  projectedStock: 0,
  minStock: 0,
  maxStock: 0,
  pendingIn: 0,
  pendingOut: 0,
};

/** A warehouse without thresholds borrows those of the product. */
const withThresholds = (stock: ProductStock, product: Product): ProductStock => ({
  ...stock,
  minStock: stock.minStock || toNumber(product.minStock),
  maxStock: stock.maxStock || toNumber(product.maxStock),
});

/** How many units are missing. */
function needOf({ projectedStock, minStock, maxStock }: ProductStock, { mode, percent }: ReplenishAim): number {
  // Multiplied first: 55 / 100 * 100 is a crumb more than 55.
  const threshold = { toMax: maxStock, toMin: minStock, custom: (percent * maxStock) / 100 }[mode];
  if (!(threshold > 0) || projectedStock >= threshold) return 0;
  return (mode === 'custom' ? Math.ceil(threshold) : threshold) - projectedStock;
}

type Packed = Pick<ReplenishLine, 'unitsPerPackage' | 'minPurchaseQty'>;

/** So many units in whole packages, and no fewer than the supplier sells. */
const packagesFor = (need: number, packed: Packed): number =>
  appliquerAchatMinimum(Math.ceil(need / packed.unitsPerPackage), packed);

export interface ReplenishInput {
  items: readonly ProjectedStockItem[];
  catalog: SupplierCatalog;
  /** Those that can be ordered. */
  products: ById<Product>;
  /** What may be bought for the warehouse. */
  plan: PlanAchat;
  aim: ReplenishAim;
}

export interface ReplenishProposal {
  lines: readonly ReplenishLine[];
  /** How many more articles run short, but may not be bought for the warehouse. */
  closed: number;
}

export function proposeReplenishment({ items, catalog, products, plan, aim }: ReplenishInput): ReplenishProposal {
  const lines: ReplenishLine[] = [];
  let closed = 0;
  for (const [productId, sum] of stockByProduct(items)) {
    const entry = catalog.get(productId);
    const product = products.get(productId);
    if (!entry || !product) continue;
    const stock = withThresholds(sum, product);
    const need = needOf(stock, aim);
    if (need === 0) continue;
    if (!estOuvertAchat(plan, productId)) {
      closed++;
      continue;
    }
    const packaging = colisAchatDefaut(entry.packagings);
    const packed: Packed = {
      unitsPerPackage: packaging?.unitsPerPackage ?? 1,
      minPurchaseQty: packaging?.minPurchaseQty ?? null,
    };
    const suggestedQty = packagesFor(need, packed);
    lines.push({
      productId,
      product,
      ...stock,
      ...packed,
      ...linePriceOf(catalog, product, packaging),
      ...(packaging && { supplierPackagingId: packaging.id, supplierPackagingLabel: labelWithUnits(packaging) }),
      suggestedQty,
      quantity: suggestedQty,
    });
  }
  return { lines: fromLastToFirst(lines), closed };
}

/** By search code, from Z to A. */
function fromLastToFirst(lines: readonly ReplenishLine[]): ReplenishLine[] {
  const { compare } = nameOrder();
  const keyOf = ({ product }: ReplenishLine) => (product.searchCode || product.name || '').toLowerCase();
  return [...lines].sort((a, b) => compare(keyOf(b), keyOf(a)));
}

/** The line with the stock of now. What the user had changed is worked out anew. */
export function recalculatedLine(
  line: ReplenishLine,
  items: readonly ProjectedStockItem[],
  aim: ReplenishAim,
): ReplenishLine {
  const stock = withThresholds(stockByProduct(items).get(line.productId) ?? NO_STOCK, line.product);
  const suggestedQty = packagesFor(needOf(stock, aim), line);
  return { ...line, ...stock, suggestedQty, quantity: suggestedQty };
}

// ---------- What is ordered ----------

export const orderedOf = (lines: readonly ReplenishLine[]): ReplenishLine[] =>
  lines.filter(({ quantity }) => quantity > 0);

/*
 * The amount of a line, their estimated total and the order itself round in three ways: the order alone counts, and also
 * has the tax.
 */

export const replenishLineAmount = ({ unitPrice, discount, quantity }: ReplenishLine): number =>
  Math.round(unitPrice * (1 - discount / 100)) * quantity;

export const estimatedTotal = (lines: readonly ReplenishLine[]): number =>
  lines.reduce((total, { unitPrice, discount, quantity }) => total + unitPrice * quantity * (1 - discount / 100), 0);

/** As it stands on a new order. */
export function purchaseLineOf(line: ReplenishLine): DocumentLine {
  const { productId, product, quantity, unitPrice, vatRate, discount } = line;
  const { supplierPackagingId, supplierPackagingLabel, unitsPerPackage } = line;
  const made = { id: nouvelIdLigne(), type: 'product', note: '', totalPrice: 0 } as const;
  const goods = { productId, product, quantity, unitPrice, vatRate, discount };
  return lineWithQuantity(
    { ...made, ...goods, supplierPackagingId, supplierPackagingLabel, unitsPerPackage },
    quantity,
  );
}
