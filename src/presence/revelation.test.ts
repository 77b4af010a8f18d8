import { beforeEach, expect, test, vi } from 'vitest';
import { asNative } from '../../dev-server/browser/lanBridge';
import { type Answer, late, startWithAnswers } from '../../tests/support/serverAnswers';
import type { Revelation } from './revelation';

let serveur: Awaited<ReturnType<typeof startWithAnswers>>;
let revelation: Revelation;
let quitter: () => void;
const deverrouiller = vi.fn();
const fermer = vi.fn();

beforeEach(async () => {
  vi.clearAllMocks();
  serveur = await startWithAnswers();
  serveur.answer = ({ path }) => {
    const id = path.split('voir=')[1];
    return { status: 200, body: { ok: true, id, code: id === 'c1' ? '111111' : '222222', expiresAt: '' } };
  };
  serveur.phone.bridges.ZuviEcran = asNative({ version: () => 1, deverrouiller, fermer, ouvrir() {} });
  revelation = (await import('./revelation')).creerRevelation();
  quitter = revelation.ouvrir();
});

/** The phone's lock screen covers the page, and its owner answers it. */
async function repondre(reponse: object) {
  const { phone } = serveur;
  await phone.setVisible(false);
  phone.emit('zuvi-ecran', { callId: deverrouiller.mock.lastCall?.[0], ...reponse });
  await phone.setVisible(true);
  await phone.advance(2_000);
  phone.emit('zuvi-resume');
}

async function voir(id: string) {
  const vue = revelation.voir(id);
  await repondre({ ok: true });
  await vue;
}

const RELOCKED = 'Écran reverrouillé : déverrouillez de nouveau pour voir le code.';

test('one code is visible at a time, each after its own unlocking, for a minute', async () => {
  await voir('c1');
  expect(revelation.lire()).toMatchObject({ vu: { id: 'c1', code: '111111' }, enCours: null, message: null });

  const deuxieme = revelation.voir('c2');
  await revelation.voir('c1');
  expect(deverrouiller).toHaveBeenCalledTimes(2);
  expect(revelation.lire()).toMatchObject({ vu: null, enCours: 'c2' });
  await repondre({ ok: true });
  await deuxieme;
  await serveur.phone.advance(57_999);
  expect(revelation.lire().vu).toEqual({ id: 'c2', code: '222222' });
  await serveur.phone.advance(1);
  expect(revelation.lire()).toMatchObject({ vu: null, message: RELOCKED });
  expect(serveur.sent.every(({ options }) => options.wifiSeulement)).toBe(true);
});

test.each([
  ['the page is hidden', () => serveur.phone.setVisible(false)],
  [
    'the application comes back later',
    () => serveur.phone.advance(1_001).then(() => serveur.phone.emit('zuvi-resume')),
  ],
])('the code goes when %s', async (_, evenement) => {
  await voir('c1');
  await evenement();
  expect(revelation.lire()).toMatchObject({ vu: null, message: RELOCKED });
});

test('a code that arrives after the screen was locked again, or after the page was left, is dropped', async () => {
  for (const partir of [() => serveur.phone.setVisible(false), async () => quitter()]) {
    const { answer, arrive } = late<Answer>();
    serveur.answer = () => answer;
    const vue = revelation.voir('c1');
    await repondre({ ok: true });
    await partir();
    arrive({ status: 200, body: { ok: true, id: 'c1', code: '111111', expiresAt: '' } });
    await vue;
    expect(revelation.lire().vu).toBeNull();
  }
  expect(fermer).toHaveBeenCalledOnce();
  expect(serveur.phone.timers()).toBe(0);
});

test('a refused unlocking sends nothing, and a refused code says why', async () => {
  const refusee = revelation.voir('c1');
  await repondre({ ok: false, code: 'AUCUN_VERROU' });
  await refusee;
  expect(revelation.lire().message).toMatch(/^Réglez d’abord un verrouillage d’écran/);
  expect(serveur.sent).toEqual([]);

  for (const [reponse, message] of [
    [{ status: 404, body: { error: 'inconnu' } }, 'Ce code n’est plus en attente.'],
    [{ status: 200, body: { ok: true, id: 'c2', code: '222222', expiresAt: '' } }, /^Les codes n’ont pas pu être lus/],
  ] as const) {
    serveur.answer = () => reponse;
    await voir('c1');
    expect(revelation.lire()).toMatchObject({ vu: null, enCours: null, message: expect.stringMatching(message) });
  }
});
