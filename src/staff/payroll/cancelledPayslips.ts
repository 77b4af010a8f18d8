/*
 * A payslip is cancelled by several requests: it is deleted first, then gives back what it had taken, one record after the
 * other. One that has stopped half-way stays in the employee's lists, with its `deletedAt`, until it holds nothing any more:
 * it can be cancelled to the end, and the next payslip takes what it still holds.
 */
import type { PayrollLists } from './payrollRecords';

/** What is written on a record that is given back. */
export const GIVEN_BACK = {
  advances: { status: 'approved', deductedFromPaymentId: null },
  absences: { deductedFromPaymentId: null },
  deductions: { status: 'pending', deductedFromPaymentId: null },
} as const;

interface Taken {
  status?: string | null;
  deductedFromPaymentId?: string | null;
}

/** The payslip that holds a record. None holds what was cancelled since: its money has come back already. */
export const holderOf = ({ status, deductedFromPaymentId }: Taken): string | undefined =>
  (status !== 'cancelled' && deductedFromPaymentId) || undefined;

/** The lists as they stand once each cancellation has come to its end. */
export function withoutCancelled(lists: PayrollLists): PayrollLists {
  const cancelled = lists.payments.filter(({ deletedAt }) => deletedAt).map(({ id }) => id);
  const live = <T extends { deletedAt?: string | null }>(records: readonly T[]) =>
    records.filter(({ deletedAt }) => !deletedAt);
  const free = <T extends Taken & { deletedAt?: string | null }>(records: readonly T[], givenBack: Taken) =>
    live(records).map((record) => (cancelled.includes(holderOf(record) ?? '') ? { ...record, ...givenBack } : record));
  return {
    advances: free(lists.advances, GIVEN_BACK.advances),
    bonuses: live(lists.bonuses),
    absences: free(lists.absences, GIVEN_BACK.absences),
    payments: live(lists.payments),
    deductions: free(lists.deductions, GIVEN_BACK.deductions),
  };
}
