import type { IconName } from '../kit/icons';

/** A page of the bottom navigation. */
export interface NavItem {
  id: string;
  icone: IconName;
  /** The path that it opens. */
  to: string;
  label: string;
  /** The right that its pages need; without one they are for every signed-in user. */
  permission?: string;
  /** The paths that belong to it, with everything below them. */
  prefixes: string[];
}

/** The test of one right: `can` of droits.ts. */
type Can = (right: string) => boolean;

/** In the order of the bottom navigation. */
export const NAV_ITEMS: readonly NavItem[] = [
  item('tableau-de-bord', 'Tableau de bord', 'nav:dashboard'),
  item('bordereaux', 'Bordereaux', 'nav:settlements'),
  item('encaissements', 'Encaissements', 'settlements:payment'),
  item('tresorerie', 'Caisse', 'nav:treasury'),
  item('clients', 'Clients', 'nav:clients'),
  item('produits', 'Produits', 'nav:products', ['/mouvements-stock']),
  item('livraisons', 'Livraisons', 'nav:deliveries'),
  item('inventaire', 'Inventaire', 'warehouses:inventory_mobile'),
  item('casse', 'Casse', 'warehouses:casse_mobile'),
  item('fournisseurs', 'Fournisseurs', 'nav:suppliers'),
  item('employes', 'Employés', 'nav:employees'),
  item('profil', 'Profil'),
];

function item(id: IconName | 'tresorerie', label: string, permission?: string, otherPrefixes: string[] = []): NavItem {
  const to = `/${id}`;
  return { id, icone: id === 'tresorerie' ? 'caisse' : id, to, label, permission, prefixes: [to, ...otherPrefixes] };
}

/** Paths that need another right than the item to which they belong. */
const DROITS_ROUTES: readonly [prefix: string, right: string][] = [['/mouvements-stock', 'movements:view']];

/** Where a user starts when he may. */
const PAGE_ACCUEIL = '/bordereaux';

export const cheminSous = (path: string, prefix: string): boolean => path === prefix || path.startsWith(`${prefix}/`);

export const navItemDeChemin = (path: string): NavItem | null =>
  NAV_ITEMS.find((item) => item.prefixes.some((prefix) => cheminSous(path, prefix))) ?? null;

export const navItemsAutorises = (can: Can): NavItem[] =>
  NAV_ITEMS.filter(({ permission }) => !permission || can(permission));

export function routeAutorisee(path: string, can: Can): boolean {
  const [, ownRight] = DROITS_ROUTES.find(([prefix]) => cheminSous(path, prefix)) ?? [];
  const right = ownRight ?? navItemDeChemin(path)?.permission;
  return !right || can(right);
}

export function pageParDefaut(can: Can): string {
  if (routeAutorisee(PAGE_ACCUEIL, can)) return PAGE_ACCUEIL;
  return navItemsAutorises(can)[0]?.to ?? '/profil';
}

const MAX_BUTTONS = 5;

/** The items that have a button of their own, and those that "Plus" lists. */
export function splitNavItems(items: NavItem[]): { buttons: NavItem[]; others: NavItem[] } {
  const place = items.length > MAX_BUTTONS ? MAX_BUTTONS - 1 : MAX_BUTTONS;
  return { buttons: items.slice(0, place), others: items.slice(place) };
}

interface Position {
  path: string;
  /** The user's default page. */
  home: string;
  /** The page just behind the current one in the history. */
  previous: string | null;
}

/**
 * How the bottom navigation reaches an item: the home page stays one step behind any other item's page, and going
 * from item to item piles nothing up.
 */
export function moveTo(
  { to, prefixes }: NavItem,
  { path, home, previous }: Position,
): 'rester' | 'reculer' | 'remplacer' | 'ouvrir' {
  if (path === to) return 'rester';
  if (to === home || prefixes.some((prefix) => cheminSous(path, prefix))) {
    return previous === to ? 'reculer' : 'remplacer';
  }
  return path === home ? 'ouvrir' : 'remplacer';
}
