import { expect, test, vi } from 'vitest';
import {
  answered,
  CERTIFICATE,
  createWifiPhone,
  failed,
  OTHER_CERTIFICATE,
  present,
  wifiConfig,
} from '../../tests/support/wifi';

async function start(options: Parameters<typeof createWifiPhone>[0] = { config: null, code: '' }) {
  const { phone, wifi } = createWifiPhone(options);
  phone.local.delete('zuvi.mobile.pairingToken');
  vi.resetModules();
  (await import('../link/platform')).installPlatform(phone.platform);
  return { phone, wifi, ...(await import('./appairageWifi')), ...(await import('../link/wifi/etatWifi')) };
}

const SERVER = { host: '192.168.1.10', port: 3443, empreinte: CERTIFICATE };
const TOKEN = 'e'.repeat(64);
const paired = answered({ success: true, token: TOKEN });

test('an address is asked who answers there, before anything is trusted', async () => {
  const { wifi, sonderServeurWifi } = await start();
  // The port that the server computer shows for its own stations is not the phones'.
  const found = { ok: true, ...SERVER, code: expect.stringMatching(/^\d{4} \d{4} \d{4}$/) };
  expect(await sonderServeurWifi(' https://192.168.1.10:3001/ ')).toEqual(found);
  expect(await sonderServeurWifi({ host: '192.168.1.10', port: 3443 })).toEqual(found);

  const calls = wifi.calls.length;
  expect(await sonderServeurWifi('8.8.8.8')).toMatchObject({
    ok: false,
    erreur: expect.stringMatching(/^Cette adresse est une adresse/),
  });
  expect(wifi.calls).toHaveLength(calls);
});

test.each([
  ['another device', answered('<html>'), /^Poste serveur introuvable à cette adresse/],
  ['a forbidden page', answered({ error: 'Forbidden' }, 403), /^Poste serveur introuvable à cette adresse/],
  ['a server on its own', answered({ error: 'Access denied: Standalone mode' }, 403), /^Sur le poste serveur, activez/],
  ['another mode', answered({ mode: 'client' }), /^Le poste serveur n’est pas en mode réseau/],
  ['an old server', answered({ mode: 'server' }), /^Mettez ZUVI à jour sur le poste serveur/],
  ['phones switched off', answered({ mode: 'server', lanMobileEnabled: false }), /^Sur le poste serveur, activez/],
  ['a closed port', failed('PORT_FERME'), /^Le poste serveur ne reçoit pas les téléphones/],
])('%s is told in words', async (_, answer, error) => {
  const { wifi, sonderServeurWifi } = await start();
  wifi.answer = () => answer;
  expect(await sonderServeurWifi('192.168.1.10')).toEqual({ ok: false, erreur: expect.stringMatching(error) });
});

test('the phone pairs with exactly the certificate that the user compared', async () => {
  const { phone, wifi, appairerWifi, etatWifi } = await start();
  phone.local.set('zuvi.mobile.chemin', 'internet');
  wifi.answer = () => paired;
  await appairerWifi(SERVER, ' 012345');

  const [{ body, ...call }] = wifi.calls as [(typeof wifi.calls)[0]];
  expect(call).toMatchObject({ ...SERVER, method: 'POST', path: '/api/_network/pair' });
  const machineId = phone.local.get('zuvi.mobile.machineId');
  const sent = { machineId, pin: ' 012345', clientName: 'ZUVI Mobile', modele: 'SM-A107F' };
  expect(JSON.parse(body!)).toEqual(sent);
  expect(phone.local.get('zuvi.mobile.pairingToken')).toBe(TOKEN);
  expect(phone.local.has('zuvi.mobile.chemin')).toBe(false);
  expect(etatWifi()).toBe('ok');
});

test.each([
  [
    'a wrong PIN',
    answered({ error: 'Invalid PIN' }, 401),
    { envoye: true, message: expect.stringMatching(/^Code PIN incorrect/) },
  ],
  ['no token', answered({ success: true, token: '' }), { envoye: true, message: 'Erreur du serveur (code 200)' }],
  [
    'another certificate',
    failed('EMPREINTE_DIFFERENTE', false, OTHER_CERTIFICATE),
    {
      code: 'EMPREINTE_DIFFERENTE',
      envoye: false,
      message: expect.stringMatching(/vérifiez le nouveau code de contrôle\.$/),
    },
  ],
  [
    'a lost answer',
    failed('COUPE', true),
    { code: 'COUPE', envoye: true, message: expect.stringMatching(/^Liaison Wi-Fi coupée/) },
  ],
])('%s leaves the phone as it was', async (_, answer, failure) => {
  const { phone, wifi, appairerWifi } = await start({ config: wifiConfig(), code: 'ERP-ABCDE-23456' });
  wifi.answer = () => answer;
  const before = [...phone.local];
  await expect(appairerWifi(SERVER, '012345')).rejects.toMatchObject({ name: 'ErreurAppairageWifi', ...failure });
  expect([...phone.local]).toEqual(before);
});

test('the server code stays only beside the server computer that it is known to lead to', async () => {
  const known = wifiConfig({ adresses: ['10.0.0.2', SERVER.host], source: 'serveur' });
  const anew = { ...wifiConfig(), adresses: [SERVER.host], adresse: SERVER.host };
  const cases = [
    { config: known, keeps: true, becomes: { ...known, adresse: SERVER.host } },
    {
      config: { ...known, source: 'saisie' as const },
      keeps: false,
      becomes: { ...known, source: 'saisie', adresse: SERVER.host },
    },
    { config: { ...known, empreinte: OTHER_CERTIFICATE }, keeps: false, becomes: anew },
    { config: { ...known, empreinte: OTHER_CERTIFICATE }, memePoste: true, keeps: true, becomes: anew },
    { config: { ...known, port: 4443 }, keeps: true, becomes: anew },
    { config: null, keeps: false, becomes: anew },
  ];
  for (const { config, memePoste, keeps, becomes } of cases) {
    const { phone, wifi, appairerWifi } = await start({ config, code: 'ERP-ABCDE-23456' });
    wifi.answer = ({ path }) => (path.endsWith('/pair') ? paired : present);
    await appairerWifi(SERVER, '012345', { memePoste });
    expect(phone.local.has('zuvi.mobile.roomCode')).toBe(keeps);
    expect(JSON.parse(phone.local.get('zuvi.mobile.wifiLocal')!)).toEqual({ ...becomes, majLe: phone.now() });
  }
});
