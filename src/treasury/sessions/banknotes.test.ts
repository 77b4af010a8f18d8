import { expect, test } from 'vitest';
import { createBusiness } from '../../../dev-server/core';
import type { Treasury, TreasuryMovement } from '../treasuryRecord';
import { banknoteRows, closingRequest, countedBanknotes, DEFAULT_DENOMINATIONS, transferBanknotes } from './banknotes';
import { closingPreviewTicket } from './session';

test('the closing of a counter: what was counted before the list arrived stays, and a note and a coin add up', () => {
  const business = createBusiness();
  const treasury = business.records('treasuries').find(({ id }) => id === 'T2') as unknown as Treasury;
  const movements = business
    .records('treasury_movements')
    .filter(({ treasuryId }) => treasuryId === 'T2') as unknown as TreasuryMovement[];
  let counts: Record<string, number> = { 20000: 9, 500: 4 };
  expect(closingRequest('T2', { rows: DEFAULT_DENOMINATIONS, counts }).denominationTotal).toBe(182_000);

  const rows = banknoteRows(business.records('denominations'), DEFAULT_DENOMINATIONS, counts);
  expect(rows.map(({ label }) => label?.replace(/\s/g, ' '))).toEqual([
    ...['20 000 Ar', '10 000 Ar', '5 000 Ar', '2 000 Ar', '1 000 Ar'],
    ...['500 Ar', '500 Ar (pièce)', '200 Ar', '100 Ar', '50 Ar'],
  ]);
  expect(closingRequest('T2', { rows, counts }).denominationTotal).toBe(182_000);

  const coins = rows.find(({ label }) => label?.includes('pièce'))!.key;
  counts = { ...counts, 10000: 2, 2000: 3, 1000: 1, [coins]: 6, 200: 2, 100: 0 };
  const request = closingRequest('T2', { rows, counts }, 'T5');
  expect(request).toEqual({
    treasuryId: 'T2',
    actualBalance: 212_400,
    denominationTotal: 212_400,
    denominations: { 20000: 9, 10000: 2, 2000: 3, 1000: 1, 500: 10, 200: 2 },
    destTreasuryId: 'T5',
  });
  const preview = closingPreviewTicket(treasury, movements, {
    actualBalance: request.actualBalance,
    denominations: countedBanknotes(rows, counts),
    closedAt: '2027-01-14T18:00:00.000Z',
    closedByUserName: 'Awa',
  });
  expect(preview).toMatchObject({
    expectedBalance: 212_450.5,
    difference: -50.5,
    totalIn: 197_450.5,
    totalOut: 85_000,
  });
  expect(preview.denominations).toHaveLength(7);
  expect(transferBanknotes(request)).toMatchObject({ count: 27, total: 212_400 });
});

test('a counted row that the list lacks stays; a list without usable rows changes nothing', () => {
  const unusable = [{ value: 50, isActive: 0 }, { value: 20, deletedAt: '2027-01-14' }, { value: 0 }, null];
  expect(banknoteRows(unusable, DEFAULT_DENOMINATIONS, {})).toBe(DEFAULT_DENOMINATIONS);
  expect(banknoteRows(null, DEFAULT_DENOMINATIONS, {})).toBe(DEFAULT_DENOMINATIONS);
  const rows = banknoteRows([{ value: 100 }, { value: '5000' }], DEFAULT_DENOMINATIONS, { 200: 3, 500: 0 });
  expect(rows.map(({ value }) => value)).toEqual([5_000, 200, 100]);
});

test('a box closes with whole units, and an empty one without a destination', () => {
  expect(closingRequest('T', 1_234.56, '')).toEqual({ treasuryId: 'T', actualBalance: 1_235 });
  expect(closingRequest('T', { rows: DEFAULT_DENOMINATIONS, counts: {} })).toEqual({
    treasuryId: 'T',
    actualBalance: 0,
    denominations: {},
    denominationTotal: 0,
  });
  // Counted in values that the decision on its transfer does not show.
  expect(transferBanknotes({ denominations: { 25000: 2, 50: 1 }, denominationTotal: 50_050 })).toEqual({
    rows: [{ value: 50, count: 1 }],
    count: 1,
    total: 50_050,
  });
});
