/* Which advances and absences the payslip of a month takes, and what an absence costs. */
import { toNumber } from '../../kit/cents';
import { daysBetween } from '../../kit/days';
import { isTrue } from '../../kit/reads/recordValues';
import {
  type Absence,
  dayOf,
  isMonth,
  monthOf,
  type PayrollLists,
  paymentMonth,
  type SalaryAdvance,
  type SalaryPayment,
} from './payrollRecords';

// ---------- Months and days ----------

export function daysInMonth(month: string): number {
  const [year, number] = month.split('-').map(Number) as [number, number];
  return new Date(Date.UTC(year, number, 0)).getUTCDate();
}

export const periodLastDay = (month: string): string => `${month}-${daysInMonth(month)}`;

/** Both ends count. One whose days cannot be read is a day. */
export const absenceDays = ({ startDate, endDate }: Pick<Absence, 'startDate' | 'endDate'>): number =>
  Math.max(daysBetween(dayOf(startDate), dayOf(endDate)) + 1, 1);

/** Rounded once, on the sum of the days. */
export function absenceDeduction(absences: readonly Absence[], baseSalary: number, monthDays: number): number {
  if (absences.length === 0 || !(baseSalary > 0)) return 0;
  const days = absences.reduce((sum, absence) => sum + absenceDays(absence), 0);
  return Math.round((baseSalary / monthDays) * days);
}

// ---------- Advances ----------

/** The month from which an advance is deducted, where it names a real one. */
function validDeductionPeriod({ deductionPeriod }: Pick<SalaryAdvance, 'deductionPeriod'>): string {
  const month = String(deductionPeriod ?? '').trim();
  return isMonth(month) ? month : '';
}

export const advanceDeductionMonth = (advance: Pick<SalaryAdvance, 'deductionPeriod' | 'date'>): string =>
  validDeductionPeriod(advance) || monthOf(advance.date);

/** An advance stays due until a payslip has deducted it, whatever the month. */
export function isAdvanceDueForPeriod(
  advance: Pick<SalaryAdvance, 'deductionPeriod' | 'date'>,
  month: string,
  lastDay = periodLastDay(month),
): boolean {
  const from = validDeductionPeriod(advance);
  return from ? from <= month : dayOf(advance.date) <= lastDay;
}

// ---------- Absences ----------

/** Without deleted records, newest first. */
type PayrollRecords = Pick<PayrollLists, 'absences'> & Partial<Pick<PayrollLists, 'payments'>>;

/** An absence, and the payslip of another month that has deducted it. */
export type RetainedAbsence = readonly [absence: Absence, payment: SalaryPayment];

interface PayrollOptions {
  excludeAbsencesDeductedElsewhere?: boolean;
}

/** How a payslip takes absences. */
export const PAYROLL_OPTIONS: Readonly<PayrollOptions> = { excludeAbsencesDeductedElsewhere: true };

/** One that begins before the month and ends after it does not touch it. */
export const touchesMonth = ({ startDate, endDate }: Absence, month: string): boolean =>
  String(startDate ?? '').startsWith(month) || String(endDate ?? '').startsWith(month);

export const isPaidAbsence = ({ isPaid }: Pick<Absence, 'isPaid'>): boolean => isTrue(isPaid);

export const unpaidAbsencesForPeriod = (
  records: PayrollRecords,
  employeeId: string,
  month: string,
  { excludeAbsencesDeductedElsewhere = false }: PayrollOptions = {},
): Absence[] =>
  records.absences.filter(
    (absence) =>
      absence.employeeId === employeeId &&
      !isPaidAbsence(absence) &&
      !absence.deductedFromPaymentId &&
      touchesMonth(absence, month) &&
      !(excludeAbsencesDeductedElsewhere && paymentRetainingAbsence(records, absence, month)),
  );

/**
 * An absence of two months is deducted once. Older payslips do not name the absences that they have deducted: it is taken for
 * one of them when its other month was paid with a deduction, after it was recorded.
 */
function paymentRetainingAbsence(
  { payments = [] }: Partial<PayrollRecords>,
  absence: Absence,
  month: string,
): SalaryPayment | null {
  const [start, end] = [monthOf(absence.startDate), monthOf(absence.endDate)];
  if ((start === month) === (end === month)) return null;
  const other = start === month ? end : start;
  const isRecordedBefore = ({ createdAt }: SalaryPayment) =>
    !absence.createdAt || !createdAt || createdAt >= absence.createdAt;
  const retains = (payment: SalaryPayment) =>
    payment.employeeId === absence.employeeId &&
    paymentMonth(payment) === other &&
    !payment.deletedAt &&
    toNumber(payment.absenceDeduction) > 0 &&
    isRecordedBefore(payment);
  return payments.find(retains) ?? null;
}

export const absencesRetainedElsewhere = (
  records: PayrollRecords,
  employeeId: string,
  month: string,
): RetainedAbsence[] =>
  unpaidAbsencesForPeriod(records, employeeId, month).flatMap((absence) => {
    const payment = paymentRetainingAbsence(records, absence, month);
    return payment ? [[absence, payment] as const] : [];
  });
