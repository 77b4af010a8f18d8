/** How every page reads treasuries. The last list is shown at once while the next page reads it anew. */
import { useCallback } from 'react';
import { pageCache } from '../kit/reads/caches';
import { listOf, recordOf, recordPath } from '../kit/reads/reads';
import { isTrue } from '../kit/reads/recordValues';
import { useRead } from '../kit/reads/useRead';
import { useWarehouse } from '../kit/warehouses';
import { apiRequest } from '../link/apiRequest';
import { currentUser } from '../link/session';
import {
  assignedTreasuries,
  filterAccessibleTreasuries,
  type Treasury,
  type TreasuryMovement,
  type TreasuryTransfer,
} from './treasuryRecord';

const treasuriesCache = pageCache<readonly Treasury[]>('caisses', 'otherServer');

/** After a treasury was saved or deleted: the next page waits for a fresh list. */
export const resetTreasuriesCache = (): void => treasuriesCache.clear();

export interface TreasuriesState {
  all: readonly Treasury[];
  /** Those that the user may use in this warehouse, open ones first. */
  accessible: Treasury[];
  /** Those of the user in all warehouses. */
  myTreasuries: Treasury[];
  open: Treasury[];
  /** Nothing to show yet. */
  loading: boolean;
  /** Why the last read failed; the list before it stays. */
  error: string | null;
  /** A read is running. */
  relecture: boolean;
  /** Gives the accessible treasuries of the new answer, or null when it could not be read. */
  refresh: () => Promise<Treasury[] | null>;
}

export function useTreasuries(): TreasuriesState {
  const { warehouseId } = useWarehouse();
  const { data, refresh, loading, reading, error } = useRead({
    of: 'all',
    known: treasuriesCache.read(),
    read: async () => listOf<Treasury>(await apiRequest('/treasuries')),
    accept: treasuriesCache.write,
    failure: 'Erreur de chargement des caisses',
  });
  const all = data ?? NONE;
  const accessible = filterAccessibleTreasuries(all, currentUser(), warehouseId);
  const open = accessible.filter(({ isOpen }) => isTrue(isOpen));
  return {
    loading,
    error,
    relecture: reading,
    all,
    accessible,
    open,
    myTreasuries: assignedTreasuries(all, currentUser()),
    refresh: useCallback(async () => {
      const answer = await refresh();
      return answer && filterAccessibleTreasuries(answer, currentUser(), warehouseId);
    }, [refresh, warehouseId]),
  };
}

export function useTreasury(id: string) {
  const { data, reading, error, refresh } = useRead({
    of: id,
    read: () => readTreasury(id),
    accept(treasury) {
      const update = (known: Treasury) => (known.id === id ? { ...known, ...treasury } : known);
      const list = treasuriesCache.read();
      if (list) treasuriesCache.write(list.map(update));
    },
    failure: 'Erreur',
  });
  // Also while the user tries again: the last failure says nothing of this read.
  return { treasury: data ?? null, loading: reading && !data, error: reading ? null : error, refresh };
}

export const readTreasury = async (id: string): Promise<Treasury> =>
  recordOf<Treasury>(await apiRequest(recordPath('treasuries', id)));

/** The latest movements. */
export const useTreasuryMovements = (id: string, limit = 200) =>
  useRead({
    of: id && `${id} ${limit}`,
    async read() {
      const body = { where: { treasuryId: id }, orderBy: '-date', limit };
      const answer = await apiRequest('/treasury_movements/query', { method: 'POST', body });
      return newestFirst(listOf<TreasuryMovement>(answer, 'Format de réponse serveur inattendu'));
    },
    failure: 'Erreur mouvements',
  });

/** Without those of payments that were taken back: the balance does not hold them any more. */
export const newestFirst = (movements: readonly TreasuryMovement[]): readonly TreasuryMovement[] =>
  movements
    .filter(({ deletedAt }) => !deletedAt)
    .sort((a, b) => minuteOf(b) - minuteOf(a) || recordedAt(b) - recordedAt(a));

/** The transfers that wait for a decision: those out of the treasury, then those into it; without an id, all. */
export function usePendingTransfers(treasuryId?: string) {
  const { data, loading, reading, error, refresh } = useRead({
    of: treasuryId || 'all',
    read: async () => {
      if (!treasuryId) return pendingTransfers({});
      const outgoing = await pendingTransfers({ fromTreasuryId: treasuryId });
      const incoming = await pendingTransfers({ toTreasuryId: treasuryId });
      return [...outgoing, ...incoming.filter(({ id }) => outgoing.every((transfer) => transfer.id !== id))];
    },
    failure: 'Erreur transferts',
  });
  return { transfers: data ?? [], loading, error: reading ? null : error, refresh };
}

const pendingTransfers = async (side: Partial<Pick<TreasuryTransfer, 'fromTreasuryId' | 'toTreasuryId'>>) =>
  listOf<TreasuryTransfer>(
    await apiRequest('/treasury_transfers/query', { method: 'POST', body: { where: { status: 'pending', ...side } } }),
  );

const NONE: readonly Treasury[] = [];

/** The time that is typed for a movement has no seconds. */
const minuteOf = ({ date, createdAt }: TreasuryMovement): number =>
  Math.floor((Date.parse(date || createdAt || '') || 0) / 60_000);
const recordedAt = ({ createdAt }: TreasuryMovement): number => Date.parse(createdAt ?? '') || 0;
