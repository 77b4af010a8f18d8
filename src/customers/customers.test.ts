import { expect, test } from 'vitest';
import { NAMED_CUSTOMERS } from '../../dev-server/samples/customers';
import { entrepotsVisibles, initialsOf } from '../client-records/clientRecord';
import type { Warehouse } from '../kit/warehouses';
import { exceedsCeiling, gaugeFigures } from './ceilings';
import {
  allowedCategories,
  categoryOfNewClient,
  checkClientForm,
  checkClientName,
  clientFields,
  clientForm,
  offeredWarehouses,
  savedClient,
  ticksOfNewClient,
} from './clientForm';

const sample = (id: string) => NAMED_CUSTOMERS.find((client) => client.id === id)!;

const WAREHOUSES: Warehouse[] = [
  { id: '3', name: 'Dépôt', assignedUserIds: ['pdv'], allowedPricingCategoryIds: ['TG', 'TS'] },
  {
    id: '4',
    name: 'Annexe',
    assignedUserIds: '["pdv"]',
    allowedPricingCategoryIds: '["TD"]',
    defaultPricingCategoryId: 'TD',
  },
  { id: '5', name: 'Port', assignedUserIds: 'pdv' },
  { id: '6', name: 'Fermé', isActive: '0' },
  { id: '7', name: 'Détruit', deletedAt: '2026-05-01' },
];
const ids = (rows: readonly { id: string }[]) => rows.map(({ id }) => id).join();

test.each([
  ['admin', [], '3,4,5'],
  ['manager ', ['5'], '3,4,5'],
  ['', [], '3,4,5'],
  ['responsable_pdv', ['5'], '3,4,5'],
  ['responsable_pdv', [], '3,4'],
])('the role "%s" with the warehouses %j sees the customers of %s', (role, warehouseIds, seen) => {
  const offered = offeredWarehouses(WAREHOUSES);
  expect(ids(entrepotsVisibles(offered, { id: 'pdv', role, warehouseIds }))).toBe(seen);
  expect(entrepotsVisibles(offered, null)).toEqual([]);
});

test('a correction sends back what was not touched, in the form that other stations expect', () => {
  // Warehouses as a text with commas, of which the user sees one; terms as text; a limit with decimals.
  const old = { ...sample('C2'), paymentDueDays: '15', outstandingDeliveryLimit: 2.5, status: 'suspendu' };
  const form = clientForm(old);
  expect(form).toMatchObject({ warehouseIds: ['3', '4'], paymentDueDays: 15, packagingDueDays: 0, phone: '' });
  const fields = clientFields({ ...form, name: ' Gargote ', merchandiseCeiling: 0, email: ' ' }, old);
  expect(fields).toEqual({
    name: 'Gargote',
    email: undefined,
    phone: undefined,
    address: undefined,
    status: 'suspendu',
    pricingCategoryId: null,
    deliveryZoneId: 'Z2',
    deliveryFeeMode: 'flat',
    deliveryFeeEnabled: true,
    paymentDueDays: 15,
    packagingDueDays: 0,
    merchandiseCeiling: 0,
    packagingCeiling: null,
    outstandingDeliveryLimit: 2,
    warehouseIds: ['3', '4'],
  });
  expect(savedClient('C2', fields, { ...old, totalOrders: 7 })).toEqual({
    id: 'C2',
    name: 'Gargote',
    email: '',
    phone: '',
    address: '',
    status: 'suspendu',
    totalOrders: 7,
    deliveryZoneId: 'Z2',
    deliveryFeeMode: 'flat',
    deliveryFeeEnabled: true,
    warehouseIds: ['3', '4'],
    paymentDueDays: 15,
    packagingDueDays: 0,
    merchandiseCeiling: 0,
    outstandingDeliveryLimit: 2,
  });
});

test('a new customer is active, in every warehouse that his user sees, with the tariff of the first that has one', () => {
  const visible = WAREHOUSES.slice(0, 3);
  expect(ticksOfNewClient([], visible)).toEqual(['3', '4', '5']);
  expect(ticksOfNewClient(['5'], visible)).toEqual(['5']);
  expect(categoryOfNewClient('', ['5', '4'], visible)).toBe('TD');
  expect(categoryOfNewClient('TG', ['5', '3'], visible)).toBe('TG');
  expect(clientFields(clientForm(null), null)).toMatchObject({ status: 'active', deliveryFeeEnabled: false });

  const categories = ['TG', 'TS', 'TD', 'TX'].map((id) => ({
    id,
    name: id,
    deletedAt: id === 'TX' ? '2026-05-01' : null,
  }));
  expect(ids(allowedCategories(categories, visible, ['4', '5']))).toBe('TD');
  expect(ids(allowedCategories(categories, visible, ['5']))).toBe('TG,TS,TD');
});

test.each<[string, Partial<ReturnType<typeof clientForm>>, string | null]>([
  ['blank name first', { name: ' ', email: 'x' }, 'Le nom est requis'],
  ['e-mail without @', { email: ' ' }, 'Email invalide'],
  ['no warehouse', { warehouseIds: [], packagingCeiling: -1 }, 'Au moins un entrepôt est requis'],
  ['goods ceiling', { merchandiseCeiling: -5 }, 'Plafond marchandise doit être ≥ 0'],
  ['packaging ceiling', { packagingCeiling: Number.NaN }, 'Plafond emballage doit être ≥ 0'],
  ['limit', { outstandingDeliveryLimit: -5, paymentDueDays: -5 }, 'Limite BL en cours doit être ≥ 0'],
  ['goods terms', { paymentDueDays: -5 }, 'Échéance NU doit être ≥ 0'],
  ['packaging terms', { packagingDueDays: -5 }, 'Échéance Emb doit être ≥ 0'],
  ['zeros', { merchandiseCeiling: 0, paymentDueDays: 0 }, null],
])('the form is checked: %s', (_, changes, message) => {
  expect(checkClientForm({ ...clientForm(sample('C1')), ...changes }, WAREHOUSES)).toBe(message);
});

test('who sees no warehouse cannot create a customer; no two customers have the same name', () => {
  expect(checkClientForm(clientForm(sample('C1')), [])).toContain("Vous n'avez accès à aucun entrepôt");
  const taken = 'Un client avec le nom "BAR MANJAKALANITRA" existe déjà';
  expect(checkClientName(' BAR MANJAKALANITRA ', NAMED_CUSTOMERS, undefined)).toBe(taken);
  expect(checkClientName('BAR MANJAKALANITRA', NAMED_CUSTOMERS, 'C1')).toBe(taken);
  // His own name, also that of a new customer whose answer was lost.
  expect(checkClientName('BAR MANJAKALANITRA', NAMED_CUSTOMERS, 'C3')).toBeNull();
  expect(checkClientName('Epicerie Voahirana', NAMED_CUSTOMERS, undefined)).toBeNull();
});

test.each([
  [405_040.4, 475_000, 85, 'high', 69_959.6, 0],
  [70, 100, 70, 'normal', 30, 0],
  [70.1, 100, 70, 'high', 29.9, 0],
  [90, 100, 90, 'high', 10, 0],
  [90.1, 100, 90, 'full', 9.9, 0],
  [10, 5, 100, 'full', 0, 5],
  [0, 0, 0, 'normal', 0, 0],
  [-30, 100, 0, 'normal', 130, 0],
  [5_000, 0, 100, 'full', 0, 5_000],
  [0.1 + 0.2, 0.3, 100, 'full', 0, 0],
])('a gauge of %s to %s: %s %%, %s', (outstanding, ceiling, percent, level, available, excess) => {
  const { fill, ...figures } = gaugeFigures(outstanding, ceiling);
  expect({ percent: Math.round(fill), ...figures }).toEqual({ percent, level, available, excess });
});

test('a ceiling that is reached is not exceeded, whatever the crumbs of the sum', () => {
  expect(331_608.09 + 20 * 1_184.42).toBeGreaterThan(355_296.49);
  expect(exceedsCeiling(331_608.09, 20 * 1_184.42, 355_296.49)).toBe(false);
  expect(exceedsCeiling(331_608.09, 20 * 1_184.42, 355_296.48)).toBe(true);
  expect([exceedsCeiling(0, 1, 0), exceedsCeiling(0, 1, null), exceedsCeiling(0, 0, 0)]).toEqual([true, false, false]);
});

test('a customer has the initials of his first two words', () => {
  const names = ['gargote du lac', ' Bar ', 'O’Brien <Import>', '', 42];
  expect(names.map(initialsOf)).toEqual(['GD', 'B', 'OI', '?', '4']);
});
