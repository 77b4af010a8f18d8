import { sameAmount } from '../../kit/cents';
import { formatAriary, formatNombre } from '../../kit/formats';
import { type DocumentCell, documentHeader, documentPage, documentTable } from '../../kit/printing/documentA4';
import { asPrinted, type Html, html } from '../../kit/printing/htmlTemplate';
import type { SupplierSettlement } from '../../purchasing/supplierRecord';
import type { PackagingBreakdown, PackagingItem } from './packagingBreakdown';
import type { PrintHead } from './printWithCompany';

interface PackagingDetails extends PrintHead {
  settlement: Pick<SupplierSettlement, 'id' | 'number' | 'supplierName'>;
  breakdown: PackagingBreakdown;
  packagingPayments: number;
}

/** The crates and bottles of a settlement on paper. */
export function detailsEmballagesHtml({
  company,
  printedAt,
  settlement,
  breakdown,
  packagingPayments,
}: PackagingDetails): string {
  const reference = settlement.number || settlement.id;
  const { items, delivered, returned, initialBalance, totalValue } = breakdown;
  const crates = items.filter(({ packagingType }) => packagingType === 'crate');
  const bottles = items.filter(({ packagingType }) => packagingType === 'bottle');
  const groupHead = (title: string) => html`<tr class="group"><td colspan="5">${title}</td></tr>`;
  const rows = [
    ...(crates.length > 0 ? [groupHead(`▸ Casiers (${crates.length})`), ...crates.map(cellsOf)] : []),
    ...(bottles.length > 0 ? [groupHead(`▸ Bouteilles (${bottles.length})`), ...bottles.map(cellsOf)] : []),
  ];
  if (!sameAmount(initialBalance, 0)) {
    rows.push(amountRow(html`Solde initial (import) · sans détail par emballage`, initialBalance));
  }
  rows.push(
    html`<tr class="sum"><td>Total</td>${[formatNombre(delivered, 2), ...counts(delivered, returned), formatAriary(totalValue)].map((cell) => html`<td class="num">${cell}</td>`)}</tr>`,
  );
  if (!sameAmount(packagingPayments, 0)) {
    rows.push(
      amountRow('Paiements emballage', -packagingPayments, 'sum'),
      amountRow('Solde Emballage', totalValue - packagingPayments, 'sum'),
    );
  }
  return documentPage({
    title: `Détails emballages ${reference}`,
    page: 'A5 portrait',
    margins: '8mm',
    printDelayMs: 300,
    styles: STYLES,
    body: [
      documentHeader(
        { name: company.name?.trim() || 'ZUVI', lines: [company.address] },
        html`<div class="title">DÉTAILS EMBALLAGES — ${asPrinted(settlement.supplierName ?? '')}</div><div class="small">Bordereau ${asPrinted(reference)} · Imprimé le ${printedAt}</div>`,
      ),
      documentTable(['Emballage', 'Livré', 'Retourné', 'Reste', 'Valeur'], 1, rows),
    ],
  });
}

function cellsOf({ designation, isNamed, prices, delivered, returned, value }: PackagingItem): DocumentCell[] {
  const amounts = html`<span>${prices.map(formatAriary).join(', ')}${prices.length === 1 && '/u'}</span>`;
  return [
    html`${isNamed ? asPrinted(designation) : designation}<span class="soft"> · ${prices.length > 1 && 'plusieurs prix : '}${amounts}</span>`,
    formatNombre(delivered, 2),
    ...counts(delivered, returned),
    sameAmount(value, 0) ? '-' : formatAriary(value),
  ];
}

/** What went back, and what is left of it. */
const counts = (delivered: number, returned: number): Html[] => [
  html`<span class="below">${returned > 0 && '-'}${formatNombre(returned, 2)}</span>`,
  html`<b class="${delivered < returned && 'below'}">${formatNombre(delivered - returned, 2)}</b>`,
];

const amountRow = (label: Html | string, amount: number, look = ''): Html =>
  html`<tr class="${look}"><td colspan="4">${label}</td><td class="num">${formatAriary(amount)}</td></tr>`;

const STYLES = `
body{font-size:8pt}
.head{display:block}
.head-right{margin-top:2mm;text-align:start}
.company{font-size:11pt}
.title{font-size:10pt}
.small,th,td{font-size:7pt}
.soft{color:#5a616e}
.below{color:#c8102e}
.group td{background:#f1f2f5;font-weight:700;text-transform:uppercase}
.sum td{background:#f1f2f5;font-weight:700}
tr:not(.sum)+.sum td{border-bottom-color:#c8102e}
`;
