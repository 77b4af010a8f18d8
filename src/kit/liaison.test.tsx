// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { installerPlateforme } from '../link/plateforme';
import { BandeauHorsLigne, useReloadOnReconnect } from './liaison';

type Lien = { enLigne: boolean; chemin: 'wifi' | 'internet' | null };
const lien = vi.hoisted(() => ({ etat: {} as Lien, abonnes: new Set<(etat: Lien) => void>() }));
vi.mock('../link/etatWifi', () => ({
  etatLiaison: () => lien.etat,
  onEtatLiaison(abonne: (etat: Lien) => void) {
    lien.abonnes.add(abonne);
    return () => lien.abonnes.delete(abonne);
  },
}));

const WIFI: Lien = { enLigne: true, chemin: 'wifi' };
const INTERNET: Lien = { enLigne: true, chemin: 'internet' };
const COUPE: Lien = { enLigne: false, chemin: 'internet' };

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let phone: TestPhone;
let racine: ReturnType<typeof createRoot>;
const passer = (etat: Lien) =>
  act(async () => {
    lien.etat = etat;
    for (const abonne of [...lien.abonnes]) abonne(etat);
  });

beforeEach(() => {
  phone = createPhone();
  installerPlateforme(phone.plateforme);
  lien.etat = WIFI;
  racine = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => act(async () => racine.unmount()));

test('the banner shows after 2.5 s without a link, and goes with its return', async () => {
  const bandeau = () => document.querySelector('[role=status]')?.textContent;
  const attendre = (ms: number) => act(() => phone.advance(ms));
  const montrer = (actif: boolean) => act(async () => racine.render(<BandeauHorsLigne actif={actif} />));
  await montrer(true);
  await passer(COUPE);
  await attendre(2_000);
  await passer(WIFI);
  await attendre(2_000);
  await passer(COUPE);
  await attendre(2_499);
  expect(bandeau()).toBeUndefined();
  await attendre(1);
  expect(bandeau()).toBe('Hors ligne — les encaissements restent possibles, le reste attendra le réseau.');
  await passer(INTERNET);
  expect(bandeau()).toBeUndefined();

  await montrer(false);
  await passer(COUPE);
  await attendre(10_000);
  expect(bandeau()).toBeUndefined();
});

const recharger = vi.fn();
function Page({ enabled }: { enabled: boolean }) {
  useReloadOnReconnect(enabled, recharger);
  return null;
}

test('a page reads again when the link returns or takes the other route, not when it goes', async () => {
  await act(async () => racine.render(<Page enabled />));
  const appels = [];
  for (const etat of [INTERNET, INTERNET, COUPE, INTERNET, COUPE, WIFI]) {
    recharger.mockClear();
    await passer(etat);
    appels.push(recharger.mock.calls.length);
  }
  expect(appels).toEqual([1, 0, 0, 1, 0, 1]);

  await act(async () => racine.render(<Page enabled={false} />));
  recharger.mockClear();
  await passer(INTERNET);
  expect(recharger).not.toHaveBeenCalled();
});
