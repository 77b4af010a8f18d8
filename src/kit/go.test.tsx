// @vitest-environment happy-dom
import { act, type ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { HashRouter, Route, Routes } from 'react-router';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { installPlatform, type Stop } from '../link/platform';
import { type Go, useGo } from './go';
import { BottomSheet } from './sheets/BottomSheet';
import { watchHistory } from './sheets/modalStack';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let phone: TestPhone;
let stopHistory: Stop;
let root: ReturnType<typeof createRoot>;
/** What each part of the page goes elsewhere with. */
const parts: { page?: Go; sheet?: Go } = {};

function Part({ name, children }: { name: keyof typeof parts; children?: ReactNode }) {
  parts[name] = useGo();
  return children;
}
const sheet = (name: string, content?: ReactNode) => (
  <BottomSheet onClose={() => {}} title={name}>
    {content}
  </BottomSheet>
);
const show = (sheets?: ReactNode) =>
  act(async () =>
    root.render(
      <HashRouter useTransitions={false}>
        <Routes>
          <Route path="/slip" element={<Part name="page">{sheets}</Part>} />
          <Route path="*" element={<Part name="page" />} />
        </Routes>
      </HashRouter>,
    ),
  );
/** A real history answers a step back only after a moment. */
const settled = () => act(() => new Promise((done) => setTimeout(done, 20)));
const path = () => window.location.hash;

beforeEach(async () => {
  phone = createPhone();
  installPlatform(phone.platform);
  stopHistory = watchHistory();
  root = createRoot(document.body.appendChild(document.createElement('div')));
  window.location.hash = '#/list';
  await show();
  await act(async () => parts.page!('/slip'));
});
afterEach(async () => {
  await act(async () => root.unmount());
  await settled();
  stopHistory();
});

test('a page that was left does not pull the user away', async () => {
  const { page } = parts;
  await act(async () => page!('/clients'));
  await act(async () => page!('/orders'));
  expect(path()).toBe('#/clients');
});

test('a closed sheet still leads on, whatever sheet is open by then', async () => {
  await show(sheet('Paiement', <Part name="sheet" />));
  await show(sheet('Retour'));
  await settled();
  await act(async () => parts.sheet!('/clients'));
  expect(path()).toBe('#/clients');
});

test('a button that closes its own sheet leads on', async () => {
  await show(sheet('Paiement', <Part name="sheet" />));
  await settled();
  await act(async () => {
    parts.sheet!('/clients');
    await show();
  });
  await settled();
  expect(path()).toBe('#/clients');
});

test('a page steps back from under its open sheets', async () => {
  await show(
    <>
      {sheet('Paiement')}
      {sheet('Retour')}
    </>,
  );
  await act(async () => parts.page!(-1));
  await settled();
  expect(path()).toBe('#/list');
});
