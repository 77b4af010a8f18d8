/** When a slip falls due, from its customer's payment terms, and how late it is. Days are `YYYY-MM-DD` texts. */

import { buildClientIndex, type ClientIndex, findSlipClient } from '../client-records/clientMatching';
import type { Client } from '../client-records/clientRecord';
import { toNumber } from '../kit/cents';
import { addDaysToDayKey, daysBetween, localDayKey, toDateKey } from '../kit/days';
import { platform } from '../link/platform';
import type { ServerSlip } from './slipRecord';

export interface DueInfo {
  /** "" when it cannot be worked out. */
  dueDate: string;
  /** By the customer's terms alone. */
  initialDueDate: string;
  /** Somebody moved the day: it then counts in place of the terms. */
  rescheduled: boolean;
  /** The customer's terms. */
  dueDays: number;
  client: Client | undefined;
  /** Below 0 before the day. */
  daysLate: number;
  overdue: boolean;
}

/** What is read of a slip. */
type DueSlip = Pick<ServerSlip, 'id' | 'status' | 'date' | 'rescheduledRecoveryDate' | 'clientId' | 'clientName'>;

type Customers = readonly Client[] | ClientIndex | null | undefined;

/**
 * The due information of slips, worked out once for each. Make a new function when the customers, the day or the
 * slips change.
 */
export function makeDueOf(clients: Customers, today: string = localDayKey(new Date(platform.now()))) {
  const index = toIndex(clients);
  const known = new Map<string, DueInfo>();
  return (slip: DueSlip): DueInfo => {
    const id = String(slip.id ?? '');
    const due = known.get(id) ?? computeDueInfo(slip, index, today);
    if (id) known.set(id, due);
    return due;
  };
}

/** The late ones, oldest due day first; those of one day keep their order. */
export function sortOverdueSlips<T>(items: readonly T[], dueOf: (item: T) => DueInfo): T[] {
  const byDay = groupSlipsByDueDate(
    items.filter((item) => dueOf(item).overdue),
    dueOf,
  );
  return [...byDay.keys()].sort().flatMap((day) => byDay.get(day) ?? []);
}

/** Those without a due day are left out. */
export function groupSlipsByDueDate<T>(items: readonly T[], dueOf: (item: T) => DueInfo): Map<string, T[]> {
  const byDay = new Map<string, T[]>();
  for (const item of items) {
    const { dueDate } = dueOf(item);
    const sameDay = byDay.get(dueDate);
    if (sameDay) sameDay.push(item);
    else if (dueDate) byDay.set(dueDate, [item]);
  }
  return byDay;
}

/** The due day that one slip shows. Only a validated slip is ever late. */
export function slipDueSummary(
  slip: DueSlip | null | undefined,
  clients: Customers,
  today: string = localDayKey(new Date(platform.now())),
): Pick<DueInfo, 'dueDate' | 'daysLate'> {
  if (!slip) return { dueDate: '', daysLate: 0 };
  const index = toIndex(clients);
  const { dueDate, rescheduled, daysLate } = computeDueInfo(slip, index, today);
  const validated = slip.status === 'validated';
  // Without the customers nothing is known but a day that somebody chose.
  if (!rescheduled && !(validated && index)) return { dueDate: '', daysLate: 0 };
  return { dueDate, daysLate: validated ? Math.max(0, daysLate) : 0 };
}

function computeDueInfo(slip: DueSlip, index: ClientIndex | undefined, today: string): DueInfo {
  const client = findSlipClient(index, slip);
  const dueDays = Math.max(0, toNumber(client?.paymentDueDays), toNumber(client?.packagingDueDays));
  const initialDueDate = addDaysToDayKey(toDateKey(slip.date), dueDays);
  const chosen = toDateKey(slip.rescheduledRecoveryDate);
  const dueDate = chosen || initialDueDate;
  const daysLate = daysBetween(dueDate, today);
  return { dueDate, initialDueDate, rescheduled: chosen !== '', dueDays, client, daysLate, overdue: daysLate > 0 };
}

function toIndex(clients: Customers): ClientIndex | undefined {
  if (!clients) return undefined;
  return 'byId' in clients ? clients : buildClientIndex(clients);
}
