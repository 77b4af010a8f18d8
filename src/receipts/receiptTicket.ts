import { formatAriaryCentimes, formatDate, formatHeure } from '../kit/formats';
import { asPrinted, type Html, html } from '../kit/printing/htmlTemplate';
import { type FormatPapier, imprimerHtml } from '../kit/printing/printing';
import { ticketFooter, ticketHeader, ticketPage, ticketRow } from '../kit/printing/thermalTicket';
import { PAYMENT_METHODS } from '../slips/slipRecord';
import { type OfflinePayment, resteARapprocher } from './offlinePayment';

type TicketPaper = Extract<FormatPapier, '58mm' | '88mm'>;

export const printOfflineReceipt = (receipt: OfflinePayment, paper: TicketPaper = '58mm'): boolean =>
  imprimerHtml(receiptTicket(receipt, paper), 'Reçu encaissement', paper);

/** What the customer takes with him: the cash that he gave, and what has become of it. */
export function receiptTicket(receipt: OfflinePayment, paper: TicketPaper): string {
  const { id, clientName, collectedAt, method, reference, collectedByUserName, note, amount } = receipt;
  return ticketPage({
    title: `Reçu d'encaissement ${id}`,
    paper,
    printDelayMs: 300,
    styles: paper === '88mm' ? styles('12px', '15px') : styles('11px', '14px'),
    body: [
      ticketHeader("REÇU D'ENCAISSEMENT", html`Encaissement terrain`),
      html`<div class="small">Client</div><div class="client">${clientName ? asPrinted(clientName) : 'Sans client'}</div><div class="sep"></div>`,
      ticketRow('Date', `${formatDate(collectedAt)} ${formatHeure(collectedAt)}`.trimEnd()),
      ticketRow('Mode', html`${PAYMENT_METHODS[method]?.full ?? method}`),
      html`${reference && ticketRow('Référence', reference)}`,
      ticketRow('Encaissé par', collectedByUserName || '—'),
      html`${note && html`<div class="small">Note : ${asPrinted(note)}</div>`}`,
      html`<div class="box received"><div class="small">Montant encaissé</div><div class="amount">${formatAriaryCentimes(amount)}</div></div>`,
      settlement(receipt),
      ticketFooter(html`Réf. ${id}`),
    ],
  });
}

function settlement(receipt: OfflinePayment): Html {
  const slips = receipt.reconciliations
    .filter(({ status }) => status === 'done')
    .map(({ slipNumber, slipId }) => slipNumber || slipId)
    .filter(Boolean);
  const list = slips.join(', ');
  if (receipt.status === 'reconciled') {
    return html`<div class="small mention">Rapproché au bordereau N° ${list || '—'}</div>`;
  }
  const mention = html`<div class="small mention">À rapprocher du bordereau</div>`;
  if (slips.length === 0) return mention;
  const settled = formatAriaryCentimes(receipt.reconciledAmount);
  const line =
    slips.length > 1
      ? `Déjà rapproché : ${settled} (bordereaux ${list})`
      : `Déjà rapproché : ${settled} (bordereau ${list})`;
  return html`${mention}<div class="small">${line}</div><div class="small">Reste à rapprocher : ${formatAriaryCentimes(resteARapprocher(receipt))}</div>`;
}

const styles = (name: string, amount: string) => `
.client{font-size:${name};overflow-wrap:anywhere}
.received{margin:5px 0;text-align:center}
.received .small{text-transform:uppercase}
.amount{font-size:${amount};font-weight:800}
.mention{margin:5px 0;padding:3px 5px;border:1px dashed #000;font-weight:800;text-align:center;text-transform:uppercase}
.footer{margin-top:6px}
`;
