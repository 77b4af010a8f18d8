/** Which customers the list shows. */

import { clientWarehouseIds } from '../client-records/clientMatching';
import { type Client, entrepotsVisibles, seesEveryWarehouse } from '../client-records/clientRecord';
import type { IconName } from '../kit/icons';
import { sortByName } from '../kit/lists/nameOrder';
import { normaliserRecherche } from '../kit/lists/search';
import { parseList } from '../kit/reads/recordValues';
import { remembered } from '../kit/remembered';
import { platform } from '../link/platform';
import { safely } from '../link/safely';
import type { MobileUser } from '../link/session';
import { offeredWarehouses } from './clientForm';
import type { ClientChoices } from './clientReads';

/** The empty text stands for all. */
export interface ClientFilters {
  warehouseId: string;
  zoneId: string;
  categoryId: string;
  status: ClientStatusFilter;
}

export type ClientStatusFilter = 'active' | 'all' | 'inactive';

export const CLIENT_STATUS_OPTIONS: readonly { value: ClientStatusFilter; label: string; icon: IconName }[] = [
  { value: 'active', label: 'Actifs', icon: 'success' },
  { value: 'all', label: 'Tous', icon: 'show' },
  { value: 'inactive', label: 'Inactifs', icon: 'hide' },
];

export const NO_FILTERS: ClientFilters = { warehouseId: '', zoneId: '', categoryId: '', status: 'active' };

export const countFilters = ({ warehouseId, zoneId, categoryId, status }: ClientFilters): number =>
  [warehouseId, zoneId, categoryId, status !== 'active'].filter(Boolean).length;

// ---------- Kept for the session ----------

const KEY = 'zuvi.mobile.clients.filters';

export function readClientFilters(): ClientFilters {
  const stored = safely(() => JSON.parse(platform.session.read(KEY) ?? '{}')) as Partial<ClientFilters> | null;
  const text = (value: unknown) => (typeof value === 'string' ? value : '');
  return {
    warehouseId: text(stored?.warehouseId),
    zoneId: text(stored?.zoneId),
    categoryId: text(stored?.categoryId),
    status: CLIENT_STATUS_OPTIONS.find(({ value }) => value === stored?.status)?.value ?? NO_FILTERS.status,
  };
}

export const saveClientFilters = (filters: ClientFilters): void =>
  safely(() => platform.session.write(KEY, JSON.stringify(filters)));

// ---------- Filtering ----------

/** What the user may filter by, and whose customers he sees at all. */
export interface ClientView extends ClientChoices {
  /** Ids; null places no restriction. */
  seenWarehouses: readonly string[] | null;
}

export function clientView(choices: ClientChoices, user: MobileUser | null): ClientView {
  const warehouses = entrepotsVisibles(offeredWarehouses(choices.warehouses), user);
  const isFree = user !== null && seesEveryWarehouse(user);
  const own = [...parseList(user?.warehouseIds), ...warehouses.map(({ id }) => id)].map(String);
  return { ...choices, warehouses, seenWarehouses: isFree ? null : own };
}

interface ClientQuery {
  filters: ClientFilters;
  /** The active one: customers without a warehouse belong to each. */
  warehouseId: string | null;
  seenWarehouses: readonly string[] | null;
}

export function filterClients(
  clients: readonly Client[],
  { filters, warehouseId, seenWarehouses }: ClientQuery,
): readonly Client[] {
  const { status, zoneId, categoryId } = filters;
  return clients.filter((client) => {
    const own = clientWarehouseIds(client);
    return (
      (!seenWarehouses || own.some((id) => seenWarehouses.includes(id))) &&
      (!warehouseId || own.length === 0 || own.includes(warehouseId)) &&
      (status === 'all' || client.status === status) &&
      (!filters.warehouseId || own.includes(filters.warehouseId)) &&
      (!zoneId || client.deliveryZoneId === zoneId) &&
      (!categoryId || client.pricingCategoryId === categoryId)
    );
  });
}

export function searchClients(clients: readonly Client[], search: string): readonly Client[] {
  const query = normaliserRecherche(search.trim());
  return query ? clients.filter((client) => searchedText(client).includes(query)) : clients;
}

/** What the search looks into, once for each customer: a letter goes through thousands of them. */
const searchedText = remembered(({ name, email, phone, id }: Client) =>
  normaliserRecherche([name, email, phone, id].join('\n')),
);

/** Before the first letter is typed, which would otherwise wait for it. */
export const prepareSearch = (clients: readonly Client[]): void => clients.forEach(searchedText);

/** Thousands of names take a slow phone time: an unchanged list is not sorted again. */
export const clientsByName = remembered((clients: readonly Client[]): readonly Client[] =>
  sortByName(clients, ({ name }) => name),
);

/** The list with this customer as he is now. */
export const withClient = (clients: readonly Client[], client: Client): readonly Client[] =>
  clientsByName([...clients.filter(({ id }) => id !== client.id), client]);
