import { nameOrder } from '../kit/nameOrder';
import type { FamilyNames } from '../products/families';
import type { Product } from '../products/productRecord';

/** A row of the results: the family that follows, or one of its articles. */
export type ResultRow = { family: string; count: number } | { product: Product };

/** The articles that the text finds by name, search code or family, under their families. */
export function searchArticles(
  products: readonly Product[],
  search: string,
  { matches, labelOf }: Pick<FamilyNames, 'matches' | 'labelOf'>,
): ResultRow[] {
  const text = search.trim().toLowerCase();
  const contains = (field: string | null | undefined) =>
    String(field ?? '')
      .toLowerCase()
      .includes(text);
  const groups = new Map<string, Product[]>();
  for (const product of products) {
    const { name, searchCode, category } = product;
    if (text && !contains(name) && !contains(searchCode) && !matches(category, text)) continue;
    const family = labelOf(category) || 'Autres';
    const group = groups.get(family);
    if (group) group.push(product);
    else groups.set(family, [product]);
  }
  return [...groups.keys()].sort(nameOrder().compare).flatMap((family) => {
    const found = groups.get(family)!;
    return [{ family, count: found.length }, ...found.map((product) => ({ product }))];
  });
}
