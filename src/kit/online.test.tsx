// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { installPlatform } from '../link/platform';
import { BandeauHorsLigne, useReloadOnReconnect } from './online';

type LinkState = { enLigne: boolean; chemin: 'wifi' | 'internet' | null };
const link = vi.hoisted(() => ({ etat: {} as LinkState, subscribers: new Set<(state: LinkState) => void>() }));
vi.mock('../link/wifi/etatWifi', () => ({
  etatLiaison: () => link.etat,
  onEtatLiaison(subscriber: (state: LinkState) => void) {
    link.subscribers.add(subscriber);
    return () => link.subscribers.delete(subscriber);
  },
}));

const WIFI: LinkState = { enLigne: true, chemin: 'wifi' };
const INTERNET: LinkState = { enLigne: true, chemin: 'internet' };
const CUT: LinkState = { enLigne: false, chemin: 'internet' };

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let phone: TestPhone;
let root: ReturnType<typeof createRoot>;
const pass = (state: LinkState) =>
  act(async () => {
    link.etat = state;
    for (const subscriber of [...link.subscribers]) subscriber(state);
  });

beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
  link.etat = WIFI;
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => act(async () => root.unmount()));

test('the banner shows after 2.5 s without a link, and goes with its return', async () => {
  const banner = () => document.querySelector('[role=status]')?.textContent;
  const wait = (ms: number) => act(() => phone.advance(ms));
  const show = (active: boolean) => act(async () => root.render(<BandeauHorsLigne actif={active} />));
  await show(true);
  await pass(CUT);
  await wait(2_000);
  await pass(WIFI);
  await wait(2_000);
  await pass(CUT);
  await wait(2_499);
  expect(banner()).toBeUndefined();
  await wait(1);
  expect(banner()).toBe('Hors ligne — les encaissements restent possibles, le reste attendra le réseau.');
  await pass(INTERNET);
  expect(banner()).toBeUndefined();

  await show(false);
  await pass(CUT);
  await wait(10_000);
  expect(banner()).toBeUndefined();
});

const reload = vi.fn();
function Page({ enabled }: { enabled: boolean }) {
  useReloadOnReconnect(enabled, reload);
  return null;
}

test('a page reads again when the link returns or takes the other route, not when it goes', async () => {
  await act(async () => root.render(<Page enabled />));
  const calls = [];
  for (const state of [INTERNET, INTERNET, CUT, INTERNET, CUT, WIFI]) {
    reload.mockClear();
    await pass(state);
    calls.push(reload.mock.calls.length);
  }
  expect(calls).toEqual([1, 0, 0, 1, 0, 1]);

  await act(async () => root.render(<Page enabled={false} />));
  reload.mockClear();
  await pass(INTERNET);
  expect(reload).not.toHaveBeenCalled();
});
