// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { installerPlateforme } from '../link/plateforme';
import { viderCaches } from './caches';
import { nomEntrepot, useWarehouse, type WarehouseState } from './entrepots';
import { signalerRechercheEnTete } from './rechercheEnTete';
import { WarehouseBar } from './WarehouseBar';

const apiRequest = vi.fn();
vi.mock('../link/apiRequest', () => ({ apiRequest: (...args: unknown[]) => apiRequest(...args) }));

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
const LISTE = [
  { id: '3', name: 'Ivato' },
  { id: '5', name: 'Tamatave' },
];
let phone: TestPhone;
let racine: ReturnType<typeof createRoot>;
let etat: WarehouseState;

function Page() {
  etat = useWarehouse();
  return <WarehouseBar name={etat.currentWarehouseName} onChange={etat.changeWarehouse} />;
}

async function ouvrir(user: object, entrepot: string) {
  phone.local.set('zuvi.mobile.user', JSON.stringify(user));
  phone.local.set('zuvi.mobile.warehouseId', entrepot);
  await act(async () => racine.render(<Page />));
}
const bande = () => document.querySelector('.warehouse');

beforeEach(() => {
  phone = createPhone();
  installerPlateforme(phone.plateforme);
  viderCaches('autreServeur');
  apiRequest.mockReset();
  apiRequest.mockResolvedValue(LISTE);
  racine = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => act(async () => racine.unmount()));

describe('the active warehouse', () => {
  test.each([
    ['one that the user may not use gives way', { role: 'cashier', warehouseIds: ['3', '5'] }, '7', '3', true],
    ['the stored one stays', { role: 'cashier', warehouseIds: [3, 5] }, '5', '5', true],
    ['a single one is no choice', { role: 'cashier', warehouseIds: ['5'] }, '5', '5', false],
    ['an empty list restricts nobody', { role: 'viewer', warehouseIds: [] }, '7', '7', true],
    ['an administrator is never restricted', { role: 'admin', warehouseIds: ['3'] }, '7', '7', true],
  ])('%s', async (_cas, user, enregistre, actif, changeable) => {
    await ouvrir(user, enregistre);
    expect([etat.warehouseId, etat.canSwitchWarehouse]).toEqual([actif, changeable]);
    expect(phone.local.get('zuvi.mobile.warehouseId')).toBe(actif);
    expect(bande()?.tagName).toBe(changeable ? 'BUTTON' : 'SECTION');
  });

  test('has a name once the list is read, which is read once', async () => {
    apiRequest.mockRejectedValueOnce(new Error('Lien coupé'));
    await ouvrir({ role: 'admin' }, '5');
    expect([etat.currentWarehouseName, nomEntrepot('5'), nomEntrepot(null)]).toEqual(['—', '5', '—']);
    for (let page = 0; page < 2; page++) {
      await act(async () => racine.render(null));
      await act(async () => racine.render(<Page />));
    }
    expect([etat.currentWarehouseName, nomEntrepot('3')]).toEqual(['Tamatave', 'Ivato']);
    expect(apiRequest).toHaveBeenCalledTimes(2);
  });

  test('is changed by starting the application again without one', async () => {
    const reload = vi.spyOn(window.location, 'reload').mockImplementation(() => {});
    await ouvrir({ role: 'cashier', warehouseIds: ['5'] }, '5');
    etat.changeWarehouse();
    expect(reload).not.toHaveBeenCalled();

    await ouvrir({ role: 'cashier', warehouseIds: ['3', '5'] }, '5');
    window.location.hash = '#/clients/12';
    await act(async () => (bande() as HTMLButtonElement).click());
    expect(reload).toHaveBeenCalledOnce();
    expect([window.location.hash, phone.local.has('zuvi.mobile.warehouseId')]).toEqual(['#/', false]);
  });
});

test('the strip leaves its place to an open search', async () => {
  await ouvrir({ role: 'admin' }, '5');
  await act(async () => signalerRechercheEnTete(true));
  expect(bande()).toBeNull();
  await act(async () => signalerRechercheEnTete(false));
  expect(bande()?.getAttribute('aria-label')).toBe("Changer d'entrepôt — actif : Tamatave");
});
