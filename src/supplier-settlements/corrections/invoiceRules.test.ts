import { describe, expect, test } from 'vitest';
import { cancellation, creditNote, invoice, payment } from '../../../tests/support/supplierDocuments';
import type { PurchaseOrder } from '../../purchasing/purchaseOrder';
import type { SupplierDocument, SupplierSettlement } from '../../purchasing/supplierRecord';
import type { BaseOrder, OriginData } from '../mergedOrigins';
import { msgDeplacementImpossible, msgRetraitImpossible } from './invoiceRefusals';
import {
  factureToujoursPresente,
  refusCibleDeplacement,
  type VerdictFacture,
  verdictDeplacementFacture,
  verdictRetraitFacture,
} from './invoiceRules';

const BF02: SupplierSettlement = {
  id: 'BF02',
  number: 'BF-02',
  supplierId: 'SUP5',
  status: 'pending',
  orderId: 'PO21',
};
const BF03: SupplierSettlement = { id: 'BF03', supplierId: 'SUP5', status: 'pending' };
const PO21 = { id: 'PO21', number: 'FA-201', supplierId: 'SUP5', total: 100 } as PurchaseOrder;
const merged = { ...BF03, id: 'BF05', number: 'BF-05', status: 'merged', orderId: 'PO51' };
const BF04: SupplierSettlement = {
  ...BF03,
  id: 'BF04',
  orderId: '__merged__',
  mergedFrom: ['BF05'],
  originalDocuments: [{ settlementId: 'BF05', documentIds: ['F1'] }],
};

const F1 = invoice('F1', { goods: 100 }, { supplierId: 'SUP5' });
const F2 = invoice('F2', { goods: 50 });
const goods = (id: string, quantity: number, type = 'invoice'): SupplierDocument => ({
  id,
  type,
  number: id,
  amount: 10 * quantity,
  lines: [{ productId: 'P1', quantity, unitsPerPackage: 1, unitPrice: 10, totalPrice: 10 * quantity }],
});

interface Case {
  settlement?: SupplierSettlement;
  documents?: SupplierDocument[];
  baseOrder?: BaseOrder;
  origins?: OriginData;
  settlements?: readonly SupplierSettlement[] | 'unread';
}

/** Of the first document: whether it can be taken out, and moved. */
function judge({
  settlement = BF02,
  documents = [F1, F2],
  baseOrder = 'none',
  origins = 'none',
  settlements = [settlement, BF03],
}: Case): VerdictFacture[] {
  const removal = { settlement, documents, invoice: documents[0]!, origins };
  return [verdictRetraitFacture(removal), verdictDeplacementFacture({ ...removal, baseOrder, settlements })];
}

const readWith = (order: BaseOrder): OriginData => ({
  lignes: new Map([['BF05', merged]]),
  bons: new Map([['PO51', order]]),
});
const PO51 = { ...PO21, id: 'PO51', number: 'F1' };
const unread = { baseOrder: 'unread', origins: 'unread', settlements: 'unread' } as const;
const ofOrder = { ...F1, orderId: 'PO21' };
const sameAsBase = { ...F1, number: 'FA-201' };

test.each<[string, Case, removal: string | undefined, move: string | undefined]>([
  ['free', {}, undefined, undefined],
  [
    'the import balance, still reading',
    { documents: [{ ...F1, orderId: '__import__' }], ...unread },
    'soldeImport',
    'soldeImport',
  ],
  ['cancelled, still reading', { documents: [F1, cancellation('A', F1)], ...unread }, 'annulee', 'annulee'],
  [
    'lowered by a credit note on its row',
    { documents: [F1, F2, creditNote('A', {}, { cancelledInvoiceId: 'F1', creditNoteType: 'product' })] },
    undefined,
    undefined,
  ],
  [
    'the last one, still reading',
    { documents: [F1, { ...F2, deletedAt: '2027-01-04' }], ...unread },
    'derniereFacture',
    'derniereFacture',
  ],
  ['of the base order', { documents: [ofOrder, F2], baseOrder: 'unread' }, undefined, 'base'],
  ['like the base order', { documents: [{ ...sameAsBase, amount: 100.004 }, F2], baseOrder: PO21 }, undefined, 'base'],
  ['nearly like it', { documents: [{ ...sameAsBase, amount: 100.006 }, F2], baseOrder: PO21 }, undefined, undefined],
  [
    'like it, of another supplier',
    { documents: [{ ...sameAsBase, supplierId: 'SUP1' }, F2], baseOrder: PO21 },
    undefined,
    undefined,
  ],
  ['without order, the base order still unread', { baseOrder: 'unread' }, undefined, 'lecture'],
  ['of a merged settlement, its origins unread', { settlement: BF04, origins: 'unread' }, 'lecture', 'lecture'],
  ['of a merged settlement, its order unread', { settlement: BF04, origins: readWith('unread') }, 'lecture', 'lecture'],
  [
    'the same, naming another order',
    { settlement: BF04, documents: [ofOrder, F2], origins: readWith('unread') },
    undefined,
    undefined,
  ],
  ['the base of a merged settlement', { settlement: BF04, origins: readWith(PO51) }, 'baseOrigine', 'baseOrigine'],
  ['entered into a merged settlement', { settlement: BF04, origins: readWith('none') }, undefined, undefined],
  ['counted in a rebate', { documents: [{ ...F1, discountApplied: 1 }, F2] }, 'ristourne', 'ristourne'],
  [
    'returned, and covered',
    { documents: [goods('F1', 10), goods('F2', 10), goods('A', 10, 'credit_note')] },
    undefined,
    undefined,
  ],
  [
    'returned, not covered',
    { documents: [goods('F1', 10), goods('F2', 6), goods('A', 10, 'creditNote')] },
    'avoirRetour',
    'avoirRetour',
  ],
  ['paid by more than the rest', { documents: [F1, F2, payment(120)] }, 'soldeNegatif', undefined],
  ['paid by the rest', { documents: [F1, F2, payment(50)] }, undefined, undefined],
  ['settlements unread', { settlements: 'unread' }, undefined, 'lecture'],
  ['nowhere to go', { settlements: [BF02, { ...BF03, status: 'paid' }] }, undefined, 'aucuneCible'],
])('an invoice %s', (_, facts, removal, move) => {
  expect(judge(facts).map(({ raison }) => raison)).toEqual([removal, move]);
});

describe('a refusal names what it rests on', () => {
  test.each<[Case, removal: string, move: string]>([
    [
      { settlement: BF04, origins: readWith(PO51) },
      "Retrait impossible : c'est la facture de base de son bordereau d'origine \u2066#BF-05\u2069 (celle du bon qui l'a créé), fusionné dans cette fiche. Elle reste sur la fiche.",
      "Déplacement impossible : c'est la facture de base de son bordereau d'origine \u2066#BF-05\u2069 (celle du bon qui l'a créé), fusionné dans cette fiche. Elle ne le quitte pas.",
    ],
    [
      { documents: [goods('F1', 10), goods('A2', 6, 'creditNote'), goods('A1', 6, 'creditNote'), goods('F2', 6)] },
      'Retrait impossible : des articles de cette facture ont été rendus au fournisseur (avoir de retour A1, A2) et les autres factures du bordereau ne les couvrent pas. La facture reste avec ce retour.',
      'Déplacement impossible : des articles de cette facture ont été rendus au fournisseur (avoir de retour A1, A2) et les autres factures du bordereau ne les couvrent pas. La facture reste avec ce retour.',
    ],
    [
      { documents: [F1, F2, payment(120)], settlements: [{ ...BF03, currency: 'EUR' }] },
      'Retrait impossible : sans cette facture, le bordereau passerait à -70\u00a0Ar, sous zéro (avoirs et paiements plus grands que les autres factures).',
      'Aucun bordereau en cours disponible pour ce fournisseur. Les bordereaux en cours dans une autre devise ne sont pas proposés : une facture ne change pas de devise.',
    ],
  ])('%#', (facts, removal, move) => {
    const [out, away] = judge(facts);
    expect([msgRetraitImpossible(out!), msgDeplacementImpossible(away!)]).toEqual([removal, move]);
  });
});

test.each<[Partial<SupplierSettlement> | undefined, string | undefined]>([
  [{}, undefined],
  [{ currency: 'MGA' }, undefined],
  [undefined, 'absente'],
  [{ id: 'BF02' }, 'memeBordereau'],
  [{ supplierId: 'SUP1' }, 'autreFournisseur'],
  [{ deletedAt: '2027-01-04' }, 'fermee'],
  [{ mergedIntoId: 'BF04' }, 'fusionnee'],
  [{ status: 'merged' }, 'fusionnee'],
  [{ status: 'paid' }, 'archivee'],
  [{ status: 'cancelled' }, 'fermee'],
  [{ currency: 'EUR' }, 'autreDevise'],
])('a settlement %o as a destination: %s', (fields, refusal) => {
  expect(refusCibleDeplacement(BF02, fields && { ...BF03, ...fields })).toBe(refusal);
});

test('an invoice that others have taken out is no longer there', () => {
  const check = (documents: SupplierDocument[] | null) => factureToujoursPresente(documents, 'F1', 'BF02');
  expect([check([F1]), check([{ ...F1, settlementId: 'BF02' }])]).toEqual([{ ok: true }, { ok: true }]);
  const gone = [
    { ...F1, settlementId: 'BF03' },
    { ...F1, deletedAt: '2027-01-04' },
    { ...F1, type: 'creditNote' },
  ];
  for (const document of gone) expect(check([document])).toEqual({ ok: false, raison: 'absente' });
  expect(check(null)).toEqual({ ok: false, raison: 'illisible' });
});
