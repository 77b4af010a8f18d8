/** Which customer a slip belongs to, and in which warehouses it is seen. */

import { parseList, recordsOf } from '../kit/reads/recordValues';
import { remembered } from '../kit/remembered';
import type { Client } from './clientRecord';

/** What a slip says of its customer. */
interface Customer {
  clientId?: string | null;
  clientName?: string | null;
}

/** A list of customers by id, as text, and by name. The first one wins where two have the same. */
export interface ClientIndex {
  byId: ReadonlyMap<unknown, Client>;
  byName: ReadonlyMap<string, Client>;
}

export const buildClientIndex = remembered((clients: readonly Client[]): ClientIndex => indexBy(clients, String));

/** By id, whether it is kept as number or as text; else by the exact name. */
export function findSlipClient(index: ClientIndex | null | undefined, slip: Customer): Client | undefined {
  return index ? find(index, slip, String) : undefined;
}

/** The same in a plain list, where ids have to be of one type. */
export function clientOfSlip(slip: Customer, clients: readonly Client[] | null | undefined): Client | undefined {
  if (!clients?.length) return undefined;
  return find(plainIndex(clients), slip, asIs);
}

/** The ids in `warehouseIds`: a list, its JSON text, or ids between commas. */
export const clientWarehouseIds = (client: Client | null | undefined): readonly string[] =>
  client ? warehousesOf(client) : [];

/** A slip is seen in its own warehouse, in those of its customer and in those of its documents. */
export function bordereauDansEntrepot(
  slip: Customer & { warehouseId?: string | null; documents?: unknown },
  clients: readonly Client[] | null | undefined,
  warehouseId: string | null | undefined,
): boolean {
  if (!warehouseId) return false;
  return (
    slip.warehouseId === warehouseId ||
    clientWarehouseIds(clientOfSlip(slip, clients)).includes(warehouseId) ||
    recordsOf<{ warehouseId?: unknown }>(parseList(slip.documents)).some(
      (document) => document.warehouseId === warehouseId,
    )
  );
}

const plainIndex = remembered((clients: readonly Client[]) => indexBy(clients, asIs));
const warehousesOf = remembered((client: Client) => readIds(client.warehouseIds));

type IdKey = (id: unknown) => unknown;
const asIs: IdKey = (id) => id;

function indexBy(clients: readonly Client[], idKey: IdKey): ClientIndex {
  const byId = new Map<unknown, Client>();
  const byName = new Map<string, Client>();
  for (const client of recordsOf<Client>(clients)) {
    if (client.id != null && !byId.has(idKey(client.id))) byId.set(idKey(client.id), client);
    if (client.name && !byName.has(client.name)) byName.set(client.name, client);
  }
  return { byId, byName };
}

const find = ({ byId, byName }: ClientIndex, { clientId, clientName }: Customer, idKey: IdKey): Client | undefined =>
  (clientId ? byId.get(idKey(clientId)) : undefined) ?? (clientName ? byName.get(clientName) : undefined);

function readIds(value: unknown): readonly string[] {
  if (Array.isArray(value)) return value.filter(Boolean).map(String);
  if (typeof value !== 'string') return [];
  const text = value.trim();
  try {
    const list: unknown = JSON.parse(text);
    if (Array.isArray(list)) return readIds(list);
  } catch {
    // Ids between commas are no JSON. What begins as a list is a damaged one.
    if (/^[[{]/.test(text)) return [];
  }
  return text
    .split(',')
    .map((id) => id.trim())
    .filter(Boolean);
}
