/** What the sheets of one article show for what was chosen in them so far: package, price, notes and total. */
import { sameAmount, toNumber } from '../../kit/cents';
import { estNombreColisValide } from '../../kit/fields/quantity';
import { formatAriary, formatNombre } from '../../kit/formats';
import type { DocumentLine } from '../../orders/orderRecord';
import type { Product } from '../../products/productRecord';
import { discountSign, lineAfterAddText, lineAmounts, lineWithQuantity, packageChangedText } from '../purchaseTotals';
import {
  frozenPackagingView,
  isBelowReceived,
  type Lines,
  lineForPackaging,
  productIdOf,
  type ShownPackage,
} from './orderLines';
import {
  type CatalogPackaging,
  findPackaging,
  type LinePrice,
  linePriceOf,
  packagePriceFromUnit,
  priceSourceOf,
  priceSourceText,
  type SupplierCatalog,
  unitPriceOf,
} from './supplierCatalogue';

export const QUANTITY_SHORTCUTS = [5, 10, 20, 50, 100] as const;

export const belowReceivedText = (received: number): string =>
  `Déjà reçu : ${formatNombre(received, 2)}. La quantité ne descend pas sous le reçu.`;

export interface ArticleChoice {
  price: LinePrice;
  /** Null for the single unit. */
  colis: ShownPackage | null;
  /** Whole sentences, one after the other. */
  notes: readonly string[];
  /** Of the line, once this is confirmed. */
  total: number;
  vat: number;
  /** More than that has come in already. */
  isBelowReceived: boolean;
  canConfirm: boolean;
}

interface Context {
  lines: Lines;
  catalog: SupplierCatalog;
}

/** An article of the search. `existing`: the line that has it in this package. */
export function addedArticle(
  product: Product,
  packaging: CatalogPackaging | null,
  quantity: number | '',
  { lines, catalog }: Context,
): ArticleChoice & { existing: DocumentLine | undefined } {
  const existing = lineForPackaging(lines, product.id, packaging?.id);
  const today = linePriceOf(catalog, product, packaging);
  if (!existing) {
    return { existing, ...priced(today, quantity), colis: packaging, notes: [sourceText(product, packaging, catalog)] };
  }
  const price = priceOfLine(existing);
  const { colis, autresUnites } = frozenPackagingView(existing, packaging);
  const kept = `Article déjà sur le bon (${formatNombre(existing.quantity, 2)}) : son prix (${formatAriary(price.unitPrice)}) et sa remise (${discountSign(price.discount)} %) sont gardés — seule la quantité change.`;
  const notes = [kept, ...pricesToday(price, today), ...packageToday(colis, autresUnites)];
  return { existing, ...priced(price, quantity, existing), colis, notes };
}

/**
 * A line that is changed. `chosen`: another package, or null for the single unit; absent as long as the line keeps its own.
 * `twin`: the line that has the article in the chosen package already, and which this one joins.
 */
export function changedLine(
  line: DocumentLine,
  chosen: CatalogPackaging | null | undefined,
  quantity: number | '',
  { lines, catalog, product, isCatalogRead }: Context & { product: Product | undefined; isCatalogRead: boolean },
): ArticleChoice & { isRepacked: boolean; twin: DocumentLine | undefined } {
  const isRepacked = chosen !== undefined && (chosen?.id ?? '') !== (line.supplierPackagingId ?? '');
  if (!isRepacked || !product) {
    const price = priceOfLine(line);
    const own = findPackaging(catalog, productIdOf(line), line.supplierPackagingId);
    const { colis, autresUnites } = frozenPackagingView(line, own);
    const isGone = Boolean(line.supplierPackagingId) && !own;
    const isSold = isCatalogRead && !isGone && autresUnites === null;
    const notes = [
      ...(isGone && isCatalogRead ? ['Colis retiré chez le fournisseur : la ligne garde son prix.'] : []),
      ...packageToday(colis, autresUnites),
      ...(own && autresUnites === null ? unitPriceNote(line, own, product, catalog) : []),
      ...(product && isSold ? pricesToday(price, linePriceOf(catalog, product, own)) : []),
    ];
    return { isRepacked: false, twin: undefined, ...priced(price, quantity, line), colis, notes };
  }

  const packaging = chosen ?? null;
  const others = lines.filter((other) => other !== line);
  const twin = lineForPackaging(others, product.id, packaging?.id);
  if (!twin) {
    const today = linePriceOf(catalog, product, packaging);
    const notes = [sourceText(product, packaging, catalog)];
    return { isRepacked, twin, ...priced(today, quantity, line), colis: packaging, notes };
  }
  const merged = lineWithQuantity(twin, twin.quantity + counted(quantity));
  const { colis, autresUnites } = frozenPackagingView(twin, packaging);
  const notes = [
    'Cet article est déjà sur le bon dans ce colis : la quantité s’ajoutera à cette ligne, à son prix.',
    lineAfterAddText(merged),
    ...packageToday(colis, autresUnites),
  ];
  const { vat } = priced(priceOfLine(twin), merged.quantity);
  return {
    ...priced(priceOfLine(twin), quantity, line),
    isRepacked,
    twin,
    colis,
    notes,
    vat,
    total: merged.totalPrice,
  };
}

const counted = (quantity: number | ''): number => (estNombreColisValide(quantity) ? quantity : 0);

const priceOfLine = ({ unitPrice, discount, vatRate }: DocumentLine): LinePrice => ({
  unitPrice,
  discount: toNumber(discount),
  vatRate: toNumber(vatRate),
});

/** `line`: what has come in of it limits the quantity. */
function priced(price: LinePrice, quantity: number | '', line?: DocumentLine) {
  const { total, vat } = lineAmounts(price.unitPrice, counted(quantity), price.discount, price.vatRate);
  const isBelow = line !== undefined && Number(quantity) > 0 && isBelowReceived(line, Number(quantity));
  return { price, total, vat, isBelowReceived: isBelow, canConfirm: estNombreColisValide(quantity) && !isBelow };
}

// ---------- Notes ----------

const sourceText = (product: Product, packaging: CatalogPackaging | null, catalog: SupplierCatalog): string =>
  priceSourceText(priceSourceOf(packaging, catalog.get(product.id)?.purchasePrice, product.purchasePrice));

/** The package has no price of its own, and the line costs what its units do. */
function unitPriceNote(
  line: DocumentLine,
  own: CatalogPackaging,
  product: Product | undefined,
  catalog: SupplierCatalog,
): string[] {
  if (!product || own.purchasePrice > 0 || own.unitsPerPackage <= 1) return [];
  const unitPrice = unitPriceOf(catalog.get(product.id)?.purchasePrice, product.purchasePrice);
  const isFromUnits = unitPrice > 0 && sameAmount(packagePriceFromUnit(unitPrice, own.unitsPerPackage), line.unitPrice);
  return isFromUnits ? [sourceText(product, own, catalog)] : [];
}

function pricesToday(kept: LinePrice, today: LinePrice): string[] {
  if (sameAmount(kept.unitPrice, today.unitPrice) && sameAmount(kept.discount, today.discount)) return [];
  const price = formatAriary(today.unitPrice);
  return [`Catalogue actuel : ${price}, remise ${discountSign(today.discount)} % (non appliqués à cette ligne).`];
}

const packageToday = (colis: ShownPackage | null, unitsToday: number | null): string[] =>
  colis && unitsToday !== null ? [packageChangedText(unitsToday, colis.unitsPerPackage)] : [];
