import { expect, test } from 'vitest';
import { libelleApplication, versionApplication } from './ConnexionServeur';
import { libelleEtatWifi } from './libelleEtatWifi';

test.each([
  [{ currentVersion: () => ' 2.4.1 ' }, 'ZUVI Mobile · v2.4.1'],
  [{ currentVersion: () => '  ' }, 'ZUVI Mobile'],
  [{ currentVersion: () => 3 }, 'ZUVI Mobile'],
  [{}, 'ZUVI Mobile'],
  [null, 'ZUVI Mobile'],
])('the application names itself, with its version where it is known (%#)', (bridge, label) => {
  expect(libelleApplication(versionApplication(bridge))).toBe(label);
});

test('the line on the Wi-Fi gives the reason that the user can act upon', () => {
  const facts = { tooOld: false, timedOut: false, code: null };
  expect(libelleEtatWifi(false, 'injoignable', facts)).toBe('Non configuré');
  expect(libelleEtatWifi(true, 'desactive', { ...facts, tooOld: true })).toMatch(/^Mettez ZUVI à jour/);
  expect(libelleEtatWifi(true, 'desactive', facts)).toBe('Désactivé sur le poste serveur');
  expect(libelleEtatWifi(true, 'injoignable', { ...facts, timedOut: true })).toMatch(/pas répondu à temps/);
  expect(libelleEtatWifi(true, 'injoignable', { ...facts, code: 'AUTRE_APPAREIL' })).toMatch(/^Un autre appareil/);
  expect(libelleEtatWifi(true, 'injoignable', facts)).toBe('Poste serveur introuvable sur ce Wi-Fi');
  expect(libelleEtatWifi(true, 'inconnu', facts)).toBe('Configuré');
});
