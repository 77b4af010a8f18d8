import { expect, test } from 'vitest';
import { orderDocumentState, orderLockTitle } from './orderState';
import type { PurchaseOrder } from './purchaseOrder';

const received = (receivedQuantity: unknown) => [null, { receivedQuantity: 0 }, { receivedQuantity }];

test.each<[string, { status?: string; settlementId?: string; lines?: unknown }, string]>([
  ['a cancelled order, though it was invoiced', { status: ' cancelled ', settlementId: 'SS1' }, 'annule'],
  ['a pending order that has a settlement', { status: 'pending', settlementId: 'SS1' }, 'facture'],
  ['a received one whose settlement is blank', { status: 'received', settlementId: ' ' }, 'bl'],
  ['a draft of which some has come in', { status: 'draft', lines: received('2') }, 'partiel'],
  ['the same with its lines as text', { status: 'pending', lines: JSON.stringify(received(0.5)) }, 'partiel'],
  ['an unreadable quantity', { status: 'pending', lines: received('beaucoup') }, 'bc'],
  ['damaged lines', { status: 'pending', lines: '[{"receivedQuantity":3}' }, 'bc'],
  ['an unknown status, whatever has come in', { status: 'archived', lines: received(3) }, 'bc'],
])('the state of %s', (_, { lines = [], ...order }, state) => {
  expect(orderDocumentState({ ...order, lines })).toBe(state);
});

test('a lock names the delivery note once the goods are in', () => {
  const order = { id: 'PO1', supplierId: 'SUP1', number: 'BC1', blNumber: ' ', lines: [] } as PurchaseOrder;
  expect(orderLockTitle({ ...order, status: 'pending' })).toBe('BC BC1');
  expect(orderLockTitle({ ...order, status: 'received', blNumber: 'BLF7' })).toBe('BL BLF7');
});
