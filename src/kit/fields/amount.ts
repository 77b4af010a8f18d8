/** Amounts as they are typed and shown again in a field: ordinary spaces, decimal comma, no unit. */
import { exceeds, roundToCent, toNumber } from '../cents';
import { groupThousands } from '../formats';

export function formatMontant(amount: number | null | undefined): string {
  const [whole = '', decimals] = toNumber(amount).toFixed(2).split('.');
  if (decimals !== '00') return `${groupThousands(whole, ' ')},${decimals}`;
  return whole === '-0' ? '0' : groupThousands(whole, ' ');
}

/** The typed amount to the cent; 0 when nothing readable or a negative number stands there. */
export function parseMontant(text: string): number {
  const amount = Number.parseFloat(text.replace(/\s/g, '').replace(',', '.'));
  return Number.isFinite(amount) && amount > 0 ? roundToCent(amount) : 0;
}

/** Before the comma. Beyond them a number loses its cents, and in the end is written as 1e+30. */
export const MOST_DIGITS = 12;

/** Regroups the whole text of a field at each keystroke. The last point or comma typed is the decimal one. */
export function saisieMontant(text: string): string {
  const typed = text.replace(/[^\d.,]/g, '');
  const comma = Math.max(typed.lastIndexOf(','), typed.lastIndexOf('.'));
  const whole = (comma < 0 ? typed : typed.slice(0, comma)).replace(/[.,]/g, '').slice(0, MOST_DIGITS);
  const grouped = groupThousands(whole, ' ');
  return comma < 0 ? grouped : `${grouped},${typed.slice(comma + 1, comma + 3)}`;
}

/** Applies a whole adjustment to an amount: a real amount keeps its cents, a settled one ends at a whole number, at least 0. */
export function ajouterArrondi(amount: number, adjustment: number): number {
  const base = toNumber(amount);
  const added = toNumber(adjustment);
  return exceeds(base, 0) ? base + Math.round(added) : Math.max(0, Math.round(base + added));
}
