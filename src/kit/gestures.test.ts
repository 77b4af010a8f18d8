import { expect, test } from 'vitest';
import { decimalText, decimalValue } from './DecimalInput';
import { gestureAxis, isSwipe, pulledDistance } from './gestures';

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
  ['2,', 0, true, '2.', 2],
  ['', 2, true, '', ''],
])('a decimal field given "%s" with %i decimals (negatives: %s)', (typed, decimals, negatives, shown, reported) => {
  const text = decimalText(typed, decimals, negatives);
  expect([text, decimalValue(text)]).toEqual([shown, reported]);
});
