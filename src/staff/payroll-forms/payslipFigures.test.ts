import { expect, test } from 'vitest';
import { estimateMonth, monthTotals } from '../payroll/monthFigures';
import type { PayrollLists, SalaryPayment } from '../payroll/payrollRecords';
import { type PayslipForm, payslipFigures, retainedNote } from './payslipFigures';

const of = <T extends object>(records: readonly T[]) => records.map((record) => ({ employeeId: 'E1', ...record }));

const form = (period: string, typed: Partial<PayslipForm> = {}): PayslipForm => ({
  period,
  date: '2027-02-27',
  method: 'cash',
  reference: '',
  notes: '',
  treasuryId: 'T1',
  ...typed,
});
const treasuries = [{ id: 'T1', balance: 2_000_000 }];

const januaryPaid: SalaryPayment = {
  id: 'PAYJ',
  employeeId: 'E1',
  period: '2027-01',
  absenceDeduction: 58_065,
  createdAt: '2027-01-31T05:00:00.000Z',
};

const FEBRUARY: PayrollLists = {
  bonuses: of([
    { id: 'B1', date: '2027-03-02', period: '2027-02', amount: 8_000 },
    { id: 'B2', date: '2027-02-26', amount: 12_500 },
    { id: 'B3', date: '2027-02-10', period: '2027-02', amount: 25_000 },
    { id: 'B4', date: '2027-01-31', period: '2027-01', amount: 30_000 },
    { id: 'B5', date: '2027-02-10', amount: 99_000, deletedAt: '2027-02-11' },
  ]),
  advances: of([
    { id: 'A4', date: '2027-03-01', amount: 20_000, status: 'approved' },
    { id: 'A3', date: '2027-02-28', amount: 15_000, status: 'pending' },
    { id: 'A2', date: '2027-02-12', amount: 60_000, status: 'approved', deductionPeriod: '2027-03' },
    { id: 'A6', date: '2027-02-10', amount: 10_000, status: 'cancelled' },
    { id: 'A7', date: '2027-02-05T21:30:00.000Z', amount: 7_500, status: 'approved', deductionPeriod: '2027-13' },
    { id: 'A1', date: '2027-01-20', amount: 40_000, status: 'approved' },
    { id: 'A5', date: '2027-01-08', amount: 35_000, status: 'deducted', deductedFromPaymentId: 'PAYJ' },
  ]),
  absences: of([
    { id: 'B4', startDate: '2027-02-27', endDate: '2027-03-01', isPaid: false },
    { id: 'B3', startDate: '2027-02-15', endDate: '2027-02-17', isPaid: 1 },
    { id: 'B2', startDate: '2027-02-08', endDate: '2027-02-08' },
    { id: 'B1', startDate: '2027-01-30', endDate: '2027-02-02', createdAt: '2027-01-30T05:00:00.000Z' },
  ]),
  deductions: of([
    { id: 'D1', period: '2027-02', status: 'pending', totalAmount: 9_000 },
    { id: 'D2', period: '2027-02', status: 'pending', totalAmount: 10_000 },
    { id: 'D3', period: '2027-01', status: 'pending', totalAmount: 5_000 },
    { id: 'D4', period: '2027-02', status: 'deducted', totalAmount: 4_000 },
  ]),
  payments: [januaryPaid],
};

const employee = { id: 'E1', baseSalary: 450_000 };
const february = (typed?: Partial<PayslipForm>, lists: Partial<PayrollLists> = {}, baseSalary = 450_000) =>
  payslipFigures(form('2027-02', typed), {
    employee: { id: 'E1', baseSalary },
    lists: { ...FEBRUARY, ...lists },
    treasuries,
  });

test('a payslip takes what is due by the end of its month, and nothing twice', () => {
  const { retained, ...figures } = february();
  expect(figures).toEqual({
    counts: { bonuses: 3, advances: 3, absences: 2 },
    totals: { bonusTotal: 45_500, advanceDeduction: 62_500, breakageDeduction: 19_000 },
    amounts: {
      baseSalary: 450_000,
      bonusTotal: 45_500,
      advanceDeduction: 62_500,
      absenceDeduction: 64_286,
      breakageDeduction: 19_000,
      netAmount: 349_714,
    },
    ties: { salary_advances: ['A3', 'A7', 'A1'], absences: ['B4', 'B2'], employee_deductions: ['D1', 'D2'] },
    refusal: undefined,
  });
  expect(retained.map(retainedNote)).toEqual([
    'Absence du 30/01/2027 au 02/02/2027 (4 j) déjà retenue sur le salaire de Janvier 2027 : non retenue une 2e fois.',
  ]);
});

test('more was advanced than earned: nothing is left to pay, and all of it is tied', () => {
  const lists: PayrollLists = {
    bonuses: of([{ id: 'B1', date: '2027-04-02', amount: 20_000 }]),
    advances: of([
      { id: 'A1', date: '2027-04-10', amount: 250_000, status: 'approved' },
      { id: 'A2', date: '2027-04-09', amount: 45_000, status: 'approved' },
    ]),
    absences: of([{ id: 'C1', startDate: '2027-04-20', endDate: '2027-04-21' }]),
    deductions: of([
      { id: 'D1', period: '2027-04', status: 'pending', totalAmount: 12_000 },
      { id: 'D2', period: '2027-04', status: 'pending', totalAmount: 6_000 },
    ]),
    payments: [],
  };
  const typed = form('2027-04', { bonusTotal: 15_000, breakageDeduction: 10_000 });
  const { amounts, ties, refusal } = payslipFigures(typed, {
    employee: { id: 'E1', baseSalary: 300_000 },
    lists,
    treasuries: [{ id: 'T1', balance: 0 }],
  });
  expect(amounts).toMatchObject({ absenceDeduction: 20_000, netAmount: -10_000 });
  expect(ties).toEqual({ salary_advances: ['A1', 'A2'], absences: ['C1'], employee_deductions: ['D1', 'D2'] });
  expect(refusal).toBeUndefined();
});

test('a field counts as typed, an emptied one as its total; without deduction nothing is tied', () => {
  expect(february({ bonusTotal: '', breakageDeduction: 0 })).toMatchObject({
    amounts: { bonusTotal: 45_500, breakageDeduction: 0, netAmount: 368_714 },
    ties: { employee_deductions: [] },
  });
  const cents = of([0.1, 0.2].map((amount, n) => ({ id: `A${n}`, date: '2027-02-01', amount, status: 'approved' })));
  expect(february({ advanceDeduction: 0.3 }, { advances: cents }).refusal).toBeUndefined();
  // Without a salary an absence costs nothing, and is dealt with all the same.
  expect(february({}, {}, 0)).toMatchObject({ amounts: { absenceDeduction: 0 }, ties: { absences: ['B4', 'B2'] } });
});

test.each<[string, Partial<PayslipForm>, Partial<PayrollLists>]>([
  ['Période invalide (YYYY-MM)', { period: '', date: '' }, {}],
  ['Période invalide (YYYY-MM)', { period: '2027-13' }, {}],
  ['Date requise', { date: '', treasuryId: '' }, {}],
  ['Veuillez sélectionner une caisse', { treasuryId: '', period: '2027-01' }, {}],
  ['Une fiche de paie existe déjà pour 2027-01.', { period: '2027-01', bonusTotal: 3_000_000 }, {}],
  [
    'Une fiche de paie existe déjà pour 2027-02.',
    {},
    { payments: of([{ id: 'P1', date: '2027-02-20T05:00:00.000Z' }]) },
  ],
  ['Solde caisse insuffisant pour le net à payer', { bonusTotal: 3_000_000, advanceDeduction: 1 }, {}],
  [
    "La déduction d'avances doit être égale au total des avances de la période (62\u202f500\u00a0Ar). Annulez les avances non concernées avant de payer.",
    { advanceDeduction: 62_499.99 },
    {},
  ],
])('not paid: %s', (refusal, typed, lists) => {
  expect(february(typed, lists).refusal).toBe(refusal);
});

test('a payslip marked deleted is none, and a treasury that is not listed is left to the server computer', () => {
  const payments = of([{ id: 'P1', period: '2027-02', deletedAt: '2027-02-20' }]);
  expect(february({ treasuryId: 'T9' }, { payments }).refusal).toBeUndefined();
});

test('an existing payslip is shown with the records that it has taken', () => {
  const shown = { ...januaryPaid, id: 'P1', period: '2027-02', baseSalary: 450_000 };
  const raised = { ...employee, baseSalary: 500_000 };
  const taken = { deductedFromPaymentId: 'P1' };
  const lists: PayrollLists = {
    ...FEBRUARY,
    advances: of([{ id: 'A1', date: '2027-02-08', amount: 35_000, status: 'deducted', ...taken }]),
    absences: of([{ id: 'B1', startDate: '2027-02-08', endDate: '2027-02-08', ...taken }]),
    payments: [januaryPaid, shown],
  };
  expect(payslipFigures(form('2027-02'), { employee: raised, lists, treasuries, shown })).toMatchObject({
    counts: { advances: 1, absences: 1 },
    amounts: { baseSalary: 450_000, absenceDeduction: 16_071 },
    retained: [],
    refusal: undefined,
  });
  // January has deducted the absence that reaches into February, which has deducted others.
  const february = { ...shown, createdAt: '2027-02-28T05:00:00.000Z' };
  const sources = { employee, lists: { ...FEBRUARY, payments: [february, januaryPaid] }, treasuries };
  expect(payslipFigures(form('2027-01'), { ...sources, shown: januaryPaid }).amounts.absenceDeduction).toBe(58_065);
});

test('the pages estimate the present month by itself', () => {
  const bonuses = FEBRUARY.bonuses.slice(0, 4);
  const lists = { ...FEBRUARY, bonuses, absences: of([{ id: 'B1', startDate: '2027-01-30', endDate: '2027-02-02' }]) };
  // Advances that are due since January are left out, and an absence counts with all its days.
  expect(estimateMonth(450_000, lists, '2027-02')).toEqual({
    base: 450_000,
    bonuses: 45_500,
    advances: 22_500,
    absences: 64_286,
    deductions: 23_000,
    net: 385_714,
  });
  const others = [{ id: 'A9', employeeId: 'E2', date: '2027-02-01', amount: 500, status: 'deducted' }];
  const totals = monthTotals([...FEBRUARY.advances, ...others], bonuses, '2027-02');
  expect([...totals]).toEqual([
    ['E1', { advances: 22_500, bonuses: 45_500 }],
    ['E2', { advances: 500, bonuses: 0 }],
  ]);
});
