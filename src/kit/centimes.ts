/**
 * The plain rounding of sums to the cent: × 100, nearest, ÷ 100. It gives the same cents as the other stations,
 * which `roundTo` does not always: 1.005 is 1.00 here and 1.01 there.
 */
export const centimes = (montant: number): number => Math.round(montant * 100) / 100 || 0;

/** A number field of a server record, which may arrive as text; what is no number counts as 0. */
export function nombre(valeur: unknown): number {
  const lu = typeof valeur === 'string' ? Number(valeur) : valeur;
  return typeof lu === 'number' && Number.isFinite(lu) ? lu : 0;
}
