import { beforeEach, expect, test } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { ErreurApi } from '../link/errors';
import { installPlatform } from '../link/platform';
import type { PresenceReason } from './reasons';
import { createPresenceWatcher, type PresenceWatcher } from './watcher';

let phone: TestPhone;
let watcher: PresenceWatcher;
let wake: () => void;
/** Why the phone cannot read; null while its page is hidden. */
let obstacle: PresenceReason | null | undefined;
/** The reads sent so far, for the test to answer. */
let readings: { version: number; respond: (version: number) => void; fail: (refusal: string) => void }[];

const CODE = { id: 'c1', expiresAt: '2027-01-04T09:00:00.000Z', essaisRestants: 3 };

beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
  readings = [];
  obstacle = undefined;
  wake = () => {};
  watcher = createPresenceWatcher({
    peutLire: () => obstacle === undefined,
    raisonSiImpossible: () => obstacle ?? null,
    lire: (version) =>
      new Promise((resolve, reject) => {
        const respond = (newVersion: number) => resolve({ ok: true, version: newVersion, codes: [CODE], series: [] });
        const fail = (brut: string) => reject(new ErreurApi(403, 'Refusé', { brut }));
        readings.push({ version, respond, fail });
      }),
    maintenant: phone.now,
    ecouter(action) {
      wake = action;
      return () => {
        wake = () => {};
      };
    },
  });
});

const latest = () => readings[readings.length - 1]!;
const versions = () => readings.map(({ version }) => version);

test('each read names the version before it, and follows it by a second at least', async () => {
  const seen: number[] = [];
  watcher.abonner(() => {
    throw new Error('One subscriber fails');
  });
  watcher.abonner(() => seen.push(watcher.etat().version));
  watcher.demarrer();
  latest().respond(4);
  await phone.advance(999);
  expect(versions()).toEqual([-1]);
  await phone.advance(1);
  await phone.advance(15_000);
  latest().respond(5);
  await phone.advance(0);
  expect(versions()).toEqual([-1, 4, 5]);
  expect(seen).toEqual([4, 5]);
  expect(watcher.etat()).toMatchObject({ lu: true, raison: null, codes: [{ id: 'c1' }] });
});

test('a failed read takes the codes away; the page that shows them asks again sooner', async () => {
  watcher.demarrer();
  latest().respond(4);
  await phone.advance(1_000);
  latest().fail('session');
  await phone.advance(299_999);
  expect(watcher.etat()).toEqual({ codes: [], series: [], version: -1, raison: 'session', lu: false });
  expect(versions()).toEqual([-1, 4]);

  watcher.demarrer(true);
  expect(versions()).toEqual([-1, 4, -1]);
  latest().fail('session');
  await phone.advance(10_000);
  expect(readings).toHaveLength(4);

  watcher.arreter(true);
  latest().fail('wifi');
  await phone.advance(59_999);
  expect(readings).toHaveLength(4);
  wake();
  await phone.advance(0);
  expect(readings).toHaveLength(5);
});

test('a phone that cannot read asks nothing; behind a hidden page the codes stay', async () => {
  watcher.demarrer();
  latest().respond(4);
  obstacle = null;
  await phone.advance(60_000);
  expect(versions()).toEqual([-1]);
  expect(watcher.etat().codes).toHaveLength(1);

  obstacle = undefined;
  wake();
  await phone.advance(0);
  expect(versions()).toEqual([-1, -1]);
  latest().respond(4);
  obstacle = 'wifi';
  await phone.advance(60_000);
  expect(versions()).toEqual([-1, -1]);
  expect(watcher.etat()).toMatchObject({ codes: [], raison: 'wifi', lu: false });
});

test('answers to a read that was overtaken or stopped are dropped', async () => {
  watcher.demarrer();
  const [first] = readings;
  watcher.relire();
  latest().respond(6);
  await phone.advance(0);
  first!.respond(5);
  await phone.advance(0);
  expect(watcher.etat().version).toBe(6);

  await phone.advance(1_000);
  watcher.arreter();
  latest().respond(7);
  await phone.advance(60_000);
  expect(watcher.etat()).toMatchObject({ version: -1, codes: [], raison: null });
  expect(readings).toHaveLength(3);
  expect(phone.timers()).toBe(0);
  watcher.relire();
  expect(readings).toHaveLength(3);
});
