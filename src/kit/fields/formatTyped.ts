/**
 * Rewrites a field whose text is put in form at every keystroke (grouped amounts, decimals) and gives the new text.
 * The caret stays behind the character that was typed; React alone would send it to the end.
 */
export function formatTyped(field: HTMLInputElement, format: (text: string) => string): string {
  const typed = latinDigits(field.value);
  const before = format(typed.slice(0, field.selectionStart ?? typed.length));
  const text = format(typed);
  const caret = afterCharacters(text, before.replace(/\s/g, '').length);
  field.value = text;
  field.setSelectionRange(caret, caret);
  return text;
}

/** Arabic, Persian, Hindi and full-width keyboards write digits of their own. Each is one character, as ours are. */
const latinDigits = (text: string): string =>
  text.replace(/[\u0660-\u0669\u06F0-\u06F9\u0966-\u096F\uFF10-\uFF19]/g, (digit) => {
    const code = digit.charCodeAt(0);
    return String((code - ZEROS.find((zero) => code >= zero)!) % 10);
  });
const ZEROS = [0xff10, 0x0966, 0x06f0, 0x0660];

/** The position behind the first `count` characters of a text, spaces not counted. */
function afterCharacters(text: string, count: number): number {
  let position = 0;
  for (let seen = 0; seen < count && position < text.length; position++) {
    if (!/\s/.test(text[position]!)) seen += 1;
  }
  return position;
}
