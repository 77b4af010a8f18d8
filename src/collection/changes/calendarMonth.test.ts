import { expect, test } from 'vitest';
import { monthGrid, monthOf, shiftMonth } from './calendarMonth';
import { canBeDue, utcDayOf } from './rescheduleSlip';

test.each([
  ['2026-11-17', 6, 30],
  ['2027-02-01', 0, 28],
  ['2028-02-29', 1, 29],
])('the month of %s begins after %i blanks and has %i days', (day, blanks, length) => {
  const grid = monthGrid(monthOf(day));
  expect([grid.blanks, grid.days.length, grid.days.includes(day)]).toEqual([blanks, length, true]);
  expect(shiftMonth(shiftMonth(monthOf(day), -14), 14)).toBe(monthOf(day));
});

test('a slip can be put off to today or later, and to no day that does not exist', () => {
  const days = ['2027-01-03', '2027-01-04', '2027-02-30', ''];
  expect(days.map((day) => canBeDue(day, '2027-01-04'))).toEqual([false, true, false, false]);
  expect([utcDayOf('2027-01-05'), utcDayOf('2027-01-04T23:30:00-03:00'), utcDayOf('bientôt')]).toEqual([
    '2027-01-05',
    '2027-01-05',
    '',
  ]);
});
