import { beforeEach, expect, test } from 'vitest';
import { createWifiPhone } from '../../tests/support/wifi';
import { ErreurApi } from '../link/erreurs';
import { installerPlateforme } from '../link/plateforme';
import { reglerChemin } from '../link/sondesWifi';
import { classerEchecPresence } from './raisons';

let telephone: ReturnType<typeof createWifiPhone>;
beforeEach(() => {
  telephone = createWifiPhone();
  installerPlateforme(telephone.phone.plateforme);
});

test.each<[number, string, string]>([
  [403, ' Session ', 'session'],
  [403, 'non_approuve', 'non_approuve'],
  [403, 'Insufficient permissions: admin only', 'droit'],
  [403, 'code_inconnu', 'inconnue'],
  [404, 'inconnu', 'code_inconnu'],
  [404, 'Cannot GET /api/presence/telephone', 'inconnue'],
  [409, 'mot_de_passe', 'mot_de_passe'],
  [409, 'conflit', 'inconnue'],
  [401, 'session', 'inconnue'],
  [504, 'Gateway timeout', 'reseau'],
])('%i "%s" means %s', (status, brut, raison) => {
  expect(classerEchecPresence(new ErreurApi(status, 'Refusé', { brut }))).toBe(raison);
});

test('without an answer, the Wi-Fi says why', () => {
  const sansReponse = new ErreurApi(0, 'Liaison coupée');
  expect(classerEchecPresence(sansReponse)).toBe('reseau');
  expect(classerEchecPresence(new TypeError('?'))).toBe('reseau');
  reglerChemin('internet');
  expect(classerEchecPresence(sansReponse)).toBe('internet');
  telephone.wifi.switches.wifi = false;
  expect(classerEchecPresence(sansReponse)).toBe('wifi');
});
