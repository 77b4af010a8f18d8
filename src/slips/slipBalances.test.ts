import fc from 'fast-check';
import { afterEach, describe, expect, test, vi } from 'vitest';
import { anyDocuments, creditNote, invoice, payment } from '../../tests/support/slipDocuments';
import {
  avoirsEmballageNets,
  computeSlipBalances,
  computeSlipBalancesLegacy,
  computeSlipBalancesRounded,
  lireDateIso,
  soldesBordereau,
  usesCorrectedSplitRule,
} from './slipBalances';
import type { SlipDocument } from './slipRecord';

const SINCE = Date.UTC(2026, 10, 5, 8);
const refund = { isRefund: 1 };
const surplus = [invoice({ goods: 100_000, rate: 20, deposit: 24_000, fee: 5_000 }), creditNote({ deposit: 30_000 })];

test.each<[string, SlipDocument[], corrected: [nu: number, emb: number], old?: [nu: number, emb: number]]>([
  ['nothing', [], [0, 0]],
  [
    'goods with tax, deposit and delivery',
    [invoice({ goods: 150_000, rate: 20, deposit: 42_000, fee: 3_000 }), payment(100_000)],
    [83_000, 42_000],
  ],
  ['one part paid', [invoice({ goods: 60_000, deposit: 24_000 }), payment(24_000, 'packaging')], [60_000, 0]],
  ['cents', [invoice({ goods: 10_288.06, rate: 20 })], [12_345.67, 0]],
  [
    'delivery fees on the edge of a cent',
    [invoice({ goods: 1.14, rate: 10, fee: 0.3 }), invoice({ goods: 1.21, rate: 10, fee: 0.3 })],
    [3.19, 0],
    [3.18, 0],
  ],
  ['part of the deposit back', [invoice({ deposit: 30_000 }), creditNote({ deposit: 12_000 })], [0, 18_000]],
  [
    'each part paid with the other’s money',
    [invoice({ goods: 30_000, deposit: 10_000 }), payment(25_000), payment(15_000, 'packaging')],
    [5_000, -5_000],
  ],
  ['paid too much', [invoice({ goods: 40_000 }), payment(48_000)], [-8_000, 0]],
  [
    'a small gap settled',
    [invoice({ goods: 100_040 }), payment(100_000), payment(40, null, { isRounding: 1 })],
    [0, 0],
  ],
  ['more packaging back than invoiced', [...surplus, payment(50_000)], [69_000, 0]],
  [
    'of which a part was refunded',
    [...surplus, payment(50_000), payment(6_000, 'packaging', refund)],
    [75_000, 0],
    [69_000, 6_000],
  ],
  [
    'a payment for neither part',
    [invoice({ goods: 9_000 }), payment(1_000, 'deposit' as 'packaging')],
    [9_000, 0],
    [8_000, 0],
  ],
  [
    'a line for neither part',
    [invoice({}, { lines: [{ type: 'service' as 'product', totalPrice: 500 }] })],
    [0, 0],
    [500, 0],
  ],
  [
    'lines as text',
    [invoice({}, { lines: '[{"totalPrice":"14000"},{"type":"packaging","totalPrice":2800}]' as never })],
    [14_000, 2_800],
    [0, 0],
  ],
  [
    'what is unreadable',
    [null, 'FA', invoice({}, { lines: 'lost' as never, deliveryFee: Number.NaN }), payment('?' as never)] as never,
    [0, 0],
  ],
])('balances of a slip with %s', (_, documents, corrected, old = corrected) => {
  const at = (since: number | null) => Object.values(soldesBordereau({ documents, date: '2026-12-01' }, since));
  expect(at(SINCE)).toEqual(corrected);
  expect(at(null)).toEqual(old);
});

test('whatever a slip holds, its parts add up to its total, the same one under both rules', () => {
  fc.assert(
    fc.property(anyDocuments(0.01), (documents) => {
      const corrected = computeSlipBalancesRounded({ documents });
      const old = computeSlipBalancesLegacy(documents);
      expect(corrected.totalBalance).toBe(old.totalBalance);
      for (const { productBalance, packagingBalance, totalBalance } of [corrected, old]) {
        expect((productBalance + packagingBalance).toFixed(2)).toBe(totalBalance.toFixed(2));
      }
    }),
  );
});

test('the packaging credit stays on the packaging part as far as packaging was invoiced', () => {
  expect(avoirsEmballageNets(computeSlipBalances(surplus))).toBe(24_000);
});

test.each<[expected: boolean, slip: Parameters<typeof usesCorrectedSplitRule>[0], since?: number | null]>([
  [true, { createdAt: '2026-11-05T08:00:00.000Z' }],
  [false, { createdAt: '2026-11-05T07:59:59.999Z' }],
  [false, { createdAt: '2026-11-05' }],
  [true, { createdAt: 'yesterday', date: '2026-11-06' }],
  [false, { date: null }],
  [true, { splitRule: 'corrected', createdAt: '2020-01-01' }],
  [false, { splitRule: 'legacy', createdAt: '2027-01-01' }],
  [true, { splitRule: 'other', createdAt: '2027-01-01' }],
  [false, { splitRule: 'corrected' }, null],
  [false, { splitRule: 'corrected' }, Number.NaN],
])('corrected rule: %s for %o', (expected, slip, since = SINCE) => {
  expect(usesCorrectedSplitRule(slip, since)).toBe(expected);
});

describe('an instant in a record', () => {
  afterEach(() => void vi.unstubAllEnvs());

  test.each([
    [' 2024-03-01 ', '2024-03-01T00:00:00.000Z'],
    ['2024-03-01 08:00', '2024-03-01T05:00:00.000Z'],
    ['2024-03-01T08:00:05.123456', '2024-03-01T05:00:05.123Z'],
    ['2024-03-01T08:00Z', '2024-03-01T08:00:00.000Z'],
    ['2024-03-01 08:00:00+0200', '2024-03-01T06:00:00.000Z'],
    ['2024-03-01T08:00:00-02:00', '2024-03-01T10:00:00.000Z'],
    ['2024-13-01', null],
    ['2024-02-30T08:00', null],
    ['2024-03-01Z', null],
    ['01/03/2024', null],
    [20_240_301, null],
  ])('%s is %s on a phone three hours ahead of UTC', (text, expected) => {
    vi.stubEnv('TZ', 'Indian/Antananarivo');
    const instant = lireDateIso(text);
    expect(instant === null ? null : new Date(instant).toISOString()).toBe(expected);
  });
});
