// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import { businessOf } from '../tests/support/business';
import { createPhone } from '../tests/support/phone';
import { SIGNED_IN } from '../tests/support/serverAnswers';
import { installPlatform } from './link/platform';
import { prepareInterface } from './shell/interface';
import { startScreen } from './shell/startUp';
import { startPhone } from './startPhone';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test('a phone that is stopped leaves nothing running', async () => {
  const phone = createPhone({ local: new Map(Object.entries(SIGNED_IN)) });
  businessOf(phone);
  installPlatform(phone.platform);
  const root = document.body.appendChild(document.createElement('div'));
  root.id = 'root';
  const before = [phone.timers(), phone.listeners()];

  const stop = startPhone(async () => prepareInterface());
  await act(() => phone.advance(10_000));
  expect(root.childElementCount).toBeGreaterThan(0);

  await act(async () => stop());
  await phone.advance(1000);
  expect([phone.timers(), phone.listeners()]).toEqual(before);
  expect(root.childElementCount).toBe(0);
});

test.each([
  ['comes at once', 20, 20],
  ['is on its way', 900, 50],
])('what the first page shows %s', async (_, readMs, drawnAfterMs) => {
  const phone = createPhone();
  installPlatform(phone.platform);
  const start = phone.now();
  let drawnAfter: number | undefined;
  const show = () => {
    drawnAfter = phone.now() - start;
    return () => {};
  };
  const reading = new Promise<void>((done) => phone.platform.after(readMs, done));
  const stop = startScreen(async () => show, Promise.resolve(), reading);
  await phone.advance(1000);
  stop();
  expect(drawnAfter).toBe(drawnAfterMs);
});
