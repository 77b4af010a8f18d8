import { beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { createWifiPhone, wifiConfig } from '../../tests/support/wifi';
import { installPlatform } from '../link/platform';
import { changerEtatWifi } from '../link/wifi/etatWifi';
import type { WifiState } from '../link/wifi/probe';
import { msgCertificatChange, msgCertificatChangeCourt } from '../link/wifi/wifiTexts';
import { lireNomsRecents } from './recentNames';
import { readSignInLink, signIn } from './signIn';

const login = vi.fn();
vi.mock('../link/account', () => ({ login: (...args: unknown[]) => login(...args) }));

const RECENTS = 'zuvi.mobile.recentUsernames';
let phone: TestPhone;
beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
  login.mockReset();
});

test('the last three users who signed in are offered, the latest first', async () => {
  for (const name of ['awa', 'hery', ' naina ', 'hery', 'lova']) expect(await signIn(name, ' secret ')).toBeUndefined();
  expect(login).toHaveBeenCalledWith('naina', ' secret ');
  expect(lireNomsRecents()).toEqual(['lova', 'hery', 'naina']);

  for (const broken of ['{"a":1}', 'awa', 'null']) {
    phone.local.set(RECENTS, broken);
    expect(lireNomsRecents()).toEqual([]);
  }
});

test.each([
  [new Error('Identifiant ou mot de passe incorrect'), 'Identifiant ou mot de passe incorrect'],
  [new Error(msgCertificatChange), msgCertificatChangeCourt],
  [new Error(''), 'Identifiants invalides'],
])('a refused sign-in says why, and its user is not remembered', async (error, text) => {
  login.mockRejectedValue(error);
  phone.local.set('zuvi.mobile.logoutReason', 'accountDisabled');
  expect(await signIn('awa', 'secret')).toBe(text);
  expect([...phone.local.keys()]).toEqual([]);
});

test.each<[string, { code?: string; reglage?: string; wifi: WifiState }, Partial<ReturnType<typeof readSignInLink>>]>([
  ['reached over the Wi-Fi', { wifi: 'ok' }, { online: true, icon: 'wifi', route: 'Wi-Fi local', wifiFailed: false }],
  [
    'known by its address alone',
    { code: '', wifi: 'injoignable' },
    { wifiOnly: true, wifiFailed: true, offersAutomatic: false },
  ],
  [
    'kept off the Internet',
    { reglage: 'wifi', wifi: 'empreinte' },
    { online: false, icon: 'offline', route: undefined, wifiFailed: true, offersAutomatic: true },
  ],
  ['looked for on the Internet', { wifi: 'injoignable' }, { online: false, wifiFailed: false, offersAutomatic: false }],
])('a server computer %s', (_case, { code, reglage, wifi }, expected) => {
  phone = createWifiPhone({ config: wifiConfig(), code }).phone;
  if (reglage) phone.local.set('zuvi.mobile.chemin', reglage);
  installPlatform(phone.platform);
  changerEtatWifi(wifi);
  expect(readSignInLink()).toMatchObject(expected);

  // The same phone without the native part for the Wi-Fi knows only the relay.
  delete phone.bridges.ZuviLan;
  expect(readSignInLink()).toMatchObject({
    online: false,
    route: undefined,
    wifiOnly: false,
    wifiPossible: false,
    wifiFailed: false,
    offersAutomatic: false,
  });
});
