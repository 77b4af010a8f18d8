/* A write marker outlives an application that is ended within seconds of the press, when local storage has not reached the disk. */
import { beforeEach, expect, test } from 'vitest';
import { startApplication } from '../../tests/support/application';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { SIGNED_IN } from '../../tests/support/serverAnswers';

let phone: TestPhone;
let app: Awaited<ReturnType<typeof start>>;

async function start() {
  const started = await startApplication(phone, () => import('./markerStorage'));
  await phone.settle();
  return started;
}

async function restart() {
  app.kill();
  phone.kill();
  app = await start();
}

beforeEach(async () => {
  phone = createPhone({ local: new Map(Object.entries(SIGNED_IN)) });
  app = await start();
});

const KEY = 'zuvi.mobile.ecriture.mouvement.T2:in';
const marker = (turn: number) => JSON.stringify({ envoye: true, creeLe: phone.now(), turn });

test('the next start finds each marker as it was last, and none that was settled', async () => {
  app.poserMarqueEcriture(KEY, marker(1));
  app.poserMarqueEcriture(`${KEY}2`, marker(1));
  await phone.advance(10_000);
  const last = marker(2);
  app.poserMarqueEcriture(KEY, last);
  app.poserMarqueEcriture(`${app.PENDING_ORDER_PREFIX}.U1`, '{"id":"DO1"}', true);
  app.effacerMarqueEcriture(`${KEY}2`);
  await phone.settle();
  for (let starts = 0; starts < 2; starts++) {
    await restart();
    expect(app.lireMarqueEcriture(KEY)).toBe(last);
    expect(app.lireMarqueEcriture(`${KEY}2`)).toBeNull();
    expect(app.lireMarqueEcriture(`${app.PENDING_ORDER_PREFIX}.U1`)).toBe('{"id":"DO1"}');
  }
});

test('a copy that cannot be written is older than local storage, and does not replace it', async () => {
  app.poserMarqueEcriture(KEY, marker(1));
  await phone.settle();
  phone.database.fate = (operation) => ({ fails: operation === 'write' });
  const last = marker(2);
  app.poserMarqueEcriture(KEY, last);
  await phone.advance(10_000);
  await restart();
  expect(app.lireMarqueEcriture(KEY)).toBe(last);
});

test('an operation of the database that never answers holds up the later ones for a while only', async () => {
  phone.database.fate = () => ({ ms: 1e9 });
  app.poserMarqueEcriture(KEY, marker(1));
  await phone.advance(1_000);
  phone.database.fate = () => ({});
  await phone.advance(40_000);
  const last = marker(2);
  app.poserMarqueEcriture(KEY, last);
  await phone.settle();
  await restart();
  expect(app.lireMarqueEcriture(KEY)).toBe(last);
});
