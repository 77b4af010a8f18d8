import { expect, test } from 'vitest';
import type { ProductPackaging } from '../../products/productRecord';
import type { DocumentLine } from '../orderRecord';
import { type LineEditInput, lineEdit } from './lineEdit';
import type { ChoixTarif } from './lineTariffs';

const pack = (id: string, fields: Partial<ProductPackaging> = {}): ProductPackaging => ({
  id,
  productId: 'P1',
  label: id,
  unitsPerPackage: 12,
  salePrice: 10_000,
  ...fields,
});
const choice = (cle: string, unitPrice: number, fields: Partial<ChoixTarif> = {}): ChoixTarif => ({
  cle,
  categoryId: cle === 'client' ? null : cle.slice(4),
  name: cle,
  estClient: cle === 'client',
  unitPrice,
  discount: 0,
  source: 'category',
  sansTarif: false,
  ...fields,
});

const UNIT: DocumentLine = { productId: 'P1', quantity: 2, unitPrice: 800, totalPrice: 1_600 };
const PACKED: DocumentLine = { ...UNIT, packagingId: 'C', packagingLabel: 'C', unitsPerPackage: 12 };
const own = { linePricingCategoryId: 'K', linePricingCategoryName: 'Gros' };

const edit = (fields: Partial<LineEditInput>) =>
  lineEdit({
    line: UNIT,
    quantity: 2,
    chosen: undefined,
    chosenKey: undefined,
    packagings: [pack('C')],
    colisLisibles: true,
    peutTarifLigne: true,
    etatTarifs: { etat: 'ok' } as LineEditInput['etatTarifs'],
    choixTarifs: () => [choice('client', 1_000), choice('cat:K', 900)],
    prixPour: (packaging) => packaging?.salePrice ?? 1_000,
    ...fields,
  });

const UNCHANGED = { packaging: undefined, tariff: undefined };

test.each<[string, Partial<LineEditInput>, Partial<ReturnType<typeof lineEdit>>]>([
  [
    'its quantity alone keeps its price',
    { quantity: 5 },
    { unitPrice: 800, total: 4_000, units: undefined, result: { quantity: 5, ...UNCHANGED } },
  ],
  ['no quantity', { quantity: '' }, { total: 0, result: null }],
  [
    'another package is priced anew',
    { chosen: pack('C') },
    {
      isRepacked: true,
      unitPrice: 10_000,
      units: 24,
      result: { quantity: 2, packaging: pack('C'), tariff: undefined },
    },
  ],
  [
    'another package, whose price was read again since',
    { chosen: pack('C'), packagings: [pack('C', { salePrice: 11_000 })] },
    { unitPrice: 11_000, total: 22_000 },
  ],
  [
    'the package that it has already',
    { line: PACKED, chosen: pack('C') },
    { isRepacked: false, unitPrice: 800, units: 24, result: { quantity: 2, ...UNCHANGED } },
  ],
  [
    'back to single units',
    { line: PACKED, chosen: null },
    { packagingId: undefined, units: undefined, result: { quantity: 2, packaging: null, tariff: undefined } },
  ],
  [
    'a tariff of its own',
    { chosenKey: 'cat:K' },
    {
      unitPrice: 900,
      priceBefore: 800,
      result: { quantity: 2, packaging: undefined, tariff: { categoryId: 'K', name: 'cat:K' } },
    },
  ],
  [
    'a tariff of its own whose package is gone',
    { line: { ...PACKED, ...own }, packagings: [] },
    { isBlocked: true, colisIndisponible: true, tariffs: null, result: null },
  ],
  [
    'the same for who may not choose tariffs',
    { line: { ...PACKED, ...own }, packagings: [], peutTarifLigne: false },
    { isBlocked: false, showsTariffs: false, result: { quantity: 2, ...UNCHANGED } },
  ],
  [
    'a tariff that is no longer offered',
    {
      line: { ...UNIT, ...own },
      choixTarifs: () => [choice('client', 1_000), choice('cat:K', 800, { nonPropose: true })],
    },
    { key: 'cat:K', isBlocked: true, result: null },
  ],
  [
    'packages that were not read',
    { line: PACKED, packagings: [], colisLisibles: false },
    { showsTariffs: false, isBlocked: false, result: { quantity: 2, ...UNCHANGED } },
  ],
])('an edited line: %s', (_, input, expected) => {
  expect(edit(input)).toMatchObject(expected);
});
