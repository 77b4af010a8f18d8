import { parseDateParts } from '../kit/formats';

const LOOKS = {
  /** 4 janvier 2027 */
  long: { day: 'numeric', month: 'long', year: 'numeric' },
  /** 04 janvier 2027 */
  even: { day: '2-digit', month: 'long', year: 'numeric' },
  /** 04 janv. 2027 */
  short: { day: '2-digit', month: 'short', year: 'numeric' },
  /** janvier 2027 */
  month: { month: 'long', year: 'numeric' },
} as const satisfies Record<string, Intl.DateTimeFormatOptions>;

/** An unreadable text as it stands. */
export function dayInWords(text: string, look: keyof typeof LOOKS): string {
  const parts = parseDateParts(text);
  return parts ? formatOf(look).format(new Date(parts.year, parts.month - 1, parts.day)) : text;
}

const formats: Partial<Record<keyof typeof LOOKS, Intl.DateTimeFormat>> = {};

function formatOf(look: keyof typeof LOOKS): Intl.DateTimeFormat {
  formats[look] ??= new Intl.DateTimeFormat('fr', LOOKS[look]);
  return formats[look];
}
