import { roundToCent } from '../kit/cents';
import { type Html, html } from '../kit/printing/htmlTemplate';
import type { FormatPapier } from '../kit/printing/printing';
import { ticketData } from '../kit/printing/ticketTable';
import {
  lignesDocument,
  PAYMENT_METHODS,
  type PaymentMethod,
  type SlipDocument,
  type SlipLine,
  valeurLigneTtc,
} from '../slips/slipRecord';
import { type DocumentKind, documentKind } from './documents/documentKind';

/* What both thermal prints of a slip are made of. */

const LABELS: Readonly<Record<DocumentKind, string>> = {
  invoice: 'Facture',
  cancellation: 'Annulation',
  packagingReturn: 'Avoir consigne',
  goodsReturn: 'Avoir marchandise',
  gain: 'Arrondi (gain)',
  loss: 'Arrondi (perte)',
  refund: 'Remboursement',
  payment: 'Paiement',
};

/** The server computer may know kinds of documents that this version does not. */
export const documentLabel = (document: SlipDocument): string =>
  ['invoice', 'creditNote', 'payment'].includes(document.type) ? LABELS[documentKind(document)] : document.type;

export const methodLabel = ({ method }: SlipDocument): string =>
  PAYMENT_METHODS[method as PaymentMethod]?.short ?? method ?? '';

/** With tax, without the delivery fee. */
export function partTotals(document: SlipDocument): { goods: number; packaging: number } {
  const lines = lignesDocument(document);
  const value = (isOfPart: (line: SlipLine) => boolean) => sumToCent(lines.filter(isOfPart).map(valeurLigneTtc));
  return {
    goods: value(({ type }) => !type || type === 'product'),
    packaging: value(({ type }) => type === 'packaging'),
  };
}

export const sumToCent = (amounts: readonly number[]): number =>
  roundToCent(amounts.reduce((sum, amount) => sum + amount, 0));

export const smallLine = (text: string): Html => html`<div class="small">${text}</div>`;

export const customer = (name: string | null | undefined): Html[] => [
  smallLine('Client'),
  html`<div class="bold customer">${name ? ticketData(name) : 'Sans client'}</div>`,
];

export const customerStyles = (paper: FormatPapier): string =>
  `.customer{font-size:${paper === '88mm' ? '12px' : '11px'}}`;
