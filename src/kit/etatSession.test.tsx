// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { beforeEach, expect, test } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { installerPlateforme } from '../link/plateforme';
import { cacheDePage, viderCaches } from './caches';
import { useSearchState, useSessionState } from './etatSession';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let phone: TestPhone;
beforeEach(() => {
  phone = createPhone();
  installerPlateforme(phone.plateforme);
});

function Page<T>({ hook, montrer }: { hook: () => T; montrer: (resultat: T) => void }) {
  montrer(hook());
  return null;
}

/** Opens a page with the hook, uses it, and leaves the page. Gives what the page first showed. */
async function visiter<T>(hook: () => T, utiliser: (resultat: T) => void = () => {}): Promise<T> {
  const racine = createRoot(document.createElement('div'));
  const montres: T[] = [];
  await act(async () => racine.render(<Page hook={hook} montrer={(resultat) => montres.push(resultat)} />));
  const premier = montres[0]!;
  await act(async () => utiliser(premier));
  await act(async () => racine.unmount());
  return premier;
}

test('a page finds its filters again, each in its own form', async () => {
  const onglet = () => useSessionState<unknown>('deliveries.tab', 'orders');
  const lire = async () => (await visiter(onglet))[0];
  for (const [valeur, relue] of [
    ['agenda', 'agenda'],
    [
      ['3', '5'],
      ['3', '5'],
    ],
    ['12', 12],
    [null, 'orders'],
  ]) {
    await visiter(onglet, ([, changer]) => changer(valeur));
    expect(await lire()).toEqual(relue);
  }
  expect(phone.session.size).toBe(0);
});

test('changes build on one another', async () => {
  const compteur = () => useSessionState('compteur', 0);
  await visiter(compteur, ([, changer]) => {
    changer((n) => n + 1);
    changer((n) => n + 1);
  });
  expect((await visiter(compteur))[0]).toBe(2);
});

test('a search text is kept until it is cleared; storage that refuses stops nothing', async () => {
  const recherche = () => useSearchState('clients');
  await visiter(recherche, ([, chercher]) => chercher('12'));
  expect((await visiter(recherche))[0]).toBe('12');
  await visiter(recherche, ([, chercher]) => chercher(''));
  expect(phone.session.size).toBe(0);

  phone.plateforme.session.lire = phone.plateforme.session.ecrire = () => {
    throw new Error('SecurityError');
  };
  await visiter(recherche, ([, chercher]) => chercher('Rabe'));
  expect((await visiter(recherche))[0]).toBe('');
});

test('a cache is emptied on its own event, and a late answer does not fill it again', async () => {
  const bordereaux = cacheDePage<string>('test.bordereaux', 'finDeSession');
  const familles = cacheDePage<string>('test.familles', 'autreServeur');
  bordereaux.ecrire('a');
  let repondre = (_valeur: string) => {};
  const lecture = bordereaux.garder(new Promise((resolve) => (repondre = resolve)));
  await familles.garder(Promise.resolve('b'));

  viderCaches('finDeSession');
  repondre('ancien');
  expect(await lecture).toBe('ancien');
  expect([bordereaux.lire(), familles.lire()]).toEqual([undefined, 'b']);
  viderCaches('autreServeur');
  expect(familles.lire()).toBeUndefined();
});
