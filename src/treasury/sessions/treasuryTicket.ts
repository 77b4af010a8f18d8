/* The ticket of one cash-box session: opening, movements, banknotes, and whether the money is all there. */
import { formatDateHeure, formatHeure } from '../../kit/formats';
import { type Html, html } from '../../kit/printing/htmlTemplate';
import { type FormatPapier, imprimerHtml } from '../../kit/printing/printing';
import { ticketFooter, ticketHeader, ticketPage, ticketRow } from '../../kit/printing/thermalTicket';
import { ticketAmount, ticketData, ticketTable } from '../../kit/printing/ticketTable';
import { TREASURY_TYPES, type TreasuryMovement } from '../treasuryRecord';
import type { CountedBanknotes } from './banknotes';

export interface TreasuryReceiptTicket {
  treasuryName: string;
  treasuryType?: string | null;
  /** "Ar" when missing. */
  currency?: string | null;
  openedAt?: string | null;
  openedByUserName?: string | null;
  initialBalance: number;
  /** Missing while the session is open. */
  closedAt?: string | null;
  closedByUserName?: string | null;
  expectedBalance: number;
  actualBalance: number;
  /** Above 0 there is more money than expected. */
  difference: number;
  totalIn: number;
  totalOut: number;
  /** In the order in which they are printed. */
  movements: ReadonlyArray<Pick<TreasuryMovement, 'date' | 'type' | 'amount' | 'description' | 'documentType'>>;
  denominations?: readonly CountedBanknotes[];
  receiptId?: string | null;
}

const MOVEMENTS_PRINTED = 60;

export function printTreasuryReceipt(ticket: TreasuryReceiptTicket, paper: FormatPapier): void {
  imprimerHtml(buildTreasuryReceiptHtml(ticket, paper), 'Reçu de caisse', paper);
}

export function buildTreasuryReceiptHtml(ticket: TreasuryReceiptTicket, paper: FormatPapier): string {
  const { treasuryName, openedAt, openedByUserName, initialBalance, closedAt, closedByUserName, receiptId } = ticket;
  const amount = (value: number | null | undefined) => ticketAmount(value, ticket.currency);
  return ticketPage({
    title: `Fiche de recette - ${treasuryName}`,
    paper,
    printDelayMs: 350,
    styles: '.lack{text-decoration:underline}',
    body: [
      ticketHeader('FICHE DE RECETTE', html`${typeAndClosing(ticket)}`),
      html`<div class="center bold">${ticketData(treasuryName)}</div>`,
      section('Ouverture'),
      ticketRow('Date', formatDateHeure(openedAt)),
      ticketRow('Par', openedByUserName || '—'),
      ticketRow('Solde initial', amount(initialBalance)),
      ...(closedAt
        ? [section('Clôture'), ticketRow('Date', formatDateHeure(closedAt)), ticketRow('Par', closedByUserName || '—')]
        : []),
      ...movementTable(ticket, amount),
      ...banknoteTable(ticket, amount),
      balanceBox(ticket, amount),
      html`<div class="signatures"><div>Caissier(ère)</div><div>Responsable</div></div>`,
      ticketFooter(receiptId ? html`Réf : ${receiptId}` : undefined),
    ],
  });
}

type Amount = (value: number | null | undefined) => string;

const section = (title: string): Html => html`<div class="section">${title}</div>`;

function typeAndClosing({ treasuryType, closedAt }: TreasuryReceiptTicket): string {
  const { label } = TREASURY_TYPES[treasuryType as keyof typeof TREASURY_TYPES] ?? { label: treasuryType ?? '' };
  const type = treasuryType === 'mobile_money' ? 'Mob. Money' : label;
  if (!closedAt) return type;
  const closing = `Clôture ${formatDateHeure(closedAt)}`;
  return type ? `${type} · ${closing}` : closing;
}

function movementTable({ movements }: TreasuryReceiptTicket, amount: Amount): Html[] {
  if (movements.length === 0) return [section('Mouvements'), html`<div class="empty">Aucun mouvement</div>`];
  return [
    section(`Mouvements (${movements.length})`),
    ticketTable({
      heads: ['Heure', 'Type', 'Description', 'Montant'],
      numbersFrom: 3,
      rows: movements.slice(0, MOVEMENTS_PRINTED).map(({ date, type, amount: moved, description, documentType }) => [
        formatHeure(date),
        type === 'in' ? 'Entrée' : 'Sortie',
        // What belongs to a document was worded by the server computer, not typed.
        documentType ? html`<bdi>${description}</bdi>` : ticketData(description),
        `${type === 'in' ? '+' : '−'}${amount(moved)}`,
      ]),
      leftOut: movements.length - MOVEMENTS_PRINTED,
    }),
  ];
}

function banknoteTable({ denominations = [] }: TreasuryReceiptTicket, amount: Amount): Html[] {
  const counted = denominations.filter(({ qty }) => qty > 0);
  if (counted.length === 0) return [];
  const total = counted.reduce((sum, { value, qty }) => sum + value * qty, 0);
  return [
    section('Billetage'),
    ticketTable({
      heads: ['Coupure', 'Qté', 'Total'],
      numbersFrom: 1,
      rows: counted.map(({ value, qty, label }) => [ticketData(label), `×\u00a0${qty}`, amount(value * qty)]),
      totals: [['Total compté', '', amount(total)]],
    }),
  ];
}

function balanceBox(ticket: TreasuryReceiptTicket, amount: Amount): Html {
  const { initialBalance, totalIn, totalOut, expectedBalance, actualBalance, difference } = ticket;
  const gap = difference > 0 ? 'Excédent' : difference < 0 ? 'Manque' : 'Aucun écart';
  return html`<div class="box">${[
    ticketRow('Solde initial', amount(initialBalance)),
    ticketRow('+ Total entrées', amount(totalIn)),
    ticketRow('− Total sorties', amount(totalOut)),
    ticketRow('= Solde attendu', amount(expectedBalance)),
    ticketRow('Solde réel (compté)', amount(actualBalance)),
  ]}<div class="sep"></div><div class="large${difference < 0 && ' lack'}">${ticketRow(
    gap,
    `${difference < 0 ? '' : '+'}${amount(difference)}`,
  )}</div></div>`;
}
