// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { beforeEach, expect, test } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { installPlatform } from '../link/platform';
import { clearCaches, pageCache } from './reads/caches';
import { useSearchState, useSessionState } from './sessionState';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let phone: TestPhone;
beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
});

function Page<T>({ hook, show }: { hook: () => T; show: (result: T) => void }) {
  show(hook());
  return null;
}

/** Opens a page with the hook, uses it, and leaves the page. Gives what the page first showed. */
async function visit<T>(hook: () => T, use: (result: T) => void = () => {}): Promise<T> {
  const root = createRoot(document.createElement('div'));
  const shownOnce: T[] = [];
  await act(async () => root.render(<Page hook={hook} show={(result) => shownOnce.push(result)} />));
  const first = shownOnce[0]!;
  await act(async () => use(first));
  await act(async () => root.unmount());
  return first;
}

test('a page finds its filters again, each in its own form', async () => {
  const tab = () => useSessionState<unknown>('deliveries.tab', 'orders');
  const read = async () => (await visit(tab))[0];
  for (const [value, reread] of [
    ['agenda', 'agenda'],
    [
      ['3', '5'],
      ['3', '5'],
    ],
    ['12', 12],
    [null, 'orders'],
  ]) {
    await visit(tab, ([, change]) => change(value));
    expect(await read()).toEqual(reread);
  }
  expect(phone.session.size).toBe(0);
});

test('changes build on one another', async () => {
  const counter = () => useSessionState('compteur', 0);
  await visit(counter, ([, change]) => {
    change((n) => n + 1);
    change((n) => n + 1);
  });
  expect((await visit(counter))[0]).toBe(2);
});

test('a search text is kept until it is cleared; storage that refuses stops nothing', async () => {
  const search = () => useSearchState('clients');
  await visit(search, ([, search]) => search('12'));
  expect((await visit(search))[0]).toBe('12');
  await visit(search, ([, search]) => search(''));
  expect(phone.session.size).toBe(0);

  phone.platform.session.read = phone.platform.session.write = () => {
    throw new Error('SecurityError');
  };
  await visit(search, ([, search]) => search('Rabe'));
  expect((await visit(search))[0]).toBe('');
});

test('a cache is emptied on its own event, and a late answer does not fill it again', async () => {
  const slips = pageCache<string>('test.bordereaux', 'sessionEnd');
  const families = pageCache<string>('test.familles', 'otherServer');
  slips.write('a');
  let respond = (_value: string) => {};
  const reading = slips.keep(new Promise((resolve) => (respond = resolve)));
  await families.keep(Promise.resolve('b'));

  clearCaches('sessionEnd');
  respond('ancien');
  expect(await reading).toBe('ancien');
  expect([slips.read(), families.read()]).toEqual([undefined, 'b']);
  clearCaches('otherServer');
  expect(families.read()).toBeUndefined();
});

test('of two overlapping reads a cache keeps the later one, in whatever order they end', async () => {
  const cache = pageCache<string>('test.caisses', 'sessionEnd');
  let respond = (_value: string) => {};
  const slow = cache.keep(new Promise((resolve) => (respond = resolve)));
  await cache.keep(Promise.resolve('new'));
  respond('old');
  await slow;
  expect(cache.read()).toBe('new');
});
