// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../../tests/support/phone';
import { clearCaches, pageCache } from '../../kit/reads/caches';
import { ConfirmProvider } from '../../kit/sheets/ConfirmProvider';
import { installPlatform } from '../../link/platform';
import { initials } from './identity';
import { Profile } from './Profile';

const apiRequest = vi.fn();
vi.mock('../../link/apiRequest', () => ({ apiRequest: (...args: unknown[]) => apiRequest(...args) }));

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
const LIST = [
  null,
  { id: '6', name: 'Dépôt Itaosy' },
  { id: '7', name: 'Dépôt Itaosy', isActive: 0 },
  { id: '8', name: 'Ivato' },
  { id: '9', name: 'Supprimé', deletedAt: '2026-11-02' },
];
let phone: TestPhone;
let root: ReturnType<typeof createRoot>;
const onLogout = vi.fn();

async function open(user: object) {
  phone.local.set('zuvi.mobile.user', JSON.stringify({ id: 'U1', username: 'awa', fullName: 'Awa Rabe', ...user }));
  phone.local.set('zuvi.mobile.warehouseId', '7');
  await act(async () =>
    root.render(
      <MemoryRouter>
        <ConfirmProvider>
          <Profile onLogout={onLogout} />
        </ConfirmProvider>
      </MemoryRouter>,
    ),
  );
}
const texts = (selector: string) => [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);

beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
  clearCaches('otherServer');
  apiRequest.mockResolvedValue(LIST);
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => act(async () => root.unmount()));

test.each([
  ['admin', [], ['Tous', '∞'], 'Administrateur', []],
  ['cashier', [], ['38/159', '—'], 'Caissier', []],
  ['manager ', ['9', '8', '7', '6'], ['147/159', '3'], 'manager ', ['Dépôt Itaosy', 'Dépôt ItaosyActif', 'Ivato']],
])('what a %s with the warehouses %j sees of himself', async (role, warehouseIds, figures, badge, warehouses) => {
  await open({ role, warehouseIds });
  expect(texts('.profile__figures dd')).toEqual([...figures, 'Maintenant']);
  expect(texts('.profile__row .chip')).toEqual([badge]);
  expect(texts('.profile__warehouse')).toEqual(warehouses);
});

test('a damaged user record still opens the profile', async () => {
  await open({ role: 7, username: {}, fullName: {} });
  expect(texts('.profile__row .hero__name')).toEqual(['Utilisateur']);
});

test('another warehouse is chosen without a restart, and no page remembers the former one', async () => {
  const slips = pageCache<string>('test.bordereaux', 'sessionEnd');
  await open({ role: 'admin' });
  slips.write('of warehouse 7');
  const button = [...document.querySelectorAll('button')].find((b) => b.textContent?.startsWith('Entrepôt actif'));
  await act(async () => button!.click());
  expect([phone.local.has('zuvi.mobile.warehouseId'), slips.read()]).toEqual([false, undefined]);
  expect(onLogout).toHaveBeenCalledOnce();
});

test.each([
  ['  awa   marie rabe ', 'AM'],
  ['Élodie', 'É'],
  ['', 'N'],
])('the initials of "%s" are %s', (fullName, expected) => {
  expect(initials({ fullName, username: 'naina' })).toBe(expected);
});
