import { beforeEach, expect, test, vi } from 'vitest';
import { answers, asked, forgetReads, unreachable } from '../../tests/support/reads';
import type { SupplierSettlement } from '../purchasing/supplierRecord';
import { bordereauOrigine, chaineOrigines, mergedSettlementsOf, readOrigins } from './mergedOrigins';

vi.mock('../link/apiRequest', () => import('../../tests/support/reads'));
beforeEach(forgetReads);

const merge = (id: string, orderId: string, from: Record<string, string[]> = {}): SupplierSettlement => {
  const originalDocuments = Object.entries(from).map(([settlementId, documentIds]) => ({ settlementId, documentIds }));
  return { id, orderId, supplierId: 'SUP5', status: 'merged', mergedFrom: Object.keys(from), originalDocuments };
};

const whole = merge('BF04', '__merged__', { BF05: ['F5'], ' BF06 ': ['F6', 'F7', '8'] });
/** As an older station stores it. */
const BF04 = {
  ...whole,
  status: 'pending',
  mergedFrom: JSON.stringify(whole.mergedFrom),
  originalDocuments: JSON.stringify(whole.originalDocuments),
};
const [BF05, BF07] = [merge('BF05', 'PO51'), merge('BF07', 'PO71')];
const BF06 = merge('BF06', '__merged__', { BF07: ['F7'], gone: ['8'] });
const settlements = [BF04, BF05, BF06, BF07, { ...merge('BF90', 'PO90'), supplierId: 'SUP1' }];
const find = (id: string) => settlements.find((settlement) => settlement.id === id);

test('a document knows the settlements through which it came, the nearest first', () => {
  const chains = ['F5', 'F6', 'F7', '8', 'F9'].map((id) => chaineOrigines(BF04, id, find).map((origin) => origin.id));
  expect(chains).toEqual([['BF05'], ['BF06'], ['BF06', 'BF07'], ['BF06'], []]);
  expect(bordereauOrigine({ ...BF04, mergedFrom: '[]' }, 'F5')).toBe('');
});

test('merges that lead back to themselves, or on for ever, end', () => {
  const [a, b] = [merge('A', '', { B: ['F'] }), merge('B', '', { A: ['F'] })];
  expect(chaineOrigines(a, 'F', (id) => (id === 'A' ? a : b))).toEqual([b]);
  let count = 0;
  expect(chaineOrigines(a, 'F', () => merge(`M${count}`, '', { [`M${++count}`]: ['F'] }))).toHaveLength(50);
});

test('the orders of all merged settlements are read, and one that cannot be read stays unknown', async () => {
  answers.set('/purchase_orders/PO51', { id: 'PO51', lines: '[]' });
  answers.set('/purchase_orders/PO71', unreachable);
  const { lignes, bons } = await readOrigins(BF04, mergedSettlementsOf(BF04, settlements));
  expect([...lignes.keys()]).toEqual(['BF05', 'BF06', 'BF07']);
  expect(Object.fromEntries(bons)).toEqual({ PO51: { id: 'PO51', lines: [] }, PO71: 'unread' });
  expect(asked).toHaveLength(2);

  answers.delete('/purchase_orders/PO51');
  const { bons: later } = await readOrigins(BF04, [BF05]);
  expect(Object.fromEntries(later)).toEqual({ PO51: 'none' });
});
