import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { CERTIFICATE, createWifiPhone, failed, OTHER_CERTIFICATE, wifiConfig } from '../../tests/support/wifi';

let phone: ReturnType<typeof createWifiPhone>['phone'];
let wifi: ReturnType<typeof createWifiPhone>['wifi'];
let link: Awaited<ReturnType<typeof load>>;
/** The server computer's answers by path; an error fails. */
let server: Record<string, unknown>;
const apiRequest = vi.fn(async (path: string) => {
  if (server[path] instanceof Error) throw server[path];
  return server[path];
});

const INFO = {
  lanMobileEnabled: true,
  lanHttpsEtat: 'actif',
  lanTlsSha256: CERTIFICATE.toUpperCase().replace(/..(?=.)/g, '$&:'),
  lanHttpsPort: 3443,
  ips: ['192.168.1.10'],
};

async function start(options: Parameters<typeof createWifiPhone>[0] = {}) {
  ({ phone, wifi } = createWifiPhone(options));
  server = { '/_network/info': INFO, '/_network/relay-status': {} };
  apiRequest.mockClear();
  vi.resetModules();
  vi.doMock('./apiRequest', () => ({ apiRequest }));
  (await import('./platform')).installPlatform(phone.platform);
  link = await load();
}

async function load() {
  return {
    ...(await import('./networkInfo')),
    ...(await import('./wifi/etatWifi')),
    ...(await import('./wifi/wifiProbes')),
    ...(await import('./wifi/wifiCertificates')),
    ...(await import('./wifi/wifiLocal')),
    ...(await import('./wifi/wifiTexts')),
    ...(await import('./relay/relay')),
  };
}

beforeEach(() => start());
afterEach(() => vi.doUnmock('./apiRequest'));

describe('what the server computer says of its Wi-Fi', () => {
  test('sets the phone up: its private addresses, each once, eight at the most', async () => {
    await start({ config: null });
    const privates = Array.from({ length: 9 }, (_, i) => `10.0.0.${i + 1}`);
    link.appliquerInfoReseau({ ...INFO, ips: ['8.8.8.8', '10.0.0.1', ...privates] });
    const config = { v: 1, port: 3443, empreinte: CERTIFICATE, source: 'serveur', majLe: phone.now() };
    expect(link.lireWifiLocal()).toEqual({ ...config, adresses: privates.slice(0, 8), adresse: null });
    await phone.settle();
    expect(link.etatWifi()).toBe('ok');

    // The address in use is the ninth: it stays, in front.
    link.enregistrerWifiLocal(wifiConfig({ adresse: '10.0.0.9' }));
    link.appliquerInfoReseau({ ...INFO, ips: privates });
    const adresses = ['10.0.0.9', ...privates.slice(0, 7)];
    expect(link.lireWifiLocal()).toEqual({ ...config, adresses, adresse: '10.0.0.9' });
  });

  test('does not set up again what the user forgot, until the certificate is another one', () => {
    link.oublierWifiLocal({ parLaPersonne: true });
    link.appliquerInfoReseau(INFO);
    expect(link.lireWifiLocal()).toBeNull();
    link.appliquerInfoReseau({ ...INFO, lanTlsSha256: OTHER_CERTIFICATE });
    expect([link.lireWifiLocal()?.empreinte, link.readForgottenWifi()]).toEqual([OTHER_CERTIFICATE, null]);
  });

  test('settles a doubt about a certificate', async () => {
    wifi.answer = () => failed('EMPREINTE_DIFFERENTE', false, OTHER_CERTIFICATE);
    await link.sonderAdresses('declencheur');
    expect(link.etatWifi()).toBe('empreinte');
    // Its own has not changed: another device answers at its address.
    link.appliquerInfoReseau(INFO);
    expect([link.etatWifi(), link.codeErreurWifi()]).toEqual(['injoignable', 'AUTRE_APPAREIL']);
    await phone.settle();
    expect(link.diagnosticWifi()).toEqual({ texte: link.msgAutreAppareil, ailleurs: true });
    // It has a new one: everything is found out anew.
    link.appliquerInfoReseau({ ...INFO, lanTlsSha256: OTHER_CERTIFICATE });
    expect([link.etatWifi(), link.lireWifiLocal()?.empreinte]).toEqual(['inconnu', OTHER_CERTIFICATE]);
  });

  test.each([
    [{ lanMobileEnabled: false }, 'desactive', 'msgTelephonesWifiDesactives'],
    [{ lanMobileEnabled: undefined }, 'desactive', 'msgServeurAncien'],
    [{ lanHttpsEtat: 'arrete' }, 'inconnu', 'msgPortFerme'],
    [{ lanHttpsPort: 0 }, 'inconnu', 'msgWifiNotSetUp'],
    [{ ips: ['8.8.8.8'] }, 'inconnu', 'msgWifiNotSetUp'],
  ] as const)(
    '%o: the state of a phone that is set up, the diagnostic of one that is not',
    async (changes, state, text) => {
      link.appliquerInfoReseau({ ...INFO, ...changes });
      expect([link.etatWifi(), link.lireWifiLocal()]).toEqual([state, wifiConfig()]);
      await start({ config: null });
      link.appliquerInfoReseau({ ...INFO, ...changes });
      expect([link.etatWifi(), link.lireWifiLocal()]).toEqual(['inconnu', null]);
      expect(link.diagnosticWifi()).toEqual({ texte: link[text], ailleurs: false });
    },
  );

  test('judges a certificate met at a typed address', () => {
    expect(link.verifierEmpreinte(null, OTHER_CERTIFICATE)).toBe(true);
    expect(link.verifierEmpreinte(INFO, CERTIFICATE)).toBe(true);
    expect(link.verifierEmpreinte(INFO, OTHER_CERTIFICATE)).toBe(false);
    expect(link.estEmpreinteEtrangere(CERTIFICATE, OTHER_CERTIFICATE)).toBe(true);
  });
});

describe('asking the server computer', () => {
  const asked = (path = '/_network/info') => apiRequest.mock.calls.filter(([one]) => one === path).length;

  test('once in ten minutes, at once when forced or after a failure, never twice at a time', async () => {
    await Promise.all([link.refreshNetworkInfo(), link.refreshNetworkInfo(true)]);
    await link.refreshNetworkInfo();
    expect(asked()).toBe(1);
    server['/_network/info'] = new Error('lost');
    await link.refreshNetworkInfo(true);
    await link.refreshNetworkInfo();
    expect(asked()).toBe(3);
    server['/_network/info'] = INFO;
    await link.refreshNetworkInfo();
    phone.jump(600_000);
    await link.refreshNetworkInfo();
    expect(asked()).toBe(5);
  });

  test('an answer that arrives after the phone was paired anew changes nothing, and holds nothing up', async () => {
    let answer = (_: unknown) => {};
    server['/_network/info'] = new Promise((resolve) => {
      answer = resolve;
    });
    const late = link.refreshNetworkInfo();
    phone.local.set('zuvi.mobile.pairingToken', 'e'.repeat(64));
    server['/_network/info'] = { ...INFO, lanHttpsPort: 3444 };
    await link.refreshNetworkInfo(true);
    answer({ ...INFO, lanHttpsPort: 1 });
    await late;
    expect(link.lireWifiLocal()?.port).toBe(3444);
  });

  test('as soon as a certificate raises a doubt that the relay can settle', () => {
    const stop = link.watchNetworkInfo();
    link.noterEchecWifi('EMPREINTE_DIFFERENTE');
    link.reglerChemin('wifi');
    expect(asked()).toBe(1);
    stop();
  });

  test.each([
    ['learnt for the first time', '', { roomCode: ' erp-fghjk-23456 ', connected: true }, 'ERP-FGHJK-23456'],
    ['of a server computer without Internet', '', { roomCode: 'ERP-FGHJK-23456', connected: false }, ''],
    ['changed', 'ERP-ABCDE-23456', { roomCode: 'ERP-FGHJK-23456' }, 'ERP-FGHJK-23456'],
    ['malformed', 'ERP-ABCDE-23456', { roomCode: 'ERP-0000-1111', connected: true }, 'ERP-ABCDE-23456'],
  ])('on the Wi-Fi, a server code %s', async (_, code, status, expected) => {
    await start({ code });
    link.marquerWifiOk();
    server['/_network/relay-status'] = status;
    // A request still waits for its answer in the old room.
    const waiting = vi.spyOn(link.relay, 'awaitsAnswer').mockReturnValue(true);
    await link.refreshNetworkInfo();
    expect(link.lireCodeServeur()).toBe(code);
    waiting.mockReturnValue(false);
    await link.refreshNetworkInfo(true);
    expect([link.lireCodeServeur(), link.relay.getRoomCode()]).toEqual([expected, expected]);
  });
});

test('the diagnostic tells a closed port from another network', async () => {
  expect(link.diagnosticWifi()).toBeNull();
  wifi.answer = () => failed('PORT_FERME');
  await link.sonderAdresses('declencheur');
  expect(link.diagnosticWifi()).toEqual({ texte: link.msgPortFerme, ailleurs: false });
  link.appliquerInfoReseau(INFO);
  await phone.settle();
  expect(link.diagnosticWifi()).toEqual({ texte: link.msgAdresseIntrouvable, ailleurs: true });
  link.ecrireChemin('internet');
  expect(link.diagnosticWifi()?.texte).toBe(link.msgInternetOnly);
  delete phone.bridges.ZuviLan;
  expect(link.diagnosticWifi()).toBeNull();
});
