import { afterEach, describe, expect, test, vi } from 'vitest';
import type { LanResult } from '../../dev-server/bridges';
import { businessOf, connectBridge } from '../../tests/support/business';
import { createPhone, type TestSocket } from '../../tests/support/phone';
import { answered, createWifiPhone, failed, present } from '../../tests/support/wifi';
import type { Platform } from './platform';

async function load(platform: Platform) {
  vi.resetModules();
  (await import('./platform')).installPlatform(platform);
  return {
    ...(await import('./startLink')),
    ...(await import('./wifi/etatWifi')),
    ...(await import('./account')),
    ...(await import('./apiRequest')),
    ...(await import('./relay/relay')),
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

describe('a paired phone, with a relay that lets it in', () => {
  let phone: ReturnType<typeof createWifiPhone>['phone'];
  let wifi: ReturnType<typeof createWifiPhone>['wifi'];
  let link: Awaited<ReturnType<typeof load>>;
  let stop = () => {};
  /** What the relay does with what it receives. */
  let relay: typeof relayAnswers;
  const relayAnswers = (socket: TestSocket, { type, requestId }: { type: string; requestId?: string }) => {
    if (type === 'join') socket.deliver({ type: 'connected' });
    if (type === 'request') socket.deliver({ type: 'response', requestId, status: 200, body: { token: 'by relay' } });
  };

  async function start(ping: LanResult, options: Parameters<typeof createWifiPhone>[0] = {}) {
    ({ phone, wifi } = createWifiPhone(options));
    wifi.answer = (call) => (call.path === '/api/_lan/request' ? undefined : ping);
    relay = relayAnswers;
    phone.onSocket = (socket) => {
      socket.peer = { receive: (text) => relay(socket, JSON.parse(text)) };
      phone.platform.after(0, () => socket.open());
    };
    link = await load(phone.platform);
    stop = link.startLink();
    await phone.advance(1000);
  }
  afterEach(() => stop());

  const slow = failed('DELAI', true);

  test.each<[string, Parameters<typeof createWifiPhone>[0], LanResult, (string | undefined)[]]>([
    ['no Wi-Fi set up', { config: null }, present, [undefined]],
    ['a Wi-Fi that serves', {}, present, ['veille']],
    ['a Wi-Fi that is not there', {}, failed('PAS_DE_WIFI'), [undefined]],
    ['a Wi-Fi that answers too late', {}, slow, [undefined]],
    ['no server code', { code: '' }, failed('PAS_DE_WIFI'), []],
  ])('opens it at the start, and lets it sleep where the Wi-Fi serves: %s', async (_, options, ping, closedBy) => {
    await start(ping, options);
    expect(phone.sockets.map(({ closed }) => closed?.reason)).toEqual(closedBy);
    stop();
    expect(phone.timers()).toBe(0);
  });

  test('is not held up by a Wi-Fi that takes requests and never answers', async () => {
    await start(slow);
    const answers = Promise.all([link.apiRequest('/clients'), link.login('awa', 'x')]);
    await phone.advance(0);
    expect(await answers).toMatchObject([{ token: 'by relay' }, {}]);
  });

  test('nor when that Wi-Fi served before, and the relay sleeps', async () => {
    await start(present);
    wifi.answer = (call) => (call.path === '/api/_lan/request' ? undefined : slow);
    phone.jump(60_000);
    const signedIn = link.login('awa', 'x');
    await phone.advance(0);
    expect(await signedIn).toBeDefined();
  });

  test('uses a slow Wi-Fi while the relay does not open, and does not try that before each request', async () => {
    await start(slow);
    relay = () => {};
    phone.sockets[0]!.drop();
    wifi.answer = ({ path, body }) => {
      const requestId = path === '/api/_lan/request' && JSON.parse(body!).requestId;
      return requestId ? answered({ type: 'response', requestId, status: 200, body: 'by Wi-Fi' }) : slow;
    };
    const first = link.apiRequest('/clients');
    await phone.advance(11_000);
    expect(await first).toBe('by Wi-Fi');
    phone.jump(60_000);
    expect(await link.apiRequest('/clients')).toBe('by Wi-Fi');

    // That the relay did not open says nothing about it later.
    phone.jump(300_000);
    wifi.answer = ({ path }) => (path === '/api/_lan/request' ? undefined : slow);
    relay = relayAnswers;
    const last = link.apiRequest('/clients');
    await phone.advance(0);
    expect(await last).toMatchObject({ token: 'by relay' });
  });
});
