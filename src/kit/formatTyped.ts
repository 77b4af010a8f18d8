/**
 * Rewrites a field whose text is put in form at every keystroke (grouped amounts, decimals) and gives the new text.
 * The caret stays behind the character that was typed; React alone would send it to the end.
 */
export function formatTyped(field: HTMLInputElement, format: (text: string) => string): string {
  const before = format(field.value.slice(0, field.selectionStart ?? field.value.length));
  const text = format(field.value);
  const caret = afterCharacters(text, before.replace(/\s/g, '').length);
  field.value = text;
  field.setSelectionRange(caret, caret);
  return text;
}

/** The position behind the first `count` characters of a text, spaces not counted. */
function afterCharacters(text: string, count: number): number {
  let position = 0;
  for (let seen = 0; seen < count && position < text.length; position++) {
    if (!/\s/.test(text[position]!)) seen += 1;
  }
  return position;
}
