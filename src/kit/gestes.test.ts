import { expect, test } from 'vitest';
import { texteDecimal, valeurDecimale } from './DecimalInput';
import { axeDuGeste, distanceTiree, estSwipe } from './gestes';

test('a swipe is long or quick, and its axis is settled by its first 10 px', () => {
  expect(estSwipe(-60, 100)).toBe(true); // 0.6 px/ms
  expect(estSwipe(60, 400)).toBe(false); // 0.15 px/ms
  expect(estSwipe(80, 5000)).toBe(true);
  expect([axeDuGeste(10, -10), axeDuGeste(11, 5), axeDuGeste(-9, 11), axeDuGeste(11, 11)]).toEqual([
    undefined,
    'horizontal',
    'vertical',
    'vertical',
  ]);
});

test('a pulled list follows the finger, then resists, then stops', () => {
  expect([-20, 70, 80, 100, 220, 400].map(distanceTiree)).toEqual([0, 70, 80, 90, 150, 150]);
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
  const text = texteDecimal(typed, decimals, negatives);
  expect([text, valeurDecimale(text)]).toEqual([shown, reported]);
});
