/** The order of the slip list, and what its filters and its search leave of it. */

import { bordereauDansEntrepot } from '../client-records/clientMatching';
import type { Client } from '../client-records/clientRecord';
import { toNumber } from '../kit/cents';
import { nameOrder } from '../kit/lists/nameOrder';
import { normaliserRecherche } from '../kit/lists/search';
import { remembered } from '../kit/remembered';
import { type AmountFilter, estEnLitige, matchesAmountFilter, type ServerSlip } from './slipRecord';

type Slips = readonly ServerSlip[];

/** The place of every name met so far. */
let ranks: ReadonlyMap<string, number> = new Map();

/** Comparing names is slow: each is compared once, and the customers' best while the slips are awaited. */
export function rankNames(names: readonly string[]): ReadonlyMap<string, number> {
  const unknown = new Set(names.filter((name) => !ranks.has(name)));
  if (unknown.size > 0) {
    const inOrder = [...ranks.keys(), ...unknown].sort(nameOrder().compare);
    ranks = new Map(inOrder.map((name, rank) => [name, rank]));
  }
  return ranks;
}

/** By customer, newest first; those without a readable date come last. */
export const sortSlips = remembered((slips: Slips): Slips => {
  const ranks = rankNames(slips.map(nameOf));
  return slips
    .map((slip) => ({ slip, rank: ranks.get(nameOf(slip))!, date: String(slip.date) }))
    .sort((a, b) => a.rank - b.rank || compareDates(b.date, a.date))
    .map(({ slip }) => slip);
});

/** Times of one form, in UTC, follow each other as their texts do: reading thousands of them would be slow. */
function compareDates(a: string, b: string): number {
  if (a.length === b.length && a.endsWith('Z') && b.endsWith('Z')) return a < b ? -1 : a > b ? 1 : 0;
  return timeOf(a) - timeOf(b) || 0;
}

const timeOf = (date: string): number => Date.parse(date) || Number.NEGATIVE_INFINITY;

const nameOf = ({ clientName }: ServerSlip): string => String(clientName || '');

/** Disputes of every kind count as "litige". */
export type StatusFilter = 'validated' | 'archived' | 'litige';

type ByStatus = Record<StatusFilter, Slips>;

/** What was worked out for a list of slips, with the customers of that time, by warehouse. */
const knownByStatus = remembered((_: Slips) =>
  remembered((_: readonly Client[]) => new Map<string | null, ByStatus>()),
);

/** The slips seen in a warehouse, or all without one, under the filter that shows them. */
export function slipsByStatus(slips: Slips, clients: readonly Client[], warehouseId: string | null): ByStatus {
  const known = knownByStatus(slips)(clients);
  const result = known.get(warehouseId) ?? sortByStatus(slips, clients, warehouseId);
  known.set(warehouseId, result);
  return result;
}

function sortByStatus(slips: Slips, clients: readonly Client[], warehouseId: string | null): ByStatus {
  const byStatus: Record<StatusFilter, ServerSlip[]> = { validated: [], archived: [], litige: [] };
  for (const slip of slips) {
    const filter = estEnLitige(slip) ? 'litige' : slip.status;
    if (filter !== 'litige' && filter !== 'validated' && filter !== 'archived') continue;
    if (!warehouseId || bordereauDansEntrepot(slip, clients, warehouseId)) byStatus[filter].push(slip);
  }
  return byStatus;
}

/** How many slips the two amount filters show. */
export const countByAmount = remembered((slips: Slips) => {
  const counts = { nu: 0, emb: 0 };
  for (const slip of slips) {
    if (matchesAmountFilter(slip, 'nu')) counts.nu++;
    else if (matchesAmountFilter(slip, 'emb')) counts.emb++;
  }
  return counts;
});

export const totalOf = remembered((slips: Slips) => slips.reduce((sum, slip) => sum + toNumber(slip.totalAmount), 0));

export function findSlips(slips: Slips, amountFilter: AmountFilter, search: string): Slips {
  const query = normaliserRecherche(search.trim());
  if (amountFilter === 'all' && query === '') return slips;
  return slips.filter((slip) => matchesAmountFilter(slip, amountFilter) && slipMatchesSearch(slip, query));
}

/** Stands between number and name, so that nothing is found across the two. */
const SEPARATOR = '\u0001';
const searchKey = remembered(({ number, clientName }: ServerSlip) =>
  normaliserRecherche(`${number ?? ''}${SEPARATOR}${clientName ?? ''}`),
);

/** Whether the slip's number or customer holds the query, which is already normalised. */
export const slipMatchesSearch = (slip: ServerSlip, query: string): boolean =>
  query === '' || (!query.includes(SEPARATOR) && searchKey(slip).includes(query));

/** The first letter typed does not wait for it then. */
export function prepareSearch(slips: Slips): void {
  for (const slip of slips) searchKey(slip);
}

/** Names that differ in their capitals only are one customer. */
const clientKey = (slip: ServerSlip | undefined): string | undefined => slip && nameOf(slip).toLowerCase();

export const isFirstOfClient = (slips: Slips, idx: number): boolean =>
  clientKey(slips[idx]) !== clientKey(slips[idx - 1]);

/** How many slips the customer of this first one has: the order keeps them together. */
export function countOfClient(slips: Slips, first: number): number {
  let next = first + 1;
  while (next < slips.length && !isFirstOfClient(slips, next)) next++;
  return next - first;
}
