import { beforeEach, expect, test, vi } from 'vitest';
import { asNative } from '../../dev-server/browser/lanBridge';
import { type Answer, late, startWithAnswers } from '../../tests/support/serverAnswers';
import type { Reveal } from './reveal';

let server: Awaited<ReturnType<typeof startWithAnswers>>;
let reveal: Reveal;
let leavePage: () => void;
const deverrouiller = vi.fn();
const fermer = vi.fn();

beforeEach(async () => {
  vi.clearAllMocks();
  server = await startWithAnswers();
  server.answer = ({ path }) => {
    const id = path.split('voir=')[1];
    return { status: 200, body: { ok: true, id, code: id === 'c1' ? '111111' : '222222', expiresAt: '' } };
  };
  server.phone.bridges.ZuviEcran = asNative({ version: () => 1, deverrouiller, fermer, ouvrir() {} });
  reveal = (await import('./reveal')).createReveal();
  leavePage = reveal.open();
});

/** The phone's lock screen covers the page, and its owner answers it. */
async function respond(answer: object) {
  const { phone } = server;
  await phone.setVisible(false);
  phone.emit('zuvi-ecran', { callId: deverrouiller.mock.lastCall?.[0], ...answer });
  await phone.setVisible(true);
  await phone.advance(2_000);
  phone.emit('zuvi-resume');
}

async function view(id: string) {
  const facts = reveal.show(id);
  await respond({ ok: true });
  await facts;
}

const RELOCKED = 'Écran reverrouillé : déverrouillez de nouveau pour voir le code.';

test('one code is visible at a time, each after its own unlocking, for a minute', async () => {
  await view('c1');
  expect(reveal.read()).toMatchObject({ vu: { id: 'c1', code: '111111' }, enCours: null, message: null });

  const second = reveal.show('c2');
  await reveal.show('c1');
  expect(deverrouiller).toHaveBeenCalledTimes(2);
  expect(reveal.read()).toMatchObject({ vu: null, enCours: 'c2' });
  await respond({ ok: true });
  await second;
  await server.phone.advance(57_999);
  expect(reveal.read().vu).toEqual({ id: 'c2', code: '222222' });
  await server.phone.advance(1);
  expect(reveal.read()).toMatchObject({ vu: null, message: RELOCKED });
  expect(server.sent.every(({ options }) => options.wifiSeulement)).toBe(true);
});

test.each([
  ['the page is hidden', () => server.phone.setVisible(false)],
  ['the application comes back later', () => server.phone.advance(1_001).then(() => server.phone.emit('zuvi-resume'))],
])('the code goes when %s', async (_, event) => {
  await view('c1');
  await event();
  expect(reveal.read()).toMatchObject({ vu: null, message: RELOCKED });
});

test('a code that arrives after the screen was locked again, or after the page was left, is dropped', async () => {
  for (const leave of [() => server.phone.setVisible(false), async () => leavePage()]) {
    const { answer, arrive } = late<Answer>();
    server.answer = () => answer;
    const facts = reveal.show('c1');
    await respond({ ok: true });
    await leave();
    arrive({ status: 200, body: { ok: true, id: 'c1', code: '111111', expiresAt: '' } });
    await facts;
    expect(reveal.read().vu).toBeNull();
  }
  expect(fermer).toHaveBeenCalledOnce();
  expect(server.phone.timers()).toBe(0);
});

test('a refused unlocking sends nothing, and a refused code says why', async () => {
  const refused = reveal.show('c1');
  await respond({ ok: false, code: 'AUCUN_VERROU' });
  await refused;
  expect(reveal.read().message).toMatch(/^Réglez d’abord un verrouillage d’écran/);
  expect(server.sent).toEqual([]);

  for (const [answer, message] of [
    [{ status: 404, body: { error: 'inconnu' } }, 'Ce code n’est plus en attente.'],
    [{ status: 200, body: { ok: true, id: 'c2', code: '222222', expiresAt: '' } }, /^Les codes n’ont pas pu être lus/],
  ] as const) {
    server.answer = () => answer;
    await view('c1');
    expect(reveal.read()).toMatchObject({ vu: null, enCours: null, message: expect.stringMatching(message) });
  }
});
