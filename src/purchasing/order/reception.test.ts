import { expect, test } from 'vitest';
import type { Warehouse } from '../../kit/warehouses';
import type { PurchaseOrder } from '../purchaseOrder';
import { destinationsOf, linesToCome, receivedLines, receptionNotice } from './reception';

const order = (fields: Partial<PurchaseOrder> = {}): PurchaseOrder => ({
  id: 'PO1',
  supplierId: 'SUP1',
  number: 'BC1',
  lines: [],
  ...fields,
});

const shop: Warehouse = { id: '3', name: 'PDV' };
const main: Warehouse = { id: '4', name: 'Dépôt', isPrimaryMerchandise: '1', isActive: false };
const usual: Warehouse = { id: '7', name: 'Annexe', isDefault: true };
const empties: Warehouse = { id: '5', name: '', code: 'VID', isEmptyPackagingOnly: 1 };
const closed: Warehouse = { id: '6', name: 'Ancien parc', isEmptyPackagingOnly: 'true', isActive: 0 };
const gone: Warehouse = { id: '8', name: 'Quai', isPrimaryMerchandise: true, deletedAt: '2026-01-01' };

const ELSEWHERE = 'L’entrepôt du bon (« VID ») est réservé aux emballages vides : ';
const NOT_OFFERED = 'Non proposés (emballages vides uniquement — la marchandise pleine n’y entre pas) : VID.';

test.each<[string, string | null, Warehouse[], string | undefined, string[]]>([
  ['its own, though out of use', '4', [shop, main, empties, closed], '4', [NOT_OFFERED]],
  ['the main one, for an order without', null, [gone, shop, usual, main], '4', []],
  ['the usual one where there is no main one', '8', [gone, shop, usual], '7', []],
  ['the first one where nothing marks them', '99', [shop, closed], '3', []],
  [
    'another one when its own takes only empties',
    '5',
    [empties, shop, closed],
    '3',
    [`${ELSEWHERE}un entrepôt de marchandise est proposé à la place.`],
  ],
  [
    'none when all take only empties',
    '5',
    [empties, { ...closed, isActive: true }],
    undefined,
    [`${ELSEWHERE}aucun entrepôt de marchandise n’existe pour recevoir la marchandise pleine.`],
  ],
  ['none before the list is read', '4', [], undefined, []],
])('the warehouse proposed for an order is %s', (_, warehouseId, warehouses, proposed, notices) => {
  const destinations = destinationsOf(order({ warehouseId }), warehouses);
  expect([destinations.proposed?.id, destinations.notices]).toEqual([proposed, notices]);
});

test('every line with an id comes in whole, and shows what has not come yet', () => {
  const line = { unitPrice: 0, totalPrice: 0 };
  const lines = [
    { ...line, id: 'L1', quantity: 10, unitsPerPackage: 24, receivedQuantity: 4 },
    { ...line, quantity: 3 },
    { ...line, id: 'L3', type: 'packaging' as const, packagingType: 'bottle' as const, quantity: 240 },
  ];
  expect(receivedLines({ lines })).toEqual([
    { id: 'L1', receivedQuantity: 10 },
    { id: 'L3', receivedQuantity: 240 },
  ]);
  expect(linesToCome({ lines }).map(({ quantity }) => quantity)).toEqual([6, 3, 240]);
});

test.each([
  [{ blNumber: 'BLF7' }, 'BL reçu', 'BLF7 (bon BC1) : reçu, stock entré. C’est maintenant un BL à facturer.'],
  [{}, 'BL reçu', 'BC1 : reçu, stock entré. C’est maintenant un BL à facturer.'],
  [
    { blNumber: 'BLF7', dejaRecu: true },
    'Bon déjà reçu',
    'Le bon BLF7 était déjà reçu : rien de plus n’est entré en stock.',
  ],
])('the answer %o is told', (answer, title, message) => {
  expect(receptionNotice(order({ blNumber: 'BLF1' }), answer)).toMatchObject({ title, message });
});
