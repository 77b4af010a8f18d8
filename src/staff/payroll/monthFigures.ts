/* What the pages show of the present month. It is an indication: only a payslip says what an employee is paid. */
import { roundToCent, toNumber } from '../../kit/cents';
import { withoutCancelled } from './cancelledPayslips';
import { absenceDeduction, advanceDeductionMonth, daysInMonth, isPaidAbsence, touchesMonth } from './payrollCalc';
import { type Bonus, bonusMonth, type PayrollLists, type SalaryAdvance, sumOf } from './payrollRecords';

export interface MonthTotals {
  advances: number;
  bonuses: number;
}

/** Of each employee, by his id; none for one without advance or bonus in the month. */
export function monthTotals(
  advances: readonly SalaryAdvance[],
  bonuses: readonly Bonus[],
  month: string,
): ReadonlyMap<string, MonthTotals> {
  const totals = new Map<string, MonthTotals>();
  const add = (employeeId: string, kind: keyof MonthTotals, amount: unknown) => {
    const own = totals.get(employeeId) ?? { advances: 0, bonuses: 0 };
    totals.set(employeeId, { ...own, [kind]: roundToCent(own[kind] + toNumber(amount)) });
  };
  for (const advance of advances) {
    if (isOpenIn(advance, month)) add(advance.employeeId, 'advances', advance.amount);
  }
  for (const bonus of bonuses) {
    if (bonusMonth(bonus) === month) add(bonus.employeeId, 'bonuses', bonus.amount);
  }
  return totals;
}

/** The advance belongs to the month, and no payslip has deducted it. */
const isOpenIn = (advance: SalaryAdvance, month: string): boolean =>
  advance.status !== 'cancelled' && !advance.deductedFromPaymentId && advanceDeductionMonth(advance) === month;

export interface MonthEstimate extends MonthTotals {
  base: number;
  absences: number;
  deductions: number;
  net: number;
}

/** Counts what the payslip of the month has taken already, and leaves older advances out that it would take. */
export function estimateMonth(baseSalary: unknown, lists: PayrollLists, month: string): MonthEstimate {
  const { advances, bonuses, absences, deductions } = withoutCancelled(lists);
  const base = toNumber(baseSalary);
  const open = advances.filter((advance) => isOpenIn(advance, month));
  const earned = bonuses.filter((bonus) => bonusMonth(bonus) === month);
  const unpaid = absences.filter((absence) => !isPaidAbsence(absence) && touchesMonth(absence, month));
  const charged = deductions.filter(({ status, period }) => status !== 'cancelled' && period === month);
  const parts = {
    advances: sumOf(open, 'amount'),
    bonuses: sumOf(earned, 'amount'),
    absences: absenceDeduction(unpaid, base, daysInMonth(month)),
    deductions: sumOf(charged, 'totalAmount'),
  };
  const net = base + parts.bonuses - parts.advances - parts.absences - parts.deductions;
  return { base, ...parts, net: roundToCent(net) };
}
