import { useEffect, useState } from 'react';
import { apiRequest } from '../link/apiRequest';
import { currentUser, getWarehouseId, leaveWarehouse, setWarehouseId, signInNumber } from '../link/session';
import { shareRunning } from '../link/shareRunning';
import { pageCache, restartApplication } from './reads/caches';
import { listOf } from './reads/reads';

/** A warehouse as the server lists it. Flags may arrive as 1 or "1": read them with `isTrue`. */
export interface Warehouse {
  id: string;
  name: string;
  code?: string;
  address?: string | null;
  isActive?: unknown;
  isDefault?: unknown;
  isPrimaryMerchandise?: unknown;
  isPrimaryEmptyPackaging?: unknown;
  isEmptyPackagingOnly?: unknown;
  posEnabled?: unknown;
  /** These two lists may arrive as their JSON text: read them with `parseList`. */
  assignedUserIds?: unknown;
  allowedPricingCategoryIds?: unknown;
  defaultPricingCategoryId?: string | null;
  deletedAt?: string | null;
}

export interface WarehouseState {
  /** The active warehouse, fixed when the component first renders. */
  warehouseId: string | null;
  currentWarehouse: Warehouse | null;
  /** "—" until the list is read. */
  currentWarehouseName: string;
  /** Every warehouse of the business, deleted and inactive ones included. */
  allWarehouses: Warehouse[];
  /** Null places no restriction. */
  allowedWarehouseIds: string[] | null;
  canSwitchWarehouse: boolean;
  changeWarehouse: () => void;
}

const warehouses = pageCache<Warehouse[]>('entrepots', 'otherServer');
const NONE: Warehouse[] = [];

/** As they were read last, for whoever cannot read them now. */
export const knownWarehouses = (): Warehouse[] => warehouses.read() ?? NONE;

export function useWarehouse(): WarehouseState {
  const [warehouseId] = useState(activeWarehouse);
  const [allWarehouses, setAllWarehouses] = useState(knownWarehouses);

  useEffect(() => {
    // It may have come since this was drawn.
    const known = warehouses.read();
    if (known) return setAllWarehouses(known);
    let present = true;
    readWarehouses().then(
      (list) => present && setAllWarehouses(list),
      () => {}, // The pages work without the names; the next page asks again.
    );
    return () => {
      present = false;
    };
  }, []);

  const currentWarehouse = allWarehouses.find(({ id }) => String(id) === warehouseId) ?? null;
  return {
    warehouseId,
    currentWarehouse,
    currentWarehouseName: currentWarehouse?.name || '—',
    allWarehouses,
    allowedWarehouseIds: allowedWarehouseIds(),
    canSwitchWarehouse: peutChangerEntrepot(),
    changeWarehouse,
  };
}

/** The warehouses that the signed-in user may work in; null places no restriction. */
export function allowedWarehouseIds(): string[] | null {
  const user = currentUser();
  if (!user || user.role === 'admin' || !Array.isArray(user.warehouseIds)) return null;
  return user.warehouseIds.length > 0 ? user.warehouseIds.map(String) : null;
}

export function peutChangerEntrepot(): boolean {
  const allowed = allowedWarehouseIds();
  return allowed === null || allowed.length > 1;
}

/** The name of a warehouse, or its id as long as the list is not read. */
export function nomEntrepot(id: string | null | undefined): string {
  if (!id) return '—';
  return warehouses.read()?.find((warehouse) => String(warehouse.id) === String(id))?.name || String(id);
}

/**
 * The stored warehouse, or the first allowed one, stored in its place. Where none is stored, the user is about to choose:
 * a page can still be drawn before the application starts again for it.
 */
function activeWarehouse(): string | null {
  const stored = getWarehouseId();
  const allowed = allowedWarehouseIds();
  if (!allowed || (stored && allowed.includes(stored))) return stored;
  if (stored) setWarehouseId(allowed[0]);
  return allowed[0] ?? null;
}

const shareRead = shareRunning<Warehouse[]>();

/** Reads the list anew; every page has it from then on. */
export function readWarehouses(): Promise<Warehouse[]> {
  return shareRead(String(signInNumber()), () => warehouses.keep(apiRequest('/warehouses').then(listOf<Warehouse>)));
}

/**
 * A warehouse that was deleted after it was chosen is forgotten: true when the user has to choose another one. As long as
 * the list cannot be read, it stays.
 */
export async function forgetDeletedWarehouse(): Promise<boolean> {
  const list = await readWarehouses().catch(() => []);
  const active = getWarehouseId();
  const exists = list.some(({ id, deletedAt }) => String(id) === active && !deletedAt);
  if (!active || exists || list.length === 0) return false;
  setWarehouseId(null);
  return true;
}

/** The application starts again, so that no page keeps anything of the former warehouse, and asks for another one. */
function changeWarehouse(): void {
  if (!peutChangerEntrepot()) return;
  leaveWarehouse();
  restartApplication();
}
