import { roundToCent, toNumber } from '../kit/cents';
import { toDateKey } from '../kit/days';
import { isTrue, recordsOf, withTexts } from '../kit/reads/recordValues';
import type { MobileUser } from '../link/session';
import { PAYMENT_METHODS, type PaymentMethod } from '../slips/slipRecord';
import type { Treasury, TreasuryMovement } from '../treasury/treasuryRecord';

/** What a collector took into his cash box today. */

/** One payment; a refund counts below 0. */
export interface TodayCollectionEntry {
  /** Empty when unknown. */
  clientName: string;
  method: string;
  net: number;
}

export interface CollectionByMode {
  method: string;
  label: string;
  count: number;
  amount: number;
}

export interface CollectionByClient {
  /** Empty when unknown. */
  clientName: string;
  count: number;
  amount: number;
}

export interface CollectionTotals {
  collectedToday: number;
  entriesCount: number;
  /** In the order in which the methods are offered. */
  byMode: CollectionByMode[];
  /** The largest first. */
  byClient: CollectionByClient[];
}

/** The open cash box of the user; an administrator without one looks at the first of all. */
export function myCashTreasury(
  treasuries: readonly Treasury[],
  user: Pick<MobileUser, 'id' | 'role'> | null,
): Treasury | undefined {
  if (!user?.id) return undefined;
  const open = treasuries.filter(({ type, isOpen }) => type === 'cash' && isTrue(isOpen));
  return open.find(({ openedByUserId }) => openedByUserId === user.id) ?? (user.role === 'admin' ? open[0] : undefined);
}

/** The cash box that the user has closed last on this local day: its payments are of his day too. */
export function closedCashTreasury(
  treasuries: readonly Treasury[],
  user: Pick<MobileUser, 'id'> | null,
  today: string,
): Treasury | undefined {
  if (!user?.id) return undefined;
  return treasuries
    .filter(({ type, isOpen, openedByUserId }) => type === 'cash' && !isTrue(isOpen) && openedByUserId === user.id)
    .filter(({ closedAt }) => toDateKey(closedAt) === today)
    .sort((a, b) => Date.parse(b.closedAt!) - Date.parse(a.closedAt!))[0];
}

/**
 * Advances and payslips, whose movements are called payments too. Those of customers begin with "PAY_". An advance that the
 * office has entered has a shorter id.
 */
const PAYROLL_ID = /^(?:ADV|PAY[0-9a-f]{20})/i;

/** The movements of customers' payments on this local day. */
export const paymentMovements = (movements: unknown, today: string): readonly TreasuryMovement[] =>
  recordsOf<TreasuryMovement>(movements).filter(
    ({ documentType, documentId, date, deletedAt }) =>
      documentType === 'payment' && !deletedAt && !PAYROLL_ID.test(documentId ?? '') && toDateKey(date) === today,
  );

/** `payments`: the latest of the treasury, which say who paid and how. */
export function collectionEntries(movements: readonly TreasuryMovement[], payments: unknown): TodayCollectionEntry[] {
  const byId = new Map(
    withTexts(recordsOf<{ id: string; clientName?: string | null; method?: string | null }>(payments)).map(
      (payment) => [payment.id, payment],
    ),
  );
  return movements.map(({ documentId, type, amount }) => {
    const payment = byId.get(documentId ?? '');
    const net = type === 'out' ? -toNumber(amount) : toNumber(amount);
    return { clientName: payment?.clientName || '', method: payment?.method || 'cash', net };
  });
}

const METHODS = Object.keys(PAYMENT_METHODS);

export function collectionTotals(entries: readonly TodayCollectionEntry[]): CollectionTotals {
  const place = (method: string) => (METHODS.includes(method) ? METHODS.indexOf(method) : METHODS.length);
  return {
    collectedToday: roundToCent(entries.reduce((sum, { net }) => sum + net, 0)),
    entriesCount: entries.length,
    byMode: sumBy(entries, 'method')
      .map(([method, sums]) => ({
        method,
        label: PAYMENT_METHODS[method as PaymentMethod]?.full ?? method,
        ...sums,
      }))
      .sort((a, b) => place(a.method) - place(b.method)),
    byClient: sumBy(entries, 'clientName')
      .map(([clientName, sums]) => ({ clientName, ...sums }))
      .sort((a, b) => b.amount - a.amount),
  };
}

/** In the order in which they first appear. */
function sumBy(entries: readonly TodayCollectionEntry[], field: 'method' | 'clientName') {
  const groups = new Map<string, { count: number; amount: number }>();
  for (const entry of entries) {
    const { count, amount } = groups.get(entry[field]) ?? { count: 0, amount: 0 };
    groups.set(entry[field], { count: count + 1, amount: roundToCent(amount + entry.net) });
  }
  return [...groups];
}
