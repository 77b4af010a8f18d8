import { useMemo } from 'react';
import { useWarehouse } from '../kit/warehouses';
import { makeDueOf, sortOverdueSlips } from '../slips/dueDates';
import { slipsByStatus, sortSlips } from '../slips/slipList';
import { type AmountFilter, matchesAmountFilter, type ServerSlip } from '../slips/slipRecord';
import { useSlips } from '../slips/slipsStore';
import { agendaSlips, dueTodaySummary, sortLitiges } from './recoveryAgenda';

interface AgendaFilter {
  zoneIds: readonly string[];
  search: string;
  amountFilter: AmountFilter;
}

type Slips = readonly ServerSlip[];

/**
 * The slips that the agenda shows, and the store that they come from. `today`: a day key.
 *
 * Thousands are put in order once. A filter only leaves some of them out.
 */
export function useAgendaSlips({ zoneIds, search, amountFilter }: AgendaFilter, today: string) {
  const store = useSlips();
  const { slips, clients } = store;
  const { warehouseId } = useWarehouse();
  const { validated, litige } = slipsByStatus(slips, clients, warehouseId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it remembers the day of each slip, which may be another now
  const dueOf = useMemo(() => makeDueOf(clients, today), [clients, today, slips]);
  const all = useMemo(() => {
    const open = sortSlips(validated);
    const dueToday = open.filter((slip) => dueOf(slip).dueDate === today);
    return {
      open,
      dueToday,
      totalToday: dueTodaySummary(dueToday, dueOf, today).total,
      overdue: sortOverdueSlips(open, dueOf),
      // Those of one date keep their places from read to read.
      disputed: sortLitiges(sortSlips(litige)),
    };
  }, [validated, litige, dueOf, today]);

  return useMemo(() => {
    const find = (list: Slips) => agendaSlips(list, clients, { zoneIds, search });
    const findOwing = (list: Slips) => {
      const found = find(list);
      return amountFilter === 'all' ? found : found.filter((slip) => matchesAmountFilter(slip, amountFilter));
    };
    return {
      store,
      dueOf,
      dueToday: dueTodaySummary(find(all.dueToday), dueOf, today),
      /** For the day's report, which no search narrows. */
      totalToday: all.totalToday,
      /** For the calendar alone, which asks for them. */
      findOpen: () => findOwing(all.open),
      overdue: findOwing(all.overdue),
      disputed: findOwing(all.disputed),
    };
  }, [store, clients, all, dueOf, today, zoneIds, search, amountFilter]);
}
