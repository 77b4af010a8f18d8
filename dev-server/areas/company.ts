import type { Office, User } from '../area';
import type { Row } from '../table';

export interface Warehouse extends Row {
  name: string;
  code: string;
  address?: string;
  /** Older rows hold 1 and 0, or nothing. */
  isActive?: boolean | 0 | 1;
  isDefault?: boolean;
  isPrimaryMerchandise?: boolean;
  isPrimaryEmptyPackaging?: boolean;
  isEmptyPackagingOnly?: boolean;
  posEnabled?: boolean;
  assignedUserIds: readonly string[];
  /** Older rows hold the list as JSON text. */
  allowedPricingCategoryIds: readonly string[] | string;
  defaultPricingCategoryId?: string | null;
}

/** The people, the places and the settings of the business. */
export function company({ collection, time }: Office) {
  const users = collection<User>('users');
  for (const [username, fullName, role, warehouseIds, modules] of SIGN_INS) {
    users.insert({ id: `U-${username}`, username, fullName, role, warehouseIds, modules, isActive: true });
  }

  const former = { username: 'ancien', fullName: 'Rado Randriamalala', role: 'cashier', warehouseIds: ['3'] };
  users.insert({ id: 'U-ancien', ...former, modules: null, isActive: false });

  const warehouses = collection<Warehouse>('warehouses');
  for (const warehouse of WAREHOUSES) {
    warehouses.insert({ assignedUserIds: [], allowedPricingCategoryIds: [], ...warehouse });
  }
  warehouses.update('8', { deletedAt: time(40) });

  const settings = collection('settings');
  settings.insert({
    id: 'company',
    name: 'Boissons du Lac',
    address: 'Lot II F 24, Ankorondrano, Antananarivo',
    phone: '+261 34 00 000 00',
    email: 'bureau@boissons-du-lac.example',
    nif: '3000123456',
    stat: '46301 11 2019 0 10234',
    rcs: '2019 B 00345',
    roundingEnabled: 1,
    roundDownBelow: 50,
    roundUpFrom: 51,
    roundAutoBelow: 250,
  });
  settings.insert({ id: 'settlementSplitRuleSince', value: time(60) });
}

const KEEPER_RIGHTS = ['nav:products', 'movements:view', 'warehouses:inventory_mobile', 'warehouses:casse_mobile'];
const SEES_STOCK = 'warehouses:inventory_view_stock';

/** User name, full name, role, warehouses, and own list of rights: each opens another road through the application. */
export const SIGN_INS: readonly [string, string, string, string[], string[] | null][] = [
  ['admin', 'Lova Kintana', 'admin', [], null],
  // The blank is in the stored role: older server computers left it there.
  ['chef', 'Toky Masoandrobe', 'manager ', ['3', '5'], null],
  ['caisse', 'Mirana Lalankely', 'cashier', ['3'], null],
  ['recouvre', 'Hery Tsaratany', 'recouvreur', [], null],
  ['pdv', 'Fara Rivotsoa', 'responsable_pdv', ['3', '4'], null],
  ['lecteur', 'Njaka Volobe', 'viewer', [], null],
  ['vides', 'Lala Ravelojaona', 'magasinier_emballage', ['5', '9'], null],
  ['liste', 'Tiana Raharison', 'viewer', [], ['nav:products']],
  ['casiers', 'Solo Rabemanantsoa', 'viewer', [], ['nav:products', 'products:manage_crates']],
  ['comptage', 'Haja Andrianjaka', 'magasinier_marchandise', ['3', '4'], KEEPER_RIGHTS],
  ['comptage2', 'Noro Rakotovao', 'magasinier_marchandise', ['3', '4'], [...KEEPER_RIGHTS, SEES_STOCK]],
  ['inconnu', 'Zo Andrianarisoa', 'autre', [], null],
];

const WAREHOUSES: readonly (Pick<Warehouse, 'id' | 'name' | 'code'> & Partial<Warehouse>)[] = [
  {
    id: '3',
    name: 'Dépôt Ambatofisaka',
    code: 'DA',
    address: 'Ambatofisaka-Nord',
    isActive: true,
    isDefault: true,
    isPrimaryMerchandise: true,
    posEnabled: true,
    // Whoever delivers has to be on a list as soon as one warehouse has one.
    assignedUserIds: ['U-chef', 'U-caisse', 'U-recouvre', 'U-pdv'],
    allowedPricingCategoryIds: ['TG', 'TS', 'TD'],
  },
  {
    id: '4',
    name: 'PDV Tsarafandry',
    code: 'PT',
    address: 'Tsarafandry',
    isActive: true,
    posEnabled: true,
    assignedUserIds: ['U-pdv'],
    allowedPricingCategoryIds: '["TD"]',
    defaultPricingCategoryId: 'TD',
  },
  {
    id: '5',
    name: 'Vides Anosizato',
    code: 'VA',
    address: 'Route digue, Anosizato',
    isActive: 1,
    isPrimaryEmptyPackaging: true,
    isEmptyPackagingOnly: true,
  },
  { id: '6', name: 'Dépôt Itaosy', code: 'IT1', address: 'Itaosy, près du marché', isActive: true },
  { id: '7', name: 'Dépôt Itaosy', code: 'IT2' },
  { id: '8', name: 'Ancien dépôt', code: 'AD', isActive: true },
  { id: '9', name: 'Hangar Ivato', code: 'IV', isActive: 0 },
];
