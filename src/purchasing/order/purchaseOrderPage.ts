import { toNumber } from '../../kit/cents';
import { formatAriary, formatDate, formatHeure } from '../../kit/formats';
import { type DocumentCell, documentHeader, documentPage, documentTable } from '../../kit/printing/documentA4';
import { asPrinted, type Html, html } from '../../kit/printing/htmlTemplate';
import type { CompanySettings } from '../../kit/reads/reads';
import { type DocumentLine, goodsOf, packagingOf } from '../../orders/orderRecord';
import { ORDER_STATUS_CHIPS } from '../orderState';
import { goodsName, isCrate, lineDiscount, packagingName } from '../purchaseLines';
import { orderDisplayNumber, type PurchaseOrder, transportTitle } from '../purchaseOrder';
import { unitsPerPackageOf } from '../purchaseTotals';
import type { Supplier } from '../supplierRecord';

/** The order as it was placed, or the delivery note that it became. */
export type OrderPrintKind = 'BC' | 'BL';

export type OrderPaper = 'A4L' | 'A5';

/** What could not be read is left out. */
export interface OrderParties {
  company: CompanySettings;
  supplier: Partial<Supplier>;
}

export function buildPurchaseOrderHtml(
  order: PurchaseOrder,
  kind: OrderPrintKind,
  paper: OrderPaper,
  { company, supplier }: OrderParties,
  generatedAt: Date,
): string {
  const heading = kind === 'BC' ? 'BON DE COMMANDE' : 'BON DE LIVRAISON';
  const number = kind === 'BC' ? (order.number ?? '') : orderDisplayNumber(order);
  const now = generatedAt.toISOString();
  return documentPage({
    title: `${heading} ${number}`,
    ...(paper === 'A4L'
      ? ({ page: 'A4 landscape', margins: '12mm 10mm' } as const)
      : { page: 'A5 portrait', margins: '8mm' }),
    printDelayMs: 300,
    styles: stylesOf(paper),
    body: html`${[
      documentHeader(
        { name: company.name?.trim() || 'ZUVI', lines: [...contactLines(company), legalLine(company)] },
        html`<div class="title">${heading}</div><div><b>${asPrinted(number)}</b></div>${orderFacts(order, kind)}`,
      ),
      html`<h2>Fournisseur</h2><div class="supplier">${asPrinted(order.supplierName ?? '')}</div>${[
        ...contactLines(supplier),
        supplier.nif?.trim() && html`NIF : ${supplier.nif}`,
      ].map((line) => line && html`<div class="small">${line}</div>`)}`,
      linesOf(order),
      totalsOf(order),
      html`<p class="generated">Document généré le ${formatDate(now)} à ${formatHeure(now)} · ZUVI Mobile</p>`,
    ]}`,
  });
}

// ---------- Who, and when ----------

const contactLines = ({ address, phone, email }: OrderParties['supplier']) => [
  address?.trim() ? asPrinted(address) : undefined,
  phone?.trim() ? html`Tél : ${phone}` : undefined,
  email?.trim() ? asPrinted(email) : undefined,
];

function legalLine({ nif, stat, rcs }: CompanySettings): Html | undefined {
  const parts = [
    nif?.trim() && html`NIF : ${nif}`,
    stat?.trim() && html`STAT : ${stat}`,
    rcs?.trim() && html`RCS : ${rcs}`,
  ].filter(Boolean);
  return parts.length > 0 ? html`${parts.map((part, index) => [index > 0 && ' — ', part])}` : undefined;
}

function orderFacts(order: PurchaseOrder, kind: OrderPrintKind): Html[] {
  const { date, expectedDate, receivedAt, status } = order;
  const [number, blNumber] = [order.number, order.blNumber].map((value) => value?.trim());
  const label = ORDER_STATUS_CHIPS.get(status)?.label;
  const facts = [
    kind === 'BL' && number && blNumber && number !== blNumber && html`Réf. BC : <b>${asPrinted(number)}</b>`,
    html`Date : <b>${formatDate(date)}</b>`,
    expectedDate && html`Réception prévue : <b>${formatDate(expectedDate)}</b>`,
    receivedAt &&
      (kind === 'BL'
        ? html`Date du BL : <b>${formatDate(receivedAt)}</b>`
        : html`Réceptionnée le : <b>${formatDate(receivedAt)}</b>`),
    kind === 'BC' && label && html`Statut : <b>${label}</b>`,
  ];
  return facts.flatMap((fact) => (fact ? html`<div class="small">${fact}</div>` : []));
}

// ---------- What ----------

function linesOf(order: PurchaseOrder): Html {
  const goods = goodsOf(order);
  const packaging = packagingOf(order);
  if (goods.length + packaging.length === 0) return html`<p>Aucune ligne.</p>`;
  const goodsHeads = ['Désignation', 'Cond.', 'Qté', 'PU', 'Rem.', 'Total'];
  const packagingHeads = ['Désignation', 'Qté', 'PU', 'Total'];
  return html`${[
    goods.length > 0 && [
      html`<h2>Produits (${goods.length})</h2>`,
      documentTable(goodsHeads, 2, goods.map(goodsCells)),
    ],
    packaging.length > 0 && [
      html`<h2>Emballages (${packaging.length})</h2>`,
      documentTable(packagingHeads, 1, packaging.map(packagingCells)),
    ],
  ]}`;
}

const goodsCells = (line: DocumentLine): DocumentCell[] => [
  nameCell(goodsName(line)),
  packageCell(line),
  line.quantity,
  formatAriary(line.unitPrice),
  lineDiscount(line) ?? '—',
  formatAriary(line.totalPrice),
];

function packageCell(line: DocumentLine): DocumentCell {
  const { supplierPackagingLabel: label } = line;
  const size = unitsPerPackageOf(line);
  if (!label) return size > 1 ? `×${size}` : 'Unité';
  return size > 1 ? html`<span dir="ltr">${asPrinted(label)} ×${size}</span>` : asPrinted(label);
}

function packagingCells(line: DocumentLine): DocumentCell[] {
  const name = packagingName(line);
  const abbreviation = isCrate(line) && line.crate?.abbreviation;
  const shown = name && abbreviation ? `${name} (${abbreviation})` : name;
  return [nameCell(shown), line.quantity, formatAriary(line.unitPrice), formatAriary(line.totalPrice)];
}

const nameCell = (name: string | undefined): DocumentCell => (name ? asPrinted(name) : '—');

function totalsOf(order: PurchaseOrder): Html {
  const { subtotal, vatAmount, transportFee, total } = order;
  const row = (label: string, amount: number | undefined) =>
    html`<div><span>${label}</span><span class="num">${formatAriary(amount)}</span></div>`;
  return html`<div class="totals">${[
    row('Sous-total', subtotal),
    toNumber(vatAmount) > 0 && row('TVA', vatAmount),
    toNumber(transportFee) > 0 && row(transportTitle(order), transportFee),
    row('Total', total),
  ]}</div>`;
}

// ---------- How large ----------

function stylesOf(paper: OrderPaper): string {
  const isLarge = paper === 'A4L';
  const pick = (large: string, small: string) => (isLarge ? large : small);
  return `
body{font-size:${pick('10.5pt', '8.5pt')}}
.small,th{font-size:${pick('9pt', '7.5pt')}}
.title{font-size:${pick('15pt', '11pt')}}
.company{font-size:${pick('14pt', '10pt')}}
.head-right{flex:none}
.supplier{font-size:${pick('11.5pt', '9.5pt')};font-weight:700}
h2{margin:3mm 0 1mm;font-size:${pick('9.5pt', '8pt')};text-transform:uppercase}
td{font-size:${pick('10pt', '8pt')}}
td:last-child{font-weight:700}
.totals{break-inside:avoid;width:${pick('45%', '70%')};margin:4mm 0 0;margin-inline-start:auto}
.totals>*{display:flex;justify-content:space-between;gap:4mm;padding:.8mm 1.2mm}
.totals>:last-child{margin-top:1mm;border-top:1px solid #111;font-size:${pick('12pt', '10pt')};font-weight:700}
.generated{margin:6mm 0 0;color:#5a616e;font-size:${pick('8.5pt', '7pt')};text-align:center}
`;
}
