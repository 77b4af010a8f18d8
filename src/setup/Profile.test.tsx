// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { ConfirmProvider } from '../kit/ConfirmProvider';
import { cacheDePage, viderCaches } from '../kit/caches';
import { installerPlateforme } from '../link/plateforme';
import { initiales } from './identite';
import { Profile } from './Profile';

const apiRequest = vi.fn();
vi.mock('../link/apiRequest', () => ({ apiRequest: (...args: unknown[]) => apiRequest(...args) }));

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
const LISTE = [
  { id: '6', name: 'Dépôt Itaosy' },
  { id: '7', name: 'Dépôt Itaosy', isActive: 0 },
  { id: '8', name: 'Ivato' },
  { id: '9', name: 'Supprimé', deletedAt: '2026-11-02' },
];
let phone: TestPhone;
let racine: ReturnType<typeof createRoot>;
const onLogout = vi.fn();

async function ouvrir(user: object) {
  phone.local.set('zuvi.mobile.user', JSON.stringify({ id: 'U1', username: 'awa', fullName: 'Awa Rabe', ...user }));
  phone.local.set('zuvi.mobile.warehouseId', '7');
  await act(async () =>
    racine.render(
      <MemoryRouter>
        <ConfirmProvider>
          <Profile onLogout={onLogout} />
        </ConfirmProvider>
      </MemoryRouter>,
    ),
  );
}
const textes = (selecteur: string) => [...document.querySelectorAll(selecteur)].map(({ textContent }) => textContent);

beforeEach(() => {
  phone = createPhone();
  installerPlateforme(phone.plateforme);
  viderCaches('autreServeur');
  apiRequest.mockResolvedValue(LISTE);
  racine = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => act(async () => racine.unmount()));

test.each([
  ['admin', [], ['Tous', '∞'], 'Administrateur', []],
  ['cashier', [], ['38/159', '—'], 'Caissier', []],
  ['manager ', ['9', '8', '7', '6'], ['147/159', '3'], 'manager ', ['Dépôt Itaosy', 'Dépôt ItaosyActif', 'Ivato']],
])('what a %s with the warehouses %j sees of himself', async (role, warehouseIds, chiffres, badge, entrepots) => {
  await ouvrir({ role, warehouseIds });
  expect(textes('.profil__chiffres dd')).toEqual([...chiffres, 'Maintenant']);
  expect(textes('.profil__ligne .chip')).toEqual([badge]);
  expect(textes('.profil__entrepot')).toEqual(entrepots);
});

test('another warehouse is chosen without a restart, and no page remembers the former one', async () => {
  const bordereaux = cacheDePage<string>('test.bordereaux', 'finDeSession');
  await ouvrir({ role: 'admin' });
  bordereaux.ecrire('of warehouse 7');
  const bouton = [...document.querySelectorAll('button')].find((b) => b.textContent?.startsWith('Entrepôt actif'));
  await act(async () => bouton!.click());
  expect([phone.local.has('zuvi.mobile.warehouseId'), bordereaux.lire()]).toEqual([false, undefined]);
  expect(onLogout).toHaveBeenCalledOnce();
});

test.each([
  ['  awa   marie rabe ', 'AM'],
  ['Élodie', 'É'],
  ['', 'N'],
])('the initials of "%s" are %s', (fullName, attendues) => {
  expect(initiales({ fullName, username: 'naina' })).toBe(attendues);
});
