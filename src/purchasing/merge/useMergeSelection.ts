import { useCallback, useState } from 'react';
import { currencyOf, type SupplierSettlement } from '../supplierRecord';
import { isPending } from './settlementMerge';

export type MergeSelection = ReturnType<typeof useMergeSelection>;

/**
 * The settlements that are to be merged. A filter that hides one leaves it chosen; one that was paid since is chosen no more.
 * `settlements`: all of the supplier's.
 */
export function useMergeSelection(settlements: readonly SupplierSettlement[]) {
  const [ids, setIds] = useState<ReadonlySet<string>>();
  const chosen = settlements.filter((settlement) => ids?.has(settlement.id) && isPending(settlement));
  return {
    /** Nothing while none are being chosen. */
    ids,
    chosen,
    /** Of all that are chosen: an amount in another one cannot be added. */
    currency: chosen[0] && currencyOf(chosen[0]),
    begin: () => setIds(new Set()),
    end: () => setIds(undefined),
    toggle: useCallback(({ id }: SupplierSettlement) => {
      setIds((before) => {
        const after = new Set(before);
        if (!after.delete(id)) after.add(id);
        return after;
      });
    }, []),
  };
}
