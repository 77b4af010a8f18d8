import { useEffect, useMemo } from 'react';
import { platform } from '../link/platform';
import type { ListViewState } from './listViewState';
import { countByAmount, findSlips, prepareSearch, slipsByStatus, sortSlips } from './slipList';
import { useSlips } from './slipsStore';

/** The slips are on the screen by then. */
const PREPARES_AFTER_MS = 500;

/** The slips that the list shows, and how many each filter would show. An unchanged list is not worked out again. */
export function useFilteredSlips({
  statusFilter,
  amountFilter,
  search,
  byWarehouseId,
}: Omit<ListViewState, 'visibleCount'> & { byWarehouseId: string | null }) {
  const { slips, clients, luA, erreur, perimee, refresh } = useSlips();
  const byStatus = slipsByStatus(slips, clients, byWarehouseId);
  const ofStatus = sortSlips(byStatus[statusFilter]);
  const filtered = useMemo(() => findSlips(ofStatus, amountFilter, search), [ofStatus, amountFilter, search]);
  useEffect(() => platform.after(PREPARES_AFTER_MS, () => prepareSearch(slips)), [slips]);
  return {
    filtered,
    countByStatus: {
      validated: byStatus.validated.length,
      archived: byStatus.archived.length,
      litige: byStatus.litige.length,
    },
    countByAmount: countByAmount(ofStatus),
    loading: luA === null && erreur === null,
    ready: luA !== null,
    lastReadAt: luA,
    error: erreur,
    perimee,
    refresh,
  };
}
