import { escapeHtml } from './escapeHtml';

/** A piece of a printed page whose inserted values have been escaped. */
export class Html {
  constructor(readonly source: string) {}
}

type Valeur = Html | string | number | false | null | undefined | readonly Valeur[];

/**
 * Builds a piece of a printed page. Every inserted value is escaped, other pieces stay as they are, lists are
 * joined, and what is absent or false leaves nothing:
 *
 *     html`<p>${client.name}</p>${lignes.map((ligne) => html`<li>${ligne}</li>`)}`
 */
export function html(morceaux: TemplateStringsArray, ...valeurs: Valeur[]): Html {
  return new Html(morceaux.map((morceau, rang) => morceau + inserer(valeurs[rang])).join(''));
}

/** A style sheet or a script of our own, which no outside value enters. */
export const brut = (source: string): Html => new Html(source);

function inserer(valeur: Valeur): string {
  if (valeur instanceof Html) return valeur.source;
  if (Array.isArray(valeur)) return valeur.map(inserer).join('');
  return valeur === false ? '' : escapeHtml(valeur);
}

/** Prints the page by itself, `delaiMs` after it has loaded. A refusal leaves the page on screen. */
export const scriptImpression = (delaiMs: number): Html =>
  brut(
    `<script>window.addEventListener('load',function(){setTimeout(function(){try{window.print()}catch(e){}},${delaiMs})})</script>`,
  );
