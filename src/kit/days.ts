/*
 * Days as "YYYY-MM-DD"; an empty text where there is no readable day. Records say for each field whether it holds the
 * phone's day or the day in UTC.
 */

const DAY_KEY = /^\d{4}-\d{2}-\d{2}$/;
const DAY_MS = 86_400_000;

/** The phone's own day. */
export function localDayKey(instant: Date): string {
  const month = String(instant.getMonth() + 1).padStart(2, '0');
  const day = String(instant.getDate()).padStart(2, '0');
  return `${instant.getFullYear()}-${month}-${day}`;
}

export const utcDay = (instant: Date): string => instant.toISOString().slice(0, 10);

/** A bare day stays that very day; a time gives the phone's day at that moment. */
export function toDateKey(value: unknown): string {
  if (!value) return '';
  const text = String(value).trim();
  if (DAY_KEY.test(text)) return Number.isNaN(utcMidnight(text)) ? '' : text;
  const date = value instanceof Date ? value : new Date(text);
  return Number.isNaN(date.getTime()) ? '' : localDayKey(date);
}

/** Fractions of a day are dropped. */
export function addDaysToDayKey(key: string, days: number): string {
  const moved = new Date(utcMidnight(key) + Math.trunc(days) * DAY_MS);
  return Number.isNaN(moved.getTime()) ? '' : utcDay(moved);
}

/** 0 when either day is unreadable. */
export const daysBetween = (from: string, to: string): number =>
  Math.round((utcMidnight(to) - utcMidnight(from)) / DAY_MS) || 0;

/** The midnight in UTC with which a day begins there: days counted in UTC all have 24 hours. NaN for no real day. */
export function utcMidnight(key: string): number {
  const instant = DAY_KEY.test(key) ? Date.parse(key) : Number.NaN;
  // The platform reads 30 February as 1 March.
  return new Date(instant).getUTCDate() === Number(key.slice(8)) ? instant : Number.NaN;
}
