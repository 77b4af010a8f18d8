import { beforeEach, expect, test } from 'vitest';
import { createWifiPhone } from '../../tests/support/wifi';
import { ErreurApi } from '../link/errors';
import { installPlatform } from '../link/platform';
import { reglerChemin } from '../link/wifi/wifiProbes';
import { classerEchecPresence } from './reasons';

let wifiPhone: ReturnType<typeof createWifiPhone>;
beforeEach(() => {
  wifiPhone = createWifiPhone();
  installPlatform(wifiPhone.phone.platform);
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
])('%i "%s" means %s', (status, brut, reason) => {
  expect(classerEchecPresence(new ErreurApi(status, 'Refusé', { brut }))).toBe(reason);
});

test('without an answer, the Wi-Fi says why', () => {
  const noAnswer = new ErreurApi(0, 'Liaison coupée');
  expect(classerEchecPresence(noAnswer)).toBe('reseau');
  expect(classerEchecPresence(new TypeError('?'))).toBe('reseau');
  reglerChemin('internet');
  expect(classerEchecPresence(noAnswer)).toBe('internet');
  wifiPhone.wifi.switches.wifi = false;
  expect(classerEchecPresence(noAnswer)).toBe('wifi');
});
