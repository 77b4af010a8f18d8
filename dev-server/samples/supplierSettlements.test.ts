import { expect, test } from 'vitest';
import { readSupplierDocument, type SupplierDocument } from '../../src/purchasing/supplierRecord';
import { settlementTotals, soldeDocuments } from '../../src/supplier-settlements/settlementBalances';
import { createBusiness } from '../core';

const business = createBusiness();
const documentsOf = (settlementId: string) =>
  business
    .collection<SupplierDocument>('supplier_documents')
    .query({ where: { settlementId } })
    .map(readSupplierDocument);

/** Goods, packaging and both. */
const balances = (documents: readonly SupplierDocument[]) => {
  const { productBalance, packagingBalance, balance } = settlementTotals(documents);
  expect(soldeDocuments(documents)).toBeCloseTo(balance, 6);
  return [productBalance, packagingBalance, balance];
};

test('the debt to the lemonade maker grows and shrinks with each document as it was worked out by hand', () => {
  const documents = documentsOf('BF01');
  expect(documents.map((_, index) => balances(documents.slice(0, index + 1)))).toEqual([
    [180_000, 64_000, 244_000],
    [537_000, 556_000, 1_093_000],
    [678_800, 776_000, 1_454_800],
    [428_800, 776_000, 1_204_800],
    [428_800, 676_000, 1_104_800],
    [416_800, 676_000, 1_092_800],
    [416_800, 446_000, 862_800],
    [275_000, 226_000, 501_000],
    [269_000, 226_000, 495_000],
  ]);
});

test('each sample settlement owes what it is there to show', () => {
  const stored = business.records('supplier_settlements');
  for (const { id, amount } of stored) expect(amount).toBe(soldeDocuments(documentsOf(id)));
  const ids = ['BF02', 'BF03', 'BF04', 'BF09', 'SS1767000000013', 'BF14', 'BF15'];
  expect(ids.map((id) => balances(documentsOf(id)))).toEqual([
    [337_000, 96_000, 433_000],
    [64_000, 0, 64_000],
    [200_000, 0, 200_000],
    [60_000, 0, 60_000],
    [0, 0, 0],
    [99_329_999.5, 13_120_000, 112_449_999.5],
    [-8_000, 20_000, 12_000],
  ]);
  const ofBrewery = stored.filter(({ supplierId }) => supplierId === 'SUP1').map(({ amount }) => amount);
  expect(ofBrewery).toEqual([83_876, 60_000, 1_250, 0, 0, 30_000, 0, 0, 60_000, 112_450_000]);
  const orders = business.records('purchase_orders').slice(0, 9);
  expect(orders.map(({ total }) => total)).toEqual([
    112_752_160, 526_800, 219_500, 0, 451_000, 219_500, 195_876, 30_000, 1_250,
  ]);
});
