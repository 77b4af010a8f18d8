import { useMemo } from 'react';
import { localDayKey } from '../kit/days';
import { useReloadOnReconnect } from '../kit/online';
import { useRead } from '../kit/reads/useRead';
import { apiRequest } from '../link/apiRequest';
import { platform } from '../link/platform';
import { currentUser } from '../link/session';
import type { Treasury } from '../treasury/treasuryRecord';
import { useTreasuries } from '../treasury/useTreasuries';
import {
  type CollectionTotals,
  closedCashTreasury,
  collectionEntries,
  collectionTotals,
  myCashTreasury,
  paymentMovements,
  type TodayCollectionEntry,
} from './todayCollections';

export interface TodayCollections extends CollectionTotals {
  /** The user's open cash box, if he has one. */
  myCashTreasury: Treasury | undefined;
  /** Whose payments these are: that one, or the one that he has closed today. */
  treasury: Treasury | undefined;
  /** Until then, and after a first read that failed, the totals are those of no payment and say nothing. */
  isRead: boolean;
  /** Why the last read failed; the totals before it stay. */
  error: string | null;
  /** Reads the cash box and its payments again. */
  reload: () => Promise<unknown>;
}

/** What the user has taken into his cash box today. `day`: that of the agenda, which begins each day anew. */
export function useTodayCollections(day: string): TodayCollections {
  const treasuries = useTreasuries();
  const user = currentUser();
  const open = myCashTreasury(treasuries.myTreasuries, user);
  const treasury = open ?? closedCashTreasury(treasuries.myTreasuries, user, localToday());
  const id = treasury?.id ?? '';
  const entries = useRead({ of: id && `${id} ${day}`, read: () => readEntries(id), failure: 'Erreur de chargement' });

  // A cash box that is known can be read without the list.
  const error = (treasury ? null : treasuries.error) ?? entries.error;
  const reload = () => Promise.all([treasuries.refresh(), id && entries.refresh()]);
  useReloadOnReconnect(error !== null && !treasuries.relecture && !entries.reading, reload);
  return {
    ...useMemo(() => collectionTotals(entries.data ?? []), [entries.data]),
    myCashTreasury: open,
    treasury,
    isRead: treasury ? entries.data !== undefined : !treasuries.loading && error === null,
    error,
    reload,
  };
}

const localToday = () => localDayKey(new Date(platform.now()));

const MOST_RECENT = 400;

async function readEntries(treasuryId: string): Promise<TodayCollectionEntry[]> {
  const today = localToday();
  const latest = (collection: string) =>
    apiRequest<unknown>(`/${collection}/query`, {
      method: 'POST',
      body: { where: { treasuryId }, orderBy: '-date', limit: MOST_RECENT },
    });
  const movements = paymentMovements(await latest('treasury_movements'), today);
  return movements.length > 0 ? collectionEntries(movements, await latest('payments')) : [];
}
