import { describe, expect, test } from 'vitest';
import { BOTTLES, CRATES, FAMILIES, PRODUCTS } from '../../../dev-server/samples/catalogue';
import type { Warehouse } from '../../kit/warehouses';
import { discountText, formatPrice } from '../amounts';
import type { CatalogueItem } from '../catalogueKinds';
import { shownItems } from '../catalogueSearch';
import { familyNames } from '../families';
import type { Crate, Product, WarehouseStockRow } from '../productRecord';
import { checkPackaging, packagingEntries, texteUsages } from '../sale-packages/packagingRules';
import { checkThresholds, warehouseStock, warehouseTags } from '../warehouses/warehouseLevels';
import {
  categoryOptions,
  checkProduct,
  checkProductName,
  marginOf,
  productEntries,
  productFields,
  savedProduct,
} from './productEntries';
import { checkReturnable, returnableEntries, returnableFields } from './returnableEntries';

const product = (id: string) => PRODUCTS.find((row) => row.id === id) as Product;

test.each<[string, number, number, number, string]>([
  ['nothing left, whatever the thresholds', 0, 0, 0, 'out'],
  ['less than nothing', -2.5, 5, 0, 'out'],
  ['just at the minimum', 5, 5, 5, 'low'],
  ['just above it', 5.5, 5, 0, 'ok'],
  ['just at the maximum', 50, 5, 50, 'high'],
  ['much, without a maximum', 900, 5, 0, 'ok'],
])('the stock of a warehouse: %s', (_, quantity, minStock, maxStock, level) => {
  expect(warehouseStock({ quantity, minStock, maxStock } as WarehouseStockRow).level).toBe(level);
});

test.each<[Partial<Warehouse>, object | undefined, boolean, string]>([
  [{}, { forPurchase: ' TRUE ', forSale: 1 }, false, 'Achat · Vente'],
  [{}, { forPurchase: 0, forSale: '1' }, false, 'Achat fermé · Vente'],
  [{}, undefined, false, 'Achat fermé'],
  [{}, undefined, true, ''],
  [{ isEmptyPackagingOnly: '1' }, undefined, false, ''],
])('a warehouse %j with the switches %j (old server: %j) is marked "%s"', (warehouse, switches, isOld, tags) => {
  const row = switches && { id: 'PW', productId: 'P1', warehouseId: '3', ...switches };
  expect(warehouseTags(row, { id: '3', name: 'Dépôt', ...warehouse }, isOld).join(' · ')).toBe(tags);
});

test('thresholds may leave out the maximum, but not cross', () => {
  expect([checkThresholds(10, 0), checkThresholds(10, 10), checkThresholds(0, 0)]).toEqual([null, null, null]);
  expect([checkThresholds(10, 5), checkThresholds(-1, 5)]).toEqual([
    'Le maximum doit être ≥ au minimum',
    'Les seuils ne peuvent pas être négatifs',
  ]);
});

test.each([
  [{ orders: 3, returns: 1, invoices: 2 }, '4 commandes · 2 factures'],
  [{ orders: 0, returns: 1, deliveryNotes: 1.9, creditNotes: '1' }, '1 commande · 1 bon de livraison · 1 avoir'],
  [{ transfers: 2, purchaseOrders: 1_200 }, '2 transferts · 1\u202f200 bons de commande fournisseur'],
  [{ orders: -2, invoices: 'x', total: 5 }, 'des documents'],
])('what uses a package, %j, is told as "%s"', (usages, text) => {
  expect(texteUsages(usages)).toBe(text);
});

describe('the search', () => {
  const names = familyNames(FAMILIES);
  const find = (rows: readonly object[], search: string, showsArchived = false) =>
    shownItems(rows as CatalogueItem[], { search, showsArchived }, names)
      .map(({ id }) => id)
      .join();
  test.each([
    ['', 'P1,P2,P3,P4,P6,P7,P8'],
    ['BIERE', 'P8'],
    ['lim65', 'P1'],
    // The reference on the card is not searched.
    ['LR65', ''],
    ['syrup', 'P3'],
    ['sirop ', 'P3'],
    ['p6', 'P6'],
    ['ice', 'P7'],
  ])('"%s" finds the products %s', (search, ids) => expect(find(PRODUCTS, search)).toBe(ids));

  test('crates are found by their abbreviation, and archived records in their own view', () => {
    const crates = CRATES.map((crate) => (crate.id === 'K2' ? { ...crate, abbreviation: 'C33' } : crate));
    expect([find(crates, 'c33'), find(BOTTLES, 'c33'), find(BOTTLES, '33')]).toEqual(['K2', '', 'B2']);
    expect([find(PRODUCTS, '', true), find(CRATES, 'bois', true), find(CRATES, 'bois')]).toEqual(['P5', 'K5', '']);
  });
});

describe('the product form', () => {
  test.each([
    [{ name: ' ', category: '' }, 'Le nom du produit est requis'],
    [{ category: ' ' }, 'La catégorie est requise'],
    [{ supplier: '' }, 'Le fournisseur est requis'],
    [{ purchasePrice: 0, salePrice: '' as const }, "Le prix d'achat doit être > 0"],
    [{ salePrice: '' as const }, 'Le prix de vente doit être > 0'],
    [{}, null],
  ])('%j: %s', (changes, refusal) => {
    expect(checkProduct({ ...productEntries(product('P1')), ...changes })).toBe(refusal);
  });

  test('what no field shows goes back as it was, and what was emptied is left out', () => {
    const before = { ...product('P1'), barcode: '123', minStock: 5 };
    const fields = productFields({ ...productEntries(before), searchCode: ' ', saleCrateId: '', currency: '' });
    expect(JSON.parse(JSON.stringify(fields))).toEqual({
      name: 'Limonade Ranomamy',
      category: 'Lemonade',
      supplier: 'Brasserie Lalandrano',
      currency: 'MGA',
      purchasePrice: 640,
      salePrice: 1_000,
      vatRate: 20,
      bottleId: 'B1',
      baseUnit: 'unité',
    });
    expect({ ...before, ...savedProduct('P1', fields, before) }).toMatchObject({
      searchCode: undefined,
      saleCrateId: undefined,
      barcode: '123',
      minStock: 5,
      actualStock: 640,
    });
  });

  test('a name is taken by archived products too, but not by the product itself', () => {
    const products = PRODUCTS as unknown as Product[];
    expect(checkProductName(' vin AMBOHITSARA ', products, undefined)).toBe('Un produit "vin AMBOHITSARA" existe déjà');
    expect(checkProductName('Vin Ambohitsara', products, 'P5')).toBeNull();
  });

  test('the margin is that on the purchase price, and needs both prices', () => {
    const entries = productEntries(undefined);
    expect(marginOf({ ...entries, purchasePrice: 800, salePrice: 1_000 })).toBe('25.0');
    expect(marginOf({ ...entries, purchasePrice: 800, salePrice: 0 })).toBeUndefined();
  });

  test('a family that is none any more stays a choice for its product', () => {
    const { labelOf } = familyNames(FAMILIES);
    const first = (families: typeof FAMILIES | null, category: string) =>
      categoryOptions(families, category, labelOf)[0];
    expect(first(FAMILIES, 'Ice')).toMatchObject({
      value: 'Ice',
      label: 'Ice',
      sublabel: 'hors de la liste des familles',
    });
    expect(first(FAMILIES, 'Tonic Water')).toMatchObject({
      label: 'Tonic',
      sublabel: 'Tonic Water · hors de la liste des familles',
    });
    expect(first(FAMILIES, 'Beer')).toEqual({ value: 'Beer', label: 'Bière', sublabel: 'Beer', translate: 'label' });
    expect(first(null, '')).toMatchObject({ value: 'Others', label: 'Autres' });
  });
});

test('a crate has a capacity and a short abbreviation, a bottle neither', () => {
  const crate = { ...CRATES[4], stock: 3 } as Crate;
  const entries = returnableEntries(crate);
  expect(entries).toMatchObject({ capacity: '', weight: '', packagingType: 'disposable', currency: 'MGA' });
  const refusals = (['crate', 'bottle'] as const).map((kind) => checkReturnable(kind, entries));
  expect(refusals).toEqual(['La capacité doit être ≥ 1', null]);
  const typed = {
    ...entries,
    capacity: 1,
    abbreviation: 'ABCDEFGHIJKL',
    weight: -5,
    unitPrice: '' as const,
    currency: '',
  };
  expect(JSON.parse(JSON.stringify(returnableFields('crate', typed)))).toEqual({
    designation: 'Casier bois',
    abbreviation: 'ABCDEFGHIJ',
    capacity: 1,
    unitPrice: 0,
    weight: 0,
    packagingType: 'disposable',
    currency: '',
  });
  expect(returnableFields('bottle', typed)).not.toHaveProperty('capacity');
});

test('a package needs a name, units and a price, which may be 0', () => {
  const entries = { ...packagingEntries(undefined), label: 'Pack', unitsPerPackage: 1, salePrice: 0 };
  const wrong = [{ label: ' ' }, { unitsPerPackage: 0 }, { salePrice: '' as const }, {}];
  expect(wrong.map((change) => checkPackaging({ ...entries, ...change }))).toEqual([
    'Libellé requis',
    'Quantité doit être ≥ 1',
    'Prix de vente requis',
    null,
  ]);
});

test('prices keep their decimals, and a surcharge its sign', () => {
  expect([
    formatPrice(0.1 + 0.2),
    formatPrice(undefined),
    discountText(5),
    discountText('-5'),
    discountText(0),
  ]).toEqual(['0,3\u00a0Ar', '0\u00a0Ar', '-5%', '+5%', '']);
});
