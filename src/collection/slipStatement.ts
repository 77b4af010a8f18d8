import { roundToCent, toNumber } from '../kit/cents';
import { formatAriary, formatDate, formatDateCourte, formatNombre } from '../kit/formats';
import { type Html, html } from '../kit/printing/htmlTemplate';
import { type FormatPapier, imprimerHtml } from '../kit/printing/printing';
import { ticketFooter, ticketHeader, ticketPage, ticketRow } from '../kit/printing/thermalTicket';
import { ticketData, ticketTable } from '../kit/printing/ticketTable';
import { isTrue, recordsOf } from '../kit/reads/recordValues';
import { estPaiementArrondi } from '../slips/restesArrondi';
import { avoirsEmballageNets } from '../slips/slipBalances';
import { isEmptyPayment } from '../slips/slipCalculations';
import {
  montantPaiementSigne,
  type RoundedBreakdown,
  type SettlementSlip,
  type SlipDocument,
  slipStatusChip,
} from '../slips/slipRecord';
import { documentKind } from './documents/documentKind';
import {
  customer,
  customerStyles,
  documentLabel,
  methodLabel,
  partTotals,
  smallLine,
  sumToCent,
} from './slipTicketParts';
import { totalOnSlip } from './totalOnSlip';

/* The thermal print of a whole slip. */

interface StatementOptions {
  /** The slip follows the split rule of version 1.3.68. */
  rule1368?: boolean;
}

/** `breakdown`: by the rule that the slip follows. */
export function printSlipStatement(
  slip: SettlementSlip,
  breakdown: RoundedBreakdown,
  paper: FormatPapier = '58mm',
  options: StatementOptions = {},
): void {
  imprimerHtml(buildSlipStatementHtml(slip, breakdown, paper, options), 'Bordereau', paper);
}

export function buildSlipStatementHtml(
  slip: SettlementSlip,
  breakdown: RoundedBreakdown,
  paper: FormatPapier,
  { rule1368 = false }: StatementOptions,
): string {
  const documents = recordsOf<SlipDocument>(slip.documents);
  const invoices = documents.filter(({ type }) => type === 'invoice');
  const creditNotes = documents.filter(({ type }) => type === 'creditNote');
  const payments = documents.filter((document) => document.type === 'payment' && !isEmptyPayment(document));
  const money = payments.filter((payment) => !estPaiementArrondi(payment));
  const roundings = payments.filter(estPaiementArrondi);
  const rounded = {
    nu: sumToCent(roundings.filter(({ paymentType }) => paymentType !== 'packaging').map(montantPaiementSigne)),
    emb: sumToCent(roundings.filter(({ paymentType }) => paymentType === 'packaging').map(montantPaiementSigne)),
  };
  const sums: StatementSums = {
    invoiced: sumToCent(invoices.map(totalOnSlip)),
    credited: sumToCent(creditNotes.map(totalOnSlip)),
    paid: sumToCent(money.map(montantPaiementSigne)),
    rounded: roundToCent(rounded.nu + rounded.emb),
  };
  const number = slip.number || slip.id;
  const recoveryDate = slip.rescheduledRecoveryDate || slip.recoveryDate;
  const packagingCredit = rule1368
    ? Math.min(breakdown.cnPackagingTotal, breakdown.invoicePackagingTotal)
    : avoirsEmballageNets(breakdown);

  return ticketPage({
    title: `Bordereau ${number}`,
    paper,
    printDelayMs: 300,
    styles: statementStyles(paper),
    body: [
      ticketHeader(`Bordereau ${number}`, html`Date : ${formatDateCourte(slip.date)}`),
      // On paper a slip under way is one that holds.
      smallLine(`Statut : ${slip.status === 'validated' ? 'Validé' : slipStatusChip(slip.status).label}`),
      ...(recoveryDate ? [smallLine(`Recouvrement : ${formatDate(recoveryDate)}`)] : []),
      html`<div class="sep"></div>`,
      ...customer(slip.clientName || documents[0]?.clientName),
      section(`Factures (${invoices.length})`),
      invoices.length > 0 ? invoiceTable(invoices, breakdown, sums, paper) : empty('Aucune facture'),
      section(`Avoirs (${creditNotes.length})`),
      creditNotes.length > 0 ? creditNoteTable(creditNotes, sums) : empty('Aucun avoir'),
      section(`Paiements (${money.length})`),
      payments.length > 0 ? paymentTable([...money, ...roundings], sums) : empty('Aucun paiement'),
      balanceCard('Reste Nu (March.)', breakdown.productBalance, goodsDetail(breakdown, rounded.nu), rounded.nu),
      balanceCard(
        'Reste Emballage',
        breakdown.packagingBalance,
        `Fact ${formatNombre(breakdown.invoicePackagingTotal)} · Av −${formatNombre(packagingCredit)} · Payé ${taken(breakdown.packagingPayments - rounded.emb)}`,
        rounded.emb,
      ),
      summaryBox(sums, breakdown.totalBalance),
      ticketFooter(),
    ],
  });
}

/** Refunds and rounding gains count below 0. */
interface StatementSums {
  invoiced: number;
  credited: number;
  paid: number;
  rounded: number;
}

const statementStyles = (paper: FormatPapier): string => `${customerStyles(paper)}
.detail{font-size:${paper === '88mm' ? '8px' : '7.5px'}}
.tab .detail{color:#444;font-weight:600}
.card{text-transform:uppercase}
.recap{margin-bottom:2px;border-bottom:1px solid #000}
`;

function invoiceTable(
  invoices: readonly SlipDocument[],
  breakdown: RoundedBreakdown,
  { invoiced }: StatementSums,
  paper: FormatPapier,
): Html {
  const wide = paper === '88mm';
  return ticketTable({
    heads: ['Doc', ...(wide ? ['Nu', 'Emb'] : []), 'Total'],
    numbersFrom: 1,
    rows: invoices.map((invoice) => {
      const { goods, packaging } = partTotals(invoice);
      const nu = formatNombre(goods + toNumber(invoice.deliveryFee));
      const emb = formatNombre(packaging);
      const date = formatDateCourte(invoice.date);
      return [
        documentCell(invoice, wide ? date : `${date} · NU ${nu} · EMB ${emb}`),
        ...(wide ? [nu, emb] : []),
        html`<b>${formatNombre(totalOnSlip(invoice))}</b>`,
      ];
    }),
    totals: [
      [
        'Total',
        ...(wide ? [formatNombre(breakdown.invoiceProductTotal), formatNombre(breakdown.invoicePackagingTotal)] : []),
        formatNombre(invoiced),
      ],
    ],
  });
}

function creditNoteTable(creditNotes: readonly SlipDocument[], { credited }: StatementSums): Html {
  const kindOf = (note: SlipDocument) => {
    const kind = documentKind(note);
    return kind === 'cancellation' ? 'Annul.' : kind === 'packagingReturn' ? 'Emb.' : 'March.';
  };
  return ticketTable({
    heads: ['Doc', 'Montant'],
    numbersFrom: 1,
    rows: creditNotes.map((note) => [
      documentCell(note, `${formatDateCourte(note.date)} · ${kindOf(note)}`),
      signed('−', totalOnSlip(note)),
    ]),
    totals: [['Total', signed('−', credited)]],
  });
}

function paymentTable(payments: readonly SlipDocument[], { paid, rounded }: StatementSums): Html {
  return ticketTable({
    heads: ['Doc', 'Montant'],
    numbersFrom: 1,
    rows: payments.map((payment) => [
      documentCell(payment, paymentDetail(payment), payment.reference),
      signed(isTrue(payment.isRefund) ? '+' : '−', toNumber(payment.amount)),
    ]),
    totals: [['Total', signed(paid < 0 ? '+' : '−', paid)], ...(rounded === 0 ? [] : [['Arrondi', taken(rounded)]])],
  });
}

function paymentDetail(payment: SlipDocument): string {
  const isRounding = estPaiementArrondi(payment);
  const kind = isRounding ? documentLabel(payment) : methodLabel(payment);
  const part = payment.paymentType && { packaging: ' (Emb)', product: ' (Nu)' }[payment.paymentType];
  const refund = !isRounding && isTrue(payment.isRefund) ? ' [Remb]' : '';
  return `${formatDateCourte(payment.date)} · ${kind}${part ?? ''}${refund}`;
}

/** `reference`: as somebody wrote it. */
const documentCell = ({ number, id }: SlipDocument, detail: string, reference?: string | null): Html =>
  html`<b>${ticketData(`#${number || id}`)}</b><div class="detail">${detail}${reference && html` ${ticketData(reference)}`}</div>`;

function goodsDetail(breakdown: RoundedBreakdown, rounded: number): string {
  const invoiced = formatNombre(breakdown.invoiceProductTotal);
  const credited = formatNombre(breakdown.cnProductTotal);
  const surplus = formatNombre(breakdown.packagingSurplus);
  const paid = taken(breakdown.productPayments - rounded);
  return breakdown.packagingSurplus > 0
    ? `Fact ${invoiced} · Av −${credited} · Surpl −${surplus} · Payé ${paid}`
    : `Fact ${invoiced} · Av −${credited} · Payé ${paid}`;
}

/** What is owed of one part; a credit shows as 0. */
const balanceCard = (title: string, balance: number, detail: string, rounded: number): Html =>
  html`<div class="box"><div class="small bold card">${title}</div><div class="large"><bdi>${formatAriary(Math.max(0, balance))}</bdi></div><div class="detail">${detail}</div>${
    Math.round(rounded) !== 0 && html`<div class="detail">Arrondi <bdi>${taken(rounded)}</bdi></div>`
  }</div>`;

function summaryBox({ invoiced, credited, paid, rounded }: StatementSums, balance: number): Html {
  const takenOff = (amount: number) => `${amount < 0 ? '+' : '−'}${formatAriary(Math.abs(amount))}`;
  const label = balance > 0 ? 'Solde restant' : balance < 0 ? 'À rembourser' : 'Soldé';
  return html`<div class="box"><div class="center bold recap">Récapitulatif</div>${[
    ticketRow('Total Factures', formatAriary(invoiced)),
    credited > 0 && ticketRow('Avoirs', takenOff(credited)),
    paid !== 0 && ticketRow('Paiements', takenOff(paid)),
    rounded !== 0 && ticketRow('Arrondi', takenOff(rounded)),
  ]}<div class="sep"></div><div class="large">${ticketRow(label, formatAriary(Math.abs(balance)))}</div></div>`;
}

const signed = (sign: '+' | '−', amount: number): string => {
  const size = Math.abs(Math.round(amount));
  return size === 0 ? '0' : `${sign}${formatNombre(size)}`;
};

/** What was taken off the balance; below 0 it was added. */
const taken = (amount: number): string => `${amount < 0 ? '+' : '−'}${formatNombre(Math.abs(amount))}`;

const section = (title: string): Html => html`<div class="section">${title}</div>`;
const empty = (text: string): Html => html`<div class="empty">${text}</div>`;
