import fc from 'fast-check';
import { expect, test } from 'vitest';
import { printedLines } from '../../tests/support/printedLines';
import { anyDocuments, creditNote, invoice, payment } from '../../tests/support/slipDocuments';
import { computeSlipBalancesLegacy, computeSlipBalancesRounded } from '../slips/slipBalances';
import type { SettlementSlip, SlipDocument } from '../slips/slipRecord';
import { buildSlipDocumentHtml } from './documents/slipDocumentTicket';
import { buildSlipStatementHtml } from './slipStatement';
import { totalOnSlip } from './totalOnSlip';

const slipOf = (documents: SlipDocument[], fields: Partial<SettlementSlip> = {}): SettlementSlip => ({
  id: 'S1',
  number: 'BRD1',
  status: 'validated',
  date: '2027-01-04',
  clientName: 'Bar <Sud>',
  documents,
  ...fields,
});
const statement = (slip: SettlementSlip, paper: '58mm' | '88mm' = '58mm') =>
  printedLines(buildSlipStatementHtml(slip, computeSlipBalancesRounded(slip), paper, {})).slice(2, -2);

/** Twelve lemonades with tax and their bottles, of which some came back. */
const taxed = (units: number, note: number): SlipDocument =>
  creditNote(
    { goods: units * 1_000, rate: 20, deposit: units * 700 },
    { number: `AV${note}`, date: '2027-01-05', creditNoteType: 'product', amount: units * 1_700 },
  );
const sold = invoice(
  { goods: 24_000, rate: 20, deposit: 16_800 },
  { number: 'FA-1', date: '2027-01-04', amount: 45_600 },
);

test('the statement of taxed goods that all came back adds up to nothing', () => {
  expect(statement(slipOf([sold, taxed(5, 1), taxed(4, 2), taxed(15, 3)]))).toEqual([
    ...['Bordereau BRD1', 'Date : 04/01/27', 'Statut : Validé', 'Client', 'Bar &lt;Sud&gt;'],
    ...['Factures (1)', 'Doc|Total', '#FA-1', '04/01/27 · NU 28 800 · EMB 16 800', '|45 600', 'Total|45 600'],
    ...['Avoirs (3)', 'Doc|Montant', '#AV1', '05/01/27 · March.', '|−9 500', '#AV2', '05/01/27 · March.', '|−7 600'],
    ...['#AV3', '05/01/27 · March.', '|−28 500', 'Total|−45 600'],
    ...['Paiements (0)', 'Aucun paiement'],
    ...['Reste Nu (March.)', '0 Ar', 'Fact 28 800 · Av −28 800 · Payé −0'],
    ...['Reste Emballage', '0 Ar', 'Fact 16 800 · Av −16 800 · Payé −0'],
    ...['Récapitulatif', 'Total Factures|45 600 Ar', 'Avoirs|−45 600 Ar', 'Soldé|0 Ar'],
  ]);
});

test('payments, refunds and roundings are told apart, and a credit is to be paid back', () => {
  const documents = [
    invoice({ goods: 1_000, deposit: 500 }, { number: 'FA1', date: '2027-01-04', amount: 1_500 }),
    payment(0, null, { id: 'nothing' }),
    payment(40, 'product', { number: 'ARR', date: '2027-01-06' }),
    payment(2_000, 'product', { number: 'RG1', date: '2027-01-05', method: 'check', reference: 'CHQ 7' }),
    payment(300, 'packaging', { number: 'RG2', date: '2027-01-05', method: 'voucher', isRefund: 1 }),
  ];
  const lines = statement(slipOf(documents, { status: 'on_hold', recoveryDate: '2027-02-01', clientName: '' }), '88mm');
  expect(lines.slice(2)).toEqual([
    ...['Statut : on_hold', 'Recouvrement : 01/02/2027', 'Client', 'Sans client'],
    ...['Factures (1)', 'Doc|Nu|Emb|Total', '#FA1', '04/01/27', '|1 000|500|1 500', 'Total|1 000|500|1 500'],
    ...['Avoirs (0)', 'Aucun avoir', 'Paiements (2)', 'Doc|Montant'],
    ...['#RG1', '05/01/27 · Chq. (Nu) CHQ 7', '|−2 000', '#RG2', '05/01/27 · voucher (Emb) [Remb]', '|+300'],
    ...['#ARR', '06/01/27 · Arrondi (perte) (Nu)', '|−40', 'Total|−1 700', 'Arrondi|−40'],
    ...['Reste Nu (March.)', '0 Ar', 'Fact 1 000 · Av −0 · Payé −2 000', 'Arrondi −40'],
    ...['Reste Emballage', '800 Ar', 'Fact 500 · Av −0 · Payé +300'],
    ...['Récapitulatif', 'Total Factures|1 500 Ar', 'Paiements|−1 700 Ar', 'Arrondi|−40 Ar', 'À rembourser|240 Ar'],
  ]);
});

test('an old slip shows the packaging credit up to what was invoiced', () => {
  const slip = slipOf([invoice({ goods: 900, deposit: 100 }), creditNote({ deposit: 150 })]);
  const old = buildSlipStatementHtml(slip, computeSlipBalancesLegacy(slip.documents), '58mm', { rule1368: true });
  expect(printedLines(old)).toEqual(
    expect.arrayContaining(['Fact 900 · Av −0 · Surpl −50 · Payé −0', 'Fact 100 · Av −100 · Payé −0']),
  );
});

test('whatever a slip holds, the sums of its statement give its balance', () => {
  const amountOf = (lines: string[], label: string) => {
    const [, sign, digits = '0'] =
      lines.map((line) => new RegExp(`^${label}\\|([+−]?)([\\d ]+) Ar$`).exec(line)).find(Boolean) ?? [];
    return Number(digits.replace(/ /g, '')) * (sign === '−' ? -1 : 1);
  };
  fc.assert(
    fc.property(anyDocuments(5), (drafts) => {
      // As the server computer writes them: invoices with tax, credit notes without.
      const documents = drafts.map((document) => {
        if (document.type === 'payment') return document;
        const lines = document.lines ?? [];
        const rate = document.type === 'invoice' ? 1.2 : 1;
        const amount = lines.reduce((sum, line) => sum + line.totalPrice! * (line.vatRate ? rate : 1), 0);
        return { ...document, amount: Math.round(amount) + (document.deliveryFee ?? 0) };
      });
      const lines = statement(slipOf(documents));
      const sum = ['Total Factures', 'Avoirs', 'Paiements', 'Arrondi'].reduce(
        (all, label) => all + amountOf(lines, label),
        0,
      );
      expect(sum).toBe(amountOf(lines, 'Solde restant') - amountOf(lines, 'À rembourser'));
    }),
  );
});

test('a document is worth its lines where its amount lacks the tax, and nothing once its invoice is deleted', () => {
  const lines = JSON.stringify([{ totalPrice: 100, vatRate: 20 }]) as never;
  expect([
    totalOnSlip({ id: 'A', type: 'creditNote', amount: 100, lines }),
    totalOnSlip({ id: 'A', type: 'creditNote', amount: 100 }),
    totalOnSlip({ id: 'F', type: 'invoice', amount: 130, lines }),
    totalOnSlip({ ...sold, deletedAt: '2027-01-05' }),
  ]).toEqual([120, 100, 130, 0]);
});

test.each<[string, SlipDocument, string[]]>([
  [
    'an invoice',
    invoice({ goods: 1_000, rate: 20, deposit: 50 }, { number: 'F1', amount: 1_300, deliveryFee: 50 }),
    [
      ...['Facture F1', 'Sous-total NU (Marchandise)|1 200 Ar', 'Sous-total Emballage|50 Ar'],
      ...['Frais livraison|50 Ar', 'TOTAL|1 300 Ar'],
    ],
  ],
  [
    'a credit note without an amount',
    creditNote({ deposit: 50 }, { creditNoteType: 'packaging' }),
    ['Avoir consigne AV', 'Sous-total Emballage|50 Ar', 'TOTAL AVOIR|−50 Ar'],
  ],
  [
    'a credit note whose amount lacks the tax',
    { ...taxed(4, 2), date: null },
    [
      ...['Avoir marchandise AV2', 'Sous-total NU (Marchandise)|4 800 Ar', 'Sous-total Emballage|2 800 Ar'],
      'TOTAL AVOIR|−7 600 Ar',
    ],
  ],
  [
    'a payment',
    payment(700, 'packaging', { method: 'mobile_money', reference: 'MM 5' }),
    ['Paiement RG', 'Type|Paiement', 'Méthode|Mob.', 'Cible|Emballage', 'Référence|MM 5', 'PAYÉ|−700 Ar'],
  ],
  ['a refund', payment(700, null, { isRefund: true }), ['Remboursement RG', 'Type|Remboursement', 'REMBOURSÉ|700 Ar']],
  [
    'a rounding loss',
    payment(7, null, { isRounding: 1 }),
    ['Arrondi (perte) RG', 'Type|Arrondi (perte)', 'TOTAL ARRONDI|−7 Ar'],
  ],
  [
    'a rounding gain',
    payment(7, null, { isRounding: 1, isRefund: 1 }),
    ['Arrondi (gain) RG', 'Type|Arrondi (gain)', 'TOTAL ARRONDI|7 Ar'],
  ],
  ['a payment of nothing', payment(0, null), ['Paiement RG', 'Type|Paiement', 'PAYÉ|0 Ar']],
])('the receipt of %s', (_, document, expected) => {
  const lines = printedLines(buildSlipDocumentHtml(document, slipOf([document]), '58mm'));
  const [title, ...rows] = lines.slice(2, -2);
  expect(rows.slice(0, 4)).toEqual(['Date : —', 'Client', 'Bar &lt;Sud&gt;', 'Bordereau BRD1']);
  expect([title, ...rows.slice(4)]).toEqual(expected);
});
