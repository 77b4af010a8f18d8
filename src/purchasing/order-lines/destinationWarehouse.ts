/** Which warehouse an order may be for, and what its user is told when the one he had is none of them. */
import { isFalse, isTrue } from '../../kit/reads/recordValues';
import type { Warehouse } from '../../kit/warehouses';

export interface DestinationOption {
  entrepot: Warehouse;
  /** Proposed to a new order. */
  defaut: boolean;
  /** The order's own, which is not offered otherwise. */
  actuelHorsListe: boolean;
}

export interface DestinationWarehousePlan {
  options: DestinationOption[];
  /** The empty text for none. */
  defautId: string;
  /** Those for empties, which are left out. */
  exclus: Warehouse[];
}

interface Choice {
  warehouses: readonly Warehouse[];
  /** Null places no restriction. */
  allowedIds: readonly string[] | null;
  currentId: string | null;
  /** The one in which the phone works. */
  activeId: string | null;
}

export function planDestinationWarehouses({
  warehouses,
  allowedIds,
  currentId,
  activeId,
}: Choice): DestinationWarehousePlan {
  const candidates = warehouses.filter(
    ({ id, deletedAt, isActive }) => !deletedAt && !isFalse(isActive) && (allowedIds?.includes(String(id)) ?? true),
  );
  const offered = candidates.filter((warehouse) => !isForEmpties(warehouse));
  const proposed =
    offered.find(({ id }) => String(id) === activeId) ??
    offered.find(({ isPrimaryMerchandise }) => isTrue(isPrimaryMerchandise)) ??
    offered.find(({ isDefault }) => isTrue(isDefault));
  const options = offered.map((entrepot) => ({ entrepot, defaut: entrepot === proposed, actuelHorsListe: false }));
  const current = findWarehouse(warehouses, currentId);
  if (current && !offered.includes(current))
    options.unshift({ entrepot: current, defaut: false, actuelHorsListe: true });
  return {
    options,
    defautId: proposed ? String(proposed.id) : '',
    exclus: candidates.filter((warehouse) => isForEmpties(warehouse) && warehouse !== current),
  };
}

export const findWarehouse = (
  warehouses: readonly Warehouse[],
  id: string | null | undefined,
): Warehouse | undefined => (id ? warehouses.find((warehouse) => String(warehouse.id) === id) : undefined);

export const isForEmpties = ({ isEmptyPackagingOnly }: Warehouse): boolean => isTrue(isEmptyPackagingOnly);

/** `id`: all that is known of a warehouse that is in no list. */
export const warehouseLabel = (warehouse: Warehouse | undefined, id: string | null = null): string =>
  warehouse?.name || warehouse?.code || String(warehouse?.id ?? id ?? '');

export function optionNote(
  { entrepot, defaut, actuelHorsListe }: DestinationOption,
  isNew: boolean,
): string | undefined {
  if (!actuelHorsListe) return defaut && isNew ? 'Proposé d’office pour un bon neuf' : undefined;
  if (isForEmpties(entrepot)) return 'Emballages vides uniquement — entrepôt actuel du bon';
  return isFalse(entrepot.isActive)
    ? 'Inactif — entrepôt actuel du bon'
    : 'Hors de vos entrepôts — entrepôt actuel du bon';
}

// ---------- A new order whose warehouse cannot stay ----------

export type WarehouseExclusion = 'absent' | 'inactif' | 'vides' | 'hors-compte';

/** Why a new order may not be for this warehouse, or null. */
export function exclusionOf({ options }: DestinationWarehousePlan, warehouseId: string): WarehouseExclusion | null {
  const option = options.find(({ entrepot }) => String(entrepot.id) === warehouseId);
  if (!option || option.entrepot.deletedAt) return 'absent';
  if (!option.actuelHorsListe) return null;
  if (isFalse(option.entrepot.isActive)) return 'inactif';
  return isForEmpties(option.entrepot) ? 'vides' : 'hors-compte';
}

const WAREHOUSE_EXCLUSION_TEXTS: Readonly<Record<WarehouseExclusion, (label: string) => string>> = {
  absent: (label) =>
    `L’entrepôt « ${label} » n’existe plus dans la liste des entrepôts : il n’est pas proposé pour un bon de commande.`,
  inactif: (label) => `L’entrepôt « ${label} » est inactif : il n’est pas proposé pour un bon de commande.`,
  vides: (label) =>
    `L’entrepôt « ${label} » est réservé aux emballages vides : il n’est pas proposé pour un bon de commande.`,
  'hors-compte': (label) =>
    `L’entrepôt « ${label} » n’est pas un de vos entrepôts : il n’est pas proposé pour un bon de commande.`,
};

/** `replacement`: the label of the warehouse put in its place, if any. */
export function warehouseReplacedNotice(label: string, reason: WarehouseExclusion, replacement: string): string {
  const text = WAREHOUSE_EXCLUSION_TEXTS[reason](label);
  return replacement
    ? `${text}\nEntrepôt posé à sa place : « ${replacement} ». Vérifiez-le avant d’enregistrer.`
    : `${text}\nChoisissez l’entrepôt destinataire avant d’enregistrer.`;
}
