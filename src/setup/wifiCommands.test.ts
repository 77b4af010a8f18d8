import { afterEach, expect, test, vi } from 'vitest';
import type { Business } from '../../dev-server/core';
import { businessOf, connectBridge } from '../../tests/support/business';
import { createPhone, type TestPhone } from '../../tests/support/phone';

const PIN = '135791';
const [FIRST, SECOND] = ['a1'.repeat(32), 'b2'.repeat(32)];
const apresChangement = vi.fn();
const reload = vi.fn();
let phone: TestPhone;
let business: Business;
let stop = () => {};

/** The Wi-Fi section on a phone that was paired by Internet, with a user signed in unless `sansSession`. */
async function open({ sansSession = false } = {}) {
  phone = createPhone();
  business = businessOf(phone, { secret: PIN, fingerprints: [FIRST, SECOND] });
  business.levers.addresses = ['192.168.1.10', '192.168.1.11'];
  connectBridge(phone, business);
  reload.mockClear();
  apresChangement.mockClear();
  vi.stubGlobal('window', { location: { hash: '', reload } });
  vi.resetModules();
  (await import('../link/platform')).installPlatform(phone.platform);
  const { pairPhone, login } = await import('../link/account');
  const link = {
    ...(await import('../link/relay/relay')),
    ...(await import('../link/wifi/wifiLocal')),
    ...(await import('../link/wifi/etatWifi')),
  };
  stop = (await import('../link/startLink')).startLink();
  link.enregistrerCodeServeur(business.room);
  await pairPhone(PIN);
  if (!sansSession) await login('admin', PIN);
  await phone.advance(100);

  const { createWifiCommands } = await import('./wifiCommands');
  const commands = createWifiCommands({ sansSession, apresChangement });
  return {
    ...link,
    ...commands,
    state: commands.state.read,
    async search(address: string) {
      commands.open();
      commands.state.change({ address });
      const done = commands.search();
      await phone.advance(10);
      return done;
    },
    async pair() {
      commands.state.change({ pin: PIN });
      await commands.accept();
    },
  };
}

afterEach(() => {
  stop();
  vi.unstubAllGlobals();
});

test('another address of the known server computer comes first, without code or PIN', async () => {
  const { lireWifiLocal, search, state } = await open();
  await search('192.168.1.11');
  const adresses = ['192.168.1.11', '192.168.1.10'];
  expect(lireWifiLocal()).toMatchObject({ adresses, adresse: '192.168.1.11', source: 'saisie', empreinte: FIRST });
  expect(state()).toMatchObject({ formOpen: false, candidate: null, result: { ok: true, msg: 'Configuré' } });
  await phone.settle();
  expect(apresChangement).toHaveBeenCalledTimes(2);
});

test('a search that the user gave up finds nothing for him any more', async () => {
  const { search, cancel, state, lireWifiLocal } = await open();
  const before = lireWifiLocal();
  const done = search('192.168.1.11');
  cancel();
  expect(state().busy).toBe(false);
  await done;
  expect(lireWifiLocal()).toEqual(before);
  expect(state()).toMatchObject({ formOpen: false, address: '', result: null });
});

test('a certificate that the server computer calls its own: code and PIN, and the server code stays', async () => {
  const { forget, search, state, pair, lireWifiLocal, lireCodeServeur } = await open();
  forget();
  await search('192.168.1.10');
  expect(state().candidate).toMatchObject({ empreinte: FIRST, confirmed: true });
  business.levers.refuseNext({ path: '/pair', status: 401, error: 'Invalid PIN' });
  await pair();
  expect(state()).toMatchObject({ candidate: { empreinte: FIRST }, busy: false, result: { ok: false } });
  await pair();
  expect(state()).toMatchObject({ candidate: null, busy: false, result: { ok: true } });
  expect(lireWifiLocal()?.empreinte).toBe(FIRST);
  expect(lireCodeServeur()).toBe(business.room);
  await phone.advance(1000);
  expect(reload).not.toHaveBeenCalled();
});

test('a renewed certificate that the phone has learnt meanwhile needs no PIN', async () => {
  const { checkNewCode, accept, state } = await open();
  business.levers.certificate = 1;
  await checkNewCode();
  expect(state().candidate?.empreinte).toBe(SECOND);
  await phone.settle();
  await accept();
  expect(state()).toMatchObject({ candidate: null, result: { ok: true, msg: 'Configuré' } });
});

test('a certificate that the server computer does not know belongs to another device', async () => {
  const { search, state, lireWifiLocal } = await open();
  business.levers.changeNextAnswer(({ body }) => ({ body: { ...(body as object), lanTlsSha256: FIRST } }), {
    path: '/_network/info',
  });
  business.levers.certificate = 1;
  await search('192.168.1.10');
  expect(state()).toMatchObject({ candidate: null, busy: false });
  expect(state().result?.msg).toMatch(/^Un autre appareil répond à cette adresse/);
  expect(lireWifiLocal()?.empreinte).toBe(FIRST);
});

test('a server computer that cannot be asked does not hold the user up, and may be another one afterwards', async () => {
  const { forget, search, state, pair, lireCodeServeur } = await open();
  forget();
  business.levers.loseNextAnswer({ path: '/_network/info', by: 'silence' });
  void search('192.168.1.10');
  await phone.advance(14_000);
  expect(state()).toMatchObject({ candidate: null, busy: true });
  await phone.advance(1_500);
  expect(state()).toMatchObject({ candidate: { empreinte: FIRST, confirmed: false }, busy: false });

  phone.local.set('zuvi.mobile.warehouseId', '3');
  await pair();
  expect(lireCodeServeur()).toBe('');
  expect(phone.local.has('zuvi.mobile.warehouseId')).toBe(false);
  expect(state()).toMatchObject({ busy: true, result: { ok: true, msg: 'Configuré' } });
  await phone.advance(600);
  expect(reload).toHaveBeenCalledOnce();
});

test('before the sign-in nobody is asked; a refused code leads back to the address', async () => {
  const { search, state, refuse } = await open({ sansSession: true });
  await search('192.168.1.10');
  expect(state().candidate).toMatchObject({ empreinte: FIRST, confirmed: false });
  expect(business.log.requests().some(({ path }) => path.endsWith('/info'))).toBe(false);
  refuse();
  expect(state()).toMatchObject({ candidate: null, formOpen: true, address: '192.168.1.10' });
  expect(state().result?.msg).toMatch(/^N'appariez pas ce téléphone/);
});

test('a forgotten Wi-Fi is not set up again by itself, and no longer the only road', async () => {
  const { forget, wifiLocalConfigure, lireChemin, ecrireChemin } = await open();
  ecrireChemin('wifi');
  forget();
  expect([wifiLocalConfigure(), lireChemin()]).toEqual([false, 'auto']);
  const { refreshNetworkInfo } = await import('../link/networkInfo');
  await refreshNetworkInfo(true);
  expect(wifiLocalConfigure()).toBe(false);
});
