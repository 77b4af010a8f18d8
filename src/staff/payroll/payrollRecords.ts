/*
 * The records of an employee's pay. Days are "YYYY-MM-DD", of which the first ten characters count; months are "YYYY-MM".
 * Both sort as texts. Amounts are in the currency of the record, and never converted.
 */
import { roundToCent, toNumber } from '../../kit/cents';
import type { Tone } from '../../kit/colors';
import { TRANSPORT_ALLOWANCE } from '../../kit/homonyms';

export interface PayrollRecord {
  id: string;
  employeeId: string;
  /** ISO times of the phone's clock. */
  createdAt?: string | null;
  updatedAt?: string | null;
  createdBy?: string | null;
  createdByName?: string | null;
  deletedAt?: string | null;
}

/** Money that an employee gets ahead of his pay. */
export interface SalaryAdvance extends PayrollRecord {
  date?: string | null;
  amount?: number | null;
  currency?: string | null;
  reason?: string | null;
  /** A key of `ADVANCE_STATUSES`. */
  status?: string | null;
  /** Whence the money comes. Only an advance that is "approved" has left it. */
  treasuryId?: string | null;
  /** The month from which it is deducted: read it with `validDeductionPeriod`. */
  deductionPeriod?: string | null;
  /** The payslip that has deducted it. */
  deductedFromPaymentId?: string | null;
}

/** What is added to the pay of one month. */
export interface Bonus extends PayrollRecord {
  date?: string | null;
  amount?: number | null;
  currency?: string | null;
  /** A key of `BONUS_TYPES`. */
  type?: string | null;
  description?: string | null;
  /** Older ones have none: read it with `bonusMonth`. */
  period?: string | null;
}

/** Days off, the first and the last of them included. */
export interface Absence extends PayrollRecord {
  startDate?: string | null;
  endDate?: string | null;
  /** A key of `ABSENCE_TYPES`. */
  type?: string | null;
  reason?: string | null;
  /** It costs him nothing. Read it with `isTrue`. */
  isPaid?: unknown;
  deductedFromPaymentId?: string | null;
}

/** A payslip: the pay of one employee for one month, of which there is one at the most. */
export interface SalaryPayment extends PayrollRecord {
  /** Older ones have none: read it with `paymentMonth`. */
  period?: string | null;
  date?: string | null;
  baseSalary?: number | null;
  bonusTotal?: number | null;
  advanceDeduction?: number | null;
  absenceDeduction?: number | null;
  breakageDeduction?: number | null;
  /** What he is paid; may be 0 or less. */
  netAmount?: number | null;
  currency?: string | null;
  /** A key of `SALARY_METHODS`. */
  method?: string | null;
  reference?: string | null;
  notes?: string | null;
  /** Payslips of the office may have none. */
  treasuryId?: string | null;
}

/** Breakage or a shortage that an employee pays for. The office makes them. */
export interface EmployeeDeduction extends PayrollRecord {
  period?: string | null;
  status?: 'pending' | 'deducted' | 'cancelled' | (string & {}) | null;
  deductedFromPaymentId?: string | null;
  itemName?: string | null;
  quantity?: number | null;
  unitPrice?: number | null;
  totalAmount?: number | null;
  /** In how many months it is paid, and which of them this is. */
  splitMonths?: number | null;
  splitIndex?: number | null;
}

/** A record that has actions of its own. */
export type EditableRecord =
  | { kind: 'advance'; record: SalaryAdvance }
  | { kind: 'bonus'; record: Bonus }
  | { kind: 'absence'; record: Absence }
  | { kind: 'payment'; record: SalaryPayment };

/**
 * All that is known of one employee's pay, newest first. Of deleted records it holds only the payslips whose cancellation has
 * stopped half-way: see `withoutCancelled`.
 */
export interface PayrollLists {
  advances: readonly SalaryAdvance[];
  bonuses: readonly Bonus[];
  absences: readonly Absence[];
  payments: readonly SalaryPayment[];
  deductions: readonly EmployeeDeduction[];
}

/** No tone is neutral. */
const ADVANCE_STATUSES = {
  pending: { label: 'En attente', tone: 'warning' },
  approved: { label: 'Approuvée', tone: 'info' },
  deducted: { label: 'Déduite', tone: 'success' },
  cancelled: { label: 'Annulée', tone: undefined },
} as const satisfies Record<string, { label: string; tone?: Tone }>;

/** One that is missing or unknown is shown as "pending". */
export const advanceStatusChip = ({ status }: Pick<SalaryAdvance, 'status'>) =>
  ADVANCE_STATUSES[status as keyof typeof ADVANCE_STATUSES] ?? ADVANCE_STATUSES.pending;

/** Codes with their label in the sheets, and on paper. Each table is in the order in which they are offered. */
type Labels = Record<string, { label: string; printed: string }>;

export const BONUS_TYPES = {
  performance: { label: 'Performance', printed: 'Performance' },
  holiday: { label: 'Vacances / fête', printed: 'Fête' },
  overtime: { label: 'Heures supplémentaires', printed: 'Heures sup.' },
  transport: { label: TRANSPORT_ALLOWANCE, printed: TRANSPORT_ALLOWANCE },
  food: { label: 'Repas / panier', printed: 'Repas' },
  seniority: { label: 'Ancienneté', printed: 'Ancienneté' },
  other: { label: 'Autre', printed: 'Autre' },
} as const satisfies Labels;

export const ABSENCE_TYPES = {
  sick: { label: 'Maladie', printed: 'Maladie' },
  personal: { label: 'Raison personnelle', printed: 'Personnel' },
  vacation: { label: 'Vacances', printed: 'Congé' },
  unauthorized: { label: 'Non autorisée', printed: 'Non autorisé' },
  maternity: { label: 'Maternité', printed: 'Maternité' },
  other: { label: 'Autre', printed: 'Autre' },
} as const satisfies Labels;

export const SALARY_METHODS = {
  cash: { label: 'Espèces', printed: 'Espèces' },
  bank_transfer: { label: 'Virement bancaire', printed: 'Virement' },
  check: { label: 'Chèque', printed: 'Chèque' },
  mobile_money: { label: 'Mobile Money', printed: 'Mobile Money' },
} as const satisfies Labels;

export const sumOf = <Field extends string>(records: readonly { [field in Field]?: unknown }[], field: Field): number =>
  roundToCent(records.reduce<number>((sum, record) => sum + toNumber(record[field]), 0));

// ---------- Months ----------

/** The month in which it counts. */
export const bonusMonth = ({ period, date }: Pick<Bonus, 'period' | 'date'>): string => period || monthOf(date);

/** The month that it pays. */
export const paymentMonth = ({ period, date }: Pick<SalaryPayment, 'period' | 'date'>): string =>
  period || monthOf(date);

export const monthOf = (day: string | null | undefined): string => String(day ?? '').slice(0, 7);

export const dayOf = (day: string | null | undefined): string => String(day ?? '').slice(0, 10);

const MONTH_KEY = /^\d{4}-(0[1-9]|1[0-2])$/;

export const isMonth = (text: string): boolean => MONTH_KEY.test(text);

const MONTHS = [
  ...['Janvier', 'Février', 'Mars', 'Avril', 'Mai', 'Juin'],
  ...['Juillet', 'Août', 'Septembre', 'Octobre', 'Novembre', 'Décembre'],
];

/** "Février 2027"; a text that is no month stays as it is. */
export function monthLabel(month: string): string {
  const [year, number] = month.split('-');
  return isMonth(monthOf(month)) ? `${MONTHS[Number(number) - 1]} ${year}` : month;
}
