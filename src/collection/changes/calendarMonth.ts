/* A month on a wall calendar, by the key of its first day. */
import { addDaysToDayKey, utcDay } from '../../kit/days';

export const monthOf = (day: string): string => `${day.slice(0, 7)}-01`;

export function shiftMonth(month: string, months: number): string {
  const first = new Date(month);
  first.setUTCMonth(first.getUTCMonth() + months);
  return utcDay(first);
}

/** `blanks`: how many days of its first week, which begins on Monday, belong to the month before. */
export function monthGrid(month: string): { blanks: number; days: string[] } {
  const blanks = (new Date(month).getUTCDay() + 6) % 7;
  const length = new Date(Date.parse(shiftMonth(month, 1)) - 1).getUTCDate();
  return { blanks, days: Array.from({ length }, (_, n) => addDaysToDayKey(month, n)) };
}
