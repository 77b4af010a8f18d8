import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LanCall, LanResult } from '../../../dev-server/bridges';
import { answered, createWifiPhone, failed, OTHER_CERTIFICATE, present, wifiConfig } from '../../../tests/support/wifi';
import type { EtatLiaison } from './etatWifi';

type Modules = Awaited<ReturnType<typeof load>>;
let phone: ReturnType<typeof createWifiPhone>['phone'];
let wifi: ReturnType<typeof createWifiPhone>['wifi'];
let link: Modules;
let stop = () => {};

/** Each start is a fresh page of the application, in front of a relay that lets the phone in. */
async function start(options: Parameters<typeof createWifiPhone>[0] = {}) {
  stop();
  ({ phone, wifi } = createWifiPhone(options));
  phone.onSocket = (socket) => {
    socket.peer = {
      receive: (text) => void (text.includes('"join"') && socket.deliver({ type: 'connected' })),
    };
    phone.platform.after(0, () => socket.open());
  };
  vi.resetModules();
  (await import('../platform')).installPlatform(phone.platform);
  link = await load();
}

async function load() {
  const { relay } = await import('../relay/relay');
  return {
    ...(await import('./etatWifi')),
    ...(await import('./wifiProbes')),
    ...(await import('./wifiLocal')),
    relay,
  };
}

beforeEach(() => start());
afterEach(() => {
  stop();
  stop = () => {};
});

const unreachable = failed('INJOIGNABLE');
const onlyAt = (host: string, result: LanResult) => (call: LanCall) => (call.host === host ? result : unreachable);

test('the first good answer wins, ends the other calls and is asked first from then on', async () => {
  wifi.answer = ({ host }) => (host === '192.168.1.11' ? present : undefined);
  const [one, two] = [link.sonderAdresses('requete'), link.sonderAdresses('declencheur')];
  expect(await Promise.all([one, two])).toEqual(['ok', 'ok']);
  expect(wifi.calls).toHaveLength(2);
  expect(wifi.cancelled).toEqual(['192.168.1.10']);
  expect(link.lireWifiLocal()).toMatchObject({ adresse: '192.168.1.11', majLe: phone.now() });
});

test('a probe of a configuration that was replaced says nothing about the new one', async () => {
  wifi.answer = () => undefined;
  const old = link.sonderAdresses('declencheur');
  link.enregistrerWifiLocal(wifiConfig({ port: 3444 }));
  const fresh = link.sonderAdresses('requete');
  await phone.settle();
  expect(wifi.calls).toHaveLength(2);
  wifi.answer = () => present;
  await phone.advance(6500);
  expect(await Promise.all([old, fresh])).toEqual(['inconnu', 'ok']);
  expect(wifi.calls.slice(2).map(({ port }) => port)).toEqual([3444, 3444]);
});

test('a server computer that answers too late is still there', async () => {
  await start({ code: '' });
  wifi.answer = onlyAt('192.168.1.11', failed('DELAI', true));
  expect(await link.sonderAdresses('declencheur')).toBe('injoignable');
  expect(link.wifiEnDelai()).toBe(true);
  expect(link.lireWifiLocal()?.adresse).toBe('192.168.1.11');
  expect(link.etatLiaison()).toEqual({ enLigne: true, chemin: 'wifi', reglage: 'auto', wifi: 'injoignable' });
});

test('the timer keeps a working Wi-Fi through one lost ping, not through two', async () => {
  stop = link.watchWifi();
  await phone.settle();
  expect(link.etatWifi()).toBe('ok');
  wifi.answer = () => unreachable;
  await phone.advance(30_000);
  expect(link.etatWifi()).toBe('ok');
  await phone.advance(30_000);
  expect([link.etatWifi(), link.codeErreurWifi()]).toEqual(['injoignable', 'INJOIGNABLE']);

  phone.visible = false;
  const before = wifi.calls.length;
  await phone.advance(90_000);
  expect(wifi.calls).toHaveLength(before);
  wifi.answer = () => present;
  await phone.setVisible(true);
  expect([link.etatWifi(), link.codeErreurWifi()]).toEqual(['ok', null]);
});

test('the relay sleeps while the Wi-Fi serves, and wakes when it ends; each change is told once', async () => {
  const seen: EtatLiaison[] = [];
  wifi.answer = () => unreachable;
  stop = link.watchWifi();
  void link.relay.connect();
  await phone.advance(0);
  link.onEtatLiaison(() => {
    throw new Error('a failing screen');
  });
  link.onEtatLiaison((state) => seen.push(state));

  wifi.answer = () => present;
  phone.emit('zuvi-lan-reseau', { wifi: true });
  await phone.settle();
  expect(phone.sockets[0]?.closed).toEqual({ code: 1000, reason: 'veille' });
  // A request that falls back on the relay meanwhile keeps it open.
  void link.relay.connect();
  await phone.advance(0);
  expect(link.relay.isConnected()).toBe(true);
  link.relay.veille();

  wifi.answer = () => failed('PAS_DE_WIFI');
  phone.emit('zuvi-lan-reseau', { wifi: false });
  await phone.advance(0);
  expect(link.relay.isConnected()).toBe(true);
  phone.emit('online');
  await phone.settle();
  expect(seen.map(({ enLigne, chemin, wifi }) => `${enLigne} ${chemin} ${wifi}`)).toEqual([
    'true wifi ok',
    'false internet pas_de_wifi',
    'true internet pas_de_wifi',
  ]);
});

test('a listener that changes the state leaves nobody with the older one', async () => {
  let last: EtatLiaison | undefined;
  link.onEtatLiaison(({ wifi }) => wifi === 'ok' && link.noterEchecWifi('EMPREINTE_DIFFERENTE'));
  link.onEtatLiaison((state) => {
    last = state;
  });
  link.marquerWifiOk();
  expect(last?.wifi).toBe('empreinte');
});

test.each([
  ['auto', true, 'ERP-ABCDE-23456', 'internet', 'inconnu'],
  ['auto', true, '', 'wifi', 'inconnu'],
  ['auto', false, '', 'internet', 'absent'],
  ['wifi', true, 'ERP-ABCDE-23456', 'wifi', 'inconnu'],
  ['wifi', false, 'ERP-ABCDE-23456', null, 'absent'],
  ['internet', true, 'ERP-ABCDE-23456', 'internet', 'absent'],
] as const)(
  'the link state, setting %s, configured %s, code "%s"',
  async (setting, configured, code, chemin, state) => {
    await start({ code, config: configured ? wifiConfig() : null });
    link.ecrireChemin(setting);
    expect(link.etatLiaison()).toEqual({ enLigne: false, chemin, reglage: setting, wifi: state });
    delete phone.bridges.ZuviLan;
    expect(link.etatLiaison().wifi).toBe('pont_absent');
  },
);

test('a certificate in doubt becomes another device’s once the server computer is known to keep its own', async () => {
  wifi.answer = onlyAt('192.168.1.10', failed('EMPREINTE_DIFFERENTE', false, OTHER_CERTIFICATE));
  expect(await link.sonderAdresses('declencheur')).toBe('empreinte');
  link.confirmerEmpreintesEtrangeres(wifiConfig().empreinte);
  expect([link.etatWifi(), link.codeErreurWifi()]).toEqual(['injoignable', 'AUTRE_APPAREIL']);
  expect(await link.sonderAdresses('declencheur')).toBe('injoignable');
  expect(link.codeErreurWifi()).toBe('AUTRE_APPAREIL');
});

test('a configuration that the user forgets is remembered as forgotten, and the Wi-Fi-only setting ends', async () => {
  await link.sonderAdresses('declencheur');
  link.reglerChemin('wifi');
  link.oublierWifiLocal({ parLaPersonne: true });
  expect(link.readForgottenWifi()).toBe(wifiConfig().empreinte);
  expect(link.etatLiaison()).toMatchObject({ reglage: 'auto', wifi: 'absent' });
  expect(link.etatWifi()).toBe('inconnu');
  expect(await link.reverifierWifi()).toBe('inconnu');
  link.enregistrerWifiLocal(wifiConfig());
  link.oublierWifiLocal();
  expect(link.readForgottenWifi()).toBeNull();
});

test('the user asks for the link: the Wi-Fi first, the relay where it may serve', async () => {
  await link.reconnecterMaintenant();
  expect(phone.sockets).toHaveLength(0);

  wifi.answer = () => answered({ ok: true, mode: 'server' });
  const reconnected = link.reconnecterMaintenant();
  await phone.advance(0);
  await reconnected;
  expect([link.serveurTropAncien(), link.relay.isConnected()]).toEqual([true, true]);

  link.relay.disconnect();
  link.ecrireChemin('wifi');
  await link.reconnecterMaintenant();
  expect(phone.sockets).toHaveLength(1);
});
