import { expect, test } from 'vitest';
import {
  absenceDays,
  absenceDeduction,
  absencesRetainedElsewhere,
  advanceDeductionMonth,
  daysInMonth,
  isAdvanceDueForPeriod,
  PAYROLL_OPTIONS,
  periodLastDay,
  unpaidAbsencesForPeriod,
} from './payrollCalc';
import type { Absence, SalaryPayment } from './payrollRecords';

const absence = (startDate?: string, endDate = startDate, fields: Partial<Absence> = {}): Absence => ({
  id: 'AB1',
  employeeId: 'E1',
  startDate,
  endDate,
  isPaid: false,
  createdAt: '2027-01-30T05:00:00.000Z',
  ...fields,
});

test.each([
  ['2024-02', 29, '2024-02-29'],
  ['2027-02', 28, '2027-02-28'],
  ['2027-04', 30, '2027-04-30'],
  ['2027-12', 31, '2027-12-31'],
])('%s has %i days', (month, days, last) => {
  expect([daysInMonth(month), periodLastDay(month)]).toEqual([days, last]);
});

test.each([
  ['one day', '2027-03-05', '2027-03-05', 1],
  ['over the end of a month', '2027-03-30', '2027-04-02', 4],
  ['an end before the start', '2027-03-05', '2027-03-04', 1],
  ['a time of the day', '2027-03-05T21:30:00.000Z', '2027-03-06', 2],
  ['no end', '2027-03-05', undefined, 1],
])('days of an absence: %s', (_, start, end, days) => {
  expect(absenceDays({ startDate: start, endDate: end })).toBe(days);
});

test('an absence costs its share of the month, rounded once on all days', () => {
  const one = absence('2027-03-05');
  const two = absence('2027-03-08', '2027-03-09');
  expect(absenceDeduction([one], 100_000, 31)).toBe(3_226);
  expect(absenceDeduction([one, two], 300_000, 30)).toBe(30_000);
  expect(absenceDeduction([two, two], 100_000, 31)).toBe(12_903);
  expect(absenceDeduction([], 300_000, 30) + absenceDeduction([one], 0, 30)).toBe(0);
});

test.each([
  // Date, month of deduction; the month to which it belongs; due in January, February, March.
  ['2027-01-31', undefined, '2027-01', [true, true, true]],
  ['2027-02-28T21:30:00.000Z', null, '2027-02', [false, true, true]],
  ['2027-03-01', '', '2027-03', [false, false, true]],
  ['2027-01-05', ' 2027-03 ', '2027-03', [false, false, true]],
  ['2027-02-05', '2027-13', '2027-02', [false, true, true]],
  [undefined, undefined, '', [true, true, true]],
])('an advance of %s, to deduct in %s', (date, deductionPeriod, month, due) => {
  const advance = { date, deductionPeriod };
  expect(advanceDeductionMonth(advance)).toBe(month);
  expect(['2027-01', '2027-02', '2027-03'].map((period) => isAdvanceDueForPeriod(advance, period))).toEqual(due);
});

const january: SalaryPayment = {
  id: 'PAY1',
  employeeId: 'E1',
  period: '2027-01',
  absenceDeduction: 58_065,
  createdAt: '2027-01-31T05:00:00.000Z',
};

test.each<[string, Absence, Partial<SalaryPayment>, number, number]>([
  // For February: how many are deducted, and how many were deducted before.
  ['deducted in January', absence('2027-01-30', '2027-02-02'), {}, 0, 1],
  [
    'deducted in a January without period',
    absence('2027-01-30', '2027-02-02'),
    { period: '', date: '2027-01-31' },
    0,
    1,
  ],
  ['paid in January before it was recorded', absence('2027-01-30', '2027-02-02'), { createdAt: '2027-01-29' }, 1, 0],
  ['January without deduction', absence('2027-01-30', '2027-02-02'), { absenceDeduction: 0 }, 1, 0],
  ['January deleted', absence('2027-01-30', '2027-02-02'), { deletedAt: '2027-02-01' }, 1, 0],
  ['January of another employee', absence('2027-01-30', '2027-02-02'), { employeeId: 'E2' }, 1, 0],
  ['within February', absence('2027-02-08'), {}, 1, 0],
  ['on both sides of February', absence('2027-01-20', '2027-03-05'), {}, 0, 0],
  ['paid, as a database writes it', absence('2027-02-08', '2027-02-10', { isPaid: 1 }), {}, 0, 0],
  ['tied to a payslip', absence('2027-02-08', '2027-02-08', { deductedFromPaymentId: 'PAY9' }), {}, 0, 0],
])('an absence is deducted once: %s', (_, one, payment, deducted, before) => {
  const records = { absences: [one], payments: [{ ...january, ...payment }] };
  expect(unpaidAbsencesForPeriod(records, 'E1', '2027-02', PAYROLL_OPTIONS)).toHaveLength(deducted);
  expect(absencesRetainedElsewhere(records, 'E1', '2027-02')).toHaveLength(before);
});
