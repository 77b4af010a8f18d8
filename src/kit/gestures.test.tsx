// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { decimalText, decimalValue } from './fields/DecimalInput';
import { gestureAxis, isSwipe, pulledDistance, useSwipe } from './gestures';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test('a swipe is long or quick, and its axis is settled by its first 10 px', () => {
  expect(isSwipe(-60, 100)).toBe(true); // 0.6 px/ms
  expect(isSwipe(60, 400)).toBe(false); // 0.15 px/ms
  expect(isSwipe(80, 5000)).toBe(true);
  expect([gestureAxis(10, -10), gestureAxis(11, 5), gestureAxis(-9, 11), gestureAxis(11, 11)]).toEqual([
    undefined,
    'horizontal',
    'vertical',
    'vertical',
  ]);
});

const heard: string[] = [];

function Page({ loaded }: { loaded: boolean }) {
  const swipe = useSwipe({ onSwipeLeft: () => heard.push('swipe') });
  return loaded && <article ref={swipe} onTouchEnd={() => heard.push('end')} />;
}

test('a swipe is found on a card that appears later, after the card has handled the touch itself', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<Page loaded={false} />));
  await act(async () => root.render(<Page loaded />));
  const touch = (type: string, clientX: number) => {
    const fingers = [{ clientX, clientY: 0 }];
    const event = Object.assign(new Event(type, { bubbles: true }), { touches: fingers, changedTouches: fingers });
    document.querySelector('article')!.dispatchEvent(event);
  };
  touch('touchstart', 200);
  touch('touchmove', 100);
  touch('touchend', 100);
  expect(heard).toEqual(['end', 'swipe']);
  await act(async () => root.unmount());
});

test('a pulled list follows the finger, then resists, then stops', () => {
  expect([-20, 70, 80, 100, 220, 400].map(pulledDistance)).toEqual([0, 70, 80, 90, 150, 150]);
});

test.each([
  // typed, decimals, negatives allowed, shown, reported
  ['1,257', 2, true, '1.25', 1.25],
  ['1.5.7', 2, true, '1.57', 1.57],
  ['12 000 kg', 2, true, '12000', 12000],
  ['5-2', 2, true, '52', 52],
  ['-3', 2, false, '3', 3],
  ['-', 2, true, '-', ''],
  ['-,', 2, true, '-.', ''],
  ['2,', 1, true, '2.', 2],
  ['', 2, true, '', ''],
])('a decimal field given "%s" with %i decimals (negatives: %s)', (typed, decimals, negatives, shown, reported) => {
  const text = decimalText(typed, decimals, negatives);
  expect([text, decimalValue(text)]).toEqual([shown, reported]);
});
