import { beforeEach, describe, expect, test } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { invoice } from '../../tests/support/slipDocuments';
import { installPlatform } from '../link/platform';
import type { SettlementSlip } from '../slips/slipRecord';
import {
  bordereauDansEntrepot,
  buildClientIndex,
  clientOfSlip,
  clientWarehouseIds,
  findSlipClient,
} from './clientMatching';
import type { Client } from './clientRecord';
import { clientsDirectoryForWarehouse, readClientsDirectory, saveClientsDirectory } from './clientsDirectory';

const client = (id: unknown, name: string, fields: Partial<Client> = {}) => ({ id, name, ...fields }) as Client;

test.each([
  [
    ['W1', '', null, 2],
    ['W1', '2'],
  ],
  [' W1, W2,', ['W1', 'W2']],
  ['["W1","W2"]', ['W1', 'W2']],
  ['W3', ['W3']],
  ['3', ['3']],
  [' ', []],
  [undefined, []],
  [{ W1: true }, []],
])('warehouses given as %o', (warehouseIds, expected) => {
  expect(clientWarehouseIds(client('C1', 'Voahirana', { warehouseIds }))).toEqual(expected);
});

test('a slip finds its customer by id, else by the exact name', () => {
  const clients = [
    client('C1', 'Voahirana'),
    client('C1', 'Rindrasoa'),
    client(7, 'Tsilavina'),
    client('C4', 'Voahirana'),
  ];
  const slips: Pick<SettlementSlip, 'clientId' | 'clientName'>[] = [
    { clientId: 'C1', clientName: 'Tsilavina' },
    { clientId: 'C9', clientName: 'Voahirana' },
    { clientId: 'C9', clientName: 'voahirana' },
    { clientId: '7' },
    {},
  ];
  const [first, , third] = clients;
  expect(slips.map((slip) => clientOfSlip(slip, clients))).toEqual([first, first, undefined, undefined, undefined]);
  const index = buildClientIndex(clients);
  expect(slips.map((slip) => findSlipClient(index, slip))).toEqual([first, first, undefined, third, undefined]);
});

test('a slip is seen in its own warehouse, its customer’s and its documents’', () => {
  const documents = JSON.stringify([invoice({}, { warehouseId: 'W3' })]);
  const slip = { warehouseId: 'W1', clientId: 'C1', documents };
  const clients = [client('C1', 'Voahirana', { warehouseIds: 'W2, W5' })];
  const seen = ['W1', 'W2', 'W3', 'W4', ''].map((warehouse) => bordereauDansEntrepot(slip, clients, warehouse));
  expect(seen).toEqual([true, true, true, false, false]);
});

describe('the directory kept for receipts without connection', () => {
  let phone: ReturnType<typeof createPhone>;
  beforeEach(() => {
    phone = createPhone();
    installPlatform(phone.platform);
  });
  const names = (activeWarehouseId: string | null, unrestricted = false) =>
    clientsDirectoryForWarehouse({ activeWarehouseId, unrestricted }).map(({ name }) => name);

  test('offers the customers that the warehouse serves, by name', () => {
    saveClientsDirectory([
      client('C1', 'Zoma', { address: 'Lot 5', warehouseIds: ['W1'] }),
      client('C2', 'Épicerie', { deliveryZoneId: 'Z1', warehouseIds: [], status: 'active' }),
      client('C3', 'Fanja', { address: ' ', status: 'active' }),
      client('C4', 'Gargote', { address: 'Lot 6', status: 'inactive' }),
      client('C5', 'Hôtel', { warehouseIds: 'W1, W2', address: null }),
      client('C6', ''),
    ]);
    expect([names('W1'), names('W2'), names('W2', true), names(null)]).toEqual([
      ['Épicerie', 'Hôtel', 'Zoma'],
      ['Épicerie', 'Hôtel'],
      ['Épicerie', 'Hôtel', 'Zoma'],
      ['Épicerie', 'Hôtel', 'Zoma'],
    ]);
    expect(JSON.parse(phone.local.get('zuvi.mobile.clientsDirectory')!)).toMatchObject({
      updatedAt: '2027-01-04T08:00:00.000Z',
      clients: [{}, {}, {}, {}, { id: 'C5', name: 'Hôtel' }],
    });
  });

  test('stays as it was when a list holds nobody usable or the storage is full, and reads as empty when damaged', () => {
    saveClientsDirectory([client('C1', 'Zoma')]);
    saveClientsDirectory([client('C2', '')]);
    saveClientsDirectory([]);
    phone.platform.local.write = () => {
      throw new Error('QuotaExceededError');
    };
    saveClientsDirectory([client('C3', 'Fanja')]);
    expect(readClientsDirectory()).toEqual([{ id: 'C1', name: 'Zoma' }]);

    for (const damaged of ['{"clients":5}', 'null', '{']) {
      phone.local.set('zuvi.mobile.clientsDirectory', damaged);
      expect(readClientsDirectory()).toEqual([]);
    }
  });
});
