import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef } from 'react';
import { useLatest } from '../kit/useLatest';
import { age, platform, type Stop } from '../link/platform';
import type { StatusFilter } from './slipList';
import type { AmountFilter } from './slipRecord';

/** How the slip list was left, so that coming back from a slip shows it at the same place. */

const KEY = 'zuvi.mobile.bordereaux.list.v1';
const LIFE_MS = 1_800_000;
const SAVE_EVERY_MS = 250;

export const ROWS_PER_PAGE = 30;

export interface ListViewState {
  statusFilter: StatusFilter;
  amountFilter: AmountFilter;
  search: string;
  /** Rows drawn. */
  visibleCount: number;
}

export const DEFAULT_LIST_VIEW: ListViewState = {
  statusFilter: 'validated',
  amountFilter: 'all',
  search: '',
  visibleCount: ROWS_PER_PAGE,
};

/** `scrollY`: how far the list was scrolled, in px. */
export interface SavedListView {
  state: ListViewState;
  scrollY: number;
}

/** The list as it was left in the last half hour, else as it is shown at first. */
export function readListViewState(): SavedListView {
  try {
    const { state, scrollY, ts } = JSON.parse(platform.session.read(KEY) ?? '{}');
    if (typeof ts === 'number' && age(ts) <= LIFE_MS) {
      return { state: readable({ ...DEFAULT_LIST_VIEW, ...state }), scrollY: Number(scrollY) || 0 };
    }
    platform.session.remove(KEY);
  } catch {
    // Without the storage the list starts anew.
  }
  return { state: DEFAULT_LIST_VIEW, scrollY: 0 };
}

/** A filter that does not exist would fail the page at each start, a reload included. */
const readable = (view: ListViewState): ListViewState =>
  ['validated', 'archived', 'litige'].includes(view.statusFilter) && typeof view.search === 'string'
    ? view
    : DEFAULT_LIST_VIEW;

export function saveListViewState(view: SavedListView): void {
  try {
    platform.session.write(KEY, JSON.stringify({ ...view, ts: platform.now() }));
  } catch {
    // The list only forgets how it was left.
  }
}

/**
 * Scrolls the list to where it was left as soon as it has rows, and keeps its state and place from then on. Gives the
 * command that leads back to its top.
 */
export function useScrollRestore(
  list: RefObject<HTMLElement | null>,
  { opening, state, ready }: { opening: SavedListView; state: ListViewState; ready: boolean },
): () => void {
  const scrollY = useRef(opening.scrollY);
  const restored = useRef(opening.scrollY === 0);
  const latest = useLatest(state);

  // In the same breath as the rows: the list is not seen to jump.
  useLayoutEffect(() => {
    if (!ready || restored.current) return;
    restored.current = true;
    list.current!.scrollTop = scrollY.current;
  }, [ready, list]);

  useEffect(() => saveListViewState({ state, scrollY: scrollY.current }), [state]);

  useEffect(() => {
    const container = list.current!;
    let cancelSave: Stop | undefined;
    const save = () => {
      cancelSave = undefined;
      saveListViewState({ state: latest.current, scrollY: scrollY.current });
    };
    const follow = () => {
      if (!restored.current) return;
      scrollY.current = container.scrollTop;
      cancelSave ??= platform.after(SAVE_EVERY_MS, save);
    };
    container.addEventListener('scroll', follow, { passive: true });
    return () => {
      container.removeEventListener('scroll', follow);
      cancelSave?.();
      save();
    };
  }, [list, latest]);

  return useCallback(() => {
    restored.current = true;
    scrollY.current = 0;
    list.current!.scrollTop = 0;
  }, [list]);
}
