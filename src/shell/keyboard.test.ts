import { expect, test } from 'vitest';
import { type MesureClavier, measureKeyboard } from './keyboard';

test('the keyboard is open while the window is much lower than it has been at this width', () => {
  const sizes = [
    [360, 700, false],
    [360, 526, false],
    [360, 524, true],
    // Taller than ever: the browser hid a bar of its own.
    [360, 760, false],
    [360, 560, true],
    // Turned with the keyboard open, and back.
    [760, 300, false],
    [360, 760, false],
  ] as const;
  let measured: MesureClavier | undefined;
  const seen = sizes.map(([width, height]) => {
    measured = measureKeyboard(measured, width, height);
    return measured.ouvert;
  });
  expect(seen).toEqual(sizes.map(([, , open]) => open));
});
