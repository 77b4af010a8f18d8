/* The printed report of a collector's day. */
import { roundToCent } from '../kit/cents';
import { formatDate } from '../kit/formats';
import { type Html, html } from '../kit/printing/htmlTemplate';
import { type FormatPapier, imprimerHtml } from '../kit/printing/printing';
import { ticketFooter, ticketHeader, ticketPage, ticketRow } from '../kit/printing/thermalTicket';
import { ticketAmount, ticketData, ticketTable } from '../kit/printing/ticketTable';
import type { MobileUser } from '../link/session';
import type { Treasury } from '../treasury/treasuryRecord';
import type { RecoveryFigures } from './recoveryAgenda';
import type { CollectionByClient, CollectionByMode, CollectionTotals } from './todayCollections';

export interface RecoveryReportData {
  /** ISO time of the report. */
  date: string;
  commercialName: string;
  treasuryName?: string;
  treasuryBalance?: number;
  byMode: ReadonlyArray<Pick<CollectionByMode, 'label' | 'count' | 'amount'>>;
  byClient: readonly CollectionByClient[];
  /** How many customers have paid. */
  slipsRecoveredCount: number;
  totalCollected: number;
  remainingToday: number;
  targetToday: number;
  /** "Ar" when missing. */
  currency?: string;
}

interface ReportSources {
  user: Pick<MobileUser, 'fullName' | 'username'> | null;
  treasury: Treasury | undefined;
  collections: CollectionTotals;
  figures: RecoveryFigures;
  now: Date;
}

/** Nothing until the slips were read: a report without what remains would mislead. */
export function buildRecoveryReportData(sources: ReportSources): RecoveryReportData | undefined {
  const { user, treasury, collections, figures, now } = sources;
  const { remaining, target } = figures;
  if (remaining === undefined || target === undefined) return undefined;
  return {
    date: now.toISOString(),
    commercialName: user?.fullName || user?.username || '—',
    treasuryName: treasury?.name,
    treasuryBalance: treasury?.balance,
    byMode: collections.byMode,
    byClient: collections.byClient,
    slipsRecoveredCount: collections.byClient.length,
    totalCollected: collections.collectedToday,
    remainingToday: remaining,
    targetToday: target,
  };
}

export function printRecoveryReport(data: RecoveryReportData, paper: FormatPapier = '58mm'): void {
  imprimerHtml(buildRecoveryReportHtml(data, paper), 'Rapport de recouvrement', paper);
}

const ROWS_PRINTED = 40;

export function buildRecoveryReportHtml(data: RecoveryReportData, paper: FormatPapier): string {
  const { treasuryBalance, totalCollected, targetToday } = data;
  const date = formatDate(data.date);
  const amount = (value: number) => ticketAmount(value, data.currency);
  const modes = data.byMode.filter(isCollected).map(({ label, ...sums }) => ({ name: label, ...sums }));
  const clients = data.byClient
    .filter(isCollected)
    .map(({ clientName, ...sums }) => ({ name: clientName ? ticketData(clientName) : 'Sans client', ...sums }));
  return ticketPage({
    title: `Rapport de recouvrement - ${date}`,
    paper,
    printDelayMs: 350,
    body: [
      ticketHeader('RAPPORT DE RECOUVREMENT', date),
      ticketRow('Commercial', data.commercialName || '—'),
      ticketRow('Caisse', data.treasuryName || html`— aucune —`),
      ...(typeof treasuryBalance === 'number' ? [ticketRow('Solde caisse', amount(treasuryBalance))] : []),
      html`<div class="section">Encaissé par mode</div>`,
      collectionTable('Mode', modes, amount, sum(modes, 'count')),
      html`<div class="section">${clients.length > 0 ? `Encaissé par client (${clients.length})` : 'Encaissé par client'}</div>`,
      collectionTable('Client', clients, amount),
      html`<div class="box">${[
        ticketRow('Bordereaux recouvrés', String(data.slipsRecoveredCount)),
        ticketRow('Reste à recouvrer', amount(data.remainingToday)),
        ticketRow(
          'Taux de recouvrement',
          targetToday > 0 ? `${Math.round((totalCollected / targetToday) * 100)} %` : '—',
        ),
      ]}<div class="sep"></div><div class="large">${ticketRow('Total encaissé', amount(totalCollected))}</div></div>`,
      html`<div class="signatures"><div>Le commercial</div></div>`,
      ticketFooter(),
    ],
  });
}

interface Collected {
  count: number;
  amount: number;
}

const isCollected = ({ count, amount }: Collected): boolean => count > 0 || amount !== 0;

const sum = (rows: readonly Collected[], field: keyof Collected): number =>
  roundToCent(rows.reduce((total, row) => total + row[field], 0));

function collectionTable(
  head: string,
  rows: ReadonlyArray<Collected & { name: Html | string }>,
  amount: (value: number) => string,
  totalCount: number | string = '',
): Html {
  if (rows.length === 0) return html`<div class="empty">Aucun encaissement</div>`;
  return ticketTable({
    heads: [head, 'Nb', 'Montant'],
    numbersFrom: 1,
    rows: rows.slice(0, ROWS_PRINTED).map((row) => [row.name, row.count, amount(row.amount)]),
    leftOut: rows.length - ROWS_PRINTED,
    totals: [['Total', totalCount, amount(sum(rows, 'amount'))]],
  });
}
