/**
 * Rewrites a field whose text is put in form at every keystroke (grouped amounts, decimals) and gives the new text.
 * The caret stays behind the character that was typed; React alone would send it to the end.
 */
export function mettreEnForme(champ: HTMLInputElement, former: (texte: string) => string): string {
  const avant = former(champ.value.slice(0, champ.selectionStart ?? champ.value.length));
  const texte = former(champ.value);
  const curseur = apresSignes(texte, avant.replace(/\s/g, '').length);
  champ.value = texte;
  champ.setSelectionRange(curseur, curseur);
  return texte;
}

/** The position behind the first `nombre` characters of a text, spaces not counted. */
function apresSignes(texte: string, nombre: number): number {
  let position = 0;
  for (let vus = 0; vus < nombre && position < texte.length; position++) {
    if (!/\s/.test(texte[position]!)) vus += 1;
  }
  return position;
}
