/** Whether the supplier's price can be changed from a line of an order, and what the user is told about it. */
import { formatAriary } from '../../kit/formats';
import type { DocumentLine } from '../../orders/orderRecord';
import { discountText } from '../purchaseTotals';
import type { LineStanding } from './closedLines';
import { labelWithUnits } from './lineCommands';
import { frozenPackagingView, type Lines, lineDiscountsOf, linesForPackaging, productIdOf } from './orderLines';
import { findPackaging, type SupplierCatalog } from './supplierCatalogue';

/** What the supplier has recorded for the article of a line, in its package or by the unit. */
export interface PriceRecord {
  /** 0 for a package that has none of its own. */
  price: number;
  discount: number;
  /** Of the package; none by the unit. */
  label: string | null;
  pkgId: string | null;
}

export function priceRecordOf(line: DocumentLine, catalog: SupplierCatalog): PriceRecord | null {
  const entry = catalog.get(productIdOf(line));
  if (!entry) return null;
  if (!line.supplierPackagingId) {
    return { price: entry.purchasePrice, discount: entry.discount, label: null, pkgId: null };
  }
  const packaging = findPackaging(catalog, productIdOf(line), line.supplierPackagingId);
  return (
    packaging && {
      price: packaging.purchasePrice,
      discount: packaging.discount,
      label: labelWithUnits(packaging),
      pkgId: packaging.id,
    }
  );
}

/** The lines that a new price is applied to. */
export const pricedLines = (lines: Lines, line: DocumentLine): Lines =>
  linesForPackaging(lines, productIdOf(line), line.supplierPackagingId);

export interface PriceOffer {
  rec: PriceRecord;
  /** So many lines of the order take the new price. */
  count: number;
  /** Theirs, in words. */
  lineDiscounts: string;
}

/** The package holds other units today than on the line: its price is none for the line. */
interface ChangedPackage {
  aujourdhui: number;
  ligne: number;
  /** The line can be removed, and the article be added again. */
  retirable: boolean;
}

export type PriceChange = { offer: PriceOffer } | { changed: ChangedPackage } | null;

/** For users who may change prices, once the catalogue was read. */
export function priceChangeOf(
  line: DocumentLine,
  lines: Lines,
  catalog: SupplierCatalog,
  standing: LineStanding | undefined,
): PriceChange {
  const packaging = findPackaging(catalog, productIdOf(line), line.supplierPackagingId);
  const { colis, autresUnites } = frozenPackagingView(line, packaging);
  if (colis && autresUnites !== null) {
    const retirable = !standing?.frozen && !standing?.state;
    return { changed: { aujourdhui: autresUnites, ligne: colis.unitsPerPackage, retirable } };
  }
  const rec = priceRecordOf(line, catalog);
  if (!rec) return null;
  const priced = pricedLines(lines, line);
  const lineDiscounts = lineDiscountsOf(priced).map(discountText).join(', ');
  return { offer: { rec, count: priced.length, lineDiscounts } };
}

// ---------- Texts ----------

interface Recorded {
  supplier: string;
  rec: PriceRecord;
  before: number;
  after: number;
  lines: number;
  unchanged: boolean;
}

export function priceSavedText({ supplier, rec, before, after, lines, unchanged }: Recorded): string {
  const price = formatAriary(after);
  const text = unchanged
    ? rec.pkgId
      ? `Prix inchangé : ${price} est déjà le prix enregistré chez « ${supplier} » ; ${lines} ligne(s) de ce colis du bon alignée(s) sur ce prix.`
      : `Prix inchangé : ${price} est déjà le prix enregistré chez « ${supplier} » ; ${lines} ligne(s) de cet article à l’unité du bon alignée(s) sur ce prix.`
    : `Prix d’achat enregistré chez « ${supplier} » : ${formatAriary(before)} → ${price} ; ${lines} ligne(s) du bon recalculée(s).`;
  return `${text}\nLa remise de chaque ligne du bon est gardée.`;
}

/** Under the refusal of the server computer. */
export const priceRereadText = (price: number): string =>
  `Le prix enregistré chez le fournisseur a été relu (${formatAriary(price)}) : vérifiez-le puis recommencez.`;

export const priceNotRereadText = (reason: string): string =>
  `Le prix enregistré n’a pas pu être relu (${reason}) : appuyez de nouveau sur « Enregistrer le prix » pour le relire (votre saisie est gardée).`;
