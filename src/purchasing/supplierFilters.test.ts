import { describe, expect, test } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { installPlatform } from '../link/platform';
import {
  countFilters,
  documentsWhere,
  filterDocuments,
  filterOnTab,
  filterOrders,
  filterSettlements,
  isFiltering,
  NO_FILTER,
  noOrders,
  ordersWhere,
  PERIODS,
  type SupplierFilter,
  searchSuppliers,
  settlementsOf,
} from './supplierFilters';
import type { SupplierDocument, SupplierSettlement } from './supplierRecord';

const filter = (changes: Partial<SupplierFilter>): SupplierFilter => ({ ...NO_FILTER, ...changes });
const ids = (rows: readonly { id: string }[]) => rows.map(({ id }) => id).join(' ');

test('suppliers are found by name and e-mail without accents, by phone only as it is typed', () => {
  const suppliers = [
    { id: 'A', name: 'Établissements Rasoa', email: 'vente@rasoa.example', phone: '034 00 111 01' },
    { id: 'B', name: 'Cidrerie', email: 'contact@eaux.example', phone: '03300 333' },
  ];
  const found = ['', ' ', ' etab', 'EAUX ', '00 1', ' 00 1', '  00', 'zz'].map((search) =>
    ids(searchSuppliers(suppliers, search)),
  );
  expect(found).toEqual(['A B', 'A B', 'A', 'B', 'A', 'A', '', '']);
});

describe('the rows of a supplier', () => {
  const settlement = (id: string, fields: Partial<SupplierSettlement>) => ({ id, supplierId: 'S', ...fields });
  const SETTLEMENTS = [
    settlement('open', { status: 'pending', amount: 500, number: 'BDR-F7', date: '2027-01-04T21:30:00.000Z' }),
    settlement('settled', { status: 'pending', amount: 0, date: '2027-01-03' }),
    settlement('paid', { status: 'paid', amount: 20, date: '2027-01-02' }),
    settlement('cancelled', { status: 'cancelled', amount: 30 }),
    settlement('merged', { status: 'merged', amount: 40 }),
    settlement('into', { status: 'pending', amount: 50, mergedIntoId: 'open' }),
    settlement('other', { supplierId: 'T', status: 'pending', amount: 60 }),
  ];
  test.each<[string, Partial<SupplierFilter>, string]>([
    ['active ones', {}, 'open cancelled'],
    ['archived ones', { isArchived: true }, 'settled paid'],
    ['by number or id', { search: ' bdr-f7 ' }, 'open'],
    ['by id', { search: 'CANC' }, 'cancelled'],
    ['by status', { value: 'pending', isArchived: true }, 'settled'],
    ['until the end of a day, with those without a date', { to: '2027-01-04' }, 'open cancelled'],
    ['from a day', { from: '2027-01-05' }, 'cancelled'],
  ])('settlements: %s', (_case, changes, expected) => {
    expect(ids(filterSettlements(settlementsOf(SETTLEMENTS, 'S'), filter(changes)))).toBe(expected);
  });

  const ORDERS = [
    { id: 'new', supplierId: 'S', status: 'pending', number: 'BC1', date: '2027-01-04', lines: [] },
    { id: 'in', supplierId: 'S', status: 'received', number: 'BC2', blNumber: 'BLF12', lines: [] },
    { id: 'billed', supplierId: 'S', status: 'received', number: 'BC3', settlementId: 'SS1', lines: [] },
    { id: 'gone', supplierId: 'S', status: 'pending', deletedAt: '2027-01-01', lines: [] },
  ];
  test.each<[string, Partial<SupplierFilter>, string]>([
    ['those not invoiced', {}, 'new in'],
    ['the invoiced ones', { isArchived: true }, 'billed'],
    ['by either number', { search: 'f12' }, 'in'],
    ['by status', { value: 'pending' }, 'new'],
  ])('orders: %s', (_case, changes, expected) => {
    expect(ids(filterOrders(ORDERS, filter(changes)))).toBe(expected);
  });

  test('documents: by number, kind and day', () => {
    const documents: SupplierDocument[] = [
      { id: 'F', type: 'invoice', number: 'FA-1', date: '2027-01-04T08:00:00.000Z' },
      { id: 'A', type: 'creditNote', number: 'AV-1' },
      { id: 'X', type: 'invoice', deletedAt: '2027-01-05' },
    ];
    const found = [{}, { value: 'creditNote' }, { search: 'fa' }, { from: '2027-01-05' }, { isArchived: true }].map(
      (changes) => ids(filterDocuments(documents, filter(changes))),
    );
    expect(found).toEqual(['F A', 'A', 'F', 'A', 'F A']);
  });
});

test('the server computer is asked for no payments, and for a delivery note by its own number', () => {
  const day = { $gte: '2027-01-01', $lte: '2027-01-31T23:59:59.999Z' };
  expect([
    documentsWhere('S', NO_FILTER),
    documentsWhere('S', filter({ value: 'creditNote', search: 'AV', from: '2027-01-01', to: '2027-01-31' })),
    ordersWhere('S', filter({ value: 'creditNote', search: 'bc1' })),
    ordersWhere('S', filter({ value: 'received', search: 'blf12', from: '2027-01-01' })),
  ]).toEqual([
    { supplierId: 'S', type: { $ne: 'payment' } },
    { supplierId: 'S', type: 'creditNote', number: { $like: '%AV%' }, date: day },
    { supplierId: 'S', number: { $like: '%bc1%' } },
    { supplierId: 'S', status: 'received', blNumber: { $like: '%blf12%' }, date: { $gte: '2027-01-01' } },
  ]);
});

test('a filter goes along to a tab that offers it; its badge counts neither the search nor an archive that is not there', () => {
  const all = filter({ search: 'x', isArchived: true, value: 'pending', from: '2027-01-01' });
  expect([
    filterOnTab(all, 'orders').value,
    filterOnTab(all, 'documents').value,
    filterOnTab(filter({ value: 'paid' }), 'orders').value,
  ]).toEqual(['pending', '', '']);
  expect([countFilters(all, 'settlements'), countFilters(all, 'documents')]).toEqual([3, 2]);
  expect([isFiltering(filter({ isArchived: true, search: ' ' })), isFiltering(filter({ search: 'x' }))]).toEqual([
    false,
    true,
  ]);
});

test.each<[string, Partial<SupplierFilter>, boolean, number, object]>([
  ['nothing was ever ordered', {}, false, 0, { title: 'Aucune commande' }],
  [
    'all are invoiced',
    {},
    true,
    1,
    {
      title: 'Aucune commande active',
      message: '1 commande archivée correspond à ces filtres.',
      action: { label: 'Voir les archivées', does: 'turn' },
    },
  ],
  [
    'none is invoiced',
    { isArchived: true },
    true,
    2,
    {
      title: 'Aucune commande archivée',
      message: '2 commandes actives correspondent à ces filtres.',
      action: { label: 'Voir les actives', does: 'turn' },
    },
  ],
  [
    'the filter keeps none',
    { search: 'x' },
    false,
    0,
    {
      title: 'Aucun résultat',
      message: 'Aucune commande active ne correspond à ces filtres.',
      action: { label: 'Effacer les filtres', does: 'clear' },
    },
  ],
  [
    'the archive is empty',
    { isArchived: true },
    false,
    0,
    {
      title: 'Aucun résultat',
      message: 'Aucune commande archivée ne correspond à ces filtres.',
      action: { label: 'Effacer les filtres', does: 'clear' },
    },
  ],
  [
    'some were deleted since',
    {},
    true,
    0,
    { title: 'Aucun résultat', message: 'Aucune commande active ne correspond à ces filtres.', action: undefined },
  ],
])('"Commandes" says why it is empty: %s', (_case, changes, isAnyRead, others, expected) => {
  expect(noOrders(filter(changes), isAnyRead, others, false)).toEqual(expected);
});

test('the shortcuts end today', () => {
  installPlatform(createPhone({ now: Date.UTC(2027, 2, 15, 10) }).platform);
  expect(PERIODS.map(({ period }) => period())).toEqual(
    ['2027-03-08', '2027-02-13', '2026-12-15', '2027-03-01'].map((from) => ({ from, to: '2027-03-15' })),
  );
});
