import { expect, test } from 'vitest';
import type { Treasury, TreasuryMovement, TreasuryReceipt } from '../treasuryRecord';
import { balanceGap, sessionMovements, sessionTicket, sessionTotals } from './session';

const OPENED = '2027-01-14T08:00:30.000Z';
const box: Treasury = { id: 'T', name: 'Caisse', type: 'cash', balance: 0, isOpen: true, openedAt: OPENED };
const moved = (amount: number, fields: Partial<TreasuryMovement> = {}): TreasuryMovement => ({
  id: `M${amount}`,
  treasuryId: 'T',
  type: amount < 0 ? 'out' : 'in',
  amount: Math.abs(amount),
  date: '2027-01-14T10:00:00.000Z',
  ...fields,
});

test('a movement belongs to the session that it was recorded in, whatever day was entered', () => {
  const at = (date: string | null, createdAt?: string) => moved(1, { id: `${date} ${createdAt}`, date, createdAt });
  const inside = [
    at('2027-01-13T16:00:00.000Z', '2027-01-14T11:00:00.000Z'),
    // In the minute of the opening: the field has no seconds.
    at('2027-01-14T08:00:00.000Z', '2027-01-14T08:00:45.000Z'),
    at(OPENED),
    at(null, OPENED),
  ];
  const outside = [at('2027-01-14T08:00:00.000Z', '2027-01-14T08:00:20.000Z'), at(null)];
  expect(sessionMovements([...outside, ...inside], OPENED)).toEqual(inside);
  expect(sessionMovements([...outside, ...inside], null)).toHaveLength(6);
});

test('sums leave out opening and closing, and have no crumbs below the cent', () => {
  const session = [
    moved(50_000.1),
    moved(2_500.2),
    moved(-0.1),
    moved(-0.2),
    moved(9_000, { documentType: 'opening' }),
    moved(-80, { documentType: 'closing' }),
    moved(7, { amount: null }),
  ];
  expect(sessionTotals(session)).toEqual({ totalIn: 52_500.3, totalOut: 0.3 });
  const ticket = sessionTicket({ ...box, initialBalance: 0.3, balance: 52_500.3 }, session);
  expect(ticket).toMatchObject({ expectedBalance: 52_500.3, difference: 0 });
  expect(balanceGap(50_000.1 + 2_500.2, 52_500.3)).toBe(0);
});

test('the ticket shows the last closing only of a closed treasury whose receipt was read', () => {
  const receipt = {
    id: 'R1',
    closedByUserName: 'Awa',
    initialBalance: 10,
    expectedBalance: 500,
    actualBalance: 450,
    totalIn: 700,
    totalOut: 210,
    movements: [{ createdAt: OPENED, type: 'in', amount: 700 }],
    denominations: { 50: 1, 200: 2, 100: 0, none: 3 },
  } as unknown as TreasuryReceipt;
  const movements = [moved(30), moved(-5)];
  const closed = { ...box, isOpen: false, initialBalance: 100, closedAt: '2027-01-14T18:00:00Z', currency: 'MGA' };

  expect(sessionTicket({ ...box, initialBalance: 100, balance: 125 }, movements, receipt)).toMatchObject({
    initialBalance: 100,
    expectedBalance: 125,
    actualBalance: 125,
    totalIn: 30,
    totalOut: 5,
    difference: 0,
    closedAt: null,
    denominations: undefined,
    receiptId: 'R1',
  });
  expect(sessionTicket(closed, movements, receipt)).toMatchObject({
    initialBalance: 10,
    expectedBalance: 500,
    actualBalance: 450,
    totalIn: 700,
    totalOut: 210,
    difference: -50,
    closedAt: closed.closedAt,
    closedByUserName: 'Awa',
    movements: [{ date: OPENED, type: 'in', amount: 700, description: '' }],
    denominations: [
      { value: 200, qty: 2, label: '200 MGA' },
      { value: 50, qty: 1, label: '50 MGA' },
    ],
  });
  expect(sessionTicket(closed, movements, null)).toMatchObject({
    expectedBalance: 125,
    actualBalance: 0,
    difference: -125,
    receiptId: undefined,
    movements: [{ amount: 30 }, { amount: 5 }],
  });
});
