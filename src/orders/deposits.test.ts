import { expect, test } from 'vitest';
import type { Client, DeliveryZone } from '../client-records/clientRecord';
import type { Bottle, Crate, Product } from '../products/productRecord';
import { fraisLivraison } from './deliveryFee';
import { lignesConsigne } from './deposits';
import type { DocumentLine } from './orderRecord';

const BOTTLES = new Map<string, Bottle>([
  ['B', { id: 'B', packagingType: 'consigned', unitPrice: 700 }],
  ['D', { id: 'D', packagingType: 'disposable', unitPrice: 100 }],
]);
const crate = (id: string, capacity: number, packagingType: Crate['packagingType'] = 'consigned'): [string, Crate] => [
  id,
  { id, capacity, packagingType, unitPrice: 8_000 },
];
const CRATES = new Map([
  crate('K24', 24),
  crate('K5', 5),
  crate('K1', 1),
  crate('K0', 0),
  crate('D6', 6, 'disposable'),
]);

const line = (quantity: number, product: Partial<Product> | null, unitsPerPackage?: number) =>
  ({ quantity, product, unitsPerPackage }) as DocumentLine;

test.each([
  ['K24', [11, 12, 35, 36, 59, 60], [0, 1, 1, 2, 2, 3]],
  ['K5', [1, 2, 6, 7], [0, 1, 1, 2]],
  ['K1', [1, 2], [1, 2]],
  ['K0', [50], [0]],
  ['D6', [50], [0]],
])('deposit on crates %s for %j bottles: %j', (saleCrateId, bottles, crates) => {
  const count = (quantity: number) =>
    lignesConsigne([line(quantity, { saleCrateId })], BOTTLES, CRATES)[0]?.quantity ?? 0;
  expect(bottles.map(count)).toEqual(crates);
});

test('units and packages of one product share a line of bottles and one of crates', () => {
  const product = { bottleId: 'B', saleCrateId: 'K24' };
  const cart = [line(10, product), line(1, product, 24), line(9, { bottleId: 'D' }), line(9, null)];
  let counter = 0;
  expect(lignesConsigne(cart, BOTTLES, CRATES, () => `LP${++counter}`, 'EUR')).toEqual([
    {
      id: 'LP1',
      type: 'packaging',
      bottleId: 'B',
      bottle: BOTTLES.get('B'),
      quantity: 34,
      unitPrice: 700,
      totalPrice: 23_800,
      discount: 0,
      vatRate: 0,
      currency: 'EUR',
      warehouseId: null,
    },
    expect.objectContaining({ id: 'LP2', crateId: 'K24', quantity: 1, totalPrice: 8_000 }),
  ]);
});

const LOOSE_AND_PACKED = [line(25, { saleCrateId: 'K24' }), line(3, { saleCrateId: 'K24' }, 12)];

test.each<[string, Client['deliveryFeeMode'], Partial<DeliveryZone>, DocumentLine[], [number, string] | null]>([
  ['flat', 'flat', { flatFee: 2_000, deliveryFee: 3_000 }, [], [2_000, 'Nord · forfait']],
  ['flat, by the other field', 'flat', { flatFee: 0, deliveryFee: 3_000 }, [], [3_000, 'Nord · forfait']],
  ['flat, without a fee', 'flat', { flatFee: 0 }, [], null],
  ['in a zone without a name', 'flat', { name: undefined, flatFee: 1 }, [], [1, 'forfait']],
  ['per bottle', 'per_bottle', { perBottleFee: 50 }, [line(3, {}), line(2, {}, 6)], [750, 'Nord · 15 bout.']],
  ['per bottle, without a fee', 'per_bottle', { flatFee: 50 }, [line(3, {})], null],
  ['per package', 'per_package', { perPackageFee: 500 }, LOOSE_AND_PACKED, [2_500, 'Nord · 5 colis']],
  // An unknown crate holds one bottle, a product without crate is a package of its own, a "package" of one is loose.
  [
    ...(['per package, odd ones', 'per_package', { perPackageFee: 1 }] as const),
    [line(2, { saleCrateId: 'gone' }), line(3, {}), line(24, { saleCrateId: 'K24' }, 1)],
    [6, 'Nord · 6 colis'],
  ],
  ['none', 'none', { flatFee: 2_000 }, [], null],
  ['never chosen', null, { flatFee: 2_000 }, [], null],
])('delivery: %s', (_, deliveryFeeMode, zone, cart, expected) => {
  const zones = new Map([['Z', { id: 'Z', name: 'Nord', ...zone }]]);
  const result = fraisLivraison({ deliveryFeeMode, deliveryZoneId: 'Z' }, zones, cart, CRATES);
  expect(result && [result.fee, result.label]).toEqual(expected);
  expect(fraisLivraison({ deliveryFeeMode, deliveryZoneId: null }, zones, cart, CRATES)).toBeNull();
});
