/** The form in which searches compare texts: Élodie and elodie are the same. */
export const normaliserRecherche = (valeur: unknown): string =>
  String(valeur ?? '')
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase();

/** Whether the text contains the query. Normalise the query once, before the list is filtered. */
export const correspondRecherche = (texte: unknown, requeteNormalisee: string): boolean =>
  normaliserRecherche(texte).includes(requeteNormalisee);
