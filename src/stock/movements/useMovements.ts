import { useMemo, useState } from 'react';
import { useAutomaticPages, useDatedPages } from '../../kit/reads/useDatedPages';
import { filterMovements, type ItemType, type MovementFilter, type StockMovement } from './movementKinds';

/** The article whose history is followed. */
export interface FollowedItem {
  id: string;
  type: ItemType;
  name: string;
}

const ROWS_PER_PAGE = 200;
const SHOWN_AT_ONCE = 30;

const NONE: readonly StockMovement[] = [];

/**
 * The history of one article, the newest first, page by page. Where the filter leaves too few rows on the screen, some
 * further pages are read by themselves.
 */
export function useMovements(item: FollowedItem | null, filter: MovementFilter) {
  const key = item ? `${item.type} ${item.id}` : '';
  const pages = useDatedPages<StockMovement>({
    of: key,
    table: 'stock_movements',
    where: { itemId: item?.id, itemType: item?.type },
    size: ROWS_PER_PAGE,
  });
  const { reading, failure } = pages;
  // A refresh begins with an empty page.
  const rows = reading === 'first' || failure?.page === 'first' ? NONE : pages.rows;
  const { kind, warehouseId, search } = filter;
  const kept = useMemo(() => filterMovements(rows, { kind, warehouseId, search }), [rows, kind, warehouseId, search]);

  // Another article or filter begins anew with what is shown, and with the pages that may come by themselves.
  const of = `${key} ${kind} ${warehouseId} ${search}`;
  const [limit, setLimit] = useState({ of, rows: SHOWN_AT_ONCE });
  const shown = limit.of === of ? limit.rows : SHOWN_AT_ONCE;
  useAutomaticPages(of, pages, kept.length < shown);

  return {
    ...pages,
    rows,
    /** Those that pass the filter. */
    kept,
    shown: kept.slice(0, shown),
    showMore: () => setLimit({ of, rows: shown + SHOWN_AT_ONCE }),
  };
}
