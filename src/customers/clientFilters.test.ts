import { expect, test } from 'vitest';
import { NAMED_CUSTOMERS } from '../../dev-server/samples/customers';
import type { Client } from '../client-records/clientRecord';
import type { MobileUser } from '../link/session';
import {
  type ClientFilters,
  clientView,
  countFilters,
  filterClients,
  NO_FILTERS,
  searchClients,
  withClient,
} from './clientFilters';
import type { ClientChoices } from './clientReads';

const CHOICES: ClientChoices = {
  warehouses: [
    { id: '3', name: 'Dépôt', assignedUserIds: ['pdv'] },
    { id: '4', name: 'Annexe', assignedUserIds: '["pdv"]' },
    { id: '6', name: 'Fermé', isActive: 0, assignedUserIds: ['pdv'] },
  ],
  zones: [],
  categories: [],
};
const ids = (clients: readonly Client[]) => clients.map(({ id }) => id).join();

const ADMIN = { id: 'admin', role: 'admin' };
const ALL = { status: 'all' } as const;

test.each<[string, { user?: object; filters?: Partial<ClientFilters>; search?: string; warehouseId?: string }, string]>(
  [
    ['active ones, in any form of their warehouses', {}, 'C1,C2,C3,C4,C5,C8,C10'],
    ['another status, and no warehouse, under all', { filters: ALL }, 'C1,C2,C3,C4,C5,C6,C7,C8,C9,C10'],
    ['inactive ones', { filters: { status: 'inactive' } }, 'C6'],
    ['those of the active warehouse', { filters: ALL, warehouseId: '4' }, 'C2,C7,C9'],
    ['a chosen warehouse beside the active one', { filters: { ...ALL, warehouseId: '4' } }, 'C2,C7'],
    ['a zone and a tariff', { filters: { zoneId: 'Z1', categoryId: 'TG' } }, 'C1'],
    ['name, without accents', { search: ' EPICERIE ', filters: ALL }, 'C1,C7'],
    ['e-mail', { search: 'gargote.ex' }, 'C2'],
    ['never the address', { search: 'Antsirabolo', filters: ALL }, ''],
    ['what an assigned user sees', { user: { id: 'pdv' }, filters: ALL, warehouseId: '4' }, 'C2,C7'],
    ['what a user without a warehouse sees', { user: { id: 'lecteur' }, filters: ALL }, ''],
    ['his own warehouses alone', { user: { id: 'x', warehouseIds: ['9'] }, filters: ALL, warehouseId: '3' }, 'C7'],
  ],
)('the list shows %s', (_, { user = ADMIN, filters, search = '', warehouseId = '3' }, shown) => {
  const { seenWarehouses } = clientView(CHOICES, { role: 'responsable_pdv', ...user } as MobileUser);
  const chosen = { filters: { ...NO_FILTERS, ...filters }, warehouseId, seenWarehouses };
  expect(ids(searchClients(filterClients(NAMED_CUSTOMERS, chosen), search))).toBe(shown);
});

test('a user filters by the warehouses that he sees, and the default status is no filter', () => {
  const view = (user: object) => clientView(CHOICES, user as MobileUser).warehouses.map(({ id }) => id);
  expect([view(ADMIN), view({ id: 'x', role: 'cashier', warehouseIds: ['4'] })]).toEqual([['3', '4'], ['4']]);
  expect([countFilters(NO_FILTERS), countFilters({ ...NO_FILTERS, ...ALL, zoneId: 'Z1' })]).toEqual([0, 2]);
});

test('a saved customer takes the place of his name', () => {
  const list = ['Bar', 'Hôtel', 'Snack'].map((name, index) => ({ id: `C${index}`, name }));
  expect(ids(withClient(list, { id: 'C1', name: 'Hôtel', status: 'inactive' }))).toBe('C0,C1,C2');
  expect(ids(withClient(list, { id: 'C0', name: 'Épicerie' }))).toBe('C0,C1,C2');
  expect(ids(withClient(list, { id: 'C0', name: 'Kiosque' }))).toBe('C1,C0,C2');
  expect(ids(withClient(list, { id: 'C9', name: 'Gargote' }))).toBe('C0,C9,C1,C2');
});
