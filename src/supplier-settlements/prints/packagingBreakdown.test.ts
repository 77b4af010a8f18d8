import { expect, test } from 'vitest';
import { createBusiness } from '../../../dev-server/core';
import { creditNote, invoice } from '../../../tests/support/supplierDocuments';
import type { DocumentLine } from '../../orders/orderRecord';
import type { SupplierDocument } from '../../purchasing/supplierRecord';
import { packagingBreakdown } from './packagingBreakdown';

test('the crates and bottles of a settlement, as they were worked out by hand', () => {
  const documents = createBusiness()
    .collection<SupplierDocument>('supplier_documents')
    .query({ where: { settlementId: 'BF01' } });
  const of = (wanted: string) => documents.filter(({ type }) => type === wanted);
  const { items, ...sums } = packagingBreakdown(of('invoice'), of('creditNote'));
  expect(items.map((item) => [item.designation, item.delivered, item.returned, item.value])).toEqual([
    ['Casier 12', 30, 20, 80_000],
    ['Casier 24', 10, 10, 0],
    ['Bouteille 33 cl', 240, 240, 0],
    ['Bouteille 65 cl', 360, 100, 182_000],
  ]);
  expect(sums).toEqual({ delivered: 640, returned: 370, initialBalance: 64_000, totalValue: 326_000 });
});

test('lines are gathered by the crate or bottle that they name', () => {
  const line = (quantity: number, unitPrice: number, fields: Partial<DocumentLine>) =>
    ({ type: 'packaging', quantity, unitPrice, totalPrice: quantity * unitPrice, ...fields }) as DocumentLine;
  const crate = { id: '1', designation: 'Casier 12' };
  const invoices = [
    invoice('F1', {}, { lines: [line(10, 3_000, { crateId: '1', crate: crate as never }), line(1, 900, {})] }),
    invoice(
      'F2',
      {},
      {
        lines: [
          line(5, 3_500, { crateId: '1', packagingType: 'crate' }),
          // Of another collection, where ids are given anew.
          line(24, 500, { bottleId: '1', packagingType: 'bottle' }),
          line(8, 100, { type: 'product', crateId: '1' }),
        ],
      },
    ),
  ];
  const returned = creditNote('A', {}, { lines: [line(4, 2_000, { crateId: '2' }), line(1, 1_000, {})] });
  const { items, ...sums } = packagingBreakdown(invoices, [returned]);
  expect(items).toMatchObject([
    { designation: 'Casier 12', isNamed: true, unitPrice: 3_000, prices: [3_000, 3_500], delivered: 15, value: 47_500 },
    { designation: 'Casier inconnu', isNamed: false, delivered: 0, returned: 4, value: -8_000 },
    { designation: 'Bouteille inconnue', packagingType: 'bottle', delivered: 24, value: 12_000 },
  ]);
  expect(sums).toEqual({ delivered: 39, returned: 4, initialBalance: -100, totalValue: 51_400 });
});
