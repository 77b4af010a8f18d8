import { exceeds, roundToCent, sameAmount, toNumber } from '../../kit/cents';
import { formatAriary, formatDate } from '../../kit/formats';
import type { Treasury } from '../../treasury/treasuryRecord';
import { withoutCancelled } from '../payroll/cancelledPayslips';
import {
  absenceDays,
  absenceDeduction,
  absencesRetainedElsewhere,
  daysInMonth,
  isAdvanceDueForPeriod,
  isPaidAbsence,
  PAYROLL_OPTIONS,
  periodLastDay,
  type RetainedAbsence,
  touchesMonth,
  unpaidAbsencesForPeriod,
} from '../payroll/payrollCalc';
import {
  bonusMonth,
  dayOf,
  isMonth,
  monthLabel,
  type PayrollLists,
  paymentMonth,
  type SalaryPayment,
  sumOf,
} from '../payroll/payrollRecords';

/** What is typed into a payslip. */
export interface PayslipForm {
  /** The month that is paid. */
  period: string;
  date: string;
  /** Undefined until something is typed: the total of the month then stands there. An emptied field counts as the total. */
  bonusTotal?: number | '';
  advanceDeduction?: number | '';
  breakageDeduction?: number | '';
  method: string;
  reference: string;
  notes: string;
  treasuryId: string;
}

interface PayslipSources {
  employee: { id: string; baseSalary?: unknown };
  lists: PayrollLists;
  /** The treasuries that the user may pay from. */
  treasuries: readonly Pick<Treasury, 'id' | 'balance'>[];
  /** An existing payslip, which is shown and not changed. */
  shown?: SalaryPayment;
}

/** The records that a payslip takes, by id. */
export interface PayslipTies {
  salary_advances: string[];
  absences: string[];
  employee_deductions: string[];
}

export interface PayslipFigures {
  /** Records of the month. */
  counts: { bonuses: number; advances: number; absences: number };
  /** What the fields show until something is typed. */
  totals: { bonusTotal: number; advanceDeduction: number; breakageDeduction: number };
  /** As the payslip holds them. */
  amounts: {
    baseSalary: number;
    bonusTotal: number;
    advanceDeduction: number;
    absenceDeduction: number;
    breakageDeduction: number;
    netAmount: number;
  };
  /** Absences that the payslip of another month has deducted. */
  retained: readonly RetainedAbsence[];
  ties: PayslipTies;
  /** Why it cannot be paid like that. */
  refusal?: string;
}

/** All that a payslip says and does: the sheet shows it, the press checks it, and the entry is made of it. */
export function payslipFigures(form: PayslipForm, sources: PayslipSources): PayslipFigures {
  const { employee, shown } = sources;
  const lists = withoutCancelled(sources.lists);
  const { period } = form;
  const isReal = isMonth(period);
  // His salary may have changed since an existing payslip was paid.
  const baseSalary = toNumber(shown?.baseSalary ?? employee.baseSalary);

  const isOwn = ({ deductedFromPaymentId: id }: { deductedFromPaymentId?: string | null }) =>
    Boolean(id) && id === shown?.id;
  const lastDay = isReal ? periodLastDay(period) : '';
  const advances = lists.advances.filter(
    (advance) =>
      isOwn(advance) ||
      (!advance.deductedFromPaymentId &&
        (advance.status === 'approved' || advance.status === 'pending') &&
        (!isReal || isAdvanceDueForPeriod(advance, period, lastDay))),
  );
  const deductions = lists.deductions.filter(
    (deduction) =>
      isOwn(deduction) ||
      (!deduction.deductedFromPaymentId && deduction.status === 'pending' && deduction.period === period),
  );
  const bonuses = lists.bonuses.filter((bonus) => bonusMonth(bonus) === period);
  // An existing payslip may itself have deducted what the one of the next month leaves out.
  const options = shown ? {} : PAYROLL_OPTIONS;
  const free = isReal ? unpaidAbsencesForPeriod(lists, employee.id, period, options) : [];
  const taken = lists.absences.filter(
    (absence) => isOwn(absence) && !isPaidAbsence(absence) && touchesMonth(absence, period),
  );
  const absences = [...taken, ...free];

  const totals = {
    bonusTotal: sumOf(bonuses, 'amount'),
    advanceDeduction: sumOf(advances, 'amount'),
    breakageDeduction: sumOf(deductions, 'totalAmount'),
  };
  const typed = (field: keyof typeof totals) => roundToCent(toNumber(form[field] === '' ? undefined : form[field]));
  const amountOf = (field: keyof typeof totals) => ((form[field] ?? '') === '' ? totals[field] : typed(field));
  const parts = {
    baseSalary,
    bonusTotal: amountOf('bonusTotal'),
    advanceDeduction: amountOf('advanceDeduction'),
    absenceDeduction: isReal ? absenceDeduction(absences, baseSalary, daysInMonth(period)) : 0,
    breakageDeduction: amountOf('breakageDeduction'),
  };
  const deducted = parts.advanceDeduction + parts.absenceDeduction + parts.breakageDeduction;
  const amounts = { ...parts, netAmount: roundToCent(baseSalary + parts.bonusTotal - deducted) };

  const figures = {
    counts: { bonuses: bonuses.length, advances: advances.length, absences: absences.length },
    totals,
    amounts,
    retained: isReal && !shown ? absencesRetainedElsewhere(lists, employee.id, period) : [],
    ties: {
      salary_advances: amounts.advanceDeduction > 0 ? idsOf(advances) : [],
      absences: idsOf(free),
      employee_deductions: amounts.breakageDeduction > 0 ? idsOf(deductions) : [],
    },
  };
  return { ...figures, refusal: refusalOf(form, figures, { ...sources, lists }) };
}

function refusalOf(
  { period, date, treasuryId }: PayslipForm,
  { amounts, totals }: Pick<PayslipFigures, 'amounts' | 'totals'>,
  { lists, treasuries, shown }: PayslipSources,
): string | undefined {
  if (!isMonth(period)) return 'Période invalide (YYYY-MM)';
  if (!date) return 'Date requise';
  if (!treasuryId) return 'Veuillez sélectionner une caisse';
  if (lists.payments.some((payment) => paymentMonth(payment) === period && payment.id !== shown?.id))
    return `Une fiche de paie existe déjà pour ${period}.`;
  const treasury = treasuries.find(({ id }) => id === treasuryId);
  if (treasury && amounts.netAmount > 0 && exceeds(amounts.netAmount, toNumber(treasury.balance)))
    return MSG_NET_ABOVE_BALANCE;
  if (!sameAmount(amounts.advanceDeduction, totals.advanceDeduction))
    return `La déduction d'avances doit être égale au total des avances de la période (${formatAriary(totals.advanceDeduction)}). Annulez les avances non concernées avant de payer.`;
  return undefined;
}

export const MSG_NET_ABOVE_BALANCE = 'Solde caisse insuffisant pour le net à payer';

/** Why an absence of the month costs nothing on its payslip. */
export const retainedNote = ([absence, payment]: RetainedAbsence): string =>
  `Absence du ${formatDate(dayOf(absence.startDate))} au ${formatDate(dayOf(absence.endDate))} (${absenceDays(absence)} j) déjà retenue sur le salaire de ${monthLabel(paymentMonth(payment))} : non retenue une 2e fois.`;

const idsOf = (records: readonly { id: string }[]): string[] => records.map(({ id }) => id);
