import { escapeHtml } from './escapeHtml';

/** A piece of a printed page whose inserted values have been escaped. */
export class Html {
  constructor(readonly source: string) {}
}

type Value = Html | string | number | false | null | undefined | readonly Value[];

/**
 * Builds a piece of a printed page. Every inserted value is escaped, other pieces stay as they are, lists are
 * joined, and what is absent or false leaves nothing:
 *
 *     html`<p>${client.name}</p>${lines.map((line) => html`<li>${line}</li>`)}`
 */
export function html(pieces: TemplateStringsArray, ...values: Value[]): Html {
  return new Html(pieces.map((piece, index) => piece + insert(values[index])).join(''));
}

/** A style sheet or a script of our own, which no outside value enters. */
export const rawHtml = (source: string): Html => new Html(source);

/** A plain text is data, such as a name, and is not translated. A text of the interface comes as html`…`. */
export const asPrinted = (text: Html | string): Html =>
  text instanceof Html ? text : html`<bdi data-zuvi-brut="">${text}</bdi>`;

function insert(value: Value): string {
  if (value instanceof Html) return value.source;
  if (Array.isArray(value)) return value.map(insert).join('');
  return value === false ? '' : escapeHtml(value);
}

/** Prints the page by itself, `delayMs` after it has loaded. A refusal leaves the page on screen. */
export const printScript = (delayMs: number): Html =>
  rawHtml(
    `<script>window.addEventListener('load',function(){setTimeout(function(){try{window.print()}catch(e){}},${delayMs})})</script>`,
  );
