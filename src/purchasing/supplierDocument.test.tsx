import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { SupplierDocumentView } from './SupplierDocumentDetailsSheet';
import type { SupplierDocument } from './supplierRecord';

/** The texts of the sheet, one after another. */
const textOf = (doc: Partial<SupplierDocument>) =>
  renderToStaticMarkup(<SupplierDocumentView doc={{ id: 'D1', number: 'N1', supplierName: 'Lalandrano', ...doc }} />)
    .replace(/<[^>]+>/g, '|')
    .replace(/\s/g, ' ')
    .replace(/(?:\|| )*\|(?:\|| )*/g, '|');

const FACTS = 'Informations|Numéro|N1|Date|—|Fournisseur|Lalandrano';

test.each<[string, Partial<SupplierDocument>, string]>([
  [
    'an invoice, with what is in it of tax and transport',
    { type: 'invoice', amount: 60_000, vatAmount: 10_000, transportFee: 500, treasuryId: 'T1' },
    `Facture|Montant|+60 000 Ar|${FACTS}|TVA|10 000 Ar|Transport|500 Ar`,
  ],
  [
    'a credit note, which names no cash box',
    { type: 'creditNote', amount: 900, creditNoteType: 'cancellation', cancelledInvoiceId: 'INV7', treasuryId: 'T1' },
    `Avoir|Annulation|Montant|−900 Ar|${FACTS}|Facture annulée|INV7`,
  ],
  ['an old credit note', { type: 'credit_note', amount: 900 }, `Avoir|Montant|−900 Ar|${FACTS}`],
  [
    'a payment, with the id of its cash box until its name is known',
    { type: 'payment', amount: 100, paymentType: 'packaging', method: 'mobile_money', treasuryId: 'T1', vatAmount: 0 },
    `Paiement|Emballage|Montant|−100 Ar|${FACTS}|Méthode|Mobile money|Caisse|T1`,
  ],
  [
    'words that the phone does not know, as they stand',
    { type: 'payment', paymentType: 'product', method: 'troc', reference: 'CH 12' },
    `Paiement|NU|Montant|−0 Ar|${FACTS}|Méthode|troc|Référence|CH 12`,
  ],
  [
    'an unknown document under the name of an invoice, but as one that lowers the debt',
    { type: 'constructor', amount: 5 },
    `Facture|Montant|−5 Ar|${FACTS}`,
  ],
])('the sheet shows %s', (_, doc, expected) => expect(textOf(doc)).toBe(`|${expected}|`));

test('lines are told by package and unit, and summed for each part', () => {
  const text = textOf({
    type: 'invoice',
    lines: [
      {
        product: { id: 'P1', name: 'Bière' },
        quantity: 3,
        unitsPerPackage: 24,
        unitPrice: 12_000,
        totalPrice: 34_200,
        discount: 5,
      },
      { type: 'product', designation: 'Limonade', quantity: 7, unitPrice: 640, totalPrice: 4_480, discount: -2 },
      {
        type: 'packaging',
        packagingType: 'crate',
        crate: { id: 'K1', designation: 'Casier' },
        quantity: 3,
        unitPrice: 10_000,
        totalPrice: 30_000,
      },
      { type: 'packaging', quantity: 72, unitPrice: 700, totalPrice: 50_400 },
    ],
  });
  expect(text).toContain(
    '|Produits (2)|Bière|34 200 Ar|3 × 24 = 72 u.|·|12 000 Ar/colis|·|500 Ar/u.|·|−5%' +
      '|Limonade|4 480 Ar|7 u.|·|640 Ar/u.|Sous-total NU|38 680 Ar|' +
      'Emballages (2)|Casier|30 000 Ar|10 000 Ar × 3|—|50 400 Ar|700 Ar × 72|Sous-total Emballage|80 400 Ar|',
  );
});
