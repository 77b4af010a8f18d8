/** Fields of server records that arrive in more than one form. */

/** A list, or the JSON text of one; anything else is an empty list. */
export function listeOuTexte<T = unknown>(valeur: unknown): T[] {
  if (Array.isArray(valeur)) return valeur;
  if (typeof valeur !== 'string') return [];
  try {
    const lu: unknown = JSON.parse(valeur);
    return Array.isArray(lu) ? lu : [];
  } catch {
    return [];
  }
}

/** A flag that is set: databases and older stations write it as true, 1, "1" or "true". */
export const drapeau = (valeur: unknown): boolean =>
  valeur === true || valeur === 1 || valeur === '1' || valeur === 'true';
