import { parseDateParts } from '../../kit/formats';
import { MONTHS, SHORT_MONTHS } from '../../translation/frenchDates';

/** Written by hand: the first use of each of the platform's own formats would hold a tap up on a slow phone. */
const LOOKS = {
  /** 4 janvier 2027 */
  long: (day: Date) => `${day.getDate()} ${LOOKS.month(day)}`,
  /** 04 janvier 2027 */
  even: (day: Date) => `${twoDigits(day)} ${LOOKS.month(day)}`,
  /** 04 janv. 2027 */
  short: (day: Date) => `${twoDigits(day)} ${SHORT_MONTHS[day.getMonth()]} ${day.getFullYear()}`,
  /** janvier 2027 */
  month: (day: Date) => `${MONTHS[day.getMonth()]} ${day.getFullYear()}`,
} as const;

/** An unreadable text as it stands. */
export function dayInWords(text: string, look: keyof typeof LOOKS): string {
  const parts = parseDateParts(text);
  return parts ? LOOKS[look](new Date(parts.year, parts.month - 1, parts.day)) : text;
}

const twoDigits = (day: Date): string => String(day.getDate()).padStart(2, '0');
