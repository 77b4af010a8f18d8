/*
 * Checks the sample business as a whole, after `createBusiness` has built it. At a fixed time, the
 * balances of slips and treasuries must match figures written out here; at three times of one day,
 * the money records must agree and none may lie ahead of the clock. The large business is checked
 * for its number of records and for treasury balances that match their last movements.
 */
import { expect, test } from 'vitest';
import { contradictions } from '../../tests/support/books';
import type { Treasury } from '../areas/cashBook';
import type { Slip } from '../areas/slipBook';
import { createBusiness } from '../core';

const HOUR = 3_600_000;
/**
 * Built from local parts, so it is noon in whatever time zone the test runs.
 */
const NOON = new Date(2027, 0, 14, 12).getTime();
/**
 * The clock stands still, and its `after` never calls back, so nothing scheduled through it
 * changes the records during a test.
 */
const businessAt = (now: number) => createBusiness({ clock: { now: () => now, after: () => () => {} } });

test('each sample slip and treasury has the balances that it is there to show', () => {
  const business = businessAt(NOON);
  const slips = business.collection<Slip>('settlement_slips').rows();
  const balances = slips.map(({ id, nuBalance, embBalance, totalAmount }) => [id, nuBalance, embBalance, totalAmount]);
  // Order counts as well as content. S25 has no goods balance because `asOlderServer` removes it,
  // while its total remains.
  expect(balances.slice(0, 30)).toEqual([
    ['S01', 83_000, 42_000, 125_000],
    ['S02', 60_000, 0, 60_000],
    ['S03', 0, 18_000, 18_000],
    ['S04', 280_000, 90_000, 370_000],
    ['S05', 12_345.67, 0, 12_345.67],
    ['S06', 92_000, 18_000, 110_000],
    ['S07', 80.4, 0, 80.4],
    ['S08', 0.3, 0, 0.3],
    ['S09', 5_000, -5_000, 0],
    ['S10', -8_000, 0, -8_000],
    ['S11', 75_000, 0, 75_000],
    ['S12', 69_000, 6_000, 75_000],
    ['S13', 90_000, 12_000, 102_000],
    ['S14', 32_000, 0, 32_000],
    ['S15', 0, 0, 0],
    ['S16', 0, 0, 0],
    ['S17', 0, 0, 0],
    ['S18', 80_000, 10_000, 90_000],
    ['S19', -6_000, 0, -6_000],
    ['S20', -6_000, 0, -6_000],
    ['S21', 12_000, 0, 12_000],
    ['S22', 0, 15_000, 15_000],
    ['S23', 22_800, 13_300, 36_100],
    ['S24', 9_000, 0, 9_000],
    ['S25', undefined, 0, 11_000],
    ['S26', 14_000, 2_800, 16_800],
    ['S27', 22_000, 0, 22_000],
    ['S28', 18_000, 0, 18_000],
    ['S29', 108_000_000, 4_450_000, 112_450_000],
    ['S30', 10_000, 0, 10_000],
  ]);
  // The last of the 35 generated slips, S30 to S64: 10,000 + 100 × 34.
  expect(balances.at(-1)).toEqual(['S64', 13_400, 0, 13_400]);
  expect(
    business
      .collection<Treasury>('treasuries')
      .rows()
      .map(({ id, balance }) => [id, balance]),
  ).toEqual([
    ['T1', 108_000],
    ['T2', 212_450.5],
    ['T3', 0],
    ['T4', 25_000],
    ['T5', 3_450_000],
    ['T6', 640_000],
    ['T7', 1_250.75],
    ['T8', 900_000],
    ['T9', 0],
    ['T10', 112_450_000],
    ['T12', 1_647_097],
    ['T11', 0],
  ]);
});

// The outer two cases are the first and the last millisecond of the same day.
test.each([
  ['at noon', NOON],
  ['at midnight', NOON - 12 * HOUR],
  ['a moment before midnight', NOON + 12 * HOUR - 1],
])('started %s, the money records agree and nothing lies in the future', (_, now) => {
  const business = businessAt(now);
  expect(contradictions(business)).toEqual([]);
  const times = business.records('treasury_movements').map(({ date }) => Date.parse(String(date)));
  // A date that cannot be parsed makes the maximum NaN, which fails here too.
  expect(Math.max(...times)).toBeLessThanOrEqual(now);
});

test('the large business has its many records, and they agree too', () => {
  const business = createBusiness({ size: 'large' });
  expect(business.records('settlement_slips')).toHaveLength(5_000);
  expect(business.records('supplier_settlements')).toHaveLength(5_000);
  const counts = ['products', 'product_category_prices', 'warehouse_stock'].map(
    (name) => business.records(name).length,
  );
  // Rounded to thousands, so 1,500 to 2,499 products pass as 2.
  expect(counts.map((count) => Math.round(count / 1_000))).toEqual([2, 6, 30]);
  expect(business.records('treasury_movements').length).toBeGreaterThanOrEqual(100_000);
  const balances = new Map<unknown, unknown>();
  // Later entries overwrite earlier ones, so the map ends with the last balance of each treasury.
  // This relies on the movements being listed oldest first. A treasury without movements must
  // stand at 0.
  for (const { treasuryId, balance } of business.records('treasury_movements')) balances.set(treasuryId, balance);
  for (const { id, balance } of business.records('treasuries')) expect(balances.get(id) ?? 0).toBe(balance);
});
