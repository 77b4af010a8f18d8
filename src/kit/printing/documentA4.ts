import { asPrinted, Html, html, printScript, rawHtml } from './htmlTemplate';

export interface DocumentPage {
  title: string;
  page: 'A4 landscape' | 'A4 portrait' | 'A5 portrait';
  /** As in a style sheet: "12mm 10mm". */
  margins: string;
  body: Html | Html[];
  /** The time that the page gets to settle before it prints itself. */
  printDelayMs: number;
  /** Rules of this document alone. */
  styles?: string;
}

/** A document on office paper. Table heads repeat on each page, and no row is split across two. */
export function documentPage({ title, page, margins, body, printDelayMs, styles = '' }: DocumentPage): string {
  return html`<!doctype html>
<html lang="fr"><head><meta charset="utf-8"><title>${title}</title><style>${rawHtml(documentStyles(page, margins) + styles)}</style></head>
<body>${body}${printScript(printDelayMs)}</body></html>`.source;
}

/**
 * The head of a document: the company on the left, what the document is on the right. A line that is absent or blank is
 * left out; one that holds a word of the interface comes as html`NIF : ${nif}`.
 */
export function documentHeader(
  company: { name: Html | string; lines: Array<Html | string | undefined> },
  right: Html | Html[],
): Html {
  return html`<header class="head"><div><div class="company">${asPrinted(company.name)}</div>${company.lines.map(
    (line) => line && (line instanceof Html || line.trim()) && html`<div class="small">${asPrinted(line)}</div>`,
  )}</div><div class="head-right">${right}</div></header>`;
}

export type DocumentCell = Html | string | number;

/**
 * From the column `numbersFrom` on, counted from 0, stand numbers. A row that has other columns, or a look of its own, comes
 * as html`<tr>…</tr>`.
 */
export function documentTable(
  heads: readonly string[],
  numbersFrom: number,
  rows: readonly (Html | readonly DocumentCell[])[],
): Html {
  const place = (column: number) => column >= numbersFrom && rawHtml(' class="num"');
  return html`<table><thead><tr>${heads.map((head, column) => html`<th${place(column)}>${head}</th>`)}</tr></thead><tbody>${rows.map(
    (row) =>
      row instanceof Html ? row : html`<tr>${row.map((cell, column) => html`<td${place(column)}>${cell}</td>`)}</tr>`,
  )}</tbody></table>`;
}

function documentStyles(page: DocumentPage['page'], margins: string): string {
  const grand = page !== 'A5 portrait';
  const [base, small, title, company] = grand ? ['9pt', '8pt', '14pt', '13pt'] : ['7.5pt', '7pt', '11pt', '10pt'];
  return `
@page{size:${page};margin:${margins}}
*{box-sizing:border-box}
body{margin:0;color:#111;font:${base}/1.35 Arial,sans-serif;-webkit-print-color-adjust:exact;print-color-adjust:exact}
.head{display:flex;justify-content:space-between;gap:8mm;margin-bottom:4mm;padding-bottom:3mm;border-bottom:2px solid #c8102e}
.head-right{text-align:end}
.company{font-size:${company};font-weight:700}
.title{font-size:${title};font-weight:700}
.small{font-size:${small}}
table{width:100%;border-collapse:collapse}
h2{break-after:avoid}
thead{display:table-header-group}
tr{break-inside:avoid}
th{padding:1.2mm;border-bottom:1px solid #c8102e;background:#f1f2f5;font-size:${small};text-align:start}
td{padding:1.2mm;border-bottom:1px solid #dcdfe5;vertical-align:top}
.num{direction:ltr;text-align:right;white-space:nowrap}
[dir=rtl] .num{text-align:left}
.total{font-weight:700}
.empty{color:#5a616e;text-align:center}
`;
}
