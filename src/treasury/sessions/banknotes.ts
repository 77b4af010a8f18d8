import { roundToCent, toNumber } from '../../kit/cents';
import { formatAriary } from '../../kit/formats';
import { ticketAmount } from '../../kit/printing/ticketTable';
import { isTrue, recordsOf, withTexts } from '../../kit/reads/recordValues';
import type { TreasuryReceipt } from '../treasuryRecord';

/** Banknotes and coins: how a cash box is counted at its closing, and how the count is read again. */

/** A kind of banknote or coin, as the server computer lists it. */
interface Denomination {
  value: unknown;
  label?: string | null;
  /** Missing means that it is in use. */
  isActive?: unknown;
  deletedAt?: string | null;
}

/** One row of the count. */
export interface BanknoteRow {
  /** Its value, and its place among the rows of that value: it stays the same when another list takes over. */
  key: string;
  value: number;
  label?: string | null;
}

/** How many there are, by the key of their row. */
export type BanknoteCounts = Readonly<Record<string, number | undefined>>;

/** Counted by until the server computer's list arrives. */
export const DEFAULT_DENOMINATIONS: readonly BanknoteRow[] = [20_000, 10_000, 5_000, 2_000, 1_000, 500, 200, 100].map(
  (value) => ({ key: String(value), value, label: formatAriary(value) }),
);

/**
 * The rows of the server computer's list in place of those before, highest value first. A row that was counted and that
 * the list lacks stays, or its money would be missing from the closing.
 */
export function banknoteRows(
  answer: unknown,
  before: readonly BanknoteRow[],
  counts: BanknoteCounts,
): readonly BanknoteRow[] {
  const ofValue = new Map<number, number>();
  const listed = withTexts(recordsOf<Denomination>(answer))
    .filter(({ deletedAt, isActive }) => !deletedAt && (isActive == null || isTrue(isActive)))
    .map(({ value, label }) => ({ value: toNumber(value), label }))
    .filter(({ value }) => value > 0)
    .map(({ value, label }): BanknoteRow => {
      const place = (ofValue.get(value) ?? 0) + 1;
      ofValue.set(value, place);
      return { key: place === 1 ? String(value) : `${value}/${place}`, value, label };
    });
  if (listed.length === 0) return before;
  const keys = new Set(listed.map(({ key }) => key));
  const kept = before.filter(({ key }) => countOf(counts, key) > 0 && !keys.has(key));
  return [...listed, ...kept].sort((a, b) => b.value - a.value);
}

export const banknoteLabel = ({ label, value }: BanknoteRow, currency?: string | null): string =>
  label || ticketAmount(value, currency);

export const countedTotal = (rows: readonly BanknoteRow[], counts: BanknoteCounts): number =>
  roundToCent(rows.reduce((sum, { key, value }) => sum + countOf(counts, key) * value, 0));

/** What the closing of a cash box sends. */
export interface TreasuryCloseRequest {
  treasuryId: string;
  actualBalance: number;
  /** How many of each value, which is written as text. */
  denominations?: Record<string, number>;
  denominationTotal?: number;
  destTreasuryId?: string;
}

/** `found`: the money that was found, as an amount or counted by banknotes. */
export function closingRequest(
  treasuryId: string,
  found: number | { rows: readonly BanknoteRow[]; counts: BanknoteCounts },
  destTreasuryId?: string,
): TreasuryCloseRequest {
  const destination = destTreasuryId ? { destTreasuryId } : {};
  if (typeof found === 'number') return { treasuryId, actualBalance: Math.round(found), ...destination };

  const denominations: Record<string, number> = {};
  for (const { key, value } of found.rows) {
    const count = countOf(found.counts, key);
    // A note and a coin may have one value.
    if (count > 0) denominations[value] = (denominations[value] ?? 0) + count;
  }
  const denominationTotal = countedTotal(found.rows, found.counts);
  return {
    treasuryId,
    actualBalance: Math.round(denominationTotal),
    denominations,
    denominationTotal,
    ...destination,
  };
}

/** One line of a count on a ticket. */
export interface CountedBanknotes {
  value: number;
  qty: number;
  label: string;
}

export const countedBanknotes = (
  rows: readonly BanknoteRow[],
  counts: BanknoteCounts,
  currency?: string | null,
): CountedBanknotes[] =>
  rows
    .map((row) => ({ value: row.value, qty: countOf(counts, row.key), label: banknoteLabel(row, currency) }))
    .filter(({ qty }) => qty > 0);

type Counted = Pick<TreasuryReceipt, 'denominations' | 'denominationTotal'>;

/** The count of a closing receipt, whatever values it holds; highest first. */
export const receiptBanknotes = ({ denominations }: Counted, currency?: string | null): CountedBanknotes[] =>
  Object.entries(denominations ?? {})
    .map(([key, qty]) => ({ value: toNumber(key), qty: toNumber(qty) }))
    .filter(({ value, qty }) => value !== 0 && qty !== 0)
    .sort((a, b) => b.value - a.value)
    .map((row) => ({ ...row, label: ticketAmount(row.value, currency) }));

/** The values that the decision on a closing transfer shows, in their order. */
const DENOMINATION_KEYS = [
  ...['20000', '10000', '5000', '2000', '1000', '500', '200'],
  ...['100', '50', '20', '10', '5', '2', '1'],
] as const;

/** The count that goes with a closing transfer. Without rows there is nothing to show. */
export function transferBanknotes({ denominations, denominationTotal }: Counted) {
  const rows = DENOMINATION_KEYS.map((key) => ({ value: Number(key), count: toNumber(denominations?.[key]) })).filter(
    ({ count }) => count > 0,
  );
  return {
    rows,
    count: rows.reduce((sum, { count }) => sum + count, 0),
    total:
      typeof denominationTotal === 'number'
        ? denominationTotal
        : rows.reduce((sum, { value, count }) => sum + value * count, 0),
  };
}

const countOf = (counts: BanknoteCounts, key: string): number => counts[key] ?? 0;
