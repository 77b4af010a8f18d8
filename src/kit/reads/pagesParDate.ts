import { type CollectionQuery, queryRows } from './reads';
import { recordsOf, withTexts } from './recordValues';

export interface DatedRow {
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

export interface PageOptions<T> {
  table: string;
  /** The same conditions for each page of one list. */
  where?: Record<string, unknown>;
  /** All the rows shown so far, in the order shown. */
  deja: readonly T[];
  taille: number;
}

/** Reads the next page of a list, latest first. Rows that share a date are neither lost nor repeated. */
export async function lirePageParDate<T extends DatedRow>({
  table,
  where = {},
  deja,
  taille,
}: PageOptions<T>): Promise<PageLue<T>> {
  const query = nextQuery(where, deja, taille);
  const rows = await queryRows(table, query);
  const seen = new Set(deja.map((row) => row.id));
  const nouveaux = withTexts(recordsOf<T>(rows)).filter((row) => {
    if (seen.has(row.id)) return false;
    seen.add(row.id);
    return true;
  });
  return { nouveaux, fin: rows.length < query.limit };
}

function nextQuery(
  where: Record<string, unknown>,
  shown: readonly DatedRow[],
  size: number,
): CollectionQuery & { limit: number } {
  const base = { where, orderBy: '-date', limit: size };
  if (shown.length === 0) return base;
  const cursor = shown[shown.length - 1]?.date;
  if (typeof cursor !== 'string' || !cursor) return { ...base, offset: shown.length };

  // The rows shown on the cursor's date come back with the answer: the limit makes room for them.
  const returning = shown.filter((row) => row.date === cursor).length;
  return { ...base, where: { ...where, date: upTo(cursor, where.date) }, limit: size + returning };
}

function upTo(cursor: string, condition: unknown): Record<string, unknown> {
  const operators = typeof condition === 'object' ? (condition as Record<string, unknown> | null) : null;
  const bound = operators?.$lte;
  return { ...operators, $lte: typeof bound === 'string' && bound < cursor ? bound : cursor };
}
