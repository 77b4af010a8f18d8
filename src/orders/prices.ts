/** What one unit or one package costs a customer. */
import { toNumber } from '../kit/cents';
import { roundTo } from '../kit/formats';
import type {
  PackagingCategoryPrice,
  Product,
  ProductCategoryPrice,
  ProductPackaging,
} from '../products/productRecord';

/** The prices of the tariffs, under "<product or package id>:<category id>". */
export interface PrixParCategorie {
  product: ReadonlyMap<string, ProductCategoryPrice>;
  packaging: ReadonlyMap<string, PackagingCategoryPrice>;
}

export const NO_PRICES: PrixParCategorie = { product: new Map(), packaging: new Map() };

export const pricesByCategory = (
  products: readonly ProductCategoryPrice[],
  packagings: readonly PackagingCategoryPrice[],
): PrixParCategorie => ({
  product: byItemAndCategory(products, ({ productId }) => productId),
  packaging: byItemAndCategory(packagings, ({ packagingId }) => packagingId),
});

export interface PrixResolu {
  /** Before the discount. */
  unitPrice: number;
  /** In percent. */
  discount: number;
  /** Where the price comes from: the tariff, the package or the product. */
  source: 'category' | 'packaging' | 'product';
  /** Shown struck through beside the discounted price. */
  basePrice: number;
}

type MaybePackaging = ProductPackaging | null | undefined;
type CategoryId = string | null | undefined;

export function resoudrePrixUnitaire(
  product: Product,
  packaging: MaybePackaging,
  categoryId: CategoryId,
  prices: PrixParCategorie,
): PrixResolu {
  // A package without a price of its own is priced like one unit, tariffs included.
  const sold = hasOwnPrice(packaging) ? packaging : undefined;
  const ownPrice = toNumber((sold ?? product).salePrice);
  const row = categoryId
    ? sold
      ? prices.packaging.get(`${sold.id}:${categoryId}`)
      : prices.product.get(`${product.id}:${categoryId}`)
    : undefined;
  if (row && applies(row)) {
    const price = toNumber(row.salePrice);
    return resolved(price > 0 ? price : ownPrice, row.discount, 'category');
  }
  return sold ? resolved(ownPrice, sold.discount, 'packaging') : resolved(ownPrice, 0, 'product');
}

/** The price after its discount. */
export const prixRemise = (price: number, discount: number): number =>
  discount ? roundTo(price * (1 - discount / 100)) : price;

/** The price that is written on a line. A discount of 100 % leaves the full price: nothing is sold for nothing. */
export function prixEffectif(
  product: Product,
  packaging: MaybePackaging,
  categoryId: CategoryId,
  prices: PrixParCategorie,
): { unitPrice: number; discount: number; resolved: PrixResolu } {
  const resolved = resoudrePrixUnitaire(product, packaging, categoryId, prices);
  const { discount } = resolved;
  const reduced = prixRemise(resolved.unitPrice, discount);
  const full = toNumber(hasOwnPrice(packaging) ? packaging.salePrice : product.salePrice);
  return { unitPrice: reduced > 0 ? reduced : full, discount, resolved };
}

/** "-5%", or null without a discount. */
export function libelleRemise(discount: unknown): string | null {
  const percent = toNumber(discount);
  return percent > 0 ? `-${percent}%` : null;
}

export const hasOwnPrice = (packaging: MaybePackaging): packaging is ProductPackaging =>
  toNumber(packaging?.salePrice) > 0;

/** A row of two zeros says nothing; one without a discount still does. */
const applies = ({ salePrice, discount }: ProductCategoryPrice | PackagingCategoryPrice): boolean =>
  toNumber(salePrice) > 0 || discount !== 0;

const resolved = (unitPrice: number, discount: unknown, source: PrixResolu['source']): PrixResolu => ({
  unitPrice,
  discount: toNumber(discount),
  source,
  basePrice: unitPrice,
});

function byItemAndCategory<Row extends { categoryId: string }>(
  rows: readonly Row[],
  itemId: (row: Row) => string,
): Map<string, Row> {
  const prices = new Map<string, Row>();
  for (const row of rows) if (itemId(row) && row.categoryId) prices.set(`${itemId(row)}:${row.categoryId}`, row);
  return prices;
}
