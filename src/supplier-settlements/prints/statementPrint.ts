import { exceeds } from '../../kit/cents';
import { formatAriary, formatDateCourte } from '../../kit/formats';
import { documentHeader, documentPage, documentTable } from '../../kit/printing/documentA4';
import { asPrinted, type Html, html } from '../../kit/printing/htmlTemplate';
import type { SupplierSettlement } from '../../purchasing/supplierRecord';
import type { SupplierSettlementTotals } from '../settlementBalances';
import type { PrintHead } from './printWithCompany';
import type { StatementRow } from './statement';

/** "A4" lies on its side. */
export type StatementFormat = 'A4' | 'A5';

interface Statement extends PrintHead {
  settlement: Pick<SupplierSettlement, 'id' | 'number' | 'supplierName'>;
  rows: readonly StatementRow[];
  totals: Pick<SupplierSettlementTotals, 'productBalance' | 'packagingBalance' | 'balance'>;
}

/** The account of a settlement on paper. */
export function extraitHtml(
  format: StatementFormat,
  { company, printedAt, settlement, rows, totals }: Statement,
): string {
  const reference = settlement.number || settlement.id;
  const contacts = [company.phone, company.email].filter((text) => text?.trim());
  return documentPage({
    title: `Extrait de compte ${reference}`,
    page: format === 'A4' ? 'A4 landscape' : 'A5 portrait',
    margins: '12mm 10mm',
    printDelayMs: 300,
    styles: stylesOf(format),
    body: [
      documentHeader(
        {
          name: company.name?.trim() || 'ZUVI',
          lines: [
            company.address,
            contacts.length > 0 ? html`${contacts.map((text, index) => [index > 0 && ' · ', asPrinted(text!)])}` : '',
          ],
        },
        html`<div class="title">EXTRAIT DE COMPTE FOURNISSEUR</div><div class="small">Bordereau : <b>${asPrinted(reference)}</b></div><div class="small">Fournisseur : <b>${asPrinted(settlement.supplierName ?? '')}</b></div><div class="small">Imprimé le ${printedAt}</div>`,
      ),
      documentTable(
        ['Date', 'Type', 'Référence', 'Débit', 'Crédit', 'Solde NU', 'Solde Emb.', 'Total'],
        3,
        rows.length > 0 ? rows.map(cellsOf) : [html`<tr><td class="empty" colspan="8">Aucun mouvement</td></tr>`],
      ),
      html`<div class="summary">${[
        html`<div><span>Solde NU</span><b class="num">${formatAriary(totals.productBalance)}</b></div>`,
        html`<div><span>Solde Emballage</span><b class="num">${formatAriary(totals.packagingBalance)}</b></div>`,
        html`<div><span>Solde total</span><b class="num">${formatAriary(totals.balance)}</b></div>`,
      ]}</div>`,
    ],
  });
}

function cellsOf(row: StatementRow) {
  const debit = row.nuDebit + row.embDebit;
  const credit = row.nuCredit + row.embCredit;
  return [
    html`<span class="num">${formatDateCourte(row.date)}</span>`,
    row.label,
    html`<b>${asPrinted(row.number ?? '')}</b>${row.tags.map((tag) => html` <span class="tag">${tag}</span>`)}`,
    debit > 0 ? formatAriary(debit) : '',
    credit > 0 ? formatAriary(credit) : '',
    written(row.balanceNu),
    written(row.balanceEmb),
    formatAriary(row.balanceTotal),
  ];
}

/** Red where the supplier owes it. */
const written = (amount: number): Html | string =>
  exceeds(0, amount) ? html`<span class="below">${formatAriary(amount)}</span>` : formatAriary(amount);

const stylesOf = (format: StatementFormat): string => `
td.num:last-child{font-weight:700}
.below{color:#c8102e}
.tag{padding:0 1mm;background:#f1f2f5;font-size:${format === 'A4' ? '7pt' : '6pt'};white-space:nowrap}
.summary{break-inside:avoid;width:${format === 'A4' ? '40%' : '60%'};margin-top:4mm;margin-inline-start:auto;padding:2mm 3mm;border-inline-start:3px solid #c8102e;background:#f1f2f5;font-size:${format === 'A4' ? '10pt' : '8pt'}}
.summary>*{display:flex;justify-content:space-between;gap:4mm;padding:.6mm 0}
.summary>:last-child{margin-top:1mm;padding-top:1.4mm;border-top:1px solid #c8102e}
`;
