import { beforeEach, expect, test } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { installerPlateforme } from '../link/plateforme';
import {
  type EtatMiseAJour,
  ecouterMiseAJour,
  etatSuivant,
  type FaitMiseAJour,
  installerMiseAJour,
  MISE_A_JOUR_AU_REPOS,
  presenterMiseAJour,
  verifierMiseAJour,
} from './miseAJour';

const OFFRE = { state: 'available', versionCode: 250, versionName: '2.5.0', url: 'https://maj.example/zuvi.apk' };
let phone: TestPhone;
let etat: EtatMiseAJour;
let installations: unknown[];
const noter = (evenement: FaitMiseAJour) => {
  etat = etatSuivant(etat, evenement);
};
/** Title, detail and button of the card after these events of the native part. */
const apres = (...details: unknown[]) => {
  for (const detail of details) phone.emit('zuvi-update', detail);
  const { titre, detail, libelle, occupe } = presenterMiseAJour(etat, '2.4.1');
  return [titre, detail, occupe ? `${libelle} (bloqué)` : libelle];
};

beforeEach(() => {
  phone = createPhone();
  installerPlateforme(phone.plateforme);
  etat = MISE_A_JOUR_AU_REPOS;
  installations = [];
  phone.bridges.ZuviUpdater = { check() {}, startUpdate: (json: string) => installations.push(JSON.parse(json)) };
  ecouterMiseAJour(noter);
});

test('a new version is found, downloaded and installed; a failed installation can be tried again', () => {
  expect(apres()).toEqual(['Vérifier les mises à jour', 'Version installée : v2.4.1', 'Vérifier les mises à jour']);
  verifierMiseAJour(noter);
  expect(apres()[2]).toBe('Vérification… (bloqué)');
  expect(apres(OFFRE)).toEqual([
    'Nouvelle version disponible · v2.5.0',
    'Téléchargez et installez la dernière version.',
    'Télécharger et installer',
  ]);
  installerMiseAJour(etat.offre!, noter);
  expect(installations).toEqual([
    { versionCode: 250, versionName: '2.5.0', url: 'https://maj.example/zuvi.apk', notes: '', date: '' },
  ]);
  expect(apres({ state: 'downloading' })[2]).toBe('Vérifier les mises à jour (bloqué)');
  expect(apres({ state: 'error' })).toEqual([
    'Mise à jour impossible',
    'Une erreur est survenue.',
    'Télécharger et installer',
  ]);
  expect(apres({ state: 'installing' })[2]).toBe("Relancer l'installation");
  expect(apres({ state: 'up_to_date' })).toEqual([
    'Vous êtes à jour',
    'Version installée : v2.4.1',
    'Vérifier les mises à jour',
  ]);
});

test('a native part that refuses a call is told apart from one that reports a failure', () => {
  phone.bridges.ZuviUpdater = {};
  verifierMiseAJour(noter);
  expect(apres()).toEqual(['Vérification impossible', 'Vérification impossible.', 'Vérifier les mises à jour']);
  expect(apres({ state: 'error', message: 'Service fermé' })[1]).toBe('Service fermé');
  apres(OFFRE);
  installerMiseAJour(etat.offre!, noter);
  expect(apres()).toEqual(['Mise à jour impossible', 'Téléchargement impossible.', 'Télécharger et installer']);
  expect(apres({ state: 'inconnu' }, null, {})).toEqual(apres());
});
