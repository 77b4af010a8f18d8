import { expect, test } from 'vitest';
import { creditNote, invoice } from '../../../tests/support/supplierDocuments';
import type { DocumentLine } from '../../orders/orderRecord';
import type { SupplierDocument } from '../../purchasing/supplierRecord';
import { cancellationAdjustments, deletionReversals, droitsSuppressionAvoir } from './stockCorrections';

const line = (quantity: number, fields: Partial<DocumentLine>): DocumentLine => ({
  quantity,
  unitPrice: 0,
  totalPrice: 0,
  ...fields,
});
const packages = line(3, { productId: 'P1', unitsPerPackage: 12, designation: 'THB 65 cl' });
const bottles = line(5, { type: 'packaging', packagingType: 'bottle', bottleId: 'B1' });
const crates = line(2, { type: 'packaging', packagingType: 'crate', crateId: 'K1', warehouseId: '4' });
const typed = line(1, { type: 'product', designation: 'Avoir comptable NU' });
const lines = [packages, bottles, crates, typed];

test('a cancelled invoice takes its goods and crates out of the stock again, not its bottles', () => {
  expect(cancellationAdjustments(invoice('F1', {}, { lines }), '3')).toEqual([
    { itemId: 'P1', itemType: 'product', delta: -36, warehouseId: '3' },
    { itemId: 'K1', itemType: 'crate', delta: -2, warehouseId: '4' },
  ]);
});

test('a deleted credit note brings back what it took; bottles only where it gave back packaging', () => {
  const goods = {
    itemId: 'P1',
    itemType: 'product',
    delta: 36,
    warehouseId: undefined,
    reason: 'Suppression avoir fournisseur A1: THB 65 cl x36',
  };
  const crate = {
    itemId: 'K1',
    itemType: 'crate',
    delta: 2,
    warehouseId: '4',
    reason: 'Suppression avoir fournisseur A1: casier x2',
  };
  const bottle = {
    itemId: 'B1',
    itemType: 'bottle',
    delta: 5,
    warehouseId: undefined,
    reason: 'Suppression avoir fournisseur A1: bouteille x5',
  };
  const reversals = (creditNoteType: SupplierDocument['creditNoteType']) =>
    deletionReversals(creditNote('A1', {}, { lines, creditNoteType }), undefined);
  expect(reversals('cancellation')).toEqual([goods, crate]);
  expect(reversals('packaging')).toEqual([goods, bottle, crate]);
});

const [CANCEL, GOODS, EMPTIES] = ['suppliers:cancel_invoice', 'suppliers:product_return', 'suppliers:empty_return'];
test.each<[string, Partial<SupplierDocument>, (string | undefined)[]]>([
  ['a cancellation', { creditNoteType: 'cancellation', lines }, [CANCEL, GOODS, EMPTIES]],
  ['an old one that names an invoice', { cancelledInvoiceId: 'F1' }, [CANCEL, GOODS, EMPTIES]],
  ['an old one numbered like a cancellation', { number: 'AN123456' }, [CANCEL, GOODS, EMPTIES]],
  ['one numbered like a cancellation that is none', { number: 'AN123456', creditNoteType: 'product' }, [GOODS]],
  ['an old one with a longer number', { number: 'AN1234567', lines: [crates] }, [EMPTIES]],
  ['packaging with goods among it', { creditNoteType: 'packaging', lines: [crates, packages] }, [GOODS]],
  ['packaging', { creditNoteType: 'packaging' }, [EMPTIES]],
  ['an old one without lines', {}, [GOODS, EMPTIES]],
])('%s may be deleted by whoever holds one of its rights', (_, fields, rights) => {
  expect(droitsSuppressionAvoir(creditNote('A1', {}, fields))).toEqual(rights);
});
