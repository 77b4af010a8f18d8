import { beforeEach, expect, test } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { ErreurApi } from '../link/erreurs';
import { installerPlateforme } from '../link/plateforme';
import type { RaisonPresence } from './raisons';
import { createPresenceWatcher, type PresenceWatcher } from './veilleur';

let phone: TestPhone;
let veilleur: PresenceWatcher;
let reveiller: () => void;
/** Why the phone cannot read; null while its page is hidden. */
let obstacle: RaisonPresence | null | undefined;
/** The reads sent so far, for the test to answer. */
let lectures: { version: number; repondre: (version: number) => void; echouer: (refus: string) => void }[];

const CODE = { id: 'c1', expiresAt: '2027-01-04T09:00:00.000Z', essaisRestants: 3 };

beforeEach(() => {
  phone = createPhone();
  installerPlateforme(phone.plateforme);
  lectures = [];
  obstacle = undefined;
  reveiller = () => {};
  veilleur = createPresenceWatcher({
    peutLire: () => obstacle === undefined,
    raisonSiImpossible: () => obstacle ?? null,
    lire: (version) =>
      new Promise((resolve, reject) => {
        const repondre = (nouvelle: number) => resolve({ ok: true, version: nouvelle, codes: [CODE], series: [] });
        const echouer = (brut: string) => reject(new ErreurApi(403, 'Refusé', { brut }));
        lectures.push({ version, repondre, echouer });
      }),
    maintenant: phone.now,
    ecouter(action) {
      reveiller = action;
      return () => {
        reveiller = () => {};
      };
    },
  });
});

const derniere = () => lectures[lectures.length - 1]!;
const versions = () => lectures.map(({ version }) => version);

test('each read names the version before it, and follows it by a second at least', async () => {
  const vus: number[] = [];
  veilleur.abonner(() => {
    throw new Error('One subscriber fails');
  });
  veilleur.abonner(() => vus.push(veilleur.etat().version));
  veilleur.demarrer();
  derniere().repondre(4);
  await phone.advance(999);
  expect(versions()).toEqual([-1]);
  await phone.advance(1);
  await phone.advance(15_000);
  derniere().repondre(5);
  await phone.advance(0);
  expect(versions()).toEqual([-1, 4, 5]);
  expect(vus).toEqual([4, 5]);
  expect(veilleur.etat()).toMatchObject({ lu: true, raison: null, codes: [{ id: 'c1' }] });
});

test('a failed read takes the codes away; the page that shows them asks again sooner', async () => {
  veilleur.demarrer();
  derniere().repondre(4);
  await phone.advance(1_000);
  derniere().echouer('session');
  await phone.advance(299_999);
  expect(veilleur.etat()).toEqual({ codes: [], series: [], version: -1, raison: 'session', lu: false });
  expect(versions()).toEqual([-1, 4]);

  veilleur.demarrer(true);
  expect(versions()).toEqual([-1, 4, -1]);
  derniere().echouer('session');
  await phone.advance(10_000);
  expect(lectures).toHaveLength(4);

  veilleur.arreter(true);
  derniere().echouer('wifi');
  await phone.advance(59_999);
  expect(lectures).toHaveLength(4);
  reveiller();
  await phone.advance(0);
  expect(lectures).toHaveLength(5);
});

test('a phone that cannot read asks nothing; behind a hidden page the codes stay', async () => {
  veilleur.demarrer();
  derniere().repondre(4);
  obstacle = null;
  await phone.advance(60_000);
  expect(versions()).toEqual([-1]);
  expect(veilleur.etat().codes).toHaveLength(1);

  obstacle = undefined;
  reveiller();
  await phone.advance(0);
  expect(versions()).toEqual([-1, -1]);
  derniere().repondre(4);
  obstacle = 'wifi';
  await phone.advance(60_000);
  expect(versions()).toEqual([-1, -1]);
  expect(veilleur.etat()).toMatchObject({ codes: [], raison: 'wifi', lu: false });
});

test('answers to a read that was overtaken or stopped are dropped', async () => {
  veilleur.demarrer();
  const [premiere] = lectures;
  veilleur.relire();
  derniere().repondre(6);
  await phone.advance(0);
  premiere!.repondre(5);
  await phone.advance(0);
  expect(veilleur.etat().version).toBe(6);

  await phone.advance(1_000);
  veilleur.arreter();
  derniere().repondre(7);
  await phone.advance(60_000);
  expect(veilleur.etat()).toMatchObject({ version: -1, codes: [], raison: null });
  expect(lectures).toHaveLength(3);
  expect(phone.timers()).toBe(0);
  veilleur.relire();
  expect(lectures).toHaveLength(3);
});
