/**
 * The plain rounding of sums to the cent: × 100, nearest, ÷ 100. It gives the same cents as the other stations,
 * which `roundTo` does not always: 1.005 is 1.00 here and 1.01 there.
 */
export const roundToCent = (amount: number): number => Math.round(amount * 100) / 100 || 0;

/** A number field of a server record, which may arrive as text; what is no number counts as 0. */
export function toNumber(value: unknown): number {
  const parsed = typeof value === 'string' ? Number(value) : value;
  return typeof parsed === 'number' && Number.isFinite(parsed) ? parsed : 0;
}

/** Whether two amounts are the same to the cent. Sums of amounts carry crumbs below it. */
export const sameAmount = (a: number, b: number): boolean => Math.abs(a - b) < HALF_A_CENT;

/** Whether `a` is more than `b`, crumbs aside. */
export const exceeds = (a: number, b: number): boolean => a - b > HALF_A_CENT;

const HALF_A_CENT = 0.005;
