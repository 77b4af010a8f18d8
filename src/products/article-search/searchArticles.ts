import { nameOrder } from '../../kit/lists/nameOrder';
import type { FamilyNames } from '../families';
import type { Product } from '../productRecord';

export interface FamilyHeading {
  family: string;
  /** How many of its articles were found. */
  count: number;
}

/** A row of the results: a family, then its articles. */
export type ResultRow = FamilyHeading | { product: Product };

/** The articles that the text finds by name, search code or family, under their families. */
export function searchArticles(
  products: readonly Product[],
  search: string,
  { matches, labelOf }: Pick<FamilyNames, 'matches' | 'labelOf'>,
): ResultRow[] {
  const isFound = articleTest(search, matches);
  const groups = new Map<string, Product[]>();
  for (const product of products) {
    if (!isFound(product)) continue;
    const family = labelOf(product.category) || 'Autres';
    const group = groups.get(family);
    if (group) group.push(product);
    else groups.set(family, [product]);
  }
  return [...groups.keys()].sort(nameOrder().compare).flatMap((family) => {
    const found = groups.get(family)!;
    return [{ family, count: found.length }, ...found.map((product) => ({ product }))];
  });
}

/** Whether the text finds an article. Accents count, except in the names of families. */
export function articleTest(search: string, matches: FamilyNames['matches']): (product: Product) => boolean {
  const text = search.trim().toLowerCase();
  const contains = (field: string | null | undefined) =>
    String(field ?? '')
      .toLowerCase()
      .includes(text);
  return ({ name, searchCode, category }) => !text || contains(name) || contains(searchCode) || matches(category, text);
}

/** The family of a row; none without any. */
export function headingAt(rows: readonly (FamilyHeading | object)[], row: number): FamilyHeading | undefined {
  for (let above = Math.min(row, rows.length - 1); above >= 0; above--) {
    const candidate = rows[above]!;
    if ('family' in candidate) return candidate;
  }
  return undefined;
}
