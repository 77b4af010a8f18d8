/* What a conversion reads besides its order. No read fails: what could not be read says why. */

import type { Client, DeliveryZone } from '../../client-records/clientRecord';
import { listOf } from '../../kit/reads/reads';
import { isFalse, isTrue, parseList, recordsOf } from '../../kit/reads/recordValues';
import type { Warehouse } from '../../kit/warehouses';
import type { MobileUser } from '../../link/session';
import { shareRunning } from '../../link/shareRunning';
import type { DocumentLine, Order } from '../../orders/orderRecord';
import { CHEMINS_REFERENCES, damagedList, referencesById, UNEXPECTED_ANSWER } from '../../orders/references';
import type { Bottle, Crate, Product, WarehouseStockRow } from '../../products/productRecord';
import { avecProduits, type ConversionAmounts, type ConversionReferences } from './conversionAmounts';
import type { CeilingsRead, ConversionCeilings } from './conversionCeilings';
import { packageSize, productIdOf } from './conversionLines';
import { avecDelai, lireDocument, texteErreur } from './conversionRequests';
import type { StockRead } from './conversionStock';

// ---------- Warehouses ----------

export type WarehousesRead = { ok: true; entrepots: Warehouse[] } | { ok: false; cause: string };

export async function lireEntrepotsConversion(user: MobileUser | null): Promise<WarehousesRead> {
  try {
    return { ok: true, entrepots: entrepotsAutorises(listOf(await avecDelai('/warehouses')), user) };
  } catch (failure) {
    return { ok: false, cause: texteErreur(failure) };
  }
}

/** As soon as one warehouse has a list of users, whoever is on none delivers from nowhere. */
export function entrepotsAutorises(warehouses: readonly Warehouse[], user: MobileUser | null): Warehouse[] {
  const active = recordsOf<Warehouse>(warehouses).filter(({ deletedAt, isActive }) => !deletedAt && !isFalse(isActive));
  const usersOf = ({ assignedUserIds }: Warehouse) => parseList(assignedUserIds).map(String);
  const isFree = user?.role?.trim() === 'admin' || !user?.id || !active.some((warehouse) => usersOf(warehouse).length);
  return isFree ? active : active.filter((warehouse) => usersOf(warehouse).includes(String(user.id)));
}

export const entrepotParDefaut = (warehouses: readonly Warehouse[]): Warehouse | undefined => {
  const forGoods = warehouses.filter(({ isEmptyPackagingOnly }) => !isTrue(isEmptyPackagingOnly));
  return (
    warehouses.find(({ isPrimaryMerchandise }) => isTrue(isPrimaryMerchandise)) ??
    forGoods.find(({ isDefault }) => isTrue(isDefault)) ??
    forGoods[0] ??
    warehouses[0]
  );
};

// ---------- Stock ----------

/** One question for each product, all at once. */
export async function lireStockLignes(lines: readonly DocumentLine[]): Promise<StockRead> {
  const productIds = new Set(lines.map(productIdOf).filter(Boolean));
  try {
    const answers = await Promise.all(
      [...productIds].map(async (itemId) =>
        listOf<WarehouseStockRow>(
          await avecDelai('/warehouse_stock/query', { method: 'POST', body: { where: { itemId } } }),
        ),
      ),
    );
    return { etat: 'lu', lignes: answers.flat().filter(({ deletedAt }) => !deletedAt) };
  } catch (failure) {
    return { etat: 'illisible', cause: texteErreur(failure) };
  }
}

// ---------- What deposits and fee are worked out from ----------

export type ReferencesRead =
  | { etat: 'lu'; refs: ConversionReferences }
  /** `quoi`: what cannot be worked out. */
  | { etat: 'illisible'; quoi: 'frais' | 'consigne'; cause: string };

class Unreadable extends Error {
  constructor(
    readonly quoi: 'frais' | 'consigne',
    readonly reason: string,
  ) {
    super(reason);
  }
}

export async function lireReferencesBl(order: Order, lines: readonly DocumentLine[]): Promise<ReferencesRead> {
  try {
    return { etat: 'lu', refs: await readReferences(order, lines) };
  } catch (failure) {
    const { quoi, reason } = failure as Unreadable;
    return { etat: 'illisible', quoi, cause: reason };
  }
}

async function readReferences({ clientId }: Order, lines: readonly DocumentLine[]): Promise<ConversionReferences> {
  const lists = Promise.all([
    readList<Bottle>('consigne', CHEMINS_REFERENCES.bottles),
    readList<Crate>('consigne', CHEMINS_REFERENCES.crates),
    readList<DeliveryZone>('frais', CHEMINS_REFERENCES.zones),
  ]);
  const customer = clientId ? readRecord<Client>('frais', 'clients', String(clientId)) : null;
  const products = readProducts(
    'consigne',
    lines.filter(({ productId, product }) => productId && !product),
  );
  // Without a link all of them fail: the first in this order says why.
  await Promise.allSettled([lists, customer, products]);
  const [bouteilles, casiers, zones] = await lists;
  const client = await customer;
  const produits = await products;
  if (client?.deliveryFeeMode === 'per_package') {
    const loose = lines.filter((line) => packageSize(line) <= 1 && !produits.has(productIdOf(line)));
    for (const [id, product] of await readProducts('frais', loose)) produits.set(id, product);
  }
  const damaged = damagedList(avecProduits(lines, produits), client, { bottles: bouteilles, crates: casiers, zones });
  if (damaged) throw new Unreadable(damaged === 'zones' ? 'frais' : 'consigne', UNEXPECTED_ANSWER);
  return { bouteilles, casiers, zones, client, produits };
}

async function readList<Row extends { id: string }>(quoi: Unreadable['quoi'], path: string): Promise<Map<string, Row>> {
  try {
    return referencesById<Row>(listOf(await avecDelai(path)));
  } catch (failure) {
    throw new Unreadable(quoi, texteErreur(failure));
  }
}

async function readRecord<T extends { id: unknown }>(
  quoi: Unreadable['quoi'],
  table: string,
  id: string,
): Promise<T | null> {
  const read = await lireDocument<T>(table, id);
  if (read.status === 'error') throw new Unreadable(quoi, read.error);
  return read.status === 'found' ? read.doc : null;
}

async function readProducts(quoi: Unreadable['quoi'], lines: readonly DocumentLine[]) {
  const ids = [...new Set(lines.map(productIdOf).filter(Boolean))];
  const products = await Promise.all(ids.map((id) => readRecord<Product>(quoi, 'products', id)));
  return new Map(ids.map((id, index) => [id, products[index] ?? null]));
}

// ---------- Ceilings ----------

export interface CeilingsReader {
  lire(clientId: string, amounts: ConversionAmounts): Promise<CeilingsRead>;
}

/** Reads that ask the same at the same time share one request. */
export function lecteurPlafonds(): CeilingsReader {
  const share = shareRunning<CeilingsRead>();
  return {
    lire(clientId, { nu, emballage }) {
      const body = { clientId, orderMerchandiseAmount: nu, orderPackagingAmount: emballage };
      return share(JSON.stringify(body), async () => {
        try {
          const options = { method: 'POST', body };
          return { ok: true, info: await avecDelai<ConversionCeilings>('/_operations/client-ceilings', options) };
        } catch (failure) {
          return { ok: false, cause: texteErreur(failure) };
        }
      });
    },
  };
}
