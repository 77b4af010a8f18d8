import { type CollectionQuery, interroger } from './lectures';

export interface LigneDatee {
  id: unknown;
  /** Sorts in time order as text. */
  date?: string | null;
}

export interface PageLue<T> {
  /** The rows that were not shown yet, in the server's order. */
  nouveaux: T[];
  /** The server had no more rows. */
  fin: boolean;
}

export interface OptionsPage<T> {
  table: string;
  /** The same conditions for each page of one list. */
  where?: Record<string, unknown>;
  /** All the rows shown so far, in the order shown. */
  deja: readonly T[];
  taille: number;
}

/** Reads the next page of a list, latest first. Rows that share a date are neither lost nor repeated. */
export async function lirePageParDate<T extends LigneDatee>({
  table,
  where = {},
  deja,
  taille,
}: OptionsPage<T>): Promise<PageLue<T>> {
  const requete = requeteSuivante(where, deja, taille);
  const lignes = await interroger<T | null>(table, requete);
  const vus = new Set(deja.map((ligne) => ligne.id));
  const nouveaux = lignes.filter((ligne): ligne is T => {
    if (!ligne || vus.has(ligne.id)) return false;
    vus.add(ligne.id);
    return true;
  });
  return { nouveaux, fin: lignes.length < requete.limit };
}

function requeteSuivante(
  where: Record<string, unknown>,
  deja: readonly LigneDatee[],
  taille: number,
): CollectionQuery & { limit: number } {
  const base = { where, orderBy: '-date', limit: taille };
  if (deja.length === 0) return base;
  const curseur = deja[deja.length - 1]?.date;
  if (typeof curseur !== 'string' || !curseur) return { ...base, offset: deja.length };

  // The rows shown on the cursor's date come back with the answer: the limit makes room for them.
  const revenantes = deja.filter((ligne) => ligne.date === curseur).length;
  return { ...base, where: { ...where, date: jusquA(curseur, where.date) }, limit: taille + revenantes };
}

function jusquA(curseur: string, condition: unknown): Record<string, unknown> {
  const operateurs = typeof condition === 'object' ? (condition as Record<string, unknown> | null) : null;
  const borne = operateurs?.$lte;
  return { ...operateurs, $lte: typeof borne === 'string' && borne < curseur ? borne : curseur };
}
