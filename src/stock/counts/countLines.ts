import { searchIn } from '../../kit/lists/search';
import type { Crate, Product } from '../../products/productRecord';
import { writeSigned } from '../typedNumber';
import type { LigneInventaire, PaniersEnAttente } from './comptageApi';

export type CountTab = 'a_compter' | 'comptes' | 'tous';

/** What the page shows of a fiche's lines. */
export interface CountFilter {
  tab: CountTab;
  search: string;
}

/** 0 is a count. */
export const ligneComptee = ({ countedQuantity, ecartSaisi }: LigneInventaire): boolean =>
  isGiven(countedQuantity) || isGiven(ecartSaisi);

export function compterLignes(lines: readonly LigneInventaire[]): Record<CountTab, number> {
  const comptes = lines.filter(ligneComptee).length;
  return { a_compter: lines.length - comptes, comptes, tous: lines.length };
}

export function filtrerLignes(
  lines: readonly LigneInventaire[],
  { tab, search }: CountFilter,
): readonly LigneInventaire[] {
  const ofTab = lines.filter((line) => tab === 'tous' || ligneComptee(line) === (tab === 'comptes'));
  return searchIn(ofTab, search, ({ itemName, itemCode }) => [itemName, itemCode]);
}

/** Whether this user sees stock: the server computer leaves it out for all others. */
export const stockVisible = (lines: readonly LigneInventaire[]): boolean =>
  lines.some(({ systemQuantity }) => isGiven(systemQuantity));

/** Units in a full crate of the product. Nothing where a crate holds one, or its size is not known. */
export function tailleColis(product: Product | undefined, crates: readonly Crate[]): number | undefined {
  if (!product?.saleCrateId) return undefined;
  const capacity = Number(crates.find(({ id }) => String(id) === String(product.saleCrateId))?.capacity);
  return Number.isFinite(capacity) && capacity > 1 ? capacity : undefined;
}

/** What stands at the end of a line's card. */
export function affichageComptage(line: LigneInventaire): { texte: string; ecart: boolean } | undefined {
  const { countedQuantity, ecartSaisi } = line;
  if (isGiven(ecartSaisi)) return { texte: writeGap(ecartSaisi), ecart: true };
  return isGiven(countedQuantity) ? { texte: String(countedQuantity), ecart: false } : undefined;
}

/** "+4", "−3", "0". */
export const writeGap = (gap: number): string => (gap > 0 ? `+${gap}` : writeSigned(gap));

export const totalPaniers = (baskets: PaniersEnAttente | null | undefined): number =>
  (baskets?.articles ?? 0) + (baskets?.casiers ?? 0) + (baskets?.vides ?? 0);

/** Puts changed lines into their places. Those that are not on the page stay away: they came after it was read. */
export function replaceLines(
  lines: readonly LigneInventaire[],
  changed: readonly LigneInventaire[],
): readonly LigneInventaire[] {
  if (changed.length === 0) return lines;
  const byId = new Map(changed.map((line) => [String(line.id), line]));
  return lines.map((line) => byId.get(String(line.id)) ?? line);
}

/**
 * The line to count after this one: the first that followed it on the page and still passes the filter. A colleague may
 * have counted the very next one meanwhile.
 */
export function lineAfter(
  id: string,
  shownBefore: readonly LigneInventaire[],
  shownNow: readonly LigneInventaire[],
): LigneInventaire | undefined {
  const rank = shownBefore.findIndex((line) => line.id === id);
  if (rank < 0) return undefined;
  const still = new Map(shownNow.map((line) => [line.id, line]));
  const next = shownBefore.slice(rank + 1).find((line) => still.has(line.id));
  return next && still.get(next.id);
}

const isGiven = (value: number | null | undefined): value is number => value !== null && value !== undefined;
