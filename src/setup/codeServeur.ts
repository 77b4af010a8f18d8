/** The letters and digits of a server code: those that nobody takes for another. */
const NOT_IN_ALPHABET = /[^A-HJ-NP-Z2-9]/g;

/** Codes of older server computers go out as typed: the relay answers with what to do about them. */
const OLD_FORM = /^ERP-[A-Z0-9]{4}-[A-Z0-9]{0,4}$/;

/** The server code as it stands in its field after each keystroke: "ERP-XXXXX-XXXXX". */
export function formaterCodeServeur(text: string): string {
  const typed = text.toUpperCase().replace(/\s/g, '');
  if (OLD_FORM.test(typed)) return typed;
  const characters = typed.replace(NOT_IN_ALPHABET, '');
  if ('ERP'.startsWith(characters)) return characters;
  const body = characters.replace(/^ERP/, '');
  return `ERP-${body.slice(0, 5)}${body.length > 5 ? `-${body.slice(5, 10)}` : ''}`;
}
