import { expect, test } from 'vitest';
import { priceKey, storedPrices } from '../products/form/priceWriter';
import type { Product, ProductPackaging } from '../products/productRecord';
import { addArticle, appliquerLigneModifiee, type Cart, type Pricing, setQuantity } from './cart';
import {
  categorieDeLigne,
  choixTarifsLigne,
  colisIndisponiblePourTarif,
  readTariffs,
  tariffChange,
  withOwnPrice,
} from './lines/lineTariffs';
import type { DocumentLine } from './orderRecord';
import { libelleRemise, pricesByCategory, prixEffectif } from './prices';

const P1: Product = { id: 'P1', name: 'Limonade', salePrice: 1_000, vatRate: 20 };
const pack = (id: string, fields: Partial<ProductPackaging> = {}): ProductPackaging => ({
  id,
  productId: 'P1',
  label: id,
  unitsPerPackage: 12,
  salePrice: 10_000,
  ...fields,
});
const priceRow = (fields: { salePrice?: number; discount?: number }) => ({ id: '', categoryId: 'K', ...fields });

test.each<[string, ProductPackaging | null, object | null, [number, number, string]]>([
  ['a price and a discount', null, { salePrice: 900, discount: 10 }, [810, 10, 'category']],
  ['a discount alone', null, { salePrice: 0, discount: 5 }, [950, 5, 'category']],
  ['two zeros', null, { salePrice: 0, discount: 0 }, [1_000, 0, 'product']],
  ['a zero, and no discount at all', null, { salePrice: 0 }, [1_000, 0, 'category']],
  ['the whole price off', null, { salePrice: 900, discount: 100 }, [1_000, 100, 'category']],
  ['no row, for a package', pack('C', { discount: 2 }), null, [9_800, 2, 'packaging']],
  ['a price, for a package', pack('C', { discount: 2 }), { salePrice: 9_000, discount: 0 }, [9_000, 0, 'category']],
  ['a discount alone, for a package', pack('C'), { salePrice: 0, discount: 5 }, [9_500, 5, 'category']],
  // Its own rows are ignored too: it costs as much as one unit.
  ['a price, for a package without one', pack('C', { salePrice: 0 }), { salePrice: 9_000 }, [1_000, 0, 'product']],
])('a tariff with %s', (_, packaging, row, expected) => {
  const prices = pricesByCategory(
    row && !packaging ? [{ ...priceRow(row), productId: 'P1' }] : [],
    row && packaging ? [{ ...priceRow(row), packagingId: 'C' }] : [],
  );
  const { unitPrice, discount, resolved } = prixEffectif(P1, packaging, 'K', prices);
  expect([unitPrice, discount, resolved.source]).toEqual(expected);
});

test('of two records for one tariff the product form changes the one that an order takes', () => {
  const price = (id: string, salePrice: number) => ({ id, productId: 'P1', categoryId: 'TG', salePrice, discount: 0 });
  const rows = [price('PCP1', 900), price('PCP2', 950)];
  const changed = storedPrices(rows).get(priceKey({ productId: 'P1', categoryId: 'TG' }));
  expect(changed?.id).toBe('PCP2');
  expect(pricesByCategory(rows, []).product.get('P1:TG')).toBe(changed);
});

test('the label of a discount', () => {
  expect([5, '5', 2.5, 0, -3, Number.NaN, null].map(libelleRemise)).toEqual([
    '-5%',
    '-5%',
    '-2.5%',
    null,
    null,
    null,
    null,
  ]);
});

const line = (id: string, quantity: number, fields: Partial<DocumentLine> = {}): DocumentLine => ({
  id,
  type: 'product',
  productId: 'P1',
  product: P1,
  quantity,
  unitPrice: 800,
  totalPrice: quantity * 800,
  ...fields,
});
const packed = (id: string) => ({ packagingId: id, packagingLabel: id, unitsPerPackage: 12 });
const ownTariff = { linePricingCategoryId: 'K', linePricingCategoryName: 'Gros' };

const pricing: Pricing = {
  categoryId: null,
  prices: pricesByCategory([{ ...priceRow({ salePrice: 900 }), productId: 'P1' }], []),
  packagings: new Map([['P1', [pack('C'), pack('D', { salePrice: 0 })]]]),
  products: [P1],
};
const facts = (cart: Cart) =>
  cart.map(({ id, quantity, packagingId, unitPrice, totalPrice, linePricingCategoryId }) =>
    [id, quantity, packagingId, unitPrice, totalPrice, linePricingCategoryId].filter((fact) => fact !== undefined),
  );

test('an article joins the line that sells the same, at that line’s price; a line with its own tariff stays alone', () => {
  const cart = [line('a', 1, ownTariff), line('b', 2), line('c', 1, packed('C'))];
  const add = (quantity: number, packaging: ProductPackaging | null, from: Cart = cart) =>
    facts(addArticle(from, { product: P1, quantity, packaging, warehouseId: null }, pricing, () => 'new'));
  expect(add(3, null)[1]).toEqual(['b', 5, 800, 4_000]);
  expect(add(3, pack('C'))[2]).toEqual(['c', 4, 'C', 800, 3_200]);
  expect(add(3, null, cart.slice(0, 1))[1]).toEqual(['new', 3, 1_000, 3_000]);
  expect(add(3, pack('D'))[3]).toEqual(['new', 3, 'D', 1_000, 3_000]);
  expect(facts(setQuantity(cart, 'b', 7))[1]).toEqual(['b', 7, 800, 5_600]);
  expect(setQuantity(cart, 'b', 0)).toEqual([cart[0], cart[2]]);
});

type Edit = [
  quantity: number,
  packaging?: ProductPackaging | null,
  tariff?: { categoryId: string | null; name: string | null },
];

test.each<[string, Cart, Edit, unknown[][]]>([
  ['the quantity alone keeps the price', [line('a', 1)], [3], [['a', 3, 800, 2_400]]],
  ['nothing is left', [line('a', 1)], [0, pack('C')], []],
  ['another package is priced anew', [line('a', 2)], [2, pack('C')], [['a', 2, 'C', 10_000, 20_000]]],
  ['back to units, the number stays', [line('a', 2, packed('C'))], [2, null], [['a', 2, 1_000, 2_000]]],
  ['it joins the same article', [line('a', 2, packed('C')), line('b', 1)], [2, null], [['b', 3, 800, 2_400]]],
  [
    'a line with its own tariff joins none',
    [line('a', 2, { ...packed('C'), ...ownTariff }), line('b', 1)],
    [2, null],
    [
      ['a', 2, 900, 1_800, 'K'],
      ['b', 1, 800, 800],
    ],
  ],
  ['a tariff', [line('a', 2)], [2, undefined, { categoryId: ' K ', name: 'Gros' }], [['a', 2, 900, 1_800, 'K']]],
  [
    'back to the customer’s',
    [line('a', 2, ownTariff)],
    [2, undefined, { categoryId: null, name: null }],
    [['a', 2, 1_000, 2_000]],
  ],
])('an edited line: %s', (_, cart, [quantity, packaging, tariff], expected) => {
  const edited = appliquerLigneModifiee(cart, 'a', quantity, packaging, tariff, pricing);
  expect(facts(edited.cart)).toEqual(expected);
  expect(edited.message).toBeUndefined();
});

test('a package that is gone changes nothing on an edited line but its quantity', () => {
  const cart = [line('a', 2, packed('X'))];
  const toTariff = appliquerLigneModifiee(cart, 'a', 2, undefined, { categoryId: 'K', name: '' }, pricing);
  expect(toTariff).toEqual({ cart, message: expect.stringContaining('Ce colis de vente n’existe plus') });
  expect(appliquerLigneModifiee(cart, 'a', 2, pack('Y'), undefined, pricing).cart).toBe(cart);
  expect(facts(appliquerLigneModifiee(cart, 'a', 5, undefined, undefined, pricing).cart)).toEqual([
    ['a', 5, 'X', 800, 4_000],
  ]);
});

test.each<[string, Partial<DocumentLine>, ProductPackaging | null, boolean]>([
  ['a unit', {}, null, false],
  ['units of a package that is not named', { unitsPerPackage: 6 }, null, true],
  ['a package', packed('C'), pack('C'), false],
  ['a package that is gone', packed('C'), null, true],
  ['a package that holds more than before', packed('C'), pack('C', { unitsPerPackage: 24 }), true],
  ['a package without a price', packed('C'), pack('C', { salePrice: 0 }), true],
  ['a package of one', { packagingId: 'C' }, pack('C', { unitsPerPackage: 1, salePrice: 0 }), false],
])('whether a line can take no tariff: %s', (_, fields, packaging, unavailable) => {
  expect(colisIndisponiblePourTarif(line('a', 1, fields), packaging)).toBe(unavailable);
});

const CATEGORIES = [
  { id: 'Z', name: 'Zèbre', sortOrder: 2 },
  { id: 'K', name: 'Gros', sortOrder: 2 },
  { id: ' A ', name: 'Autre', sortOrder: 'x' },
  { id: 'OLD', name: 'Ancien', deletedAt: '2026-05-01' },
  { id: ' ' },
  null,
];

test('the tariffs of a line: what its warehouse allows, after the customer’s own', () => {
  const keys = (allowed: unknown, fields: Partial<DocumentLine> = {}, categoryId: string | null = 'K') => {
    const warehouse = allowed === null ? null : { allowedPricingCategoryIds: allowed };
    const tarifs = readTariffs(CATEGORIES, '3', warehouse);
    const context = { tarifs, product: P1, categoryId, prices: pricing.prices };
    return choixTarifsLigne(line('a', 1, fields), null, context).map(
      ({ cle, nonPropose }) => cle + (nonPropose ? '!' : ''),
    );
  };
  expect(keys([])).toEqual(['client', 'cat:A', 'cat:Z']);
  expect(keys('[]', ownTariff)).toEqual(['client', 'cat:A', 'cat:K', 'cat:Z']);
  expect(keys('["Z", " K "]', {}, null)).toEqual(['client', 'cat:K', 'cat:Z']);
  expect(keys(['Z'], ownTariff)).toEqual(['client', 'cat:K!', 'cat:Z']);
  expect(keys('', { linePricingCategoryId: 'OLD' })).toEqual(['client', 'cat:OLD!', 'cat:A', 'cat:Z']);
  expect(keys(null)).toEqual(['client']);
  expect(readTariffs([], null, null).entrepot + readTariffs([], '3', null).entrepot).toBe('absentinconnu');
  expect(() => readTariffs({}, '3', {})).toThrow('Réponse du serveur illisible');
});

test('a line keeps its price beside the price of today, until another tariff is chosen', () => {
  const tarifs = readTariffs(CATEGORIES, '3', {});
  const choices = (of: DocumentLine) =>
    withOwnPrice(choixTarifsLigne(of, null, { tarifs, product: P1, categoryId: 'Z', prices: pricing.prices }), of);
  const plain = line('a', 1);
  expect(choices(plain)[0]).toMatchObject({
    name: 'Zèbre',
    unitPrice: 800,
    sansTarif: false,
    aujourdhui: { unitPrice: 1_000, discount: 0 },
  });
  expect(tariffChange(choices(plain), 'client', plain)).toBeUndefined();
  expect(tariffChange(choices(plain), 'cat:K', plain)).toMatchObject({ categoryId: 'K', unitPrice: 900 });

  const tariffed = line('a', 1, ownTariff);
  expect(choices(tariffed)[0]).toMatchObject({ unitPrice: 1_000, sansTarif: true });
  expect(tariffChange(choices(tariffed), 'client', tariffed)).toBeDefined();
  // Its own tariff has another price today.
  expect(tariffChange(choices(tariffed), 'cat:K', tariffed)).toBeDefined();
  const current = { ...tariffed, unitPrice: 900 };
  expect(tariffChange(choices(current), 'cat:K', current)).toBeUndefined();
  expect(categorieDeLigne(tariffed, 'Z')).toEqual({ categoryId: 'K', marque: 'K' });
  expect(categorieDeLigne(tariffed, ' Z ', { categoryId: null, name: null })).toEqual({
    categoryId: 'Z',
    marque: null,
  });
});
