import { gzipSync } from 'node:zlib';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { LanCall, LanResult } from '../../dev-server/bridges';
import { answered, createWifiPhone, failed, OTHER_CERTIFICATE, present, wifiConfig } from '../../tests/support/wifi';
import { chooseRoute, type RouteFacts, type RouteOptions } from './choisirChemin';

describe('the route of a request', () => {
  const view: RouteFacts = {
    etat: 'injoignable',
    okRecent: false,
    contactRecent: true,
    sondeEnCours: false,
    relaiPossible: true,
    relaiEnDifficulte: false,
  };

  test.each<[string, Partial<RouteFacts>, ReturnType<typeof chooseRoute>]>([
    ['confirmed a moment ago', { etat: 'ok', okRecent: true, contactRecent: false, sondeEnCours: true }, 'wifi'],
    ['not known yet', { etat: 'inconnu' }, 'sonder'],
    ['nothing heard for long', { etat: 'empreinte', contactRecent: false }, 'sonder'],
    ['a probe is under way', { sondeEnCours: true }, 'sonder'],
    ['the awaited probe found it', { probeResult: 'ok', contactRecent: false }, 'wifi'],
    ['the awaited probe found nothing', { probeResult: 'injoignable', contactRecent: false }, 'relai'],
    ['one missed check', { etat: 'ok' }, 'relai'],
    ['unreachable', {}, 'relai'],
    ['unreachable, and the relay too', { relaiEnDifficulte: true }, 'wifi'],
    ['refused, and the relay in trouble', { etat: 'desactive', relaiEnDifficulte: true }, 'relai'],
    ['unreachable without a relay', { relaiPossible: false }, 'wifi'],
    ['refused without a relay', { etat: 'pas_de_wifi', relaiPossible: false }, 'aucune'],
  ])('%s', (_, changes, route) => expect(chooseRoute({ ...view, ...changes })).toBe(route));
});

let phone: ReturnType<typeof createWifiPhone>['phone'];
let wifi: ReturnType<typeof createWifiPhone>['wifi'];
let link: Awaited<ReturnType<typeof load>>;
/** What the relay does when it is opened, and with a request: an error fails, anything else is the answer's body. */
let relay: { connect: Error | null; request: unknown };
let connect: ReturnType<typeof spyRelay>['connect'];
let request: ReturnType<typeof spyRelay>['request'];

async function start(options: Parameters<typeof createWifiPhone>[0] = {}) {
  ({ phone, wifi } = createWifiPhone(options));
  vi.resetModules();
  (await import('./platform')).installPlatform(phone.platform);
  link = await load();
  relay = { connect: null, request: 'relay' };
  ({ connect, request } = spyRelay());
}

async function load() {
  return {
    ...(await import('./choisirChemin')),
    ...(await import('./wifi/etatWifi')),
    ...(await import('./wifi/wifiCertificates')),
    ...(await import('./wifi/wifiLocal')),
    ...(await import('./wifi/wifiTexts')),
    ...(await import('./relay/relayRoom')),
    ...(await import('./relay/relay')),
  };
}

function spyRelay() {
  return {
    connect: vi.spyOn(link.relay, 'connect').mockImplementation(async () => {
      if (relay.connect) throw relay.connect;
      return {} as never;
    }),
    request: vi.spyOn(link.relay, 'request').mockImplementation(async () => {
      if (relay.request instanceof Error) throw relay.request;
      return { status: 200, body: relay.request, headers: {} };
    }),
  };
}

beforeEach(() => start());

/** The Wi-Fi as probes find it, and what it does with a request. */
const network = (ping: LanResult, door?: (call: LanCall) => LanResult) => {
  wifi.answer = (call) => (call.path === '/api/_lan/request' ? (door?.(call) ?? byWifi(call)) : ping);
};
const byWifi = ({ body }: LanCall, answer: object = { status: 200, body: 'wifi' }) =>
  answered({ type: 'response', requestId: JSON.parse(body!).requestId, ...answer });
const unreachable = failed('INJOIGNABLE');

const write: RouteOptions = { ecriture: true, sansRenvoi: true };
const signIn: RouteOptions = { sansRenvoi: true };
const send = (options: RouteOptions = {}, method = 'POST', path = '/api/x') =>
  link.choisirChemin(method, path, { a: 1 }, { 'X-Pairing-Token': 'p' }, options);

/** The answer's body, or the facts of the failure. */
const outcome = (sent: Promise<{ body: unknown }>) =>
  sent.then(
    ({ body }) => body,
    ({ name, message, envoye, chemin, code }) => ({ name, message, envoye, chemin, code }),
  );

test('over the Wi-Fi travels the envelope that the relay carries, and its answer keeps the Wi-Fi confirmed', async () => {
  const body = gzipSync(JSON.stringify([1, 2])).toString('base64');
  network(present, (call) => byWifi(call, { status: 409, headers: { a: 'b' }, body, bodyEncoding: 'gzip-b64' }));
  expect(await send(write)).toEqual({ status: 409, headers: { a: 'b' }, body: [1, 2], chemin: 'wifi' });
  const call = wifi.calls.at(-1)!;
  expect(call).toMatchObject({
    host: '192.168.1.10',
    method: 'POST',
    headers: { 'X-Pairing-Token': 'p', 'X-Machine-Id': 'b'.repeat(32) },
    connectTimeoutMs: 4000,
    timeoutMs: 75_000,
  });
  expect(JSON.parse(call.body!)).toMatchObject({ type: 'request', method: 'POST', path: '/api/x', body: { a: 1 } });

  const before = wifi.calls.length;
  phone.jump(20_000);
  await send(write);
  expect(wifi.calls).toHaveLength(before + 1);
  expect(connect).not.toHaveBeenCalled();
});

test('an unchanged list does not travel twice, and stays the very same object', async () => {
  network(present, (call) => byWifi(call, { status: 200, headers: { etag: 'v1' }, body: ['client'] }));
  const first = await send({}, 'GET', '/api/clients');
  network(present, (call) => {
    const unchanged = JSON.parse(call.body!).headers['If-None-Match'] === 'v1';
    return byWifi(call, unchanged ? { status: 304, body: null } : { status: 500 });
  });
  const second = await send({}, 'GET', '/api/clients');
  expect(second).toMatchObject({ status: 200, chemin: 'wifi' });
  expect(second.body).toBe(first.body);
});

describe('a request whose Wi-Fi fails, with a relay that may serve', () => {
  const lost = failed('DELAI', true);
  const relaySilent = new Error('Délai de connexion dépassé');
  const relayFull = new Error('Trop d’appareils');

  test.each<[string, RouteOptions, LanResult, Partial<typeof relay>, unknown]>([
    ['a read goes by the relay, sent or not', {}, lost, {}, 'relay'],
    ['a write that never left does too', write, unreachable, {}, 'relay'],
    ['a write that may have arrived does not', write, lost, {}, { envoye: true, chemin: 'wifi', code: 'DELAI' }],
    ['nor does a sign-in', signIn, lost, {}, { envoye: true, chemin: 'wifi', code: 'DELAI' }],
    [
      'a relay that only could not connect leaves the Wi-Fi’s reason',
      write,
      unreachable,
      { connect: relaySilent },
      { envoye: false, chemin: null, code: 'INJOIGNABLE' },
    ],
    [
      'a relay that says why is heard',
      write,
      unreachable,
      { connect: relayFull },
      { message: 'Trop d’appareils', envoye: false, chemin: 'internet', code: 'RELAI_CONNEXION' },
    ],
    [
      'a write that the relay may have delivered stays in doubt',
      write,
      unreachable,
      { request: new Error('Connexion relay fermée') },
      { message: 'Connexion relay fermée', envoye: true, chemin: 'internet', code: 'RELAI' },
    ],
  ])('%s', async (_, options, door, relayDoes, expected) => {
    network(present, () => door);
    Object.assign(relay, relayDoes);
    const result = await outcome(send(options));
    if (typeof expected === 'object') expect(result).toMatchObject({ name: 'ErreurLiaison', ...expected });
    else expect(result).toBe(expected);
    expect(wifi.calls.filter(({ path }) => path === '/api/_lan/request')).toHaveLength(1);
    expect(request.mock.calls.length).toBeLessThanOrEqual(1);
  });
});

describe('a request for the relay', () => {
  test('that does not open goes by the Wi-Fi, a write too', async () => {
    network(unreachable);
    relay.connect = new Error('Erreur WebSocket');
    expect(await outcome(send(write))).toBe('wifi');
    expect(link.relaiEnDifficulte()).toBe(true);
    expect(request).not.toHaveBeenCalled();
  });

  test('that opens and fails is not sent again, and is known not to be recorded when it never left', async () => {
    network(unreachable);
    relay.request = new Error('Délai de requête dépassé');
    expect(await outcome(send())).toMatchObject({ envoye: true, code: 'RELAI' });
    relay.request = new link.UnsentError('Connexion relay fermée');
    expect(await outcome(send(write))).toMatchObject({ envoye: false, chemin: 'internet', code: 'RELAI' });
    expect(wifi.calls.filter(({ path }) => path === '/api/_lan/request')).toHaveLength(0);
  });

  test.each([
    ['Erreur WebSocket', failed('EMPREINTE_DIFFERENTE', false, OTHER_CERTIFICATE), 'EMPREINTE_DIFFERENTE'],
    ['Code serveur introuvable', failed('EMPREINTE_DIFFERENTE', false, OTHER_CERTIFICATE), 'EMPREINTE_DIFFERENTE'],
    ['Erreur WebSocket', failed('PAS_DE_WIFI'), 'PAS_DE_WIFI'],
    ['Code serveur introuvable', failed('PAS_DE_WIFI'), 'RELAI_CONNEXION'],
  ])('that fails with "%s" while the Wi-Fi is blocked: %o', async (text, ping, code) => {
    network(ping);
    relay.connect = new Error(text);
    const message = code === 'RELAI_CONNEXION' ? text : link.messageErreurWifi(code);
    expect(await outcome(send(write))).toMatchObject({ message, envoye: false, code });
  });
});

test('without a Wi-Fi set up, the relay carries everything but what must stay on the Wi-Fi', async () => {
  await start({ config: null });
  expect(await outcome(send(write))).toBe('relay');
  expect(await outcome(send({ wifiSeulement: true }))).toMatchObject({
    message: link.msgWifiSeulInjoignable,
    code: 'WIFI_INUTILISABLE',
  });
  delete phone.bridges.ZuviLan;
  expect(await outcome(send({ wifiSeulement: true }))).toMatchObject({ message: link.msgMettreAJourApp });
  link.ecrireChemin('wifi');
  expect(await outcome(send())).toMatchObject({ envoye: false, chemin: null, code: 'WIFI_INUTILISABLE' });
  expect(request).toHaveBeenCalledTimes(1);
});

test('without a relay, the Wi-Fi’s own reason is told', async () => {
  await start({ code: '' });
  network(failed('PAS_DE_WIFI'));
  expect(await outcome(send())).toMatchObject({ message: link.msgPasDeWifi, chemin: null, code: 'PAS_DE_WIFI' });
  phone.jump(11_000);
  network(unreachable, () => failed('PORT_FERME'));
  expect(await outcome(send())).toMatchObject({ message: link.msgPortFerme, chemin: 'wifi', code: 'PORT_FERME' });
  phone.jump(11_000);
  network(present, () => failed('TROP_GROS', true));
  expect(await outcome(send())).toMatchObject({ envoye: true, chemin: 'wifi', code: 'TROP_GROS' });
});

test.each<[string, LanResult | ((call: LanCall) => LanResult), unknown]>([
  [
    'a withdrawn pairing is an answer',
    answered({ error: ' Invalid pairing token' }, 401),
    { error: ' Invalid pairing token' },
  ],
  ['phones refused', answered({ code: 'LAN_HTTPS_SEUL' }, 403), { code: 'LAN_HTTPS_SEUL', envoye: false }],
  ['stand-alone', answered({ error: 'Access denied: standalone mode' }, 403), { code: 'MODE_AUTONOME', envoye: false }],
  ['too many', answered({ error: 'Patientez' }, 429), { message: 'Patientez', code: 'REFUS_PORTE', envoye: false }],
  ['a refusal', answered('no', 400), { message: 'Erreur du serveur (code 400)', code: 'REFUS_PORTE', envoye: false }],
  ['a breakdown', answered('{}', 502), { message: 'Erreur du serveur (code 502)', code: 'ERREUR_PORTE', envoye: true }],
  [
    'the answer to another request',
    answered({ type: 'response', requestId: 'x', status: 200 }),
    { code: 'TRAME_ILLISIBLE', envoye: true },
  ],
  [
    'a spoilt body',
    (call) => byWifi(call, { status: 200, body: '?', bodyEncoding: 'gzip-b64' }),
    { code: 'TRAME_ILLISIBLE', envoye: true },
  ],
])('the server computer’s door: %s', async (_, door, expected) => {
  await start({ code: '' });
  network(present, typeof door === 'function' ? door : () => door);
  expect(await outcome(send(write))).toMatchObject(expected as object);
});

test('a certificate known as another device’s is named as such', async () => {
  await start({ code: '' });
  network(present, () => failed('EMPREINTE_DIFFERENTE', false, OTHER_CERTIFICATE));
  link.retenirEmpreintesEtrangeres(wifiConfig().empreinte, [OTHER_CERTIFICATE]);
  expect(await outcome(send(write))).toMatchObject({ message: link.msgAutreAppareil, code: 'AUTRE_APPAREIL' });
  expect(link.etatWifi()).toBe('injoignable');
});
