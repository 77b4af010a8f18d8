import { expect, test } from 'vitest';
import { makeDueOf } from '../slips/dueDates';
import type { SettlementSlip } from '../slips/slipRecord';
import {
  agendaCalendar,
  agendaSlips,
  amountDue,
  computeRecoveryFigures,
  dueTodaySummary,
  formatDayMonth,
  NO_ZONE,
  overdueClass,
  owesPart,
  slipCountsByZone,
  sortLitiges,
  zoneFilterLabel,
  zonesInOrder,
} from './recoveryAgenda';

const clients = [
  { id: 'C1', name: 'Voahirana', deliveryZoneId: 'Z1' },
  { id: 7 as never, name: 'Tsilavina', deliveryZoneId: 'Z2' },
  { id: 'C3', name: 'Rindrasoa' },
];
const slip = (id: string, fields: Partial<SettlementSlip> = {}): SettlementSlip => ({
  id,
  status: 'validated',
  documents: [],
  ...fields,
});

test('zones are found by the customer’s id, never by the name alone', () => {
  const slips = [
    slip('S1', { clientId: 'C1', clientName: 'Voahirana' }),
    slip('S2', { clientId: '7', status: 'archived' }),
    slip('S3', { clientId: 'C3' }),
    slip('S4', { clientName: 'Voahirana' }),
  ];
  const find = (zoneIds: string[], search = '') => agendaSlips(slips, clients, { zoneIds, search }).map(({ id }) => id);
  expect([...slipCountsByZone(slips, clients)]).toEqual([
    [NO_ZONE, 2],
    ['Z1', 1],
    ['Z2', 1],
  ]);
  expect([...slipCountsByZone([], clients)]).toEqual([[NO_ZONE, 0]]);
  expect(find(['Z1', 'Z2'])).toEqual(['S1', 'S2']);
  expect(find([NO_ZONE], ' voà ')).toEqual(['S4']);
  expect(find(['gone'])).toEqual([]);
  expect(agendaSlips(slips, clients, { zoneIds: [], search: '  ' })).toBe(slips);

  const zones = zonesInOrder([
    { id: 'Z3', name: 'Sud', sortOrder: 2 },
    { id: 'Z2', name: 'Ouest', deletedAt: '2026' },
    { id: 'Z1', name: 'Est' },
    { id: 'Z4', name: 'Nord', sortOrder: 2 },
  ]);
  expect(zones.map(({ name }) => name)).toEqual(['Est', 'Nord', 'Sud']);
  expect([[], ['Z1'], ['Z2'], [NO_ZONE], ['Z1', 'Z2']].map((ids) => zoneFilterLabel(ids, zones))).toEqual([
    ...['Toutes zones', 'Est', '1 zone', 'Sans zone', '2 zones'],
  ]);
});

test('due today counts what both parts owe together', () => {
  const due = (nuBalance: number | undefined, embBalance?: number, date = '2027-01-14') =>
    slip(`${nuBalance} ${embBalance} ${date}`, { nuBalance, embBalance, date });
  const slips = [due(0.1, 0.2), due(0, 500), due(5_000, -5_000), due(-50, 20), due(undefined), due(9, 0, '2027-01-13')];
  expect(dueTodaySummary(slips, makeDueOf([], '2027-01-14'), '2027-01-14')).toEqual({ total: 500.3, count: 2 });
  // What reads "0 Ar" is not collected, nor is a credit; what one part owes is, though the other has one.
  expect(slips.map(owesPart)).toEqual([false, true, true, true, false, true]);
  expect(slips.map(amountDue)).toEqual([0, 500, 0, 0, 0, 9]);
  expect(amountDue({ ...due(9), status: 'litige' })).toBe(0);
});

test.each([
  [undefined, 500, {}],
  [125_000, 118_000, { target: 243_000, remaining: 125_000, rate: 49 }],
  [1_000, -300, { target: 1_000, remaining: 1_000, rate: 0 }],
  [0, 0, { target: 0, remaining: 0, rate: undefined }],
])('%s due today and %s collected', (due, collected, figures) => {
  expect(computeRecoveryFigures(due, collected)).toEqual(figures);
});

test('the calendar shows 15 days before its anchor and 30 after, and tells what it cannot show', () => {
  const dates = ['2027-01-29', '2027-02-13', '2027-01-30', '2027-03-16', '2027-03-17', null, '2027-02-13'];
  const slips = dates.map((date, n) => slip(`S${n}`, { date, totalAmount: n * 10, nuBalance: n, embBalance: 0.1 }));
  const { days, undated } = agendaCalendar(slips, makeDueOf([], '2027-02-01'), new Date(2027, 1, 14));
  expect(days.map(({ date, slips }) => [date.getMonth() + 1, date.getDate(), ...slips.map(({ id }) => id)])).toEqual([
    ...[
      [1, 30, 'S2'],
      [2, 13, 'S6', 'S1'],
    ],
    [3, 16, 'S3'],
  ]);
  expect(days[1]).toMatchObject({ totalAmount: 70, nuBalance: 7, embBalance: 0.2 });
  expect(undated.map(({ id }) => id)).toEqual(['S5']);
});

test('disputes stand newest first; days and delays are named', () => {
  const disputes = [slip('S1', { date: '2027-01-02' }), slip('S2'), slip('S3', { date: '2027-01-03' })];
  expect(sortLitiges(disputes).map(({ id }) => id)).toEqual(['S3', 'S1', 'S2']);
  expect([1, 7, 8, 29, 30].map((days) => overdueClass(days).label)).toEqual([
    ...['récent', 'récent', 'urgent', 'urgent', 'critique'],
  ]);
  expect(['2027-01-04', '', null, 'soon'].map(formatDayMonth)).toEqual(['04/01', '', '', '']);
});
