import { beforeEach, describe, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { installPlatform } from '../link/platform';
import { logoutHooks, runLogoutHooks } from './logoutHooks';
import { chooseScreen } from './rootScreen';
import { firstScreenReady } from './startUp';

let phone: TestPhone;
beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
  logoutHooks.clear();
});

const NEVER = Number.POSITIVE_INFINITY;

/** Settles after so many ms, badly if these are negative. */
const work = (ms: number) =>
  new Promise<void>((done, fail) => {
    if (ms !== NEVER) phone.platform.after(Math.abs(ms), ms < 0 ? () => fail(new Error('lost')) : done);
  });

/** How long the promise took on the phone's clock. */
async function duration(promise: Promise<unknown>): Promise<number> {
  const start = phone.now();
  let end: number | undefined;
  void promise.then(() => {
    end = phone.now();
  });
  await phone.advance(10_000);
  return end! - start;
}

test.each<[restore: number | undefined, catalogue: number | undefined, first: number]>([
  [undefined, undefined, 0],
  [400, undefined, 400],
  [-400, undefined, 400],
  [NEVER, undefined, 3000],
  [undefined, 900, 900],
  [400, 200, 400],
  [400, 900, 900],
  [400, NEVER, 1900],
  [NEVER, NEVER, 4500],
])('receipts restored after %s ms, texts loaded after %s ms: first screen at %s ms', async (restore, texts, first) => {
  const begun = (ms?: number) => (ms === undefined ? undefined : work(ms));
  expect(await duration(firstScreenReady(begun(restore), begun(texts)))).toBe(first);
  expect(phone.timers()).toBe(0);
});

describe('before a sign-out', () => {
  test('nothing to do takes no time', async () => {
    expect(await duration(runLogoutHooks())).toBe(0);
  });

  test('every hook runs, whatever becomes of the others', async () => {
    const last = vi.fn(() => work(700));
    logoutHooks.add(() => {
      throw new Error('broken');
    });
    logoutHooks.add(() => work(-100)).add(last);
    expect(await duration(runLogoutHooks())).toBe(700);
    expect(last).toHaveBeenCalledOnce();
  });

  test('a server computer out of reach holds nobody back', async () => {
    logoutHooks.add(() => work(NEVER));
    expect(await duration(runLogoutHooks())).toBe(3000);
  });
});

test('the root shows what the phone still lacks', () => {
  const seen = [chooseScreen()];
  const store = (key: string, value: string) => {
    phone.local.set(`zuvi.mobile.${key}`, value);
    seen.push(chooseScreen());
  };
  store('pairingToken', 'p');
  const wifi = { v: 1, adresses: ['192.168.1.10'], adresse: null, port: 3443, empreinte: 'a1'.repeat(32) };
  store('wifiLocal', JSON.stringify({ ...wifi, source: 'saisie', majLe: 0 }));
  store('authToken', 't');
  store('user', JSON.stringify({ id: 'U1', role: 'cashier' }));
  store('warehouseId', '3');
  expect(seen).toEqual(['setup', 'setup', 'sign-in', 'sign-in', 'warehouse', 'pages']);
});
