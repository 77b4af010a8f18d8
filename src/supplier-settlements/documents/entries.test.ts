import { expect, test } from 'vitest';
import type { PurchaseOrder } from '../../purchasing/purchaseOrder';
import type { Treasury } from '../../treasury/treasuryRecord';
import {
  type PaymentEntry,
  paymentFields,
  refusalOfPayment,
  treasuriesFor,
  usableTreasuries,
} from '../payments/paymentEntry';
import { creditNoteDocument, type InvoiceEntry, invoiceContent, invoiceDocument, withOrder } from './documentEntry';

const place = {
  settlement: { id: 'BF03', supplierId: 'SUP5', supplierName: 'Limonaderie' },
  supplier: { id: 'SUP5', name: 'Limonaderie Manjavolo' },
};
const sent = { id: 'abc', date: '2027-01-04T08:00:12.345Z' };
const typed: InvoiceEntry = {
  number: ' FA-1 ',
  date: '2027-01-03',
  amount: 1_200,
  vatAmount: 200,
  transportFee: '',
  reference: ' ',
};

test('an invoice that is typed becomes one line, without the transport that balances add to it', () => {
  const document = (changes: Partial<InvoiceEntry>) => invoiceDocument({ ...typed, ...changes }, place, sent);
  expect(document({})).toMatchObject({
    id: 'INVabc',
    number: 'FA-1',
    date: '2027-01-03T00:00:00.000Z',
    amount: 1_200,
    reference: undefined,
    createdAt: sent.date,
    lines: [{ id: 'Labc', totalPrice: 1_200, unitPrice: 1_200, vatRate: 17, designation: 'Facture FA-1' }],
  });
  expect(document({ transportFee: 50.1 })).toMatchObject({ amount: 1_200, lines: [{ totalPrice: 1_149.9 }] });
  expect(document({ transportFee: 1_300 })).toMatchObject({ transportFee: 1_300, lines: [{ totalPrice: 1_200 }] });
});

test('the order of an invoice brings its number, amounts, lines and warehouse, and takes them away again', () => {
  const lines = [{ quantity: 1, unitPrice: 48_000, totalPrice: 48_000 }];
  const order = { id: 'PO32', number: 'BC-32', date: '2026-12-30', total: 48_000, lines, warehouseId: '3' };
  const chosen = withOrder(typed, order as unknown as PurchaseOrder);
  expect(invoiceDocument(chosen, place, sent)).toMatchObject({
    number: 'BC-32',
    date: '2026-12-30T00:00:00.000Z',
    amount: 48_000,
    vatAmount: 0,
    orderId: 'PO32',
    warehouseId: '3',
    lines,
  });
  expect(invoiceContent(chosen).signature).toBe('["BC-32","2026-12-30",48000,"","","","PO32"]');
  expect(withOrder(chosen, undefined)).toMatchObject({ number: '', amount: '', date: '2026-12-30' });
  expect(withOrder(typed, undefined)).toEqual(typed);
});

test('an accounting credit note lowers one part, and names the invoice on which it was entered', () => {
  const entry = { ...typed, isConfirmed: true };
  const invoice = { id: 'FA-301' };
  const [all, one] = [undefined, invoice].map((on) =>
    creditNoteDocument(entry, { mode: 'packaging', invoice: on }, place, sent),
  );
  expect(all).toMatchObject({ id: 'CNabc', creditNoteType: 'packaging', lines: [{ type: 'packaging', vatRate: 0 }] });
  expect([all!.cancelledInvoiceId, one!.cancelledInvoiceId]).toEqual([undefined, 'FA-301']);
});

const treasury = (id: string, fields: Partial<Treasury>): Treasury => ({
  id,
  name: id,
  balance: 100,
  isOpen: 1,
  ...fields,
});
const treasuries = [
  treasury('opened', { openedByUserId: 'U1' }),
  treasury('assigned', { type: 'bank', assignedUserIds: '["U2","U1"]' }),
  treasury('closed', { type: 'bank', isOpen: 0, assignedUserIds: ['U1'] }),
  treasury('other', { type: 'cash', assignedUserIds: 'U1' }),
];

test('money leaves open treasuries that are the user’s, by the way in which they pay', () => {
  const usable = (role: string) => usableTreasuries(treasuries, { id: 'U1', role });
  const ids = (list: Treasury[]) => list.map(({ id }) => id);
  expect(ids(usable('cashier'))).toEqual(['opened', 'assigned']);
  expect(ids(usable('admin'))).toEqual(['opened', 'assigned', 'other']);
  expect(usableTreasuries(treasuries, null)).toEqual([]);
  const methods = ['cash', 'check', 'transfer', 'mobile_money'] as const;
  expect(methods.map((method) => ids(treasuriesFor(method, usable('cashier'))))).toEqual([
    ['opened'],
    ['assigned'],
    ['assigned'],
    [],
  ]);
});

test('a payment that cannot leave says why; the second of two has its place in its number', () => {
  const entry: PaymentEntry = {
    amounts: { product: 60, packaging: 40.01 },
    method: 'cash',
    treasury: treasuries[0],
    reference: '',
    date: '2027-01-04',
  };
  const refusal = (changes: Partial<PaymentEntry>) => refusalOfPayment({ ...entry, ...changes });
  expect(refusal({})).toBe('Solde insuffisant (100\u00a0Ar disponible)');
  expect(refusal({ amounts: { product: 60, packaging: 40 } })).toBeUndefined();
  expect(refusal({ amounts: {} })).toBe('Au moins un montant doit être supérieur à 0');
  expect(refusal({ treasury: undefined })).toBe('Sélectionnez une caisse');
  expect(refusal({ amounts: { product: 1 }, date: '' })).toBe('Date requise');

  const number = (amounts: PaymentEntry['amounts']) =>
    paymentFields({ ...entry, amounts }, 'packaging', place.settlement, sent).number;
  expect([number(entry.amounts), number({ packaging: 5 })]).toEqual(['PAY612345-1', 'PAY612345']);
});
