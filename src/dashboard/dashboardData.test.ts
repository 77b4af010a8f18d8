import { expect, test } from 'vitest';
import {
  activeTreasuries,
  type DebtDetail,
  evolution,
  fullDate,
  readDashboard,
  retardsBordereaux,
  shortDate,
  voitFacturesEnRetard,
  wholeDays,
} from './dashboardData';

test('an answer with gaps is still a dashboard; anything else is none', () => {
  const damaged = {
    debts: { customers: null, suppliers: { details: [null] } },
    dailyChart: [null],
    treasuries: [null],
  };
  expect(readDashboard(damaged)).toEqual({
    financialMetrics: {},
    debts: { customers: { details: [], byAge: {} }, suppliers: { details: [], byAge: {} } },
    dailyChart: [],
    recentTransactions: [],
    treasuries: [],
  });
  for (const other of [null, [], 'OK', 12]) expect(readDashboard(other)).toBeNull();
});

test('overdue slips: the longest due first, those without a date before them', () => {
  const debt = (id: string, dueDate: string | null, status = 'overdue'): DebtDetail => ({
    id,
    name: `Client ${id}`,
    amount: 1,
    dueDate,
    status,
  });
  const details = [debt('a', '2027-03-02'), debt('b', '2027-02-28'), debt('c', null), debt('d', '', 'pending')];
  expect(retardsBordereaux({ details, byAge: {} })).toMatchObject([
    { id: 'c', dueDate: '' },
    { id: 'b', clientName: 'Client b', daysOverdue: 0 },
    { id: 'a' },
  ]);
});

test('treasuries: the fullest first, without the deleted ones', () => {
  const treasuries = [{ id: 'a', balance: -5 }, { id: 'b' }, { id: 'c', balance: 10 }, { id: 'd', deletedAt: '2027' }];
  expect(activeTreasuries(treasuries).map(({ id }) => id)).toEqual(['c', 'b', 'a']);
});

test.each([
  [1_000_000, 20, '+20 %'],
  [1_000_000, -3.5, '-3.5 %'],
  [1_000_000, undefined, '0 %'],
  [0, 100, ''],
])('after a month at %s a growth of %s reads "%s"', (lastMonth, growth, text) => {
  expect(evolution({ thisMonth: 1, lastMonth, growth: growth as number })).toBe(text);
});

test('dates, days and roles as older server computers send them', () => {
  expect(['2027-03-02', '2027-03-02T12:00:00Z', '', 'demain', null].map(fullDate)).toEqual([
    '02/03/2027',
    '02/03/2027',
    '—',
    '—',
    '—',
  ]);
  expect([shortDate('2027-03-02'), shortDate('')]).toEqual(['02/03', '—']);
  expect([2.9, -4, '3', null].map(wholeDays)).toEqual([2, 0, 3, 0]);
  expect(['admin', 'manager ', 'cashier', null].map(voitFacturesEnRetard)).toEqual([true, true, false, false]);
});
