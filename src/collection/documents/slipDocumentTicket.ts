import { toNumber } from '../../kit/cents';
import { formatAriary, formatDateCourte } from '../../kit/formats';
import { type Html, html } from '../../kit/printing/htmlTemplate';
import { type FormatPapier, imprimerHtml } from '../../kit/printing/printing';
import { ticketFooter, ticketHeader, ticketPage, ticketRow } from '../../kit/printing/thermalTicket';
import { isTrue } from '../../kit/reads/recordValues';
import { estPaiementArrondi } from '../../slips/restesArrondi';
import { lignesDocument, type SettlementSlip, type SlipDocument } from '../../slips/slipRecord';
import {
  customer,
  customerStyles,
  documentLabel,
  methodLabel,
  partTotals,
  smallLine,
  sumToCent,
} from '../slipTicketParts';
import { totalOnSlip } from '../totalOnSlip';

/* The thermal print of one document of a slip. */

export function printSlipDocument(document: SlipDocument, slip: SettlementSlip, paper: FormatPapier = '58mm'): void {
  imprimerHtml(buildSlipDocumentHtml(document, slip, paper), 'Bordereau', paper);
}

export function buildSlipDocumentHtml(document: SlipDocument, slip: SettlementSlip, paper: FormatPapier): string {
  const title = `${documentLabel(document)} ${document.number || document.id}`;
  return ticketPage({
    title,
    paper,
    printDelayMs: 300,
    styles: `${customerStyles(paper)}
.total{border-top:1px solid #000;font-size:${paper === '88mm' ? '14px' : '13px'};font-weight:800}`,
    body: [
      ticketHeader(title, html`Date : ${formatDateCourte(document.date)}`),
      ...customer(slip.clientName || document.clientName),
      smallLine(`Bordereau ${slip.number || slip.id}`),
      html`<div class="sep"></div>`,
      ...(document.type === 'payment' ? paymentRows(document) : partRows(document)),
      html`<div class="total">${ticketRow(totalLabel(document), receiptTotal(document))}</div>`,
      ticketFooter(),
    ],
  });
}

function paymentRows(payment: SlipDocument): Html[] {
  const { method, paymentType, reference } = payment;
  return [
    ticketRow('Type', html`${documentLabel(payment)}`),
    ...(method ? [ticketRow('Méthode', html`${methodLabel(payment)}`)] : []),
    ...(paymentType ? [ticketRow('Cible', html`${paymentType === 'product' ? 'NU' : 'Emballage'}`)] : []),
    ...(reference ? [ticketRow('Référence', reference)] : []),
  ];
}

function partRows(document: SlipDocument): Html[] {
  if (lignesDocument(document).length === 0) return [];
  const { goods, packaging } = partTotals(document);
  const fee = toNumber(document.deliveryFee);
  return [
    ...(goods > 0 ? [ticketRow('Sous-total NU (Marchandise)', formatAriary(goods))] : []),
    ...(packaging > 0 ? [ticketRow('Sous-total Emballage', formatAriary(packaging))] : []),
    ...(fee > 0 ? [ticketRow('Frais livraison', formatAriary(fee))] : []),
  ];
}

function totalLabel(document: SlipDocument): string {
  if (document.type === 'creditNote') return 'TOTAL AVOIR';
  if (document.type !== 'payment') return 'TOTAL';
  if (estPaiementArrondi(document)) return 'TOTAL ARRONDI';
  return isTrue(document.isRefund) ? 'REMBOURSÉ' : 'PAYÉ';
}

function receiptTotal(document: SlipDocument): string {
  const lines = lignesDocument(document);
  const amount = totalOnSlip(document) || sumToCent(lines.map(({ totalPrice }) => toNumber(totalPrice)));
  const isTakenOff = document.type === 'creditNote' || (document.type === 'payment' && !isTrue(document.isRefund));
  return `${isTakenOff && amount !== 0 ? '−' : ''}${formatAriary(amount)}`;
}
