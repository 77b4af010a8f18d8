import { expect, test } from 'vitest';
import type { SupplierSettlement } from '../supplierRecord';
import { mergedPeriod, mergedSettlement, validateSettlementMerge } from './settlementMerge';

const settlement = (id: string, fields: Partial<SupplierSettlement> = {}): SupplierSettlement => ({
  id,
  supplierId: 'SUP1',
  supplierName: 'Lalandrano',
  status: 'pending',
  ...fields,
});

test.each([
  ['one settlement', [settlement('A')], 'MIN_COUNT'],
  [
    'two suppliers',
    [settlement('A'), settlement('B', { supplierName: 'Ranovelona', status: 'paid' })],
    'SUPPLIER_MISMATCH',
  ],
  ['a paid one', [settlement('A'), settlement('B', { status: 'paid' })], 'INVALID_STATUS'],
  ['two ids of one name', [settlement('A'), settlement('B', { supplierId: 'SUP9' })], undefined],
])('the merge of %s is judged', (_, settlements, type) => {
  expect(validateSettlementMerge(settlements)?.type).toBe(type);
});

test('the merged settlement takes the sum, the earliest due date and the supplier of the first', () => {
  const settlements = [
    settlement('A', { amount: 0.1, dueDate: '2027-03-01', currency: 'EUR', date: '2027-01-20T10:00:00.000Z' }),
    settlement('B', { amount: 0.2, dueDate: '2027-02-15T21:00:00.000Z', supplierId: 'SUP9', date: 'hier' }),
    settlement('C', { dueDate: '', date: '2027-01-04' }),
  ];
  const stamp = { id: 'SSM1', date: '2027-01-31T08:00:00.123Z' };
  expect(mergedSettlement(settlements, stamp)).toEqual({
    ...stamp,
    number: 'BDR-FM400123',
    dueDate: '2027-02-15T21:00:00.000Z',
    supplierId: 'SUP1',
    supplierName: 'Lalandrano',
    orderId: '__merged__',
    amount: 0.3,
    currency: 'EUR',
    status: 'pending',
  });
  expect(mergedPeriod(settlements)).toBe('04/01/2027 — 20/01/2027');
  expect(JSON.stringify(mergedSettlement(settlements.slice(2), stamp))).not.toContain('dueDate');
});
