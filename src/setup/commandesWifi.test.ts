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
  (await import('../link/plateforme')).installerPlateforme(phone.plateforme);
  const { pairPhone, login } = await import('../link/compte');
  const link = {
    ...(await import('../link/relais')),
    ...(await import('../link/wifiLocal')),
    ...(await import('../link/etatWifi')),
  };
  stop = (await import('../link/demarrage')).demarrerLien();
  link.enregistrerCodeServeur(business.room);
  await pairPhone(PIN);
  if (!sansSession) await login('admin', PIN);
  await phone.advance(100);

  const { creerCommandesWifi } = await import('./commandesWifi');
  const commandes = creerCommandesWifi({ sansSession, apresChangement });
  return {
    ...link,
    ...commandes,
    state: commandes.etat.lire,
    async search(adresse: string) {
      commandes.ouvrir();
      commandes.etat.changer({ adresse });
      const done = commandes.chercher();
      await phone.advance(10);
      return done;
    },
    async pair() {
      commandes.etat.changer({ pin: PIN });
      await commandes.accepter();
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
  expect(state()).toMatchObject({ formulaire: false, candidat: null, resultat: { ok: true, msg: 'Configuré' } });
  await phone.settle();
  expect(apresChangement).toHaveBeenCalledTimes(2);
});

test('a search that the user gave up finds nothing for him any more', async () => {
  const { search, annuler, state, lireWifiLocal } = await open();
  const before = lireWifiLocal();
  const done = search('192.168.1.11');
  annuler();
  expect(state().occupe).toBe(false);
  await done;
  expect(lireWifiLocal()).toEqual(before);
  expect(state()).toMatchObject({ formulaire: false, adresse: '', resultat: null });
});

test('a certificate that the server computer calls its own: code and PIN, and the server code stays', async () => {
  const { oublier, search, state, pair, lireWifiLocal, lireCodeServeur } = await open();
  oublier();
  await search('192.168.1.10');
  expect(state().candidat).toMatchObject({ empreinte: FIRST, confirme: true });
  business.levers.refuseNext({ path: '/pair', status: 401, error: 'Invalid PIN' });
  await pair();
  expect(state()).toMatchObject({ candidat: { empreinte: FIRST }, occupe: false, resultat: { ok: false } });
  await pair();
  expect(state()).toMatchObject({ candidat: null, occupe: false, resultat: { ok: true } });
  expect(lireWifiLocal()?.empreinte).toBe(FIRST);
  expect(lireCodeServeur()).toBe(business.room);
  await phone.advance(1000);
  expect(reload).not.toHaveBeenCalled();
});

test('a renewed certificate that the phone has learnt meanwhile needs no PIN', async () => {
  const { verifierNouveauCode, accepter, state } = await open();
  business.levers.certificate = 1;
  await verifierNouveauCode();
  expect(state().candidat?.empreinte).toBe(SECOND);
  await phone.settle();
  await accepter();
  expect(state()).toMatchObject({ candidat: null, resultat: { ok: true, msg: 'Configuré' } });
});

test('a certificate that the server computer does not know belongs to another device', async () => {
  const { search, state, lireWifiLocal } = await open();
  business.levers.changeNextAnswer(({ body }) => ({ body: { ...(body as object), lanTlsSha256: FIRST } }), {
    path: '/_network/info',
  });
  business.levers.certificate = 1;
  await search('192.168.1.10');
  expect(state()).toMatchObject({ candidat: null, occupe: false });
  expect(state().resultat?.msg).toMatch(/^Un autre appareil répond à cette adresse/);
  expect(lireWifiLocal()?.empreinte).toBe(FIRST);
});

test('a server computer that cannot be asked does not hold the user up, and may be another one afterwards', async () => {
  const { oublier, search, state, pair, lireCodeServeur } = await open();
  oublier();
  business.levers.loseNextAnswer({ path: '/_network/info', by: 'silence' });
  void search('192.168.1.10');
  await phone.advance(14_000);
  expect(state()).toMatchObject({ candidat: null, occupe: true });
  await phone.advance(1_500);
  expect(state()).toMatchObject({ candidat: { empreinte: FIRST, confirme: false }, occupe: false });

  await pair();
  expect(lireCodeServeur()).toBe('');
  expect(state()).toMatchObject({ occupe: true, resultat: { ok: true, msg: 'Configuré' } });
  await phone.advance(600);
  expect(reload).toHaveBeenCalledOnce();
});

test('before the sign-in nobody is asked; a refused code leads back to the address', async () => {
  const { search, state, refuser } = await open({ sansSession: true });
  await search('192.168.1.10');
  expect(state().candidat).toMatchObject({ empreinte: FIRST, confirme: false });
  expect(business.log.requests().some(({ path }) => path.endsWith('/info'))).toBe(false);
  refuser();
  expect(state()).toMatchObject({ candidat: null, formulaire: true, adresse: '192.168.1.10' });
  expect(state().resultat?.msg).toMatch(/^N'appariez pas ce téléphone/);
});

test('a forgotten Wi-Fi is not set up again by itself, and no longer the only road', async () => {
  const { oublier, wifiLocalConfigure, lireChemin, ecrireChemin } = await open();
  ecrireChemin('wifi');
  oublier();
  expect([wifiLocalConfigure(), lireChemin()]).toEqual([false, 'auto']);
  const { refreshNetworkInfo } = await import('../link/infoReseau');
  await refreshNetworkInfo(true);
  expect(wifiLocalConfigure()).toBe(false);
});
