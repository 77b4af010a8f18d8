import { expect, test } from 'vitest';
import {
  documentLabel,
  filterMovements,
  MOVEMENT_KINDS,
  movementKind,
  movementTotals,
  type StockMovement,
} from './movementKinds';

const move = (id: string, fields: Partial<StockMovement>): StockMovement => ({
  id,
  type: 'out',
  itemType: 'product',
  itemId: 'P1',
  quantity: 1,
  warehouseId: '3',
  ...fields,
});

const MOVEMENTS = [
  move('A', { type: 'in', quantity: 240, documentId: 'BC-12' }),
  move('B', { type: 'out', quantity: 2.5, description: 'Palette Tombée' }),
  move('C', { type: 'return', quantity: 12 }),
  move('D', { type: 'transfer', quantity: 48, toWarehouseId: '4' }),
  move('E', { type: 'transfer', quantity: 20, warehouseId: '7', toWarehouseId: '3' }),
  move('F', { type: 'transfer', quantity: 15, warehouseId: '4', toWarehouseId: '7' }),
  move('G', { type: 'adjustment', quantity: 900, warehouseId: null }),
  move('H', { type: 'production', quantity: 5 }),
  move('I', { warehouseId: '4' }),
];

test.each([
  ['everything of this warehouse, and what names none', {}, 'ABCDEGH'],
  ['another warehouse', { warehouseId: '4' }, 'DFGI'],
  ['no warehouse', { warehouseId: null }, 'ABCDEFGHI'],
  ['one kind', { kind: 'transfer' }, 'DE'],
  ['a document', { search: ' bc-1 ' }, 'A'],
  ['a note', { search: 'TOMBÉE' }, 'B'],
  ['both', { kind: 'in', search: 'tombée' }, ''],
] as const)('the filter keeps %s', (_, filter, kept) => {
  const found = filterMovements(MOVEMENTS, { kind: 'all', warehouseId: '3', search: '', ...filter });
  expect(found.map(({ id }) => id).join('')).toBe(kept);
});

test('entries and exits are summed, transfers and adjustments counted, an unknown kind is neither', () => {
  expect(movementTotals(MOVEMENTS)).toEqual({ entries: 252, exits: 3.5, transfers: 3, adjustments: 1 });
  expect(movementKind('production')).toBe(MOVEMENT_KINDS.in);
  expect([documentLabel('delivery_note'), documentLabel('conditionnement'), documentLabel(null)]).toEqual([
    'BL',
    'conditionnement',
    '',
  ]);
});
