/*
 * Whole numbers as they are typed: quantities, banknotes, days. Some write a thousand as 1.000 and some as 1,000; some type
 * 12.7 where only whole ones count. Which it is shows with the third digit, so the field keeps what was typed until it is left.
 */
import { MOST_DIGITS } from './amount';

const MOST = new RegExp(`(?:[.,]*\\d){0,${MOST_DIGITS}}[.,]*`);

/** What remains of a typed text: digits, points and commas, at most one sign in front. */
export function wholeText(typed: string, allowNegative: boolean): string {
  const kept = typed.replace(/[^\d.,-]/g, '');
  return (allowNegative && kept.startsWith('-') ? '-' : '') + MOST.exec(kept.replace(/-/g, ''))![0];
}

/** A point or comma with exactly three digits behind it groups thousands; with anything else it ends the number. */
export function wholeValue(text: string): number | '' {
  const first = /^-?\d+/.exec(text)?.[0];
  if (first === undefined) return '';
  const thousands = Number(first) === 0 ? undefined : /^(?:[.,]\d{3}(?!\d))+/.exec(text.slice(first.length))?.[0];
  return Number(first + (thousands ?? '').replace(/\D/g, ''));
}
