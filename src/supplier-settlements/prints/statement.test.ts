import { expect, test } from 'vitest';
import { createBusiness } from '../../../dev-server/core';
import { cancellation, creditNote, invoice, payment } from '../../../tests/support/supplierDocuments';
import type { SupplierDocument } from '../../purchasing/supplierRecord';
import { settlementTotals } from '../settlementBalances';
import { lignesExtrait } from './statement';

test('the account of a settlement with every kind of document, as it was worked out by hand', () => {
  const documents = createBusiness()
    .collection<SupplierDocument>('supplier_documents')
    .query({ where: { settlementId: 'BF01' } });
  const rows = lignesExtrait(documents);
  expect(rows.map((row) => [row.label, row.number, row.tags.join(' '), row.balanceTotal])).toEqual([
    ['Facture', 'REPRISE', 'Import', 244_000],
    ['Facture', 'FA-101', '', 1_093_000],
    // Cancelled below: without its transport from the beginning.
    ['Facture', 'FA-102', '', 1_449_800],
    ['Paiement', 'PAY104000', 'Virement NU', 1_199_800],
    ['Paiement', 'PAY104000-1', 'Virement Emballage', 1_099_800],
    // Entered on an invoice, which stays owed.
    ['Avoir', 'AV105000', 'Annulation', 1_087_800],
    ['Avoir', 'AV106000', 'Emballage', 857_800],
    ['Avoir', 'AN107000', 'Annulation', 501_000],
    ['Paiement', 'RIST-1', 'Ristourne NU', 495_000],
  ]);
  const { productBalance, packagingBalance } = settlementTotals(documents);
  expect(rows.at(-1)).toMatchObject({ balanceNu: productBalance, balanceEmb: packagingBalance });
});

const both = { goods: 100_000, deposit: 20_000 };
const F1 = invoice('F1', { ...both, fee: 5_000 });
const free = { treasuryId: null, method: null };

test.each<[string, SupplierDocument[], number[], string[]]>([
  ['the transport is owed with the goods', [F1], [105_000, 20_000, 0, 0], []],
  ['that of a cancelled invoice is not', [F1, cancellation('C', F1)], [100_000, 20_000, 0, 0], []],
  ['a credit note for both parts', [creditNote('A', both)], [0, 0, 100_000, 20_000], ['NU', 'Emballage']],
  ['a payment for neither part', [payment(700, null, { method: 'cash' })], [0, 0, 0, 0], ['Espèces']],
  ['an unknown way to pay', [payment(700, 'product', { method: 'card' })], [0, 0, 700, 0], ['Virement', 'NU']],
  ['a rebate by its id', [payment(700, 'product', { ...free, id: 'SRIST1' })], [0, 0, 700, 0], ['Ristourne', 'NU']],
  [
    'money that left a treasury is none',
    [payment(7, null, { number: 'RIST-1', treasuryId: 'T5' })],
    [0, 0, 0, 0],
    ['Virement'],
  ],
])('%s', (_, documents, amounts, tags) => {
  const [row] = lignesExtrait(documents);
  expect([row!.nuDebit, row!.embDebit, row!.nuCredit, row!.embCredit]).toEqual(amounts);
  expect(row!.tags).toEqual(tags);
});

test('documents stand where they were last changed, those of one time by their kind', () => {
  const at = (hour: number) => `2027-01-04T0${hour}:00:00.000Z`;
  const rows = lignesExtrait([
    payment(1, 'product', { id: 'paid', createdAt: at(3) }),
    creditNote('credited', {}, { createdAt: at(3) }),
    invoice('corrected', {}, { date: at(1), createdAt: at(1), updatedAt: at(5) }),
    invoice('invoiced', {}, { date: at(3), updatedAt: 'hier' }),
    creditNote('old', {}, { type: 'credit_note' }),
    payment(1, 'product', { id: 'undated' }),
  ]);
  expect(rows.map(({ id }) => id)).toEqual(['undated', 'invoiced', 'credited', 'paid', 'corrected']);
});
