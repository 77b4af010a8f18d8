import { expect, test } from 'vitest';
import { invoice } from '../../tests/support/slipDocuments';
import {
  estEnLitige,
  isLive,
  matchesAmountFilter,
  normalizeSlip,
  normalizeSlips,
  type SettlementSlip,
  slipStatusChip,
} from './slipRecord';

test('lists that arrive as text become lists, and a slip in order stays the same object', () => {
  const inOrder: SettlementSlip = {
    id: 'S1',
    status: 'validated',
    documents: [invoice({ goods: 5 }), { id: 'RG', type: 'payment' }],
  };
  const history = [{ date: '2026-11-05', changedAt: '2026-11-05T08:00:00Z', reason: 'report' }];
  const asText = {
    ...inOrder,
    documents: JSON.stringify([{ id: 'FA', type: 'invoice', lines: '[{"totalPrice":5}]' }, null]),
    recoveryDateHistory: JSON.stringify(history),
    mergedFrom: '["S2"]',
  };

  expect(normalizeSlip(asText)).toEqual({
    ...inOrder,
    documents: [{ id: 'FA', type: 'invoice', lines: [{ totalPrice: 5 }] }],
    recoveryDateHistory: history,
    mergedFrom: ['S2'],
  });
  expect(normalizeSlip({ id: 'S3', status: 'validated' }).documents).toEqual([]);

  const list = [inOrder, inOrder];
  expect(normalizeSlips(list)).toBe(list);
  expect(normalizeSlips([inOrder, asText])[0]).toBe(inOrder);
});

test('the status says whether a slip is open, disputed, and how it is shown', () => {
  const seen = ['validated', 'litige', 'on_hold', 'archived', 'cancelled', 'merged'].map((status) => [
    slipStatusChip(status).label,
    isLive({ status }),
    estEnLitige({ status }),
  ]);
  expect(seen).toEqual([
    ['En cours', true, false],
    ['Litige', true, true],
    ['on_hold', true, true],
    ['Archivé', false, false],
    ['Annulé', false, false],
    ['Fusionné', false, false],
  ]);
});

test.each([
  [{ nuBalance: 100, embBalance: 50 }, true, false],
  [{ nuBalance: -20, embBalance: 50 }, false, true],
  [{ embBalance: 50 }, false, true],
  [{}, false, false],
])('%o owes goods: %s, packaging alone: %s', (balances, nu, emb) => {
  expect((['all', 'nu', 'emb'] as const).map((filter) => matchesAmountFilter(balances, filter))).toEqual([
    true,
    nu,
    emb,
  ]);
});
