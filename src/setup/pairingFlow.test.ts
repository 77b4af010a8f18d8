import { afterEach, expect, test, vi } from 'vitest';
import { type Business, createBusiness } from '../../dev-server/core';
import { connectBridge, connectPhone } from '../../tests/support/business';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { wifiConfig } from '../../tests/support/wifi';
import type { Step } from './pairingFlow';

const PIN = '135791';
const onConfigured = vi.fn();
const reload = vi.fn();
let phone: TestPhone;
let business: Business;
let stop = () => {};

/** The setup screen of a phone that holds `stored`, in reach of two businesses. */
async function open(stored: Record<string, string> = {}, { bridge = true } = {}) {
  phone = createPhone({ local: new Map(Object.entries(stored)) });
  const clock = { now: phone.now, after: phone.platform.after };
  business = createBusiness({ clock, secret: PIN });
  const branch = createBusiness({ clock, secret: PIN, room: 'ERP-ZUV2K-ANNEX', fingerprints: ['c3'.repeat(32), ''] });
  branch.levers.addresses = ['192.168.1.20'];
  connectPhone(phone, business, branch);
  if (bridge) connectBridge(phone, business, branch);

  onConfigured.mockClear();
  reload.mockClear();
  vi.stubGlobal('window', { location: { hash: '', reload } });
  vi.resetModules();
  (await import('../link/platform')).installPlatform(phone.platform);
  stop = (await import('../link/startLink')).startLink();
  const { openPairingFlow, shownStep } = await import('./pairingFlow');
  const flow = openPairingFlow(onConfigured);
  const step = () => shownStep(flow.state.read());
  return {
    ...flow,
    step,
    state: flow.state.read,
    message: () => flow.state.read().result?.msg,
    /** Types a text on the step that shows and sends it; the clock moves as little as the answer needs. */
    async send(text: string) {
      flow.type(step(), text);
      void flow.submit();
      await phone.advance(10);
    },
  };
}

afterEach(() => {
  stop();
  vi.unstubAllGlobals();
});

const WITHDRAWN = { 'zuvi.mobile.logoutReason': 'pairingRevoked' };
const knownWifi = (changes = {}) => ({
  'zuvi.mobile.wifiLocal': JSON.stringify(wifiConfig({ empreinte: 'a1'.repeat(32), ...changes })),
});

test('by Internet: the server code, then the PIN, each step staying until its success was seen', async () => {
  const { step, state, message, send } = await open({ 'zuvi.mobile.chemin': 'wifi', ...knownWifi() });
  await send('ERP-ZUV2K-DEM35');
  expect(phone.local.has('zuvi.mobile.chemin')).toBe(false);
  expect([step(), message(), state().busy]).toEqual(['roomCode', 'Serveur trouvé', true]);
  await phone.advance(600);
  expect([step(), message(), state().busy]).toEqual(['pin', undefined, false]);

  await send('000000');
  expect(message()).toMatch(/^Code PIN incorrect/);
  await send(PIN);
  expect([step(), message()]).toEqual(['pin', 'Téléphone appairé']);
  // A second press while the success shows.
  await send(PIN);
  expect(business.log.requests().filter(({ path }) => path.endsWith('/pair'))).toHaveLength(2);
  expect(onConfigured).not.toHaveBeenCalled();
  await phone.advance(600);
  expect(phone.local.get('zuvi.mobile.pairingToken')).toMatch(/^[0-9a-f]{64}$/);
  expect(phone.local.has('zuvi.mobile.wifiLocal')).toBe(false);
});

test('a server code that nobody answers to does not replace the one that works', async () => {
  const { message, send, state } = await open({ 'zuvi.mobile.roomCode': 'ERP-ZUV2K-DEM35' });
  expect(state().texts.roomCode).toBe('ERP-ZUV2K-DEM35');
  await send('ERP-ZUV2K-DEM3');
  expect(message()).toMatch(/^Code serveur invalide/);
  expect(phone.local.get('zuvi.mobile.roomCode')).toBe('ERP-ZUV2K-DEM35');
});

test('over the Wi-Fi: the address, then the control code and the PIN; a step back forgets both', async () => {
  const { step, state, message, send, chooseRoute, goBack, refuseCode } = await open();
  chooseRoute('wifi');
  await send('192.168.1.99');
  expect([step(), message()]).toEqual(['adresse', expect.stringMatching(/^Poste serveur introuvable/)]);

  await send('192.168.1.10');
  expect([step(), state().candidate?.code]).toEqual(['code', expect.stringMatching(/^[\d ]{14}$/)]);
  await send('000000');
  expect([step(), message()]).toEqual(['code', expect.stringMatching(/^Code PIN incorrect/)]);
  goBack();
  expect(state()).toMatchObject({ wifiStep: 'adresse', candidate: null, result: null, texts: { code: '' } });

  await send('192.168.1.10');
  await refuseCode();
  expect([step(), message()]).toEqual(['adresse', expect.stringMatching(/^N'appariez pas ce téléphone/)]);
  await send('192.168.1.10');
  await send(PIN);
  await phone.advance(600);
  expect(onConfigured).toHaveBeenCalledOnce();
  expect(reload).not.toHaveBeenCalled();
});

test('an answer that comes late does not show on another step', async () => {
  const { chooseRoute, state, step, type, submit } = await open();
  chooseRoute('wifi');
  type('adresse', '192.168.1.99');
  const search = submit();
  chooseRoute('internet');
  await search;
  expect(state().result?.step).toBe('adresse');
  expect(step()).toBe('roomCode');
});

test.each<[string, Record<string, string>, { bridge?: boolean }, Step, string | undefined]>([
  [
    'the PIN when the Internet leads to the server',
    { 'zuvi.mobile.roomCode': 'ERP-ZUV2K-DEM35', ...knownWifi() },
    {},
    'pin',
    undefined,
  ],
  ['the server code without any', {}, {}, 'roomCode', undefined],
  ['the control code when only the Wi-Fi leads there', knownWifi({ port: 4443 }), {}, 'code', '192.168.1.10:4443'],
  [
    'the control code when the user wants the Wi-Fi only',
    {
      'zuvi.mobile.roomCode': 'ERP-ZUV2K-DEM35',
      'zuvi.mobile.chemin': 'wifi',
      ...knownWifi({ adresse: '192.168.1.11' }),
    },
    {},
    'code',
    '192.168.1.11',
  ],
  ['the server code on a phone that lost its bridge', knownWifi(), { bridge: false }, 'roomCode', undefined],
])('a withdrawn pairing asks for %s', async (_, stored, options, first, address = '') => {
  const { step, state, withdrawalNotice } = await open({ ...WITHDRAWN, ...stored }, options);
  expect(step()).toBe(first);
  expect(state().texts.adresse).toBe(address);
  expect(withdrawalNotice[first]).toBe(first !== 'roomCode');
});

test('a kept address whose server changed its certificate shows the new code before any PIN goes out', async () => {
  const { step, state, message, send, refuseCode } = await open({ ...WITHDRAWN, ...knownWifi() });
  business.levers.certificate = 1;
  await send(PIN);
  expect(state()).toMatchObject({
    busy: false,
    candidate: { empreinte: 'b2'.repeat(32), source: 'probe' },
    texts: { code: '' },
  });
  expect([step(), message()]).toEqual(['code', expect.stringMatching(/^Le certificat du poste serveur a changé/)]);
  expect(business.log.requests().some(({ path }) => path.endsWith('/pair'))).toBe(false);

  await refuseCode();
  expect([step(), message()]).toEqual(['adresse', expect.stringMatching(/^N'appariez pas ce téléphone/)]);
});

test('a kept address that leads nowhere can be replaced', async () => {
  const { step, state, message, send } = await open({ ...WITHDRAWN, ...knownWifi({ adresses: ['192.168.1.99'] }) });
  await send(PIN);
  expect([step(), message()]).toEqual(['adresse', expect.stringMatching(/^Poste serveur introuvable/)]);
  expect(state().texts.adresse).toBe('192.168.1.99');
});

test.each([
  ['the same server code', { 'zuvi.mobile.roomCode': 'ERP-ZUV2K-DEM35' }, 'ERP-ZUV2K-DEM35', false],
  ['another server code', { 'zuvi.mobile.roomCode': 'ERP-ZUV2K-DEM35' }, 'ERP-ZUV2K-ANNEX', true],
  ['the same certificate', knownWifi(), '192.168.1.10', false],
  ['another certificate', knownWifi(), '192.168.1.20', true],
])(
  'after a pairing with %s the page keeps its lists only for the same business',
  async (_, stored, target, restarts) => {
    const { send, chooseRoute } = await open({ ...stored, 'zuvi.mobile.lastWarehouse': '{}' });
    if (target.startsWith('192')) chooseRoute('wifi');
    await send(target);
    await phone.advance(600);
    await send(PIN);
    await phone.advance(600);
    expect(phone.local.has('zuvi.mobile.pairingToken')).toBe(true);
    // The same id may name another warehouse there.
    expect(phone.local.has('zuvi.mobile.lastWarehouse')).toBe(false);
    expect([reload.mock.calls.length, onConfigured.mock.calls.length]).toEqual(restarts ? [1, 0] : [0, 1]);
  },
);
