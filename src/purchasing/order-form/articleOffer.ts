/** Which articles of a supplier are offered for an order, and which are set aside. */

import { articleTest, type FamilyHeading, searchArticles } from '../../products/article-search/searchArticles';
import { estOuvertAchat, type PlanAchat } from '../../products/colisAchatParDefaut';
import type { FamilyNames } from '../../products/families';
import type { Product } from '../../products/productRecord';
import type { PurchaseReferences } from '../order-lines/purchaseReferences';

export interface ArticleOffer {
  open: readonly Product[];
  /** Closed for purchase in the warehouse of the order; none while that is unknown. */
  closed: readonly Product[];
}

export function articleOffer(
  { activeProducts, catalog, loading }: PurchaseReferences,
  plan: PlanAchat,
  warehouseId: string | null,
): ArticleOffer {
  const sold = activeProducts.filter(({ id }) => catalog.has(id));
  const isKnown = plan !== null && warehouseId !== null && !loading;
  return {
    open: sold.filter(({ id }) => estOuvertAchat(plan, id)),
    closed: isKnown ? sold.filter(({ id }) => !estOuvertAchat(plan, id)) : [],
  };
}

/** A row of the search: a family, one of its articles, or an article that is set aside. */
export type OfferRow = FamilyHeading | { product: Product; isClosed?: boolean };

const SHOWN_CLOSED = 20;

/** The closed articles follow when they were looked for. */
export function searchOffer(
  { open, closed }: ArticleOffer,
  search: string,
  families: Pick<FamilyNames, 'matches' | 'labelOf'>,
): OfferRow[] {
  const rows: OfferRow[] = searchArticles(open, search, families);
  if (!search.trim()) return rows;
  const shown = closed.filter(articleTest(search, families.matches)).slice(0, SHOWN_CLOSED);
  if (shown.length === 0) return rows;
  const heading = { family: 'Écartés de l’achat', count: shown.length };
  return [...rows, heading, ...shown.map((product) => ({ product, isClosed: true }))];
}
