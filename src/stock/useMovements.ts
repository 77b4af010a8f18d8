import { useCallback, useEffect, useMemo, useState } from 'react';
import { derniereLecture } from '../kit/reads/derniereLecture';
import { lirePageParDate } from '../kit/reads/pagesParDate';
import { useLatest } from '../kit/useLatest';
import { filterMovements, type ItemType, type MovementFilter, type StockMovement } from './movementKinds';

/** The article whose history is followed. */
export interface FollowedItem {
  id: string;
  type: ItemType;
  name: string;
}

const ROWS_PER_PAGE = 200;
const SHOWN_AT_ONCE = 30;
const AUTOMATIC_PAGES = 5;

interface History {
  rows: readonly StockMovement[];
  /** The server computer has no older ones. */
  end: boolean;
  reading?: 'first' | 'more';
  /** Why the last page could not be read. */
  cause?: unknown;
}

const UNREAD: History = { rows: [], end: false };

/**
 * The history of one article, the newest first, page by page. Where the filter leaves too few rows on the screen, some
 * further pages are read by themselves.
 */
export function useMovements(item: FollowedItem | null, filter: MovementFilter) {
  const key = item ? `${item.type} ${item.id}` : '';
  const followed = useLatest(item);
  const [stored, setStored] = useState<History & { of: string }>({ of: '', ...UNREAD });
  const history: History = stored.of === key ? stored : { ...UNREAD, reading: 'first' };
  const [latest] = useState(derniereLecture);

  const readPage = useCallback(
    async (rows: readonly StockMovement[]) => {
      if (!followed.current) return;
      const { id: itemId, type: itemType } = followed.current;
      const number = latest.demarrer();
      const change = (changes: Partial<History>) => {
        if (latest.estLaDerniere(number)) setStored({ of: `${itemType} ${itemId}`, rows, end: false, ...changes });
      };
      change({ reading: rows.length > 0 ? 'more' : 'first' });
      try {
        const { nouveaux, fin } = await lirePageParDate<StockMovement>({
          table: 'stock_movements',
          where: { itemId, itemType },
          deja: rows,
          taille: ROWS_PER_PAGE,
        });
        change({ rows: [...rows, ...nouveaux], end: fin });
      } catch (cause) {
        change({ cause });
      }
    },
    [followed, latest],
  );
  useEffect(() => {
    if (key) void readPage([]);
  }, [key, readPage]);

  const { rows, end, reading, cause } = history;
  const { kind, warehouseId, search } = filter;
  const kept = useMemo(() => filterMovements(rows, { kind, warehouseId, search }), [rows, kind, warehouseId, search]);

  // Another article or filter begins anew with what is shown, and with the pages that may come by themselves.
  const of = `${key} ${kind} ${warehouseId} ${search}`;
  const [progress, setProgress] = useState({ of, shown: SHOWN_AT_ONCE, automatic: 0 });
  const { shown, automatic } = progress.of === of ? progress : { shown: SHOWN_AT_ONCE, automatic: 0 };
  const wantsMore = !reading && !cause && !end && rows.length > 0 && kept.length < shown && automatic < AUTOMATIC_PAGES;
  useEffect(() => {
    if (!wantsMore) return;
    setProgress({ of, shown, automatic: automatic + 1 });
    void readPage(rows);
  }, [wantsMore, of, shown, automatic, readPage, rows]);

  return {
    ...history,
    /** Those that pass the filter. */
    kept,
    shown: kept.slice(0, shown),
    showMore: () => setProgress({ of, shown: shown + SHOWN_AT_ONCE, automatic }),
    readFirst: () => readPage([]),
    readMore: () => readPage(rows),
  };
}
