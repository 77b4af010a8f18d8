import { beforeEach, describe, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../../tests/support/phone';
import type { Reread, TrackedLock } from './locks';

const apiRequest = vi.fn();
vi.mock('../../link/apiRequest', () => ({ apiRequest: (...args: unknown[]) => apiRequest(...args) }));

/** The link comes back. */
let relink = () => {};
vi.mock('../online', () => ({
  onLinkReturn(renew: () => void) {
    relink = renew;
    return () => {};
  },
}));

const OTHER = { userName: 'Lova', stationName: 'Poste 2', lockedAt: '2027-01-04T14:05:00' };
const free = { acquired: true };
const taken = { acquired: false, lockedBy: OTHER };

let phone: TestPhone;
let locks: typeof import('./locks');
/** The paths called so far, without "/_locks/". */
let calls: string[];

async function start() {
  vi.resetModules();
  const { installPlatform } = await import('../../link/platform');
  installPlatform(phone.platform);
  locks = await import('./locks');
}

beforeEach(async () => {
  phone = createPhone();
  calls = [];
  apiRequest.mockReset();
  await start();
});

/** Each acquire takes the next answer; the last one stays. */
function respond(...answers: (object | Error | Promise<object>)[]) {
  apiRequest.mockImplementation(async (path: string) => {
    calls.push(path.replace('/_locks/', ''));
    if (path.endsWith('release')) return {};
    const answer = answers.length > 1 ? answers.shift() : answers[0];
    if (answer instanceof Error) throw answer;
    return answer;
  });
}

function open(reread?: Reread) {
  let tracked: TrackedLock = locks.NO_LOCK;
  const lock = locks.holdLock(
    'client',
    'C1',
    (state) => {
      tracked = state;
    },
    () => reread,
  );
  return { ...lock, tracked: () => tracked, form: () => locks.formVisibility(tracked) };
}

describe('a lock', () => {
  test('is renewed every 30 s and on return to the foreground, never in the background', async () => {
    respond(free);
    const editor = open();
    await phone.advance(60_000);
    expect(calls).toHaveLength(3);
    expect(editor.tracked()).toMatchObject({ locked: true, acquired: true, readOnly: false });

    await phone.setVisible(false);
    await phone.advance(300_000);
    expect(calls).toHaveLength(3);
    await phone.setVisible(true);
    expect(calls).toHaveLength(4);

    editor.release();
    await phone.advance(60_000);
    expect(calls.slice(4)).toEqual(['release']);
  });

  test('taken by another station covers the form; a record that was busy from the start hides it', async () => {
    respond(free, taken);
    const held = open();
    await phone.advance(30_000);
    expect(held.tracked()).toMatchObject({ readOnly: true, perdu: true, lockedBy: OTHER });
    expect(held.form()).toBe('visible');

    respond(taken, free);
    const refused = open();
    await phone.settle();
    expect(refused.tracked().perdu).toBeFalsy();
    expect(refused.form()).toBe('absent');
    await phone.advance(30_000);
    expect(refused.form()).toBe('visible');
  });

  test('that no answer confirms leaves the form open, and says so until one does', async () => {
    respond(new Error('Lien coupé'), free, new Error('Lien coupé'));
    const editor = open();
    await phone.settle();
    expect(editor.tracked()).toMatchObject({ locked: false, sansVerrou: true });
    await phone.advance(30_000);
    expect(editor.tracked().sansVerrou).toBeUndefined();
    await phone.advance(30_000);
    expect(editor.tracked()).toMatchObject({ acquired: true, sansVerrou: true });
  });

  test('an answer that names no holder blocks nobody', async () => {
    respond({ acquired: false });
    const editor = open();
    await phone.settle();
    expect([editor.tracked().readOnly, editor.form()]).toEqual([true, 'visible']);
  });
});

describe('a form whose record another station held meanwhile', () => {
  /** Opened without a link, filled in, then found busy; the lock comes 30 s later. */
  async function blockThenAcquire(reread: Reread | undefined, touched: boolean) {
    respond(new Error('Lien coupé'), taken, free);
    const editor = open(reread);
    await phone.settle();
    if (touched) editor.touch();
    await phone.advance(30_000);
    expect(editor.form()).toBe(touched ? 'masque' : 'absent');
    await phone.advance(30_000);
    return editor;
  }

  test.each([
    ['unchanged', async () => false, true, 'free'],
    ['changed', async () => true, true, 'lost'],
    ['unreadable', () => Promise.reject(new Error('Lien coupé')), true, 'lost'],
    ['not asked for', undefined, true, 'free'],
    ['changed, the form untouched', async () => true, false, 'free'],
    ['unreadable, the form untouched', () => Promise.reject(new Error('Lien coupé')), false, 'blocked'],
  ])('the record read again is %s', async (_case, reread, touched, outcome) => {
    const editor = await blockThenAcquire(reread, touched);
    const { readOnly, perdu } = editor.tracked();
    expect(readOnly ? (perdu ? 'lost' : 'blocked') : 'free').toBe(outcome);

    // What is lost stays lost, whatever the next renewals answer.
    await phone.advance(60_000);
    if (outcome === 'lost') expect(editor.tracked().perdu).toBe(true);
  });

  test.each([
    ['in the background', () => phone.setVisible(false), () => phone.setVisible(true)],
    ['without a link', async () => respond(new Error('Lien coupé')), async () => relink()],
  ])('is found out of date at once after a long time %s, when the lock had lapsed', async (_, leave, comeBack) => {
    respond(free);
    const reread = vi.fn(async () => true);
    const editor = open(reread);
    await phone.advance(60_000);
    await leave();
    await phone.advance(600_000);
    expect(reread).not.toHaveBeenCalled();
    respond(free);
    await comeBack();
    await phone.settle();
    expect(editor.tracked()).toMatchObject({ readOnly: true, perdu: true });
  });
});

describe('the calls for one record keep their order', () => {
  test('a release waits for the lock that is still being asked for', async () => {
    let arrive = (_answer: object) => {};
    respond(new Promise<object>((resolve) => (arrive = resolve)));
    open().release();
    await phone.settle();
    expect(calls).toEqual(['acquire']);
    arrive(free);
    await phone.settle();
    expect(calls).toEqual(['acquire', 'release']);
  });

  test('a form that opens again at once keeps the lock; later, it waits for the release', async () => {
    respond(free);
    const first = open();
    await phone.settle();
    first.release();
    const second = open();
    await phone.settle();
    expect(calls).toEqual(['acquire', 'acquire']);

    let release = () => {};
    apiRequest.mockImplementation((path: string) => {
      calls.push(path.replace('/_locks/', ''));
      return path.endsWith('release') ? new Promise<void>((resolve) => (release = resolve)) : Promise.resolve(free);
    });
    second.release();
    await phone.settle();
    open();
    await phone.settle();
    expect(calls.slice(2)).toEqual(['release']);
    release();
    await phone.settle();
    expect(calls.slice(2)).toEqual(['release', 'acquire']);
  });
});

test('a phone keeps its station id, and the name of its user', async () => {
  const station = locks.getStationId();
  expect(station).toMatch(/^mobile-\d+-[0-9a-z]{1,6}$/);
  expect(locks.getStationName()).toBe('Mobile');
  await start();
  expect(locks.getStationId()).toBe(station);
  phone.local.set('zuvi.mobile.user', JSON.stringify({ fullName: '', username: 'lova' }));
  expect(locks.getStationName()).toBe('Mobile · lova');
});

test('a phone whose storage refuses releases under the name that took the lock', () => {
  phone.platform.local.write = () => {
    throw new Error('QuotaExceededError');
  };
  expect(locks.getStationId()).toBe(locks.getStationId());
});
