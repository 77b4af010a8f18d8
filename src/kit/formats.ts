/* How every page writes amounts, numbers and dates. The outputs hold no words, so no language changes them. */
import { toNumber } from './cents';

type MaybeNumber = number | null | undefined;
type DateText = string | null | undefined;

const THIN_SPACE = '\u202f';
/** The blank before it does not break: an amount stays on one line. */
export const AR = '\u00a0Ar';

/** Whole Ariary: 1 235 Ar. */
export const formatAriary = (amount: MaybeNumber): string => `${formatNombre(amount)}${AR}`;

/** To the cent, ",00" left out: 1 234,50 Ar. */
export function formatAriaryCentimes(amount: MaybeNumber): string {
  const value = toNumber(amount);
  const [whole = '', cents] = Math.abs(value).toFixed(2).split('.');
  const decimals = cents === '00' ? '' : `,${cents}`;
  const sign = value < 0 && (decimals || whole !== '0') ? '-' : '';
  return `${sign}${groupThousands(whole, THIN_SPACE)}${decimals}${AR}`;
}

/** For narrow columns: 9 999 Ar, 15 K, 1.3 M. */
export function formatAriaryCompact(amount: MaybeNumber): string {
  const rounded = Math.round(toNumber(amount));
  const sign = rounded < 0 ? '-' : '';
  const size = Math.abs(rounded);
  if (size >= 1_000_000) return `${sign}${(size / 1_000_000).toFixed(1)} M`;
  if (size >= 10_000) return `${sign}${Math.round(size / 1_000)} K`;
  return formatAriary(rounded);
}

/** A number without unit: whole, or with so many decimals at the most: 1 234,5. */
export function formatNombre(value: MaybeNumber, decimals = 0): string {
  const [whole = '', fraction] = String(roundTo(value, decimals)).split('.');
  return groupThousands(whole, THIN_SPACE) + (fraction ? `,${fraction}` : '');
}

/** Rounds so that 1.005 gives 1.01. For the plain rounding of sums, see `cents`. */
export function roundTo(value: MaybeNumber, decimals = 2): number {
  const scale = 10 ** decimals;
  return Math.round((toNumber(value) + Number.EPSILON) * scale) / scale || 0;
}

/** Keeps a reference such as BRD-12 on one line of a ticket. */
export const noBreakHyphens = (value: unknown): string => String(value ?? '').replace(/-(?!\u2060)/g, '-\u2060');

/** Puts `space` between groups of three digits; a sign in front stays. The platform's own grouping varies with its age. */
export const groupThousands = (digits: string, space: string): string => digits.replace(/\B(?=(\d{3})+$)/g, space);

export interface PartiesDate {
  year: number;
  month: number;
  day: number;
  /** The time is null when the text holds a day only. */
  hours: number | null;
  minutes: number | null;
  seconds: number | null;
}

/** A bare day is that very day; a time is given in the phone's time zone. */
export function parseDateParts(text: DateText): PartiesDate | null {
  if (!text) return null;
  const dayOnly = /^(\d{4})-(\d{2})-(\d{2})$/.exec(String(text).trim());
  if (dayOnly) {
    const [year, month, day] = dayOnly.slice(1).map(Number) as [number, number, number];
    const possible = month >= 1 && month <= 12 && day >= 1 && day <= 31;
    return possible ? { year, month, day, hours: null, minutes: null, seconds: null } : null;
  }
  const date = new Date(text);
  if (Number.isNaN(date.getTime())) return null;
  return {
    year: date.getFullYear(),
    month: date.getMonth() + 1,
    day: date.getDate(),
    hours: date.getHours(),
    minutes: date.getMinutes(),
    seconds: date.getSeconds(),
  };
}

/** 04/01/2027; "—" without a date, an unreadable text as it stands. */
export const formatDate = (text: DateText): string => writeDate(text, (p) => `${dayMonth(p)}/${p.year}`);

/** 04/01/2027; nothing for a date that is missing or cannot be read. */
export function dateCourteFr(value: DateText): string {
  const parts = parseDateParts(value);
  return parts ? `${dayMonth(parts)}/${parts.year}` : '';
}

/** 04/01/27 */
export const formatDateCourte = (text: DateText): string => writeDate(text, shortDate);

/** 14:05; nothing for a day without time. */
export function formatHeure(text: DateText): string {
  const parts = parseDateParts(text);
  return parts ? time(parts) : '';
}

/** 04/01/27 14:05, or the day alone when it has no time. */
export const formatDateHeure = (text: DateText): string =>
  writeDate(text, (p) => `${shortDate(p)} ${time(p)}`.trimEnd());

/** 04/01/2027 14:05, or the day alone when it has no time. */
export const formatDateHeureComplete = (text: DateText): string =>
  writeDate(text, (p) => `${dayMonth(p)}/${p.year} ${time(p)}`.trimEnd());

function writeDate(text: DateText, write: (parts: PartiesDate) => string): string {
  if (!text) return '—';
  const parts = parseDateParts(text);
  return parts ? write(parts) : typeof text === 'string' ? text : '—';
}

const twoDigits = (digits: number) => String(digits).padStart(2, '0');
const dayMonth = ({ day, month }: PartiesDate) => `${twoDigits(day)}/${twoDigits(month)}`;
const shortDate = (parts: PartiesDate) => `${dayMonth(parts)}/${String(parts.year).slice(2)}`;
const time = ({ hours, minutes }: PartiesDate) =>
  hours === null || minutes === null ? '' : `${twoDigits(hours)}:${twoDigits(minutes)}`;
