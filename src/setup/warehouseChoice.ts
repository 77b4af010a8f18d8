import { useCallback, useEffect, useRef, useState } from 'react';
import { derniereLecture } from '../kit/derniereLecture';
import { useReloadOnReconnect } from '../kit/online';
import { isTrue } from '../kit/recordValues';
import { useLatest } from '../kit/useLatest';
import { allowedWarehouseIds, readWarehouses, type Warehouse } from '../kit/warehouses';
import { platform, type Stop } from '../link/platform';
import { setWarehouseId } from '../link/session';

/** The warehouses among which a user chooses, by name. `allowed` null places no restriction. */
export function selectableWarehouses(warehouses: Warehouse[], allowed: string[] | null): Warehouse[] {
  return warehouses
    .filter(({ id }) => !allowed || allowed.includes(String(id)))
    .filter(({ isActive, deletedAt }) => !deletedAt && (isActive == null || isTrue(isActive)))
    .sort((a, b) => String(a.name).localeCompare(String(b.name)));
}

export type ChoiceReading =
  { state: 'lecture' } | { state: 'echec'; message: string } | { state: 'lu'; warehouses: Warehouse[] };

/** So that the user sees what was chosen, by him or for him, before the pages take its place. */
const CHOICE_VISIBLE_MS = 320;
const ONLY_ONE_VISIBLE_MS = 100;

/** Reads the user's warehouses, chooses the only one by itself, and calls back once one is stored. */
export function useWarehouseChoice(userId: string | undefined, onSelected: () => void) {
  const [reading, setReading] = useState<ChoiceReading>({ state: 'lecture' });
  const [chosen, setChosen] = useState<Warehouse>();
  const [reads] = useState(derniereLecture);
  const leaving = useRef<Stop>(undefined);
  const proceed = useLatest(onSelected);

  const keep = useCallback(
    ({ id }: Warehouse, visibleMs: number) => {
      setWarehouseId(String(id));
      leaving.current?.();
      leaving.current = platform.after(visibleMs, () => proceed.current());
    },
    [proceed],
  );

  const read = useCallback(async () => {
    const mine = reads.demarrer();
    setReading({ state: 'lecture' });
    const reading = await readChoice();
    // The screen was left, perhaps by signing out: this answer must not choose for the next user.
    if (!reads.estLaDerniere(mine)) return;
    setReading(reading);
    if (reading.state !== 'lu') return;
    const [first, ...others] = reading.warehouses;
    if (first && others.length === 0) keep(first, ONLY_ONE_VISIBLE_MS);
  }, [reads, keep]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another user has other warehouses
  useEffect(() => {
    void read();
    return () => {
      reads.demarrer();
      leaving.current?.();
    };
  }, [userId, read, reads]);
  useReloadOnReconnect(reading.state === 'echec', read);

  return {
    reading,
    read,
    chosen,
    choose(warehouse: Warehouse) {
      setChosen(warehouse);
      keep(warehouse, CHOICE_VISIBLE_MS);
    },
  };
}

async function readChoice(): Promise<ChoiceReading> {
  try {
    return { state: 'lu', warehouses: selectableWarehouses(await readWarehouses(), allowedWarehouseIds()) };
  } catch (error) {
    return { state: 'echec', message: (error instanceof Error && error.message) || 'Erreur de chargement' };
  }
}
