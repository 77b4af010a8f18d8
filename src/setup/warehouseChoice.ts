import { useEffect, useState } from 'react';
import { sortByName } from '../kit/lists/nameOrder';
import { useReloadOnReconnect } from '../kit/online';
import { isTrue } from '../kit/reads/recordValues';
import { useRead } from '../kit/reads/useRead';
import { useLatest } from '../kit/useLatest';
import { allowedWarehouseIds, readWarehouses, type Warehouse } from '../kit/warehouses';
import { platform } from '../link/platform';
import { currentUser, lastWarehouse, setWarehouseId } from '../link/session';

/** The warehouses among which a user chooses, by name. `allowed` null places no restriction. */
function selectableWarehouses(warehouses: Warehouse[], allowed: string[] | null): Warehouse[] {
  const selectable = warehouses
    .filter(({ id }) => !allowed || allowed.includes(String(id)))
    .filter(({ isActive, deletedAt }) => !deletedAt && (isActive == null || isTrue(isActive)));
  return sortByName(selectable, ({ name }) => name);
}

/** So that the user sees what was chosen, by him or for him, before the pages take its place. */
const CHOICE_VISIBLE_MS = 320;
const ONLY_ONE_VISIBLE_MS = 100;

/** Reads the user's warehouses, chooses the only one by itself, and calls back once one is stored. */
export function useWarehouseChoice(onSelected: () => void) {
  const { data, reading, error, refresh } = useRead({
    of: 'warehouses',
    read: async () => selectableWarehouses(await readWarehouses(), allowedWarehouseIds()),
    failure: 'Erreur de chargement',
  });
  const failure = reading ? null : error;
  useReloadOnReconnect(failure !== null, refresh);

  const [chosen, choose] = useState<Warehouse>();
  const selected = chosen ?? (data?.length === 1 ? data[0] : undefined);
  const visibleMs = chosen ? CHOICE_VISIBLE_MS : ONLY_ONE_VISIBLE_MS;
  const proceed = useLatest(onSelected);
  useEffect(() => {
    if (!selected) return;
    setWarehouseId(String(selected.id));
    return platform.after(visibleMs, () => proceed.current());
  }, [selected, visibleMs, proceed]);

  const user = currentUser();
  const left = user && lastWarehouse({ ...user, warehouseIds: allowedWarehouseIds() ?? [] });
  const goBack = () => {
    setWarehouseId(left);
    onSelected();
  };
  return { warehouses: data, failure, retry: refresh, chosen, choose, goBack: left ? goBack : undefined };
}
