/**
 * A copy of the customer list on the phone, so that a cash receipt can be entered for a customer while the server
 * computer cannot be reached. It outlives sessions and restarts.
 */

import { sortByName } from '../kit/lists/nameOrder';
import { recordsOf, withTexts } from '../kit/reads/recordValues';
import { platform } from '../link/platform';
import { safely } from '../link/safely';
import { clientWarehouseIds } from './clientMatching';
import type { Client } from './clientRecord';

const KEY = 'zuvi.mobile.clientsDirectory';

interface ClientsDirectory {
  updatedAt: string;
  clients: readonly ClientDirectoryEntry[];
}

export interface ClientDirectoryEntry {
  id: string;
  name: string;
  address?: string;
  deliveryZoneId?: string;
  /** Only when the customer's warehouses came as a list. */
  warehouseIds?: readonly string[];
  status?: string;
}

/** Replaces the directory by a full customer list. One without a usable customer leaves it as it is. */
export function saveClientsDirectory(clients: readonly Client[]): void {
  const entries = recordsOf<Client>(clients)
    .filter(({ id, name }) => id && name)
    .map(toEntry);
  if (entries.length === 0) return;
  const directory: ClientsDirectory = { updatedAt: new Date(platform.now()).toISOString(), clients: entries };
  // A full storage keeps the previous directory.
  safely(() => platform.local.write(KEY, JSON.stringify(directory)));
}

/** The stored customers by name; none when nothing usable is stored. */
export function readClientsDirectory(): ClientDirectoryEntry[] {
  const stored: Partial<ClientsDirectory> | null = safely(() => JSON.parse(platform.local.read(KEY) ?? 'null'));
  return sortByName(withTexts(recordsOf<ClientDirectoryEntry>(stored?.clients)), ({ name }) => name);
}

/** The customers offered for a receipt that is entered without connection. */
export function clientsDirectoryForWarehouse({
  activeWarehouseId,
  unrestricted,
}: {
  activeWarehouseId?: string | null;
  unrestricted: boolean;
}): ClientDirectoryEntry[] {
  const warehouse = unrestricted ? null : activeWarehouseId;
  return readClientsDirectory().filter(({ address, deliveryZoneId, warehouseIds, status }) => {
    if (status === 'inactive') return false;
    // Entries of older versions hold nothing but the name.
    if (!address && !deliveryZoneId && !warehouseIds && !status) return true;
    if (!String(address ?? '').trim() && !deliveryZoneId) return false;
    return !warehouse || !warehouseIds?.length || warehouseIds.includes(warehouse);
  });
}

/** Fields without value are left out of the stored text. */
const toEntry = (client: Client): ClientDirectoryEntry => ({
  id: client.id,
  name: client.name,
  address: client.address || undefined,
  deliveryZoneId: client.deliveryZoneId || undefined,
  warehouseIds: Array.isArray(client.warehouseIds) ? clientWarehouseIds(client) : undefined,
  status: client.status || undefined,
});
