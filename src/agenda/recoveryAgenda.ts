import { buildClientIndex } from '../client-records/clientMatching';
import type { Client, DeliveryZone } from '../client-records/clientRecord';
import { roundToCent, toNumber } from '../kit/cents';
import { localDayKey } from '../kit/days';
import { formatDate, parseDateParts } from '../kit/formats';
import { nameOrder } from '../kit/lists/nameOrder';
import { normaliserRecherche } from '../kit/lists/search';
import { recordsOf, withTexts } from '../kit/reads/recordValues';
import { type DueInfo, groupSlipsByDueDate } from '../slips/dueDates';
import { slipMatchesSearch } from '../slips/slipList';
import type { ServerSlip } from '../slips/slipRecord';

/** What a collector plans his days by: which slips fall due, which are late, and how much of today's is collected. */

// --- Delivery zones ---

/** Stands in a selection for the slips without a zone. */
export const NO_ZONE = '__none__';

/** The zones in the order in which they are offered. */
export const zonesInOrder = (answer: unknown): DeliveryZone[] =>
  withTexts(recordsOf<DeliveryZone>(answer))
    .filter(({ deletedAt }) => !deletedAt)
    .sort((a, b) => toNumber(a.sortOrder) - toNumber(b.sortOrder) || nameOrder().compare(a.name ?? '', b.name ?? ''));

const zoneFinder =
  (clients: readonly Client[]) =>
  ({ clientId }: ServerSlip): string =>
    String(buildClientIndex(clients).byId.get(String(clientId))?.deliveryZoneId || NO_ZONE);

/** How many slips each zone has. Every slip of the store counts, whatever the page shows. */
export function slipCountsByZone(
  slips: readonly ServerSlip[],
  clients: readonly Client[],
): ReadonlyMap<string, number> {
  const zoneOf = zoneFinder(clients);
  const counts = new Map([[NO_ZONE, 0]]);
  for (const slip of slips) counts.set(zoneOf(slip), (counts.get(zoneOf(slip)) ?? 0) + 1);
  return counts;
}

export function zoneFilterLabel(zoneIds: readonly string[], zones: readonly DeliveryZone[]): string {
  const [id] = zoneIds;
  if (id === undefined) return 'Toutes zones';
  if (zoneIds.length > 1) return `${zoneIds.length} zones`;
  if (id === NO_ZONE) return 'Sans zone';
  return zones.find((zone) => String(zone.id) === id)?.name || '1 zone';
}

// --- Which slips, and when ---

/** The slips in these zones, or in all without one, that the search finds. */
export function agendaSlips<T extends ServerSlip>(
  slips: readonly T[],
  clients: readonly Client[],
  { zoneIds, search }: { zoneIds: readonly string[]; search: string },
): readonly T[] {
  const query = normaliserRecherche(search.trim());
  const found = query === '' ? slips : slips.filter((slip) => slipMatchesSearch(slip, query));
  if (zoneIds.length === 0) return found;
  const zoneOf = zoneFinder(clients);
  return found.filter((slip) => zoneIds.includes(zoneOf(slip)));
}

/** Newest first; those without a date last. */
export const sortLitiges = <T extends Pick<ServerSlip, 'date'>>(slips: readonly T[]): T[] =>
  [...slips].sort((a, b) => timeOf(b.date) - timeOf(a.date));

const timeOf = (text: string | null | undefined): number => Date.parse(text ?? '') || 0;

/** What a slip still owes in all, in whole Ariary. */
export const amountDue = ({ status, nuBalance, embBalance }: ServerSlip): number =>
  status === 'validated' ? Math.max(Math.round(toNumber(nuBalance) + toNumber(embBalance)), 0) : 0;

/** Whether a part owes what can be read as more than "0 Ar", and so be collected: the other one may be in credit. */
export const owesPart = ({ nuBalance, embBalance }: Pick<ServerSlip, 'nuBalance' | 'embBalance'>): boolean =>
  Math.round(Math.max(toNumber(nuBalance), toNumber(embBalance))) > 0;

type Balances = Pick<ServerSlip, 'totalAmount' | 'nuBalance' | 'embBalance'>;

export interface CalendarDay<T> {
  /** Its local midnight. */
  date: Date;
  /** The largest first. */
  slips: T[];
  totalAmount: number;
  nuBalance: number;
  embBalance: number;
}

const DAYS_BEFORE = 15;
const DAYS_AFTER = 30;

/** The days around the anchor on which slips fall due, and the slips that no day shows. */
export function agendaCalendar<T extends Balances>(
  slips: readonly T[],
  dueOf: (slip: T) => DueInfo,
  anchor: Date,
): { days: CalendarDay<T>[]; undated: T[] } {
  const byDay = groupSlipsByDueDate(slips, dueOf);
  const days: CalendarDay<T>[] = [];
  for (let offset = -DAYS_BEFORE; offset <= DAYS_AFTER; offset++) {
    const date = new Date(anchor.getFullYear(), anchor.getMonth(), anchor.getDate() + offset);
    const ofDay = byDay.get(localDayKey(date));
    if (!ofDay) continue;
    const sum = (field: keyof Balances) => roundToCent(ofDay.reduce((total, slip) => total + toNumber(slip[field]), 0));
    days.push({
      date,
      slips: [...ofDay].sort((a, b) => toNumber(b.totalAmount) - toNumber(a.totalAmount)),
      totalAmount: sum('totalAmount'),
      nuBalance: sum('nuBalance'),
      embBalance: sum('embBalance'),
    });
  }
  return { days, undated: slips.filter((slip) => !dueOf(slip).dueDate) };
}

// --- Today ---

/** What the slips still owe that fall due today. `slips`: the validated ones, whatever part of the debt is shown. */
export function dueTodaySummary<T extends Balances>(
  slips: readonly T[],
  dueOf: (slip: T) => DueInfo,
  today: string,
): { total: number; count: number } {
  const owed = slips
    .filter((slip) => dueOf(slip).dueDate === today)
    .map(({ nuBalance, embBalance }) => roundToCent(toNumber(nuBalance) + toNumber(embBalance)))
    .filter((balance) => balance > 0);
  return { total: roundToCent(owed.reduce((sum, balance) => sum + balance, 0)), count: owed.length };
}

/** Unknown until the slips were read. */
export interface RecoveryFigures {
  /** What was due today, with all that was collected. */
  target?: number;
  remaining?: number;
  /** In percent. Also unknown when there was nothing to collect. */
  rate?: number;
}

/** `dueToday`: undefined until the slips were read. */
export function computeRecoveryFigures(dueToday: number | undefined, collectedToday: number): RecoveryFigures {
  if (dueToday === undefined) return {};
  // More may have been refunded than collected.
  const collected = Math.max(0, collectedToday);
  const target = roundToCent(dueToday + collected);
  return {
    target,
    remaining: Math.max(0, dueToday),
    rate: target > 0 ? Math.round((collected / target) * 100) : undefined,
  };
}

// --- How it is shown ---

export { SHORT_MONTHS as MONTH_ABBREVIATIONS } from '../translation/frenchDates';

export const WEEKDAY_ABBREVIATIONS = ['Dim', 'Lun', 'Mar', 'Mer', 'Jeu', 'Ven', 'Sam'] as const;

/** 04/01, or nothing without a date. */
export const formatDayMonth = (date: string | null | undefined): string =>
  parseDateParts(date) ? formatDate(date).slice(0, 5) : '';

export const isSameLocalDay = (a: Date, b: Date): boolean => localDayKey(a) === localDayKey(b);

/** `look` completes the names of the styles. */
export interface OverdueClass {
  label: 'critique' | 'urgent' | 'récent';
  look: 'critical' | 'urgent' | 'recent';
}

export function overdueClass(daysLate: number): OverdueClass {
  if (daysLate >= 30) return { label: 'critique', look: 'critical' };
  return daysLate >= 8 ? { label: 'urgent', look: 'urgent' } : { label: 'récent', look: 'recent' };
}

/** The disputes that only the office sets. Any other status is shown as it is written. */
export const LITIGE_STATUS_LABELS: Readonly<Record<string, string>> = {
  pending: 'En attente',
  pending_dispute: 'Signalé',
  disputed: 'Contesté',
  escalated: 'Escaladé',
  partial_refund: 'Remb. partiel',
  resolved: 'Résolu',
  draft: 'Brouillon',
  on_hold: 'En pause',
};
