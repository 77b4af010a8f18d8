import type { IconName } from '../kit/icons';
import { nameOrder, sortByName } from '../kit/lists/nameOrder';
import { listOf } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';
import type { Bottle, Crate, Product } from '../products/productRecord';
import type { ItemType } from './movements/movementKinds';
import type { FollowedItem } from './movements/useMovements';

/** What can lie in a warehouse, by kind. */
export const ITEM_TYPES: Record<ItemType, { label: string; icon: IconName }> = {
  product: { label: 'Produit', icon: 'products' },
  bottle: { label: 'Bouteille', icon: 'packaging' },
  crate: { label: 'Casier', icon: 'crate' },
};

export type ItemTypeTab = ItemType | 'all';

export const ITEM_TYPE_TABS: readonly { value: ItemTypeTab; label: string }[] = [
  { value: 'all', label: 'Tous' },
  { value: 'product', label: 'Produits' },
  { value: 'bottle', label: 'Bouteilles' },
  { value: 'crate', label: 'Casiers' },
];

export interface ItemCatalogue {
  /** In the order of their names. */
  items: readonly FollowedItem[];
  counts: Record<ItemType, number>;
}

/** All articles, bottles and crates, read together. */
export async function readItems(): Promise<ItemCatalogue> {
  const answers = Promise.all(['/products', '/bottles', '/crates'].map((path) => apiRequest<unknown>(path)));
  nameOrder();
  const [products, bottles, crates] = await answers;
  const all = [
    ...itemsOf<Product>('product', products, ({ name }) => name),
    ...itemsOf<Bottle>('bottle', bottles, ({ designation }) => designation),
    ...itemsOf<Crate>('crate', crates, ({ designation }) => designation),
  ];
  const count = (wanted: ItemType) => all.filter(({ type }) => type === wanted).length;
  return {
    items: sortByName(all, ({ name }) => name),
    counts: { product: count('product'), bottle: count('bottle'), crate: count('crate') },
  };
}

const itemsOf = <Row extends { id: string }>(
  type: ItemType,
  rows: unknown,
  nameOf: (row: Row) => string | undefined,
): FollowedItem[] =>
  listOf<Row>(rows).flatMap((row) => (row.id ? [{ id: row.id, type, name: nameOf(row) || String(row.id) }] : []));
