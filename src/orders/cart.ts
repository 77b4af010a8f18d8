/** What can be done to the goods of an order, each time from one cart to the next. */
import { remembered } from '../kit/remembered';
import type { Product, ProductPackaging } from '../products/productRecord';
import { type ColisByProduct, trouverColis } from './colisDeVente';
import { type ChosenTariff, categorieDeLigne, tarifDeLigne } from './lines/lineTariffs';
import type { DocumentLine } from './orderRecord';
import { type PrixParCategorie, prixEffectif } from './prices';

export type Cart = readonly DocumentLine[];

/** What prices a cart: the customer's tariff, and the lists as they were read last. */
export interface Pricing {
  categoryId: string | null | undefined;
  prices: PrixParCategorie;
  packagings: ColisByProduct;
  products: readonly Product[];
}

/** Adds to the line that sells the same in the same package, unless that has a tariff of its own; else a new line. */
export function addArticle(
  cart: Cart,
  added: { product: Product; quantity: number; packaging: ProductPackaging | null; warehouseId: string | null },
  pricing: Pricing,
  newLineId: () => string,
): Cart {
  const { product, quantity, warehouseId } = added;
  const packaging = trouverColis(pricing.packagings.get(product.id), added.packaging?.id) ?? added.packaging;
  const twin = findTwin(cart, product.id, packaging?.id);
  if (twin) return changeLine(cart, twin, withQuantity(twin, twin.quantity + quantity));
  const { unitPrice, discount } = prixEffectif(product, packaging, pricing.categoryId, pricing.prices);
  const line: DocumentLine = {
    id: newLineId(),
    type: 'product',
    productId: product.id,
    product,
    quantity,
    unitPrice,
    totalPrice: quantity * unitPrice,
    discount,
    vatRate: product.vatRate ?? 0,
    currency: 'MGA',
    ...(packaging && packedIn(packaging)),
    warehouseId,
  };
  return [...cart, line];
}

/** A quantity of 0 or less removes the line. Its price stays. */
export function setQuantity(cart: Cart, lineId: string | undefined, quantity: number): Cart {
  const line = cart.find(({ id }) => id === lineId);
  return line ? changeLine(cart, line, quantity > 0 ? withQuantity(line, quantity) : null) : cart;
}

export interface EditedCart {
  cart: Cart;
  /** Why nothing was changed. */
  message?: string;
  /** A line was priced anew, or joined to another one. */
  isRepriced?: boolean;
}

/** What the sheet of one line gives back. An absent package or tariff is unchanged; null is the single unit. */
export function appliquerLigneModifiee(
  cart: Cart,
  lineId: string | undefined,
  quantity: number,
  chosen: ProductPackaging | null | undefined,
  tariff: ChosenTariff | undefined,
  pricing: Pricing,
): EditedCart {
  const line = cart.find(({ id }) => id === lineId);
  if (!line) return { cart };
  const isRepacked = chosen !== undefined;
  const { productId, product: soldProduct } = line;
  if ((!isRepacked && !tariff) || !soldProduct || !productId || quantity <= 0) {
    return { cart: setQuantity(cart, lineId, quantity) };
  }

  const packagingId = isRepacked ? chosen?.id : line.packagingId;
  const packaging = trouverColis(pricing.packagings.get(productId), packagingId);
  if (packagingId && !packaging) {
    return {
      cart,
      message: 'Ce colis de vente n’existe plus : la ligne n’a pas été modifiée. Rechargez la liste des colis.',
    };
  }
  const { categoryId, marque } = categorieDeLigne(line, pricing.categoryId, tariff);
  if (isRepacked && !marque) {
    const others = cart.filter((other) => other !== line);
    const twin = findTwin(others, productId, packaging?.id);
    if (twin) return { cart: changeLine(others, twin, withQuantity(twin, twin.quantity + quantity)), isRepriced: true };
  }

  const product = currentProduct(pricing.products, line) ?? soldProduct;
  const { unitPrice, discount } = prixEffectif(product, packaging, categoryId, pricing.prices);
  const name = tariff ? tariff.name : line.linePricingCategoryName;
  const edited = {
    ...withoutTariff(isRepacked ? withoutPackage(line) : line),
    ...(isRepacked && packaging && packedIn(packaging)),
    unitPrice,
    discount,
    ...(marque && { linePricingCategoryId: marque, ...(name && { linePricingCategoryName: name }) }),
  };
  return { cart: changeLine(cart, line, withQuantity(edited, quantity)), isRepriced: true };
}

// ---------- Another customer, other lists ----------

/**
 * The line at the customer's tariff and the prices of today. "garder": the customer is the same, so a tariff of the
 * line's own stays. A line whose package is gone has no price of today: it stays as it is.
 */
export function appliquerTarifClient(
  line: DocumentLine,
  categoryId: string | null | undefined,
  prices: PrixParCategorie,
  packagings: ColisByProduct,
  products: readonly Product[],
  mode: 'garder' | 'remettre',
): DocumentLine {
  const product = currentProduct(products, line);
  if (!line.product || !product || hasLostPackage(line, packagings)) return line;
  const kept = mode === 'garder' ? tarifDeLigne(line) : null;
  const packaging = trouverColis(packagings.get(line.productId ?? ''), line.packagingId);
  const { unitPrice, discount } = prixEffectif(product, packaging, kept ?? categoryId, prices);
  return withQuantity({ ...(kept ? line : withoutTariff(line)), unitPrice, discount }, line.quantity);
}

/** The whole cart for the customer just picked; he may be the same one again. */
export function cartForClient(cart: Cart, { categoryId, prices, packagings, products }: Pricing, isSame: boolean) {
  const mode = isSame ? 'garder' : 'remettre';
  const reset = isSame ? [] : cart.filter((line) => tarifDeLigne(line) && !hasLostPackage(line, packagings));
  return {
    cart: cart.map((line) => appliquerTarifClient(line, categoryId, prices, packagings, products, mode)),
    message: reset.length > 0 ? msgTariffsReset(reset.length) : null,
  };
}

const msgTariffsReset = (lines: number): string =>
  lines > 1 ? `${lines} lignes remises au tarif du nouveau client` : '1 ligne remise au tarif du nouveau client';

/** Whether the line is sold in a package that no longer exists. Ask only once the packages have been read. */
export const hasLostPackage = ({ productId, packagingId }: DocumentLine, packagings: ColisByProduct): boolean =>
  Boolean(packagingId) && !trouverColis(packagings.get(productId ?? ''), packagingId);

// ---------- Lines ----------

const indexProducts = remembered(
  (products: readonly Product[]) => new Map(products.map((product) => [product.id, product])),
);

/** The product as it was read last, or as it was when the line was made. */
export const currentProduct = (products: readonly Product[], { productId, product }: DocumentLine) =>
  indexProducts(products).get(productId ?? '') ?? product;

/** The line to which more of the same is added. */
const findTwin = (cart: Cart, productId: string, packagingId: string | undefined): DocumentLine | undefined =>
  cart.find(
    (line) => !tarifDeLigne(line) && line.productId === productId && (line.packagingId || undefined) === packagingId,
  );

const changeLine = (cart: Cart, line: DocumentLine, changed: DocumentLine | null): Cart =>
  cart.flatMap((other) => (other === line ? (changed ?? []) : other));

const withQuantity = (line: DocumentLine, quantity: number): DocumentLine => ({
  ...line,
  quantity,
  totalPrice: quantity * line.unitPrice,
});

const packedIn = ({ id, label, unitsPerPackage }: ProductPackaging) => ({
  packagingId: id,
  packagingLabel: label,
  unitsPerPackage,
});

const withoutPackage = ({ packagingId, packagingLabel, unitsPerPackage, ...line }: DocumentLine): DocumentLine => line;

const withoutTariff = ({ linePricingCategoryId, linePricingCategoryName, ...line }: DocumentLine): DocumentLine => line;
