import { expect, test } from 'vitest';
import type { Product, ProductSupplier, SupplierPackaging } from '../../products/productRecord';
import { byId } from '../order-lines/purchaseReferences';
import { buildSupplierCatalog } from '../order-lines/supplierCatalogue';
import {
  estimatedTotal,
  type ProductStock,
  type ProjectedStockItem,
  proposeReplenishment,
  purchaseLineOf,
  type ReplenishAim,
  type ReplenishInput,
  recalculatedLine,
  replenishLineAmount,
} from './replenishment';

const TO_MAX: ReplenishAim = { mode: 'toMax', percent: 50 };
const TO_MIN: ReplenishAim = { mode: 'toMin', percent: 50 };
const share = (percent: number): ReplenishAim => ({ mode: 'custom', percent });

const item = (productId: string, fields: Partial<ProductStock>): ProjectedStockItem => ({ productId, ...fields });
const link = (productId: string, fields: Partial<ProductSupplier> = {}) =>
  ({ id: `PS-${productId}`, productId, supplierId: 'S1', purchasePrice: 100, ...fields }) as ProductSupplier;
const carton = (productId: string, fields: Partial<SupplierPackaging> = {}) =>
  ({
    id: `SP-${productId}`,
    productSupplierId: `PS-${productId}`,
    label: 'Carton',
    unitsPerPackage: 24,
    ...fields,
  }) as SupplierPackaging;

interface Given {
  products?: Partial<Product>[];
  packagings?: SupplierPackaging[];
  aim?: ReplenishAim;
  plan?: ReplenishInput['plan'];
}

const propose = (
  items: ProjectedStockItem[],
  { products = [{ id: 'A' }], packagings = [], aim = TO_MAX, plan = { open: null } }: Given = {},
) =>
  proposeReplenishment({
    items,
    catalog: buildSupplierCatalog(
      'S1',
      products.map(({ id = '' }) => link(id)),
      packagings,
    ),
    products: byId(products as Product[]),
    plan,
    aim,
  });

/** Lowest 20, highest 100. */
const usual = (projectedStock: number) => ({ minStock: 20, maxStock: 100, projectedStock });

test.each<[string, number | undefined, Partial<ProductStock>, ReplenishAim, Partial<Product>?]>([
  ['up to the highest stock', 70, usual(30), TO_MAX],
  ['enough is there', undefined, usual(100), TO_MAX],
  ['more has been promised than is there', 105, usual(-5), TO_MAX],
  ['up to the lowest stock', 8, usual(12), TO_MIN],
  ['the lowest stock is there', undefined, usual(20), TO_MIN],
  ['up to half of the highest', 20, usual(30), share(50)],
  ['half of the highest is there', undefined, usual(50), share(50)],
  ['55 % of 100 are 55, and not a crumb more', undefined, usual(55), share(55)],
  ['a share is rounded up', 4, { maxStock: 7 }, share(50)],
  ['no share', undefined, usual(-5), share(0)],
  ['no highest stock', undefined, { minStock: 10 }, TO_MAX],
  ['no highest stock, but a lowest', 10, { minStock: 10 }, TO_MIN],
  ['no thresholds in the warehouse: those of the product', 60, {}, TO_MAX, { maxStock: 60 }],
  ['no thresholds at all', undefined, { projectedStock: -5 }, TO_MAX],
])('single units to order: %s', (_, quantity, stock, aim, thresholds) => {
  const [line] = propose([item('A', stock)], { products: [{ id: 'A', ...thresholds }], aim }).lines;
  expect(line?.quantity).toBe(quantity);
});

test.each([
  ['whole packages', 3, 30, {}],
  ['no fewer than the supplier sells', 5, 30, { minPurchaseQty: 5 }],
  ['one unit is missing', 5, 99, { minPurchaseQty: 5 }],
  ['more than the least', 5, 0, { minPurchaseQty: 2 }],
])('packages of 24 to order: %s', (_, quantity, projected, packaging) => {
  const items = [item('A', usual(projected))];
  const [line] = propose(items, { packagings: [carton('A', packaging)] }).lines;
  expect([line!.suggestedQty, line!.quantity]).toEqual([quantity, quantity]);
});

test('a product is proposed once, for its rows together, unless it is closed, archived or of another supplier', () => {
  const items = ['A', 'B', 'C', 'D', 'A'].map((id) => item(id, { maxStock: 10, projectedStock: 4 }));
  const products = [{ id: 'A' }, { id: 'B' }];
  const found = propose(items, { products, plan: { open: new Set(['A', 'D']) } });
  expect([found.lines.map(({ productId, quantity }) => [productId, quantity]), found.closed]).toEqual([[['A', 12]], 1]);
});

test('lines run from the last search code to the first, or by the name where there is none', () => {
  const products = [
    { id: '1', searchCode: 'A10', name: 'Zébu' },
    { id: '2', searchCode: 'c30' },
    { id: '3', name: 'Bière' },
    { id: '4', searchCode: 'B20' },
  ];
  const items = products.map(({ id }) => item(id, { maxStock: 1 }));
  expect(propose(items, { products }).lines.map(({ productId }) => productId)).toEqual(['2', '3', '4', '1']);
});

test('a line worked out anew has the stock and the quantity of now, whatever was typed', () => {
  const [line] = propose([item('A', usual(30))], { packagings: [carton('A', { minPurchaseQty: 2 })] }).lines;
  const again = (items: ProjectedStockItem[]) => recalculatedLine({ ...line!, quantity: 9 }, items, TO_MAX);
  expect(again([item('B', usual(0)), item('A', usual(90))])).toMatchObject({ projectedStock: 90, quantity: 2 });
  expect(again([item('A', usual(100))])).toMatchObject({ suggestedQty: 0, quantity: 0 });
});

test('the new order has the package, its price and its tax; the proposal estimates without tax', () => {
  const packagings = [carton('A'), carton('A', { id: 'SP2', purchasePrice: 1_015, discount: 2.5, isDefault: 1 })];
  const [line] = propose([item('A', usual(30))], { products: [{ id: 'A', vatRate: 20 }], packagings }).lines;
  expect([replenishLineAmount(line!), estimatedTotal([line!])]).toEqual([2_970, 2_968.875]);
  expect(purchaseLineOf(line!)).toEqual({
    id: expect.stringMatching(/^L\d+/),
    type: 'product',
    productId: 'A',
    product: { id: 'A', vatRate: 20 },
    quantity: 3,
    unitPrice: 1_015,
    discount: 2.5,
    vatRate: 20,
    // 3045 less 76, and 594 of tax.
    totalPrice: 3_563,
    supplierPackagingId: 'SP2',
    supplierPackagingLabel: 'Carton (×24)',
    unitsPerPackage: 24,
    note: '',
  });
});
