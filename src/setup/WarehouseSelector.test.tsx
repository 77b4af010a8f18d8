// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TestPhone } from '../../tests/support/phone';
import { late } from '../../tests/support/serverAnswers';
import { createWifiPhone } from '../../tests/support/wifi';
import { ConfirmProvider } from '../kit/sheets/ConfirmProvider';
import { installPlatform } from '../link/platform';
import { leaveWarehouse } from '../link/session';
import { changerEtatWifi } from '../link/wifi/etatWifi';
import { WarehouseSelector } from './WarehouseSelector';

const apiRequest = vi.fn();
vi.mock('../link/apiRequest', () => ({ apiRequest: (...args: unknown[]) => apiRequest(...args) }));

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
const CHOSEN = 'zuvi.mobile.warehouseId';
const LIST = [
  { id: '7', name: 'Tamatave', isActive: 1 },
  { id: 3, name: 'Ivato' },
  { id: '4', name: 'Fermé', isActive: 0 },
  { id: '5', name: 'Écarté', isActive: false },
  { id: '6', name: 'Supprimé', isActive: true, deletedAt: '2026-11-02' },
  { id: '8', name: 'Étang', isActive: true },
];
let phone: TestPhone;
let root: ReturnType<typeof createRoot>;
const onSelected = vi.fn();

async function open(user: object) {
  phone.local.set('zuvi.mobile.user', JSON.stringify({ id: 'U1', role: 'cashier', ...user }));
  await act(async () =>
    root.render(
      <MemoryRouter>
        <ConfirmProvider>
          <WarehouseSelector onSelected={onSelected} />
        </ConfirmProvider>
      </MemoryRouter>,
    ),
  );
}
const names = () => [...document.querySelectorAll('.warehouses__card')].map((card) => card.textContent);
const text = () => document.querySelector('.warehouses')?.textContent;

beforeEach(() => {
  phone = createWifiPhone().phone;
  installPlatform(phone.platform);
  onSelected.mockReset();
  apiRequest.mockReset();
  apiRequest.mockResolvedValue(LIST);
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => act(async () => root.unmount()));

test.each([
  [
    'everything that is in use, to an administrator',
    { role: 'admin', warehouseIds: ['3'] },
    ['Étang', 'Ivato', 'Tamatave'],
  ],
  ['his own, to a user with a list', { warehouseIds: ['7', 3, '4'] }, ['Ivato', 'Tamatave']],
  ['none, to a user whose warehouses are gone', { warehouseIds: ['4', '6', '99'] }, []],
])('the choice offers %s', async (_case, user, expected) => {
  await open(user);
  expect(names()).toEqual(expected);
  expect(text()?.includes('Aucun entrepôt')).toBe(expected.length === 0);
  await act(() => phone.advance(1000));
  expect([phone.local.has(CHOSEN), onSelected.mock.calls.length]).toEqual([false, 0]);
});

test('a tap chooses, and so does a list of one; the choice is seen before the pages come', async () => {
  await open({ role: 'admin' });
  await act(async () => document.querySelectorAll<HTMLElement>('.warehouses__card')[1]!.click());
  expect(phone.local.get(CHOSEN)).toBe('3');
  await act(() => phone.advance(319));
  expect(onSelected).not.toHaveBeenCalled();
  await act(() => phone.advance(1));
  expect(onSelected).toHaveBeenCalledOnce();

  await open({ id: 'U2', warehouseIds: ['7', '4'] });
  expect(phone.local.get(CHOSEN)).toBe('7');
  await act(() => phone.advance(100));
  expect(onSelected).toHaveBeenCalledTimes(2);
});

test('an answer that comes after the screen was left chooses nothing for the next user', async () => {
  const answer = late<unknown>();
  apiRequest.mockReturnValue(answer.answer);
  await open({ warehouseIds: ['7'] });
  await act(async () => root.render(null));
  await act(async () => answer.arrive(LIST));
  await phone.advance(1000);
  expect([phone.local.has(CHOSEN), onSelected.mock.calls.length]).toEqual([false, 0]);
});

test('a failed read says why, and starts again when the link is back', async () => {
  changerEtatWifi('injoignable');
  apiRequest.mockRejectedValueOnce(new Error('Base de données occupée : réessayez dans un instant.'));
  await open({ role: 'admin' });
  expect(text()).toContain(
    'Base de données occupée : réessayez dans un instant. Vérifiez la connexion, puis réessayez.',
  );
  await act(async () => changerEtatWifi('ok'));
  expect(names()).toHaveLength(3);
});

test('whoever has left his warehouse for another one can go on there when the list cannot be read', async () => {
  // An administrator works everywhere, whatever his list says.
  const user = { id: 'U1', role: 'admin', warehouseIds: ['3'] };
  phone.local.set('zuvi.mobile.user', JSON.stringify(user));
  phone.local.set(CHOSEN, '7');
  leaveWarehouse();
  apiRequest.mockRejectedValueOnce(new Error('Lien coupé'));
  await open(user);
  expect(phone.local.has(CHOSEN)).toBe(false);
  await act(async () => document.querySelector<HTMLElement>('.warehouses > .button')!.click());
  expect([phone.local.get(CHOSEN), onSelected.mock.calls.length]).toEqual(['7', 1]);
  // The way back ends with it: the office may delete this warehouse later.
  expect(phone.local.has('zuvi.mobile.lastWarehouse')).toBe(false);
});
