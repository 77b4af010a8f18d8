// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { createPhone } from '../../../tests/support/phone';
import { installPlatform } from '../../link/platform';
import { type Read, useRead } from './useRead';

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
