import { roundToCent, toNumber } from '../../kit/cents';
import { dateCourteFr, parseDateParts } from '../../kit/formats';
import { platform } from '../../link/platform';
import type { SupplierSettlement } from '../supplierRecord';

/* Several settlements of one supplier become one. */

/** Only such ones can be merged. */
export const isPending = ({ status }: Pick<SupplierSettlement, 'status'>): boolean => status === 'pending';

export interface MergeRefusal {
  type: 'MIN_COUNT' | 'SUPPLIER_MISMATCH' | 'INVALID_STATUS';
  message: string;
}

export function validateSettlementMerge(settlements: readonly SupplierSettlement[]): MergeRefusal | null {
  if (settlements.length < 2)
    return { type: 'MIN_COUNT', message: 'Au moins deux bordereaux sont nécessaires pour une fusion' };
  if (new Set(settlements.map(({ supplierName }) => supplierName)).size > 1)
    return { type: 'SUPPLIER_MISMATCH', message: 'Tous les bordereaux doivent appartenir au même fournisseur' };
  if (!settlements.every(isPending))
    return { type: 'INVALID_STATUS', message: 'Tous les bordereaux doivent être en attente (pending)' };
  return null;
}

/** `date`: ISO time of the first send; a repeat sends the same record. */
export function mergedSettlement(
  settlements: readonly SupplierSettlement[],
  { id, date }: { id: string; date: string },
): SupplierSettlement {
  const { supplierId, supplierName, currency } = settlements[0]!;
  const dueDates = settlements.flatMap(({ dueDate }) => dueDate || []).sort();
  return {
    id,
    number: `BDR-FM${String(Date.parse(date) || platform.now()).slice(-6)}`,
    date,
    dueDate: dueDates[0],
    supplierId,
    supplierName,
    orderId: '__merged__',
    amount: mergedAmount(settlements),
    currency,
    status: 'pending',
  };
}

export const mergedAmount = (settlements: readonly SupplierSettlement[]): number =>
  roundToCent(settlements.reduce((sum, { amount }) => sum + toNumber(amount), 0));

/** From the first day to the last; today where no date can be read. */
export function mergedPeriod(settlements: readonly SupplierSettlement[]): string {
  const dates = settlements.flatMap(({ date }) => (date && parseDateParts(date) ? date : [])).sort();
  const today = new Date(platform.now()).toISOString();
  return `${dateCourteFr(dates[0] ?? today)} — ${dateCourteFr(dates[dates.length - 1] ?? today)}`;
}
