import { expect, test } from 'vitest';
import { clientPaletteColour } from './SlipRow';
import {
  countByAmount,
  countOfClient,
  findSlips,
  isFirstOfClient,
  rankNames,
  slipMatchesSearch,
  slipsByStatus,
  sortSlips,
} from './slipList';
import type { ServerSlip } from './slipRecord';

const slip = (id: string, fields: Partial<ServerSlip> = {}): ServerSlip => ({
  id,
  status: 'validated',
  documents: [],
  ...fields,
});
const ids = (slips: readonly ServerSlip[]) => slips.map(({ id }) => id).join(' ');

test('slips stand by customer and newest first; those without a readable date come last', () => {
  const slips = [
    slip('1', { clientName: 'Zo', date: '2026-11-05' }),
    slip('2', { clientName: 'Épicerie Rasoa', date: '2026-11-04T08:00:00Z' }),
    slip('3', { clientName: 'Épicerie Rasoa', date: '2026-11-05T07:00:00Z' }),
    slip('4', { clientName: 'Entrepôt Lac', date: 'hier' }),
    slip('5', { clientName: 'Entrepôt Lac', date: '2026-11-04' }),
    slip('6', { clientName: 'Entrepôt Lac', date: null }),
    slip('7', { clientName: 'Entrepôt Lac', date: '2026-11-05' }),
    slip('8'),
  ];
  // Customers known before the slips, and others met after them, leave the order as it is.
  rankNames(['Zo', 'Entrepôt Lac']);
  expect(ids(sortSlips(slips))).toBe('8 7 5 4 6 3 2 1');
  rankNames(['Alimentation du Lac', 'Gargote Tsilavina']);
  expect(ids(sortSlips([...slips]))).toBe('8 7 5 4 6 3 2 1');
});

test('a customer whose name is written in several ways is one group, counted in the whole list', () => {
  const slips = ['RASOA', 'Rasoa', 'Rasoa', 'Zo', '', ''].map((clientName, n) => slip(String(n), { clientName }));
  const groups = slips.flatMap((_, n) => (isFirstOfClient(slips, n) ? [[n, countOfClient(slips, n)]] : []));
  expect(groups).toEqual([
    [0, 3],
    [3, 1],
    [4, 2],
  ]);
});

test('the filters show the slips of a warehouse by status and by the part that is owed', () => {
  const clients = [{ id: 'C1', name: 'Rasoa', warehouseIds: ['3'] }];
  const slips = [
    slip('both', { warehouseId: '3', nuBalance: 100, embBalance: 50 }),
    slip('emb', { clientId: 'C1', nuBalance: -20, embBalance: 50 }),
    slip('paid', { warehouseId: '3', nuBalance: 0, embBalance: 0 }),
    slip('elsewhere', { warehouseId: '4', nuBalance: 100 }),
    slip('old', { warehouseId: '3', status: 'archived' }),
    slip('dispute', { warehouseId: '3', status: 'pending_dispute' }),
    slip('merged', { warehouseId: '3', status: 'merged' }),
  ];
  const { validated, archived, litige } = slipsByStatus(slips, clients, '3');
  expect([validated, archived, litige].map(ids)).toEqual(['both emb paid', 'old', 'dispute']);
  expect(countByAmount(validated)).toEqual({ nu: 1, emb: 1 });
  expect(ids(findSlips(validated, 'nu', ''))).toBe('both');
  expect(ids(findSlips(validated, 'emb', ''))).toBe('emb');
  expect(ids(slipsByStatus(slips, clients, null).validated)).toBe('both emb paid elsewhere');
});

test.each([
  ['epicerie', true],
  ['12-É', false],
  [' 0012 ', true],
  ['12épi', false],
  ['12\u0001e', false],
])('the search "%s" finds the slip: %s', (search, found) => {
  const slips = [slip('1', { number: 'BRD-0012', clientName: 'Épicerie Rasoa' })];
  expect(findSlips(slips, 'all', search)).toHaveLength(found ? 1 : 0);
  expect(slipMatchesSearch(slips[0]!, '')).toBe(true);
});

test('a name always has the same stripe', () => {
  expect(['a', 'ab', ' AB ', 'Sans client'].map(clientPaletteColour)).toEqual([
    'var(--stripe-2)',
    'var(--stripe-10)',
    'var(--stripe-10)',
    'var(--stripe-1)',
  ]);
});
