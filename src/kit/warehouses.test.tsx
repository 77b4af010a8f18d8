// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { installPlatform } from '../link/platform';
import { signalerRechercheEnTete } from './lists/headerSearch';
import { clearCaches } from './reads/caches';
import { WarehouseBar } from './WarehouseBar';
import { nomEntrepot, useWarehouse, type WarehouseState } from './warehouses';

const apiRequest = vi.fn();
vi.mock('../link/apiRequest', () => ({ apiRequest: (...args: unknown[]) => apiRequest(...args) }));

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
const LIST = [
  { id: '3', name: 'Ivato' },
  { id: '5', name: 'Tamatave' },
];
let phone: TestPhone;
let root: ReturnType<typeof createRoot>;
let state: WarehouseState;

function Page() {
  state = useWarehouse();
  return <WarehouseBar name={state.currentWarehouseName} onChange={state.changeWarehouse} />;
}

async function open(user: object, warehouse: string) {
  phone.local.set('zuvi.mobile.user', JSON.stringify(user));
  phone.local.set('zuvi.mobile.warehouseId', warehouse);
  await act(async () => root.render(<Page />));
}
const bar = () => document.querySelector('.warehouse');

beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
  clearCaches('otherServer');
  apiRequest.mockReset();
  apiRequest.mockResolvedValue(LIST);
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => act(async () => root.unmount()));

describe('the active warehouse', () => {
  test.each([
    ['one that the user may not use gives way', { role: 'cashier', warehouseIds: ['3', '5'] }, '7', '3', true],
    ['the stored one stays', { role: 'cashier', warehouseIds: [3, 5] }, '5', '5', true],
    ['a single one is no choice', { role: 'cashier', warehouseIds: ['5'] }, '5', '5', false],
    ['an empty list restricts nobody', { role: 'viewer', warehouseIds: [] }, '7', '7', true],
    ['an administrator is never restricted', { role: 'admin', warehouseIds: ['3'] }, '7', '7', true],
  ])('%s', async (_case, user, stored, active, changeable) => {
    await open(user, stored);
    expect([state.warehouseId, state.canSwitchWarehouse]).toEqual([active, changeable]);
    expect(phone.local.get('zuvi.mobile.warehouseId')).toBe(active);
    expect(bar()?.tagName).toBe(changeable ? 'BUTTON' : 'SECTION');
  });

  test('has a name once the list is read, which is read once', async () => {
    apiRequest.mockRejectedValueOnce(new Error('Lien coupé'));
    await open({ role: 'admin' }, '5');
    expect([state.currentWarehouseName, nomEntrepot('5'), nomEntrepot(null)]).toEqual(['—', '5', '—']);
    for (let page = 0; page < 2; page++) {
      await act(async () => root.render(null));
      await act(async () => root.render(<Page />));
    }
    expect([state.currentWarehouseName, nomEntrepot('3')]).toEqual(['Tamatave', 'Ivato']);
    expect(apiRequest).toHaveBeenCalledTimes(2);
  });

  test('is changed by starting the application again without one', async () => {
    const reload = vi.spyOn(window.location, 'reload').mockImplementation(() => {});
    await open({ role: 'cashier', warehouseIds: ['5'] }, '5');
    state.changeWarehouse();
    expect(reload).not.toHaveBeenCalled();

    await open({ role: 'cashier', warehouseIds: ['3', '5'] }, '5');
    window.location.hash = '#/clients/12';
    await act(async () => (bar() as HTMLButtonElement).click());
    expect(reload).toHaveBeenCalledOnce();
    // The first page is drawn before the reload comes: it must not choose for him.
    await act(async () => root.render(<Page key="first" />));
    expect([window.location.hash, phone.local.has('zuvi.mobile.warehouseId')]).toEqual(['#/', false]);
  });
});

test('the strip leaves its place to an open search', async () => {
  await open({ role: 'admin' }, '5');
  await act(async () => signalerRechercheEnTete(true));
  expect(bar()).toBeNull();
  await act(async () => signalerRechercheEnTete(false));
  expect(bar()?.getAttribute('aria-label')).toBe("Changer d'entrepôt — actif : Tamatave");
});
