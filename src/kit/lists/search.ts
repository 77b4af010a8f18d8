/** The form in which searches compare texts: Élodie and elodie are the same. */
export const normaliserRecherche = (value: unknown): string =>
  String(value ?? '')
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase();

/** Whether the text contains the query. Normalise the query once, before the list is filtered. */
export const correspondRecherche = (text: unknown, normalizedQuery: string): boolean =>
  normaliserRecherche(text).includes(normalizedQuery);

/** The rows of which one text contains what is searched; all when that is nothing. */
export function searchIn<Row>(rows: readonly Row[], search: string, textsOf: (row: Row) => unknown[]): readonly Row[] {
  const query = normaliserRecherche(search.trim());
  return query ? rows.filter((row) => textsOf(row).some((text) => correspondRecherche(text, query))) : rows;
}
