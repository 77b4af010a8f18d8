import { test as base, type Page } from '@playwright/test';
import type { Business } from '../../dev-server/core';
import { startPracticeBusiness } from '../../dev-server/server';
import { PRACTICE_SECRET } from '../../dev-server/settings';
import { STORAGE_KEYS } from '../../src/link/keys';

interface SignedIn {
  /** One of the practice business's users. */
  username: string;
  warehouse?: string;
  /** Where the application starts: "/clients". */
  path?: string;
}

interface Fixtures {
  /** The built client, and a business of the test's own that it talks to. */
  practice: Awaited<ReturnType<typeof startPracticeBusiness>>;
  /** A phone that is already paired with the practice business, and its user signed in. `on`: another page than the test's. */
  openPhone: (as: SignedIn, on?: Page) => Promise<Page>;
}

export const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the fixtures from this pattern
  practice: async ({}, use) => {
    const practice = await startPracticeBusiness({ client: 'dist-practice' });
    await use(practice);
    await practice.stop();
  },
  openPhone: async ({ page: own, practice }, use) => {
    await use(async ({ username, warehouse = '3', path = '/' }, page = own) => {
      const storage = { ...(await signedInStorage(practice.business, username)), [STORAGE_KEYS.warehouse]: warehouse };
      await page.addInitScript((items) => {
        // Only a new phone: a reload finds what the application has left there.
        if (localStorage.length > 0) return;
        for (const [key, value] of Object.entries(items)) localStorage.setItem(key, value);
      }, storage);
      await page.goto(`${practice.url}/#${path}`);
      return page;
    });
  },
});

/** What the phone keeps after it was paired and its user has signed in. */
export async function signedInStorage(business: Business, username: string): Promise<Record<string, string>> {
  const machineId = `phone-of-${username}`;
  const headers: Record<string, string> = { 'X-Machine-Id': machineId };
  const post = async (path: string, body: object) =>
    (await business.handle({ method: 'POST', path: `/api${path}`, headers, body })).body as Record<string, string>;

  const pairing = await post('/_network/pair', { machineId, pin: PRACTICE_SECRET });
  headers['X-Pairing-Token'] = pairing.token!;
  const { token, refreshToken, ...user } = await post('/auth/login', { username, password: PRACTICE_SECRET });
  return {
    [STORAGE_KEYS.serverCode]: business.room,
    [STORAGE_KEYS.machine]: machineId,
    [STORAGE_KEYS.pairing]: pairing.token!,
    [STORAGE_KEYS.token]: token!,
    [STORAGE_KEYS.refreshToken]: refreshToken!,
    [STORAGE_KEYS.user]: JSON.stringify(user),
  };
}

/**
 * Stands between a phone that is opened afterwards and its relay, and takes its Wi-Fi away. The result keeps the answer to the
 * next such request away from the phone, until what it gives is called. Meanwhile `clock.fastForward` keeps the link, as a
 * phone's sleep does; `clock.runFor` can outrun the relay's answers to pings.
 */
export async function holdAnswers(
  page: Page,
  { levers }: Business,
): Promise<(method: string, path: string) => () => void> {
  levers.network.lanMobileEnabled = false;
  const held: { method: string; path: string; id?: string; released: Promise<void> }[] = [];
  await page.routeWebSocket('**/v2/join', (phone) => {
    const relay = phone.connectToServer();
    phone.onMessage((frame) => {
      const request = JSON.parse(String(frame));
      const wanted = held.find(({ id, method, path }) => !id && request.method === method && request.path === path);
      if (wanted) wanted.id = request.requestId;
      relay.send(frame);
    });
    relay.onMessage(async (frame) => {
      const { requestId } = JSON.parse(String(frame));
      await held.find(({ id }) => id && id === requestId)?.released;
      phone.send(frame);
    });
  });
  return (method, path) => {
    let release = () => {};
    const released = new Promise<void>((done) => {
      release = done;
    });
    held.push({ method, path, released });
    return release;
  };
}
