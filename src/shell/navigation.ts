import type { IconName } from '../kit/icons';

/** A page of the bottom navigation. */
export interface NavItem {
  id: string;
  icon: IconName;
  /** The path that it opens. */
  to: string;
  label: string;
  /** The right that its pages need; without one they are for every signed-in user. */
  permission?: string;
  /** The paths that belong to it, with everything below them. */
  prefixes: string[];
}

/** The test of one right: `can` of rights.ts. */
type Can = (right: string) => boolean;

/** The first part of each page's path, with its right, in the order of the bottom navigation. */
const ITEMS = {
  'tableau-de-bord': { icon: 'dashboard', label: 'Tableau de bord', permission: 'nav:dashboard' },
  bordereaux: { icon: 'slips', label: 'Bordereaux', permission: 'nav:settlements' },
  encaissements: { icon: 'receipts', label: 'Encaissements', permission: 'settlements:payment' },
  tresorerie: { icon: 'treasury', label: 'Caisse', permission: 'nav:treasury' },
  clients: { icon: 'clients', label: 'Clients', permission: 'nav:clients' },
  produits: { icon: 'products', label: 'Produits', permission: 'nav:products' },
  livraisons: { icon: 'deliveries', label: 'Livraisons', permission: 'nav:deliveries' },
  inventaire: { icon: 'inventory', label: 'Inventaire', permission: 'warehouses:inventory_mobile' },
  casse: { icon: 'breakage', label: 'Casse', permission: 'warehouses:casse_mobile' },
  fournisseurs: { icon: 'suppliers', label: 'Fournisseurs', permission: 'nav:suppliers' },
  employes: { icon: 'employees', label: 'Employés', permission: 'nav:employees' },
  profil: { icon: 'profile', label: 'Profil', permission: undefined },
} satisfies Record<string, Pick<NavItem, 'icon' | 'label' | 'permission'>>;

/** Pages without a button of their own: the item to which they belong, and the right that they need. */
const OTHER_SECTIONS = {
  'mouvements-stock': { item: 'produits', permission: 'movements:view' },
} satisfies Record<string, { item: keyof typeof ITEMS; permission: string }>;

type Section = keyof typeof ITEMS | keyof typeof OTHER_SECTIONS;

/** A page's path begins with a section, so that none is left without its right. */
export type PagePath = `/${Section}` | `/${Section}/${string}`;

export const NAV_ITEMS: readonly NavItem[] = Object.entries(ITEMS).map(([id, item]) => {
  const others = Object.entries(OTHER_SECTIONS).filter(([, other]) => other.item === id);
  return { ...item, id, to: `/${id}`, prefixes: [`/${id}`, ...others.map(([section]) => `/${section}`)] };
});

/** Where a user starts when he may. */
const PAGE_ACCUEIL = '/bordereaux';

const cheminSous = (path: string, prefix: string): boolean => path === prefix || path.startsWith(`${prefix}/`);

export const navItemDeChemin = (path: string): NavItem | null =>
  NAV_ITEMS.find((item) => item.prefixes.some((prefix) => cheminSous(path, prefix))) ?? null;

export const navItemsAutorises = (can: Can): NavItem[] =>
  NAV_ITEMS.filter(({ permission }) => !permission || can(permission));

export function routeAutorisee(path: string, can: Can): boolean {
  const [, other] = Object.entries(OTHER_SECTIONS).find(([section]) => cheminSous(path, `/${section}`)) ?? [];
  const right = (other ?? navItemDeChemin(path))?.permission;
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
): 'stay' | 'back' | 'replace' | 'open' {
  if (path === to) return 'stay';
  if (to === home || prefixes.some((prefix) => cheminSous(path, prefix))) {
    return previous === to ? 'back' : 'replace';
  }
  return path === home ? 'open' : 'replace';
}
