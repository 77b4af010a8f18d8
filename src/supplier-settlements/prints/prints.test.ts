import { expect, test } from 'vitest';
import { printedLines } from '../../../tests/support/printedLines';
import { creditNote, invoice, payment } from '../../../tests/support/supplierDocuments';
import type { DocumentLine } from '../../orders/orderRecord';
import { settlementTotals } from '../settlementBalances';
import { packagingBreakdown } from './packagingBreakdown';
import { detailsEmballagesHtml } from './packagingPrint';
import { lignesExtrait } from './statement';
import { extraitHtml } from './statementPrint';

const company = { name: 'Boissons du Lac', address: 'Ankorondrano', phone: '034 00', email: 'bureau@lac.example' };
const head = { company, printedAt: '04/01/2027 à 14:05' };
const settlement = { id: 'S1', number: 'BF-1', supplierName: 'Zafy <et> fils' };

test('the account on paper', () => {
  const documents = [
    invoice('F<1>', { goods: 100_000, deposit: 20_000 }, { date: '2027-01-02', orderId: '__import__' }),
    payment(112_000, 'product', { number: 'PAY1', date: '2027-01-03', method: 'cash' }),
  ];
  const account = { settlement, rows: lignesExtrait(documents), totals: settlementTotals(documents) };
  const page = extraitHtml('A4', { ...head, ...account });
  expect(printedLines(page)).toMatchInlineSnapshot(`
    [
      "Boissons du Lac",
      "Ankorondrano",
      "034 00 · bureau@lac.example",
      "EXTRAIT DE COMPTE FOURNISSEUR",
      "Bordereau : BF-1",
      "Fournisseur : Zafy &lt;et&gt; fils",
      "Imprimé le 04/01/2027 à 14:05",
      "Date|Type|Référence|Débit|Crédit|Solde NU|Solde Emb.|Total",
      "02/01/27|Facture|F&lt;1&gt; Import|120 000 Ar||100 000 Ar|20 000 Ar|120 000 Ar",
      "03/01/27|Paiement|PAY1 Espèces NU||112 000 Ar|-12 000 Ar|20 000 Ar|8 000 Ar",
      "Solde NU-12 000 Ar",
      "Solde Emballage20 000 Ar",
      "Solde total8 000 Ar",
    ]
  `);
  const nothing = { settlement: { id: 'S1' }, rows: [], totals: settlementTotals([]) };
  expect(printedLines(extraitHtml('A5', { ...head, company: {}, ...nothing }))).toEqual(
    expect.arrayContaining(['ZUVI', 'Bordereau : S1', 'Aucun mouvement']),
  );
});

test('the crates and bottles on paper', () => {
  const line = (quantity: number, unitPrice: number, fields: Partial<DocumentLine>) =>
    ({ type: 'packaging', quantity, unitPrice, totalPrice: quantity * unitPrice, ...fields }) as DocumentLine;
  const crates = [line(10, 3_000, { crateId: 'K1' }), line(5, 3_500, { crateId: 'K1' }), line(1, 64_000, {})];
  const bottle = { packagingType: 'bottle', bottleId: 'B1', bottle: { designation: '65 <cl>' } as never } as const;
  const breakdown = packagingBreakdown(
    [invoice('F1', {}, { lines: crates })],
    [creditNote('A1', {}, { lines: [line(4, 700, bottle)] })],
  );
  const print = (packagingPayments: number) =>
    printedLines(detailsEmballagesHtml({ ...head, settlement, breakdown, packagingPayments }));
  expect(print(10_000)).toMatchInlineSnapshot(`
    [
      "Boissons du Lac",
      "Ankorondrano",
      "DÉTAILS EMBALLAGES — Zafy &lt;et&gt; fils",
      "Bordereau BF-1 · Imprimé le 04/01/2027 à 14:05",
      "Emballage|Livré|Retourné|Reste|Valeur",
      "▸ Casiers (1)",
      "Casier inconnu · plusieurs prix : 3 000 Ar, 3 500 Ar|15|0|15|47 500 Ar",
      "▸ Bouteilles (1)",
      "65 &lt;cl&gt; · 700 Ar/u|0|-4|-4|-2 800 Ar",
      "Solde initial (import) · sans détail par emballage|64 000 Ar",
      "Total|15|-4|11|108 700 Ar",
      "Paiements emballage|-10 000 Ar",
      "Solde Emballage|98 700 Ar",
    ]
  `);
  expect(print(0).at(-1)).toMatch(/^Total/);
});
