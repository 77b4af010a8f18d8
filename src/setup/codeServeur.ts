/** The letters and digits of a server code: those that nobody takes for another. */
const HORS_ALPHABET = /[^A-HJ-NP-Z2-9]/g;

/** Codes of older server computers go out as typed: the relay answers with what to do about them. */
const ANCIENNE_FORME = /^ERP-[A-Z0-9]{4}-[A-Z0-9]{0,4}$/;

/** The server code as it stands in its field after each keystroke: "ERP-XXXXX-XXXXX". */
export function formaterCodeServeur(texte: string): string {
  const saisi = texte.toUpperCase().replace(/\s/g, '');
  if (ANCIENNE_FORME.test(saisi)) return saisi;
  const signes = saisi.replace(HORS_ALPHABET, '');
  if ('ERP'.startsWith(signes)) return signes;
  const corps = signes.replace(/^ERP/, '');
  return `ERP-${corps.slice(0, 5)}${corps.length > 5 ? `-${corps.slice(5, 10)}` : ''}`;
}
