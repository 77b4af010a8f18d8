import { expect, test } from 'vitest';
import { cancellation, creditNote, invoice, payment } from '../../tests/support/supplierDocuments';
import type { SupplierDocument } from '../purchasing/supplierRecord';
import { ROW_RIGHTS, type RowContext, rowActions } from './rowActions';

const settlement = { id: 'BF02', supplierId: 'SUP5', status: 'pending' };
const facts = { settlement, settlements: [{ ...settlement, id: 'BF03' }], baseOrder: 'none', origins: 'none' } as const;
const free = invoice('F1', { goods: 100 });
const cancelled = invoice('F2', { goods: 50 });
const carried = invoice('F3', { goods: 9 }, { orderId: '__import__' });
const lowering = creditNote('A1', { goods: 5 }, { creditNoteType: 'product' });
const documents = [free, cancelled, carried, cancellation('SCN', cancelled), lowering];

test.each<[string, SupplierDocument, Partial<RowContext>, string]>([
  ['an invoice', free, {}, 'creditNote cancel remove move'],
  ['a cancelled one', cancelled, {}, 'creditNote (remove) (move)'],
  ['the import balance', carried, {}, '(remove) (move)'],
  ['an invoice of an archived supplier', free, { hasSupplier: false }, 'cancel remove move'],
  ['a credit note', lowering, {}, 'move delete'],
  ['a credit note, for who takes empties back', lowering, { rights: ['suppliers:empty_return'] }, 'move'],
  ['a payment', payment(5), {}, 'delete'],
  ['an invoice, for who only looks', free, { rights: [] }, ''],
  ['an archived invoice', free, { facts: { ...facts, settlement: { ...settlement, status: 'paid' } } }, ''],
])('%s offers its actions, and dims those that are refused', (_, document, changes, offered) => {
  const actions = rowActions(document, { facts, documents, hasSupplier: true, rights: ROW_RIGHTS, ...changes });
  expect(actions.map(({ name, isDimmed }) => (isDimmed ? `(${name})` : name)).join(' ')).toBe(offered);
});
