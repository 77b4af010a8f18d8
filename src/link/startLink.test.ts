import { expect, test, vi } from 'vitest';
import { businessOf, connectBridge } from '../../tests/support/business';
import { createPhone } from '../../tests/support/phone';
import { createWifiPhone, failed, present } from '../../tests/support/wifi';
import type { Platform } from './platform';

async function load(platform: Platform) {
  vi.resetModules();
  (await import('./platform')).installPlatform(platform);
  return {
    ...(await import('./startLink')),
    ...(await import('./etatWifi')),
    ...(await import('./account')),
    ...(await import('./relay')),
  };
}

test('a phone that signs in through the relay finds the Wi-Fi by itself; stopped, it leaves nothing running', async () => {
  const phone = createPhone();
  const business = businessOf(phone, { room: 'ERP-ABCDE-23456', secret: '4321' });
  connectBridge(phone, business);
  const link = await load(phone.platform);
  const stop = link.startLink();
  expect(phone.sockets).toHaveLength(0);

  link.enregistrerCodeServeur('ERP-ABCDE-23456');
  await link.pairPhone('4321');
  await link.login('admin', '4321');
  await phone.advance(1000);
  expect(link.etatLiaison()).toEqual({ enLigne: true, chemin: 'wifi', reglage: 'auto', wifi: 'ok' });
  expect(phone.sockets.map(({ closed }) => closed?.reason)).toEqual(['veille']);

  stop();
  const everything = ['zuvi-resume', 'online', 'offline', 'visibilitychange', 'connectionchange', 'zuvi-lan-reseau'];
  for (const event of everything) phone.emit(event);
  await phone.settle();
  expect(phone.timers()).toBe(0);
  expect(phone.sockets).toHaveLength(1);
});

test.each([
  ['no Wi-Fi set up', { config: null }, present, 1],
  ['a Wi-Fi that serves', {}, present, 0],
  ['a Wi-Fi that is not there', {}, failed('PAS_DE_WIFI'), 1],
  ['no server code', { code: '' }, failed('PAS_DE_WIFI'), 0],
])('a paired phone opens its relay at the start unless the Wi-Fi serves: %s', async (_, options, ping, sockets) => {
  const { phone, wifi } = createWifiPhone(options);
  wifi.answer = () => ping;
  const link = await load(phone.platform);
  const stop = link.startLink();
  await phone.settle();
  expect(phone.sockets).toHaveLength(sockets);
  stop();
  expect(phone.timers()).toBe(0);
});
