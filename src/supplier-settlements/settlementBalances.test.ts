import { expect, test } from 'vitest';
import { cancellation, creditNote, invoice, payment } from '../../tests/support/supplierDocuments';
import { settlementTotals, soldeDocuments } from './settlementBalances';

const FA101 = invoice('FA-101', { goods: 342_000, deposit: 492_000, fee: 15_000 });
const FA102 = invoice('FA-102', { goods: 136_800, deposit: 220_000, fee: 5_000 });
const [goodsOnly, other] = [
  { goods: 1_000 },
  { type: 'service' as 'product', quantity: 1, unitPrice: 9, totalPrice: 9 },
];

/** One settlement as it grows: what is owed for goods and packaging after each entry. */
test('each document of a settlement changes what is owed for its part', () => {
  const history = [
    [[invoice('F1', { goods: 180_000, deposit: 64_000 }, { orderId: '__import__' })], 180_000, 64_000],
    [[FA101], 537_000, 556_000],
    [[FA102], 678_800, 776_000],
    [[payment(250_000), payment(100_000, 'packaging')], 428_800, 676_000],
    // Entered on the row of the invoice, which stays owed.
    [
      [creditNote('AV', { goods: 12_000 }, { creditNoteType: 'product', cancelledInvoiceId: 'FA-101' })],
      416_800,
      676_000,
    ],
    [[creditNote('CN', { deposit: 230_000 }, { creditNoteType: 'packaging' })], 416_800, 446_000],
    // Its transport leaves by itself.
    [[cancellation('SCN', FA102)], 275_000, 226_000],
    [[payment(6_000, 'product', { number: 'RIST-1' })], 269_000, 226_000],
    [[payment(269_000), payment(226_000, 'packaging')], 0, 0],
  ] as const;
  const documents = [];
  for (const [added, goods, packaging] of history) {
    documents.push(...added);
    const { productBalance, packagingBalance, balance } = settlementTotals(documents);
    expect([productBalance, packagingBalance, balance]).toEqual([goods, packaging, goods + packaging]);
    expect(soldeDocuments(documents)).toBe(balance);
  }
});

test.each([
  ['a payment for neither part', [payment(700, null)], 0, -700],
  ['a credit note of the old type', [creditNote('A', goodsOnly, { type: 'credit_note' })], 0, -1_000],
  ['a line of another kind', [invoice('F', {}, { lines: [other], amount: 9 })], 0, 9],
  ['a deleted document', [invoice('F', goodsOnly, { deletedAt: '2027-01-04T08:00:00.000Z' })], 0, 0],
  ['an amount stored as text', [invoice('F', goodsOnly, { amount: '1000.004' as never })], 1_000, 1_000],
])('%s: the balance by lines, and by amounts', (_, documents, byLines, byAmounts) => {
  expect([settlementTotals(documents).balance, soldeDocuments(documents)]).toEqual([byLines, byAmounts]);
});
