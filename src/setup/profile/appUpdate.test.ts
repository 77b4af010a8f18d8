import { beforeEach, expect, test } from 'vitest';
import { createPhone, type TestPhone } from '../../../tests/support/phone';
import { installPlatform } from '../../link/platform';
import {
  checkForUpdate,
  IDLE_UPDATE,
  installUpdate,
  nextState,
  presentUpdate,
  type UpdateEvent,
  type UpdateState,
  watchUpdate,
} from './appUpdate';

const OFFER = { state: 'available', versionCode: 250, versionName: '2.5.0', url: 'https://maj.example/zuvi.apk' };
let phone: TestPhone;
let state: UpdateState;
let installations: unknown[];
const dispatch = (event: UpdateEvent) => {
  state = nextState(state, event);
};
/** Title, detail and button of the card after these events of the native part. */
const after = (...details: unknown[]) => {
  for (const detail of details) phone.emit('zuvi-update', detail);
  const { title, detail, label, busy } = presentUpdate(state, '2.4.1');
  return [title, detail, busy ? `${label} (bloqué)` : label];
};

beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
  state = IDLE_UPDATE;
  installations = [];
  phone.bridges.ZuviUpdater = { check() {}, startUpdate: (json: string) => installations.push(JSON.parse(json)) };
  watchUpdate(dispatch);
});

test('a new version is found, downloaded and installed; a failed installation can be tried again', () => {
  expect(after()).toEqual(['Vérifier les mises à jour', 'Version installée : v2.4.1', 'Vérifier les mises à jour']);
  checkForUpdate(dispatch);
  expect(after()[2]).toBe('Vérification… (bloqué)');
  expect(after(OFFER)).toEqual([
    'Nouvelle version disponible · v2.5.0',
    'Téléchargez et installez la dernière version.',
    'Télécharger et installer',
  ]);
  installUpdate(state.offer!, dispatch);
  expect(installations).toEqual([
    { versionCode: 250, versionName: '2.5.0', url: 'https://maj.example/zuvi.apk', notes: '', date: '' },
  ]);
  expect(after({ state: 'downloading' })[2]).toBe('Vérifier les mises à jour (bloqué)');
  expect(after({ state: 'error' })).toEqual([
    'Mise à jour impossible',
    'Une erreur est survenue.',
    'Télécharger et installer',
  ]);
  expect(after({ state: 'installing' })[2]).toBe("Relancer l'installation");
  expect(after({ state: 'up_to_date' })).toEqual([
    'Vous êtes à jour',
    'Version installée : v2.4.1',
    'Vérifier les mises à jour',
  ]);
});

test('a native part that refuses a call is told apart from one that reports a failure', () => {
  phone.bridges.ZuviUpdater = {};
  checkForUpdate(dispatch);
  expect(after()).toEqual(['Vérification impossible', 'Vérification impossible.', 'Vérifier les mises à jour']);
  expect(after({ state: 'error', message: 'Service fermé' })[1]).toBe('Service fermé');
  after(OFFER);
  installUpdate(state.offer!, dispatch);
  expect(after()).toEqual(['Mise à jour impossible', 'Téléchargement impossible.', 'Télécharger et installer']);
  expect(after({ state: 'inconnu' }, null, {})).toEqual(after());
});
