import { clientWarehouseIds } from '../client-records/clientMatching';
import type { Client } from '../client-records/clientRecord';

/** The customers served in the active warehouse, in the order in which they came. Without one, all of them. */
export function clientsOfWarehouse(clients: readonly Client[], warehouseId: string | null): readonly Client[] {
  if (!warehouseId) return clients;
  return clients.filter((client) => {
    const ids = clientWarehouseIds(client);
    return ids.length > 0 ? ids.includes(warehouseId) : !client.warehouseId || client.warehouseId === warehouseId;
  });
}

/** Those whose name or telephone contains the text. */
export function searchClients(clients: readonly Client[], search: string): readonly Client[] {
  const text = search.trim().toLowerCase();
  if (!text) return clients;
  return clients.filter(({ name, phone }) => [name, phone].some((field) => field?.toLowerCase().includes(text)));
}
