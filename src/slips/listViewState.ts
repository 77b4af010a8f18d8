/** How the slip list was left, so that coming back from a slip shows it at the same place. */
import { useCallback, useEffect, useMemo, useRef } from 'react';
import { toNumber } from '../kit/cents';
import type { ListPlace } from '../kit/lists/LongList';
import { useLatest } from '../kit/useLatest';
import { age, platform, type Stop } from '../link/platform';
import type { StatusFilter } from './slipList';
import type { AmountFilter } from './slipRecord';

const KEY = 'zuvi.mobile.bordereaux.list.v1';
const LIFE_MS = 1_800_000;
const SAVE_EVERY_MS = 250;

export const ROWS_PER_PAGE = 30;
/** Usual height of a row, with the gap to the next one. */
export const ROW_PX = 105;

export interface ListViewState {
  view: 'list' | 'agenda';
  statusFilter: StatusFilter;
  amountFilter: AmountFilter;
  search: string;
  /** Rows that the list holds so far. */
  visibleCount: number;
}

export const DEFAULT_LIST_VIEW: ListViewState = {
  view: 'list',
  statusFilter: 'validated',
  amountFilter: 'all',
  search: '',
  visibleCount: ROWS_PER_PAGE,
};

/** `scrollY`: how far the list was scrolled, in px, as if all its rows had their usual height. */
export interface SavedListView {
  state: ListViewState;
  scrollY: number;
}

/** The list as it was left in the last half hour, else as it is shown at first. */
export function readListViewState(): SavedListView {
  try {
    const { state, scrollY, ts } = JSON.parse(platform.session.read(KEY) ?? '{}');
    if (typeof ts === 'number' && age(ts) <= LIFE_MS) {
      return { state: { ...DEFAULT_LIST_VIEW, ...usable(state) }, scrollY: Math.max(toNumber(scrollY), 0) };
    }
    platform.session.remove(KEY);
  } catch {
    // Without the storage the list starts anew.
  }
  return { state: DEFAULT_LIST_VIEW, scrollY: 0 };
}

/** A filter that does not exist would fail the page at each start, a reload included. */
const IS_USABLE: { [Field in keyof ListViewState]: (value: unknown) => boolean } = {
  view: (value) => value === 'list' || value === 'agenda',
  statusFilter: (value) => value === 'validated' || value === 'archived' || value === 'litige',
  amountFilter: (value) => value === 'all' || value === 'nu' || value === 'emb',
  search: (value) => typeof value === 'string',
  visibleCount: (value) => typeof value === 'number' && value >= ROWS_PER_PAGE,
};

function usable(stored: unknown): Partial<ListViewState> {
  const fields = Object.entries(Object(stored)).filter(([field, value]) =>
    IS_USABLE[field as keyof ListViewState]?.(value),
  );
  return Object.fromEntries(fields);
}

export function saveListViewState(view: SavedListView): void {
  try {
    platform.session.write(KEY, JSON.stringify({ ...view, ts: platform.now() }));
  } catch {
    // The list only forgets how it was left.
  }
}

/** Keeps the state of the list, and the place to which it comes back. */
export function useScrollRestore(opening: SavedListView, state: ListViewState): ListPlace {
  const scrollY = useRef(opening.scrollY);
  const latest = useLatest(state);
  const cancelSave = useRef<Stop>(undefined);
  const save = useCallback(() => {
    cancelSave.current?.();
    cancelSave.current = undefined;
    saveListViewState({ state: latest.current, scrollY: scrollY.current });
  }, [latest]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the state is saved at once
  useEffect(save, [save, state]);
  useEffect(() => save, [save]);

  return useMemo(
    () => ({
      read: () => scrollY.current / ROW_PX,
      write(place) {
        scrollY.current = place * ROW_PX;
        cancelSave.current ??= platform.after(SAVE_EVERY_MS, save);
      },
    }),
    [save],
  );
}
