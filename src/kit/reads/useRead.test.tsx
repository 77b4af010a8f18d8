// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { createPhone } from '../../../tests/support/phone';
import { installPlatform } from '../../link/platform';
import { closeModal, openModal } from '../sheets/modalStack';
import { type Read, useRead } from './useRead';

const link = vi.hoisted(() => ({ enLigne: true, tell: () => {} }));
vi.mock('../../link/etatWifi', () => ({
  etatLiaison: () => link,
  onEtatLiaison(subscriber: () => void) {
    link.tell = subscriber;
    return () => {};
  },
}));

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const answers: ((names: string[]) => void)[] = [];
let names: Read<string[]>;
function Names() {
  names = useRead({ of: 'names', read: () => new Promise<string[]>((answer) => answers.push(answer)) });
  return null;
}

test('an answer that was asked for before a change does not bring back what it changed', async () => {
  installPlatform(createPhone().platform);
  const root = createRoot(document.createElement('div'));
  await act(async () => root.render(<Names />));
  await act(async () => answers[0]!(['Bar', 'Kiosque']));
  await act(async () => void names.refresh());

  await act(async () => names.change((before) => before.slice(1)));
  await act(async () => answers[1]!(['Bar', 'Kiosque']));
  expect([names.data, names.reading]).toEqual([['Kiosque'], true]);
  await act(async () => answers[2]!(['Kiosque', 'Snack']));
  expect([names.data, names.reading]).toEqual([['Kiosque', 'Snack'], false]);

  // Nothing is on its way: nothing is read again.
  await act(async () => names.change(() => []));
  expect([names.data, answers.length]).toEqual([[], 3]);
  await act(async () => root.unmount());
});

test('a phone that was away for a while reads again what its page shows, once it has a link and no sheet rests on it', async () => {
  answers.length = 0;
  const phone = createPhone();
  installPlatform(phone.platform);
  const root = createRoot(document.createElement('div'));
  const comeBack = (minutes: number) =>
    act(async () => {
      phone.jump(minutes * 60_000);
      phone.emit('zuvi-resume');
    });
  await act(async () => root.render(<Names />));
  await comeBack(20);
  expect(answers).toHaveLength(1);
  await act(async () => answers[0]!(['Bar']));
  await comeBack(4);
  const sheet = openModal(() => {});
  await comeBack(20);
  closeModal(sheet);
  expect(answers).toHaveLength(1);
  link.enLigne = false;
  await comeBack(0);
  expect(answers).toHaveLength(1);
  link.enLigne = true;
  await act(async () => link.tell());
  await comeBack(0);
  expect([names.data, answers.length]).toEqual([['Bar'], 2]);
  // That read fails: the page stays as it was, and the next return tries again.
  await act(async () => answers[1]!(Promise.reject(new Error('Lien coupé')) as never));
  expect([names.data, names.error]).toEqual([['Bar'], null]);
  await comeBack(0);
  expect(answers).toHaveLength(3);
  await act(async () => root.unmount());
});
