import { formatNombre } from '../formats';
import { type Html, html, rawHtml } from './htmlTemplate';

/** What stands in one place of a table: a text of the interface, an amount, or `ticketData`. */
type Cell = Html | string | number;

interface TicketTable {
  heads: readonly string[];
  /** From this column on, counted from 0, stand numbers. */
  numbersFrom: number;
  rows: ReadonlyArray<readonly Cell[]>;
  /** How many rows there was no room for. */
  leftOut?: number;
  totals?: ReadonlyArray<readonly Cell[]>;
}

export function ticketTable({ heads, numbersFrom, rows, leftOut = 0, totals = [] }: TicketTable): Html {
  const place = (column: number) => column >= numbersFrom && rawHtml(' class="num"');
  const cells = (row: readonly Cell[]) => row.map((cell, column) => html`<td${place(column)}>${cell}</td>`);
  const others = leftOut > 1 ? `… et ${leftOut} autres` : `… et ${leftOut} autre`;
  return html`<table class="tab"><thead><tr>${heads.map((head, column) => html`<th${place(column)}>${head}</th>`)}</tr></thead>
<tbody>${rows.map((row) => html`<tr>${cells(row)}</tr>`)}${
    leftOut > 0 && html`<tr><td class="empty" colspan="${heads.length}">${others}</td></tr>`
  }${totals.map((row) => html`<tr class="total">${cells(row)}</tr>`)}</tbody></table>`;
}

/** A name or a text that somebody wrote: it stays as it is in every language. */
export const ticketData = (text: string | null | undefined): Html => html`<bdi data-zuvi-brut>${text}</bdi>`;

/** Whole units of a treasury's currency: 122 800 MGA. */
export const ticketAmount = (amount: number | null | undefined, currency?: string | null): string =>
  `${formatNombre(amount)} ${currency || 'Ar'}`;
