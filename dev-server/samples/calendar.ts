import { localDayKey } from '../../src/kit/days';

/** The days of the sample records, counted back from the local day on which the business starts. */
export interface Calendar {
  /** A time `days` ago, in the working hours of that day. */
  day(days: number, hour?: number): string;
  /** The same day as "YYYY-MM-DD"; below 0 it is yet to come. */
  dayKey(days: number): string;
  /** A day of the month `months` ago, as "YYYY-MM-DD"; day 0 is the last one of the month before it. */
  monthDay(months: number, day: number): string;
  /** A time since midnight: from 0 to 1, which is now. */
  today(share: number): string;
}

export function calendarOf(now: number): Calendar {
  const at = (days: number, hour: number) => {
    const today = new Date(now);
    return new Date(today.getFullYear(), today.getMonth(), today.getDate() - days, hour);
  };
  const midnight = at(0, 0).getTime();
  return {
    day: (days, hour = 9) => at(days, hour).toISOString(),
    dayKey: (days) => localDayKey(at(days, 12)),
    monthDay(months, day) {
      const today = new Date(now);
      return localDayKey(new Date(today.getFullYear(), today.getMonth() - months, day, 12));
    },
    today: (share) => new Date(midnight + Math.floor((now - midnight) * share)).toISOString(),
  };
}
