/** What the pages of customers read. */

import type { Client, DeliveryZone } from '../client-records/clientRecord';
import { nameOrder } from '../kit/lists/nameOrder';
import { UNREADABLE_ANSWER } from '../kit/reads/erreurLecture';
import { listOf } from '../kit/reads/reads';
import { recordsOf, withTexts } from '../kit/reads/recordValues';
import { knownWarehouses, readWarehouses, type Warehouse } from '../kit/warehouses';
import { apiRequest } from '../link/apiRequest';
import { platform } from '../link/platform';
import type { PricingCategory } from '../products/productRecord';

/** Every customer of the business. An unchanged list is the very same object again. */
export async function readClients(unreadable = UNREADABLE_ANSWER): Promise<readonly Client[]> {
  const request = apiRequest<unknown>('/clients');
  platform.after(0, nameOrder);
  return listOf<Client>(await request, unreadable);
}

/** What a customer is given: where he is served, where he lives, what he pays. */
export interface ClientChoices {
  warehouses: readonly Warehouse[];
  zones: readonly DeliveryZone[];
  categories: readonly PricingCategory[];
}

export const NO_CHOICES: ClientChoices = { warehouses: [], zones: [], categories: [] };

/** Without deleted rows. Never fails: of what cannot be read there is nothing to choose. */
export async function readClientChoices(): Promise<ClientChoices> {
  const [warehouses, zones, categories] = await Promise.all([
    // A collector sees the customers of his warehouses: without these, he would be told that there are none.
    presentRows(readWarehouses().catch(knownWarehouses)),
    presentRows(apiRequest<DeliveryZone[]>('/delivery_zones')),
    presentRows(apiRequest<PricingCategory[]>('/pricing_categories')),
  ]);
  return { warehouses, zones, categories };
}

async function presentRows<Row extends { deletedAt?: unknown }>(reading: Promise<Row[]>): Promise<readonly Row[]> {
  const rows = withTexts(recordsOf<Row>(await reading.catch(() => [])));
  return rows.filter(({ deletedAt }) => !deletedAt);
}
