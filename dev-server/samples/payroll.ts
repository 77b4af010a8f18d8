/*
 * Builds the payroll samples relative to the calendar it is given: one bank account with its
 * movements, then the advances, bonuses, absences, deductions and payslips, nearly all of them for
 * E1. The pieces are tied together by two payslip ids, which settled records carry in
 * `deductedFromPaymentId`, and by the net amount of the first payslip, which becomes the outgoing
 * movement of the account. The totals of the payslips are typed in and not summed from the other
 * lists, so a change to a settled record needs the same change in `samplePayments`. A separate
 * maker yields bulk records for measuring.
 */
import type {
  Absence,
  Bonus,
  EmployeeDeduction,
  SalaryAdvance,
  SalaryPayment,
} from '../../src/staff/payroll/payrollRecords';
import type { Entry, Treasury } from '../areas/cashBook';
import type { Calendar } from './calendar';
import { cashBox } from './treasuries';

/** Payroll has an account of its own, so that it moves no balance that another page is there to show. */
const ACCOUNT = 'T12';
/**
 * Serves both as the account's `initialBalance` and as the amount of its opening movement, yet
 * counts once: 2,000,000 less the salary of 352,903 leaves the 1,647,097 that the test expects for
 * T12.
 */
const OPENED_WITH = 2_000_000;

/** The payslips of E1: last month's, paid by a phone, and the one before it, from the office. */
const PAID = 'PAY3f2a9c41d07b8e65a1c2';
/**
 * ADV-106, AB-105 and DED-105 point here. This payslip names no treasury, and
 * `samplePayrollMovements` makes no movement for it.
 */
const OFFICE_PAID = 'FP-0007';

/**
 * Spread before `fields` in the makers below, so that a single record can still name another
 * author, as the first advance does.
 */
const BY = { createdBy: 'U-chef', createdByName: 'Toky Masoandrobe' };

/** In the morning of that day. */
const on = (day: string) => `${day}T05:00:00.000Z`;

/**
 * The two fields after the spread replace what `cashBox` returns under the same names, so they
 * must stay below it. The opening time is the same as that of the first movement in
 * `samplePayrollMovements`.
 */
export function samplePayrollAccount({ monthDay }: Calendar): Treasury {
  const openedAt = on(monthDay(2, 1));
  const opened = { isOpen: true, openedAt, openedByUserId: BY.createdBy, openedByUserName: BY.createdByName };
  return {
    ...cashBox(ACCOUNT, 'Compte salaires', null, ['U-chef'], opened),
    type: 'bank',
    initialBalance: OPENED_WITH,
  };
}

export function samplePayrollMovements(calendar: Calendar): Entry[] {
  // Takes the first payslip only, so PAID must stay first in `samplePayments`. Reading its net
  // amount here keeps the movement equal to the payslip when the figures change.
  const [{ id, period, netAmount, createdAt }] = samplePayments(calendar) as [SalaryPayment];
  return [
    {
      treasuryId: ACCOUNT,
      type: 'in',
      amount: OPENED_WITH,
      description: 'Ouverture de caisse',
      documentType: 'opening',
      createdAt: on(calendar.monthDay(2, 1)),
    },
    {
      treasuryId: ACCOUNT,
      type: 'out',
      amount: netAmount!,
      description: `Salaire ${period}: Solofo Rakotondrabe`,
      documentType: 'payment',
      documentId: id,
      documentNumber: id,
      createdAt: createdAt!,
    },
  ];
}

/**
 * `fields` comes last in `advance`, so it can replace the null treasury and both times, which
 * otherwise follow the advance's date. ADV-103 names the payroll account but is still pending, and
 * no movement is made for it.
 */
export function sampleAdvances({ monthDay, dayKey, today }: Calendar): SalaryAdvance[] {
  const advance = (id: string, date: string, amount: number, status: string, fields: Partial<SalaryAdvance> = {}) => {
    const times = { createdAt: on(date), updatedAt: on(date) };
    return {
      id,
      employeeId: 'E1',
      date,
      amount,
      currency: 'MGA',
      status,
      treasuryId: null,
      ...times,
      ...BY,
      ...fields,
    };
  };
  const now = today(0.5);
  return [
    // Its cash left the collector's box this morning.
    advance('ADV20270114081500123456', dayKey(0), 15_000, 'approved', {
      treasuryId: 'T1',
      reason: 'Frais scolaires',
      createdAt: now,
      updatedAt: now,
      createdBy: 'U-recouvre',
      createdByName: 'Hery Tsaratany',
    }),
    // Entered after the month was paid.
    advance('ADV-101', monthDay(1, 20), 40_000, 'approved', { createdAt: on(monthDay(0, 0)) }),
    advance('ADV-102', monthDay(0, 1), 60_000, 'approved', { deductionPeriod: monthDay(-1, 1).slice(0, 7) }),
    advance('ADV-103', monthDay(0, 1), 25_000, 'pending', { treasuryId: ACCOUNT, reason: 'Urgence médicale' }),
    advance('ADV-104', monthDay(1, 12), 10_000, 'cancelled'),
    advance('ADV-105', monthDay(1, 8), 35_000, 'deducted', { deductedFromPaymentId: PAID }),
    advance('ADV-106', monthDay(2, 8), 20_000, 'deducted', { deductedFromPaymentId: OFFICE_PAID }),
  ];
}

export function sampleBonuses({ monthDay }: Calendar): Bonus[] {
  const bonus = (id: string, date: string, amount: number, type: string, fields: Partial<Bonus> = {}) => {
    const times = { createdAt: on(date), updatedAt: on(date) };
    return { id, employeeId: 'E1', date, amount, currency: 'MGA', type, ...times, ...BY, ...fields };
  };
  // Cutting a day key to seven characters leaves year and month, such as 2027-01. BO-102 gets no
  // period, so that only its date tells the month; BO-103 is the 30,000 of bonus in last month's
  // payslip.
  const [present, last] = [monthDay(0, 1).slice(0, 7), monthDay(1, 1).slice(0, 7)];
  return [
    bonus('BO-101', monthDay(0, 2), 25_000, 'performance', { period: present, description: 'Aucune casse en tournée' }),
    bonus('BO-102', monthDay(0, 1), 12_500, 'transport'),
    bonus('BO-103', monthDay(1, 24), 30_000, 'holiday', { period: last }),
  ];
}

export function sampleAbsences({ monthDay }: Calendar): Absence[] {
  const absence = (id: string, startDate: string, endDate: string, type: string, fields: Partial<Absence> = {}) => {
    const times = { createdAt: on(startDate), updatedAt: on(startDate) };
    return { id, employeeId: 'E1', startDate, endDate, type, isPaid: false, ...times, ...BY, ...fields };
  };
  // First and last day both count: AB-103 covers the last two days of last month and the first two
  // of this one. With the two days of AB-104 that makes the 6 given to PAID. `isPaid` occurs both
  // as a boolean and as 1.
  return [
    absence('AB-101', monthDay(0, 4), monthDay(0, 4), 'personal', { reason: 'Démarches à la commune' }),
    absence('AB-102', monthDay(0, 8), monthDay(0, 10), 'sick', { isPaid: 1 }),
    // Last month's payslip has deducted it, but does not name it.
    absence('AB-103', monthDay(0, -1), monthDay(0, 2), 'unauthorized', { createdAt: on(monthDay(1, 25)) }),
    absence('AB-104', monthDay(1, 10), monthDay(1, 11), 'sick', { deductedFromPaymentId: PAID }),
    absence('AB-105', monthDay(2, 10), monthDay(2, 10), 'other', { deductedFromPaymentId: OFFICE_PAID }),
    absence('AB-106', monthDay(0, 3), monthDay(0, 3), 'vacation', { employeeId: 'E8' }),
  ];
}

/**
 * `totalAmount` is quantity times price unless `fields` replaces it. DED-102 does so: 3 × 10,000
 * is 30,000, and one of its three monthly parts is 10,000. DED-103, 10 × 500, is the 5,000 of
 * breakage in last month's payslip.
 */
export function sampleDeductions({ monthDay }: Calendar): EmployeeDeduction[] {
  const deduction = (
    id: string,
    months: number,
    itemName: string,
    quantity: number,
    unitPrice: number,
    fields: Partial<EmployeeDeduction> = {},
  ) => ({
    id,
    employeeId: 'E1',
    period: monthDay(months, 1).slice(0, 7),
    status: 'pending',
    itemName,
    quantity,
    unitPrice,
    totalAmount: quantity * unitPrice,
    ...fields,
  });
  return [
    deduction('DED-101', 0, 'Eau vive Ranomamy 1,5 L', 12, 750),
    deduction('DED-102', 0, 'Casier de 24', 3, 10_000, { totalAmount: 10_000, splitMonths: 3, splitIndex: 2 }),
    deduction('DED-103', 1, 'Bouteille 65 cl', 10, 500, { status: 'deducted', deductedFromPaymentId: PAID }),
    deduction('DED-104', 1, 'Bouteille 33 cl', 8, 500, { status: 'cancelled' }),
    deduction('DED-105', 2, 'Casier de 12', 1, 8_000, { status: 'deducted', deductedFromPaymentId: OFFICE_PAID }),
    deduction('DED-106', 0, 'Casier de 24', 1, 10_000, { employeeId: 'E9' }),
  ];
}

export function samplePayments({ monthDay }: Calendar): SalaryPayment[] {
  const payment = (
    id: string,
    months: number,
    [bonusTotal, advanceDeduction, absenceDays, breakage]: readonly [number, number, number, number],
    fields: Partial<SalaryPayment>,
  ): SalaryPayment => {
    const date = monthDay(months, 28);
    // Day 0 of the following month is the last day of the payslip's own month, so its day number
    // is the length of that month.
    const monthDays = Number(monthDay(months - 1, 0).slice(8));
    // With the test's clock in January 2027, PAID falls in December: 450,000 / 31 × 6 rounds to
    // 87,097, and the net is 450,000 + 30,000 − 35,000 − 87,097 − 5,000 = 352,903. The length of
    // the month enters the net, so another clock can give another balance of T12.
    const absenceDeduction = Math.round((450_000 / monthDays) * absenceDays);
    const netAmount = 450_000 + bonusTotal - advanceDeduction - absenceDeduction - breakage;
    const amounts = { baseSalary: 450_000, bonusTotal, advanceDeduction, absenceDeduction, netAmount, currency: 'MGA' };
    return { id, employeeId: 'E1', date, ...amounts, createdAt: on(date), updatedAt: on(date), ...BY, ...fields };
  };
  return [
    // Two days of its own, and four that reach into the present month.
    payment(PAID, 1, [30_000, 35_000, 6, 5_000], {
      period: monthDay(1, 1).slice(0, 7),
      breakageDeduction: 5_000,
      treasuryId: ACCOUNT,
      method: 'bank_transfer',
      reference: 'VIR 00457',
      notes: null,
    }),
    payment(OFFICE_PAID, 2, [0, 20_000, 1, 0], { method: 'cash' }),
  ];
}

/** For measuring: 20,000 of both together, the same number for each employee. */
export const manyAdvancesAndBonuses = (
  employees: readonly string[],
  { dayKey }: Calendar,
): { advances: SalaryAdvance[]; bonuses: Bonus[] } => {
  // Employees take turns, so their shares are equal only if their number divides 10,000; an empty
  // list would leave `employeeId` undefined. Dates repeat after 400 days and amounts run from
  // 1,000 to 50,000. The nth advance and the nth bonus share employee, date and amount.
  const record = (prefix: string) =>
    Array.from({ length: 10_000 }, (_, n) => ({
      id: `${prefix}-${1_000 + n}`,
      employeeId: employees[n % employees.length]!,
      date: dayKey(n % 400),
      amount: 1_000 * (1 + (n % 50)),
      currency: 'MGA',
    }));
  return {
    advances: record('ADV').map((advance) => ({ ...advance, status: 'approved', treasuryId: null })),
    bonuses: record('BO').map((bonus) => ({ ...bonus, type: 'performance', period: bonus.date.slice(0, 7) })),
  };
};
