import fc from 'fast-check';
import { describe, expect, test } from 'vitest';
import { anyDocuments, creditNote, invoice, payment } from '../../tests/support/slipDocuments';
import { roundTo } from '../kit/formats';
import { computeSlipBalancesByRule } from './slipBalances';
import { buildSlipLedger, isEmptyPayment, slipPackagingAggregates, slipPaymentsSummary } from './slipCalculations';
import type { SlipDocument, SlipLine } from './slipRecord';

describe('the history of a slip', () => {
  test('runs from the oldest document to the newest, with the balances after each', () => {
    const documents = [
      payment(50_000, 'product', { id: 'RG1', date: '2026-11-04T09:00:00Z', method: 'cash' }),
      creditNote({ deposit: 30_000 }, { id: 'AV1', number: 'AV-1', date: '2026-11-03' }),
      invoice({ goods: 100_000, rate: 20, deposit: 24_000, fee: 5_000 }, { id: 'FA1', date: '2026-11-02' }),
      payment(6_000, 'packaging', { id: 'RG2', date: '2026-11-05', isRefund: true, method: 'transfer' }),
      payment(3, 'packaging', { id: 'RG3', date: '2026-11-06', number: 'ARR', isRefund: true }),
      payment(40, undefined, { id: 'RG4', date: '2026-11-06', isRounding: '1' }),
      invoice({ goods: 10 }, { id: 'FA0', date: 'unknown', isImport: 1 }),
      payment(0, null, { id: 'RG0' }),
    ];
    const rows = buildSlipLedger({ documents }).map((row) => [
      ...[row.number, row.type, row.tags.map(({ label }) => label).join(' ')],
      ...[row.nuDebit - row.nuCredit, row.embDebit - row.embCredit, row.balanceNu, row.balanceEmb, row.balanceTotal],
    ]);
    expect(rows).toEqual([
      ['FA0', 'invoice', 'Import', 10, 0, 10, 0, 10],
      ['FA1', 'invoice', '', 125_000, 24_000, 125_010, 24_000, 149_010],
      ['AV-1', 'creditNote', 'Emb', 0, -30_000, 125_010, -6_000, 119_010],
      ['RG1', 'payment', 'Espèces NU', -50_000, 0, 75_010, -6_000, 69_010],
      ['RG2', 'refund', 'Remb. Virement Emb', 0, 6_000, 75_010, 0, 75_010],
      ['ARR', 'arrondi', 'Emb', 0, 3, 75_010, 3, 75_013],
      ['RG4', 'arrondi', 'NU', -40, 0, 74_970, 3, 74_973],
    ]);
  });

  test('tells a cancelled invoice from returned goods', () => {
    const tagsOf = (doc: SlipDocument) => buildSlipLedger({ documents: [doc] })[0]?.tags.map(({ label }) => label);
    expect(tagsOf(creditNote({ goods: 5, deposit: 5 }, { creditNoteType: 'cancellation' }))).toEqual(['Annul.']);
    expect(tagsOf(creditNote({ goods: 5, deposit: 5 }, { creditNoteType: 'product' }))).toEqual(['NU', 'Emb']);
  });

  test('leaves out a payment only when it stands for nothing', () => {
    const blank = { amount: 0, paymentType: undefined };
    const fields: Partial<SlipDocument>[] = [
      {},
      { amount: '0.004' as never },
      { amount: 0.005 },
      { amount: undefined },
      { amount: '' as never },
      { treasuryId: 'T1' },
      { paymentType: 'product' },
      { isRefund: 'true' },
      { number: 'ARR' },
      { type: 'invoice' },
    ];
    const empty = fields.map((some) => isEmptyPayment(payment(0, null, { ...blank, ...some })));
    expect(empty).toEqual([true, true, ...Array(8).fill(false)]);
  });
});

test('what was invoiced, credited, received, refunded and rounded explains the balance, and so does the history', () => {
  fc.assert(
    // Five cents with 20 % of tax are whole cents: no document is rounded.
    fc.property(anyDocuments(0.05), fc.constantFrom(0, null), (documents, since) => {
      const slip = { documents, date: '2026-11-05' };
      const balances = computeSlipBalancesByRule(slip, since);
      const { productPayments, packagingPayments, totalBalance } = balances;
      const payments = slipPaymentsSummary(documents, productPayments + packagingPayments, since !== null);
      const { received, refunded, arrondiGain = 0, arrondiPerte = 0 } = payments;
      const invoiced = balances.invoiceProductTotal + balances.invoicePackagingTotal;
      const credited = balances.cnProductTotal + balances.cnPackagingTotal;

      expect(roundTo(invoiced - credited - received + refunded + arrondiGain - arrondiPerte)).toBe(totalBalance);
      expect(buildSlipLedger(slip).at(-1)?.balanceTotal ?? 0).toBe(totalBalance);
    }),
  );
});

test('roundings are told apart from money, and named only when there were any', () => {
  const documents = [
    payment(10_000.1),
    payment(2_000, 'packaging', { isRefund: 1 }),
    payment(50, undefined, { isRounding: true, isRefund: true }),
    payment(0.4, 'packaging', { number: 'ARR' }),
  ];
  expect(slipPaymentsSummary(documents, 10_000.1 - 2_000 - 50 + 0.4, true)).toEqual({
    received: 10_000.1,
    refunded: 2_000,
    arrondiGain: 50,
    arrondiPerte: 0.4,
  });
  expect(slipPaymentsSummary([payment(7)], 7, true)).toEqual({ received: 7, refunded: 0 });
  const elsewhere = payment(5, 'other' as 'product', { isRefund: true });
  expect([true, false].map((corrected) => slipPaymentsSummary([elsewhere], 0, corrected).refunded)).toEqual([0, 5]);
});

test('bottles and crates are counted out and back, those still out first', () => {
  const packaging = (quantity: number, fields: Partial<SlipLine>): SlipLine => ({
    type: 'packaging',
    quantity,
    ...fields,
  });
  const small = { bottleId: 'B2', bottle: { designation: '33 cl', unitPrice: 500 } };
  const documents = [
    invoice(
      {},
      { lines: [packaging(24, { ...small, crateId: 'K1' }), packaging(3, { crateId: 'K1', unitPrice: 0.7 })] },
    ),
    invoice({ goods: 5 }, { lines: [packaging(12, { bottleId: 'B1', bottle: { designation: '65 cl' } })] }),
    creditNote(
      {},
      { lines: [packaging(30, { ...small, unitPrice: 900 }), packaging(1, {}), { quantity: 4, ...small }] },
    ),
    creditNote({}, { lines: [packaging(2, { bottleId: 'B3', designation: '50 cl' })] }),
  ];
  const counts = slipPackagingAggregates({ documents }).map((item) => Object.values(item).join(' '));
  expect(counts).toEqual([
    'B1 bottle 65 cl 0 12 0 12 0',
    'K1 crate Casier 0.7 3 0 3 2.1',
    'B2 bottle 33 cl 500 24 30 -6 -3000',
    'B3 bottle 50 cl 0 0 2 -2 0',
  ]);
});
