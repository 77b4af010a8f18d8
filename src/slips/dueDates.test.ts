import { expect, test } from 'vitest';
import { buildClientIndex } from '../client-records/clientMatching';
import type { Client } from '../client-records/clientRecord';
import { groupSlipsByDueDate, makeDueOf, slipDueSummary, sortOverdueSlips } from './dueDates';
import type { SettlementSlip } from './slipRecord';

const TODAY = '2024-03-10';
const clients: Client[] = [
  { id: 'C1', name: 'Voahirana', paymentDueDays: 15, packagingDueDays: '30' },
  { id: 7 as never, name: 'Tsilavina', paymentDueDays: 1.9 },
  { id: 'C3', name: 'Rindrasoa', paymentDueDays: -5, packagingDueDays: 'x' },
  { id: 'C4', name: 'Lalaosoa', paymentDueDays: 1e300 },
];
const slip = (
  clientId: string | undefined,
  date: string | null,
  fields: Partial<SettlementSlip> = {},
): SettlementSlip => ({
  id: `${clientId} ${date}`,
  status: 'validated',
  clientId,
  date,
  documents: [],
  ...fields,
});

test.each<[SettlementSlip, dueDate: string, daysLate: number]>([
  [slip('C1', '2024-01-20'), '2024-02-19', 20],
  [slip('7', '2024-02-28'), '2024-02-29', 10],
  [slip('C3', '2024-03-10'), '2024-03-10', 0],
  [slip('C9', '2024-03-12'), '2024-03-12', -2],
  [slip('C9', '2024-03-09', { clientName: 'Voahirana' }), '2024-04-08', -29],
  [slip('C1', '2024-03-09', { rescheduledRecoveryDate: '2024-03-01' }), '2024-03-01', 9],
  [slip('C1', '2024-03-09', { rescheduledRecoveryDate: '2024-02-30' }), '2024-04-08', -29],
  [slip('C1', null), '', 0],
  [slip('C4', '2024-03-09'), '', 0],
])('$id falls due on %s, %i days late', (one, dueDate, daysLate) => {
  expect(makeDueOf(clients, TODAY)(one)).toMatchObject({ dueDate, daysLate, overdue: daysLate > 0 });
  expect(slipDueSummary(one, buildClientIndex(clients), TODAY)).toEqual({ dueDate, daysLate: Math.max(0, daysLate) });
});

test('a slip shows only a day that somebody chose when it is closed or its customer is not known', () => {
  const chosen = { rescheduledRecoveryDate: '2024-03-01' };
  expect([
    slipDueSummary(slip('C1', '2024-01-01', { status: 'archived', ...chosen }), clients, TODAY),
    slipDueSummary(slip('C1', '2024-01-01', { status: 'archived' }), clients, TODAY),
    slipDueSummary(slip('C1', '2024-01-01', chosen), null, TODAY),
    slipDueSummary(slip('C1', '2024-01-01'), null, TODAY),
    slipDueSummary(null, clients, TODAY),
  ]).toEqual([
    { dueDate: '2024-03-01', daysLate: 0 },
    { dueDate: '', daysLate: 0 },
    { dueDate: '2024-03-01', daysLate: 9 },
    { dueDate: '', daysLate: 0 },
    { dueDate: '', daysLate: 0 },
  ]);
});

test('late slips stand by due day, those of one day in their order', () => {
  const slips = ['2024-03-09', '2024-03-10', '2024-02-01', null, '2024-03-09'].map((date, n) =>
    slip(undefined, date, { id: `S${n}` }),
  );
  const dueOf = makeDueOf(clients, TODAY);
  expect(sortOverdueSlips(slips, dueOf).map(({ id }) => id)).toEqual(['S2', 'S0', 'S4']);
  const days = [...groupSlipsByDueDate(slips, dueOf)].map(([day, ofDay]) => [day, ofDay.length]);
  expect(days).toEqual([
    ['2024-03-09', 2],
    ['2024-03-10', 1],
    ['2024-02-01', 1],
  ]);
});
