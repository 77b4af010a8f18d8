import { expect, test } from 'vitest';
import { creditNote, invoice } from '../../tests/support/supplierDocuments';
import {
  bonDeBaseDuBordereau,
  estFactureAnnulee,
  numberOrIdRef,
  operationInconnueDuServeur,
  refBordereau,
  refBordereauDiese,
} from './settlementRecord';

test.each([
  [{ id: 'BF-2027-0012', number: ' BF-12 ' }, 'BF-12', '#BF-12', 'BF-12'],
  [{ id: 'SS1767512341030ab' }, '#341030', '#341030', '#1030ab'],
  [{ id: 'BF13', number: '' }, '#BF13', '#BF13', '#BF13'],
  [{ id: '' }, '—', '—', ''],
])('%o has its references', (settlement, short, withHash, inTitles) => {
  const references = [refBordereau(settlement), refBordereauDiese(settlement), numberOrIdRef(settlement)];
  expect(references).toEqual([short, withHash, inTitles]);
});

test.each([
  [{ creditNoteType: 'cancellation' }, true],
  [{ creditNoteType: null }, true],
  [{ creditNoteType: null, type: 'credit_note' }, true],
  [{ creditNoteType: 'product' }, false],
  [{ creditNoteType: 'cancellation', deletedAt: '2027-01-04T08:00:00.000Z' }, false],
  [{ creditNoteType: 'cancellation', cancelledInvoiceId: 'F2' }, false],
] as const)('a credit note %o on an invoice cancels it: %s', (fields, cancels) => {
  const documents = [invoice('F1', {}), creditNote('A1', {}, { cancelledInvoiceId: 'F1', ...fields })];
  expect([estFactureAnnulee('F1', documents), estFactureAnnulee('', documents)]).toEqual([cancels, false]);
});

test('settlements of a merge and of an import were made for no order', () => {
  const settlements = [' PO11 ', '__merged__', '__import__', null].map((orderId) => bonDeBaseDuBordereau({ orderId }));
  expect(settlements).toEqual(['PO11', '', '', '']);
});

test.each([
  [{ status: 404, brut: 'Cannot POST /api/_operations/supplier-move-invoice' }, true],
  [{ status: 501 }, true],
  [{ status: 404, message: 'Room not found' }, false],
  [{ status: 409, brut: 'Ce bordereau fournisseur n’est plus en attente.' }, false],
  [undefined, false],
])('%o means that the server computer is too old: %s', (error, isOld) => {
  expect(operationInconnueDuServeur(error)).toBe(isOld);
});
