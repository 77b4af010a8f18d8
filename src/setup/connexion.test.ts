import { beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { createWifiPhone, wifiConfig } from '../../tests/support/wifi';
import { changerEtatWifi } from '../link/etatWifi';
import { installerPlateforme } from '../link/plateforme';
import type { EtatWifi } from '../link/sonde';
import { msgCertificatChange, msgCertificatChangeCourt } from '../link/textesWifi';
import { connecter, lireLiaisonConnexion } from './connexion';
import { lireNomsRecents } from './nomsRecents';

const login = vi.fn();
vi.mock('../link/compte', () => ({ login: (...args: unknown[]) => login(...args) }));

const RECENTS = 'zuvi.mobile.recentUsernames';
let phone: TestPhone;
beforeEach(() => {
  phone = createPhone();
  installerPlateforme(phone.plateforme);
  login.mockReset();
});

test('the last three users who signed in are offered, the latest first', async () => {
  for (const nom of ['awa', 'hery', ' naina ', 'hery', 'lova'])
    expect(await connecter(nom, ' secret ')).toBeUndefined();
  expect(login).toHaveBeenCalledWith('naina', ' secret ');
  expect(lireNomsRecents()).toEqual(['lova', 'hery', 'naina']);

  for (const abime of ['{"a":1}', 'awa', 'null']) {
    phone.local.set(RECENTS, abime);
    expect(lireNomsRecents()).toEqual([]);
  }
});

test.each([
  [new Error('Identifiant ou mot de passe incorrect'), 'Identifiant ou mot de passe incorrect'],
  [new Error(msgCertificatChange), msgCertificatChangeCourt],
  [new Error(''), 'Identifiants invalides'],
])('a refused sign-in says why, and its user is not remembered', async (erreur, texte) => {
  login.mockRejectedValue(erreur);
  phone.local.set('zuvi.mobile.logoutReason', 'accountDisabled');
  expect(await connecter('awa', 'secret')).toBe(texte);
  expect([...phone.local.keys()]).toEqual([]);
});

test.each<
  [string, { code?: string; reglage?: string; wifi: EtatWifi }, Partial<ReturnType<typeof lireLiaisonConnexion>>]
>([
  [
    'reached over the Wi-Fi',
    { wifi: 'ok' },
    { enLigne: true, icone: 'wifi', chemin: 'Wi-Fi local', wifiEnPanne: false },
  ],
  [
    'known by its address alone',
    { code: '', wifi: 'injoignable' },
    { wifiSeul: true, wifiEnPanne: true, offreAutomatique: false },
  ],
  [
    'kept off the Internet',
    { reglage: 'wifi', wifi: 'empreinte' },
    { enLigne: false, icone: 'hors-ligne', chemin: undefined, wifiEnPanne: true, offreAutomatique: true },
  ],
  [
    'looked for on the Internet',
    { wifi: 'injoignable' },
    { enLigne: false, wifiEnPanne: false, offreAutomatique: false },
  ],
])('a server computer %s', (_cas, { code, reglage, wifi }, attendu) => {
  phone = createWifiPhone({ config: wifiConfig(), code }).phone;
  if (reglage) phone.local.set('zuvi.mobile.chemin', reglage);
  installerPlateforme(phone.plateforme);
  changerEtatWifi(wifi);
  expect(lireLiaisonConnexion()).toMatchObject(attendu);

  // The same phone without the native part for the Wi-Fi knows only the relay.
  delete phone.bridges.ZuviLan;
  expect(lireLiaisonConnexion()).toMatchObject({
    enLigne: false,
    chemin: undefined,
    wifiSeul: false,
    wifiPossible: false,
    wifiEnPanne: false,
    offreAutomatique: false,
  });
});
