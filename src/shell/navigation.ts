import type { RoleIcone } from '../kit/icones';

/** A page of the bottom navigation. */
export interface NavItem {
  id: string;
  icone: RoleIcone;
  /** The path that it opens. */
  to: string;
  label: string;
  /** The right that its pages need; without one they are for every signed-in user. */
  permission?: string;
  /** The paths that belong to it, with everything below them. */
  prefixes: string[];
}

/** The test of one right: `can` of droits.ts. */
type Can = (droit: string) => boolean;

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

function item(
  id: RoleIcone | 'tresorerie',
  label: string,
  permission?: string,
  autresPrefixes: string[] = [],
): NavItem {
  const to = `/${id}`;
  return { id, icone: id === 'tresorerie' ? 'caisse' : id, to, label, permission, prefixes: [to, ...autresPrefixes] };
}

/** Paths that need another right than the item to which they belong. */
const DROITS_ROUTES: readonly [prefix: string, droit: string][] = [['/mouvements-stock', 'movements:view']];

/** Where a user starts when he may. */
const PAGE_ACCUEIL = '/bordereaux';

export const cheminSous = (chemin: string, prefix: string): boolean =>
  chemin === prefix || chemin.startsWith(`${prefix}/`);

export const navItemDeChemin = (chemin: string): NavItem | null =>
  NAV_ITEMS.find((item) => item.prefixes.some((prefix) => cheminSous(chemin, prefix))) ?? null;

export const navItemsAutorises = (can: Can): NavItem[] =>
  NAV_ITEMS.filter(({ permission }) => !permission || can(permission));

export function routeAutorisee(chemin: string, can: Can): boolean {
  const [, propre] = DROITS_ROUTES.find(([prefix]) => cheminSous(chemin, prefix)) ?? [];
  const droit = propre ?? navItemDeChemin(chemin)?.permission;
  return !droit || can(droit);
}

export function pageParDefaut(can: Can): string {
  if (routeAutorisee(PAGE_ACCUEIL, can)) return PAGE_ACCUEIL;
  return navItemsAutorises(can)[0]?.to ?? '/profil';
}

const MAX_BOUTONS = 5;

/** The items that have a button of their own, and those that "Plus" lists. */
export function repartirItems(items: NavItem[]): { boutons: NavItem[]; autres: NavItem[] } {
  const place = items.length > MAX_BOUTONS ? MAX_BOUTONS - 1 : MAX_BOUTONS;
  return { boutons: items.slice(0, place), autres: items.slice(place) };
}

interface Position {
  chemin: string;
  /** The user's default page. */
  accueil: string;
  /** The page just behind the current one in the history. */
  precedente: string | null;
}

/**
 * How the bottom navigation reaches an item: the home page stays one step behind any other item's page, and going
 * from item to item piles nothing up.
 */
export function mouvementVers(
  { to, prefixes }: NavItem,
  { chemin, accueil, precedente }: Position,
): 'rester' | 'reculer' | 'remplacer' | 'ouvrir' {
  if (chemin === to) return 'rester';
  if (to === accueil || prefixes.some((prefix) => cheminSous(chemin, prefix))) {
    return precedente === to ? 'reculer' : 'remplacer';
  }
  return chemin === accueil ? 'ouvrir' : 'remplacer';
}
