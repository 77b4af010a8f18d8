/**
 * What every thermal ticket has in common. A text given as such is data and is not translated; one of the interface comes
 * as html`…`.
 */
import { platform } from '../../link/platform';
import { formatDate, formatHeure } from '../formats';
import { asPrinted, type Html, html, printScript, rawHtml } from './htmlTemplate';
import type { FormatPapier } from './printing';

export interface TicketPage {
  title: string;
  paper: FormatPapier;
  /** The receipt: header, sections, footer. */
  body: Html | Html[];
  /** The time that the page gets to settle before it prints itself. */
  printDelayMs: number;
  /** Rules of this ticket alone; they come after the common ones. */
  styles?: string;
}

export function ticketPage({ title, paper, body, printDelayMs, styles = '' }: TicketPage): string {
  return html`<!doctype html>
<html lang="fr"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1.0"><title>${title}</title><style>${rawHtml(ticketStyles(paper) + styles)}</style></head>
<body><div class="receipt">${body}</div>
<button type="button" class="print-btn no-print" onclick="window.print()">Imprimer</button>
${printScript(printDelayMs)}</body></html>`.source;
}

/** `details` are small lines under the title: a date, a type. */
export function ticketHeader(title: string, ...details: Array<Html | string | undefined>): Html {
  return html`<div class="brand">ZUVI</div><div class="subtitle">DISTRIBUTION</div><div class="sep"></div>
<div class="center bold">${title}</div>${details.map((line) => line && html`<div class="subtitle meta">${asPrinted(line)}</div>`)}<div class="sep"></div>`;
}

/** `before` stands on a line of its own above the time of printing. */
export function ticketFooter(before?: Html | string, now = new Date(platform.now())): Html {
  const instant = now.toISOString();
  return html`<div class="footer">${before && html`${asPrinted(before)}<br>`}Imprimé le ${formatDate(instant)} à ${formatHeure(instant)}<br>Application mobile ZUVI</div>`;
}

/** Label on the left, value on the right. */
export const ticketRow = (label: string, value: Html | string): Html =>
  html`<div class="row"><span>${label}</span><span>${asPrinted(value)}</span></div>`;

/** Any paper but the wide one takes the narrow sizes. */
function ticketStyles(paper: FormatPapier): string {
  const large = paper === '88mm';
  const width = large ? '88mm' : '58mm';
  const [base, grand, small] = large ? ['11px', '13px', '9px'] : ['9.5px', '12px', '8.5px'];
  return `
@page{size:${width} auto;margin:2mm}
*{box-sizing:border-box}
body{margin:0;background:#f3f4f6;color:#000;font:700 ${base}/1.25 'Courier New','Lucida Console',monospace}
.receipt{width:${width};margin:12px auto;padding:4mm;background:#fff;border-radius:2px;box-shadow:0 1px 4px rgba(0,0,0,.2)}
.bold,b{font-weight:800}
.center,.brand,.subtitle,.footer,.empty{text-align:center}
.brand{font-size:${grand};font-weight:800;letter-spacing:1px}
.meta,.small,.footer,.empty,.section,.tab{font-size:${small}}
.large{font-size:${grand};font-weight:800}
.sep{margin:4px 0;border-top:1px dashed #000}
.row{display:flex;align-items:baseline;justify-content:space-between;gap:4px}
.row>:first-child{flex:1 1 auto}
.row>:last-child{flex:none;max-width:65%;overflow-wrap:break-word;text-align:end;unicode-bidi:plaintext}
.section{margin-top:6px;border-bottom:1px dashed #000;font-weight:800;letter-spacing:.5px;text-transform:uppercase}
.tab{width:calc(100% + 4px);margin:0 -2px;border-collapse:collapse}
.tab td,.tab th{padding:1px 2px;vertical-align:top;text-align:start}
.tab th{border-bottom:1px dashed #000;font-weight:800}
.tab th,.tab bdi{overflow-wrap:anywhere}
.tab .empty{text-align:center}
.tab .num{direction:ltr;text-align:right;white-space:nowrap}
[dir=rtl] .tab .num{text-align:left}
.tab .total td{border-top:1px solid #000;font-weight:800}
.box{margin-top:4px;padding:4px 5px;border:1px solid #000}
.signatures{display:flex;gap:8px;margin-top:14px;font-size:${small};text-align:center}
.signatures>*{flex:1;border-top:1px solid #000}
.footer{margin-top:8px;padding-top:4px;border-top:1px dashed #000}
.empty{color:#444;font-style:italic}
.print-btn{position:fixed;right:12px;bottom:12px;padding:10px 18px;border:0;border-radius:8px;background:#c8102e;color:#fff;font:700 14px Helvetica,Arial,sans-serif;box-shadow:0 2px 6px rgba(0,0,0,.3)}
@media print{body{background:#fff}.receipt{width:100%;margin:0;padding:2mm;border:0;border-radius:0;box-shadow:none}.no-print{display:none}}
`;
}
