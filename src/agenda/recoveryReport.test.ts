import { expect, test } from 'vitest';
import { createBusiness } from '../../dev-server/core';
import { printedLines } from '../../tests/support/printedLines';
import { localDayKey } from '../kit/days';
import type { Treasury } from '../treasury/treasuryRecord';
import { computeRecoveryFigures } from './recoveryAgenda';
import { buildRecoveryReportData, buildRecoveryReportHtml, type RecoveryReportData } from './recoveryReport';
import {
  closedCashTreasury,
  collectionEntries,
  collectionTotals,
  myCashTreasury,
  paymentMovements,
} from './todayCollections';

const NOW = new Date(2027, 0, 14, 12);

test('a day of collecting: refunds lower it, and an advance on a salary does not', () => {
  const business = createBusiness({ clock: { now: () => NOW.getTime(), after: () => () => {} } });
  const treasuries = business.records('treasuries') as unknown as Treasury[];
  const treasury = myCashTreasury(treasuries, { id: 'U-recouvre', role: 'collector' });
  const ofTreasury = (table: string) => business.records(table).filter(({ treasuryId }) => treasuryId === treasury?.id);
  const ofOffice = {
    type: 'out',
    amount: 25_000,
    documentType: 'payment',
    documentId: 'ADV-103',
    date: NOW.toISOString(),
  };
  const takenBack = { ...ofOffice, type: 'in', documentId: 'PAY_1', deletedAt: NOW.toISOString() };
  const entered = [...ofTreasury('treasury_movements'), ofOffice, takenBack];
  const movements = paymentMovements(entered, localDayKey(NOW));
  const collections = collectionTotals(collectionEntries(movements, ofTreasury('payments')));
  const figures = computeRecoveryFigures(125_000, collections.collectedToday);
  expect(figures).toEqual({ target: 243_000, remaining: 125_000, rate: 49 });

  const sources = { user: { fullName: '', username: 'recouvre' }, treasury, collections, now: NOW };
  expect(buildRecoveryReportData({ ...sources, figures: {} })).toBeUndefined();
  const report = buildRecoveryReportHtml(buildRecoveryReportData({ ...sources, figures })!, '58mm');
  expect(printedLines(report).slice(2, -2)).toEqual([
    ...['RAPPORT DE RECOUVREMENT', '14/01/2027'],
    ...['Commercial|recouvre', 'Caisse|Caisse tournée Hery', 'Solde caisse|108 000 Ar'],
    ...['Encaissé par mode', 'Mode|Nb|Montant', 'Espèces|3|118 000 Ar', 'Total|3|118 000 Ar'],
    ...['Encaissé par client (2)', 'Client|Nb|Montant', 'Épicerie Voahirana|2|124 000 Ar'],
    ...['Bar Manjakalanitra|1|-6 000 Ar', 'Total||118 000 Ar'],
    ...['Bordereaux recouvrés|2', 'Reste à recouvrer|125 000 Ar', 'Taux de recouvrement|49 %'],
    ...['Total encaissé|118 000 Ar', 'Le commercial'],
  ]);
});

test('the report sums up more customers than it names, and says so when nothing was collected', () => {
  const data: RecoveryReportData = {
    date: NOW.toISOString(),
    commercialName: 'Awa',
    byMode: [{ label: 'Espèces', count: 0, amount: 0 }],
    byClient: Array.from({ length: 45 }, (_, n) => ({ clientName: n ? `Client ${n}` : '', count: 1, amount: 10 })),
    slipsRecoveredCount: 45,
    totalCollected: -30,
    remainingToday: 0,
    targetToday: 0,
  };
  const report = buildRecoveryReportHtml(data, '88mm');
  // As a word of the interface, which is translated.
  expect(report).toContain('<span>— aucune —</span>');
  const lines = printedLines(report);
  expect(lines.filter((line) => line.endsWith('|1|10 Ar'))).toHaveLength(40);
  expect(lines).toEqual(
    expect.arrayContaining([
      ...['Caisse|— aucune —', 'Aucun encaissement', 'Sans client|1|10 Ar', '… et 5 autres', 'Total||450 Ar'],
      'Taux de recouvrement|—',
    ]),
  );
  const refunded = buildRecoveryReportHtml({ ...data, targetToday: 100 }, '88mm');
  expect(printedLines(refunded)).toContain('Taux de recouvrement|-30 %');
});

test('methods stand in the order in which they are offered, customers by amount', () => {
  const entry = (clientName: string, method: string, net: number) => ({ clientName, method, net });
  const totals = collectionTotals([
    entry('B', 'voucher', 0.1),
    entry('A', 'transfer', 0.2),
    entry('A', 'cash', 5),
    entry('', 'barter', 0.1),
    entry('C', 'cash', 9),
  ]);
  expect(totals).toMatchObject({ collectedToday: 14.4, entriesCount: 5 });
  expect(totals.byMode.map(({ label, count }) => `${label} ${count}`)).toEqual([
    ...['Espèces 2', 'Virement 1', 'voucher 1', 'barter 1'],
  ]);
  expect(totals.byClient.map(({ clientName, amount }) => [clientName, amount])).toEqual([
    ...[
      ['C', 9],
      ['A', 5.2],
      ['B', 0.1],
      ['', 0.1],
    ],
  ]);
});

test('the cash box of the day is the user’s own; an administrator without one sees the first that is open', () => {
  const box = (id: string, openedByUserId: string, fields: Partial<Treasury> = {}): Treasury => {
    return { id, name: id, type: 'cash', balance: 0, isOpen: 1, openedByUserId, ...fields };
  };
  const boxes = [
    box('T0', 'me', { isOpen: 0 }),
    box('T1', 'me', { type: 'bank' }),
    box('T2', 'other'),
    box('T3', 'me'),
  ];
  const of = (id: string, role: string) => myCashTreasury(boxes, { id, role })?.id;
  expect([of('me', 'admin'), of('me', 'cashier'), of('you', 'admin'), of('you', 'cashier'), of('', 'admin')]).toEqual([
    ...['T3', 'T3', 'T2', undefined, undefined],
  ]);

  const closed = [13, 14, 14].map((day, index) =>
    box(`C${index}`, 'me', { isOpen: 0, closedAt: new Date(2027, 0, day, 18 - index).toISOString() }),
  );
  const closedBy = (id: string, day: string) => closedCashTreasury([...boxes, ...closed], { id }, day)?.id;
  expect([closedBy('me', '2027-01-14'), closedBy('me', '2027-01-15'), closedBy('other', '2027-01-14')]).toEqual([
    ...['C1', undefined, undefined],
  ]);
});
