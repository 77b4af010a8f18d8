import { useSyncExternalStore } from 'react';
import { clientOfSlip } from '../client-records/clientMatching';
import type { Client } from '../client-records/clientRecord';
import { saveClientsDirectory } from '../client-records/clientsDirectory';
import { lireClientsAvecRelance } from '../client-records/readClients';
import { nameOrder } from '../kit/lists/nameOrder';
import { recordPath } from '../kit/reads/reads';
import { recordsOf } from '../kit/reads/recordValues';
import { createScreenState, useScreenState } from '../kit/screenState';
import { apiRequest } from '../link/apiRequest';
import { messageErreurChargement } from '../link/errors';
import { age, platform, type Stop } from '../link/platform';
import { safely } from '../link/safely';
import { can } from '../shell/rights';
import { soldesBordereau } from './slipBalances';
import { rankNames, sortSlips } from './slipList';
import { normalizeSlip, normalizeSlips, SEUIL_PETIT_SOLDE, type ServerSlip, type SettlementSlip } from './slipRecord';
import { loadSplitRuleSince } from './splitRuleSetting';

/**
 * The user's slips and customers: read once for all pages, and kept fresh while a slip list is on screen.
 *
 * Whoever changes slips at the server computer reports it with `marquerBordereauxPerimes`. These reports are counted: a
 * read covers the writes reported before it began, and the list is stale while there are newer ones.
 */
export class SlipsStore {
  /** Of every status, each with its balances, as they came. For those who show some of them. */
  slips: readonly ServerSlip[] = [];
  clients: readonly Client[] = [];
  /** Time of the last successful read, in ms; null before the first. */
  luA: number | null = null;
  /** Why the last read failed. What was read before it stays. */
  erreur: string | null = null;
  enCours = false;
  /** A write was reported that the slips do not show yet. */
  perimee = false;
  readonly refresh = rafraichirBordereaux;

  /** The same with their lists, in the order of `sortSlips`. Thousands take a slow phone time: made when asked for. */
  get all(): readonly SettlementSlip[] {
    return normalizeSlips(sortSlips(this.slips));
  }
}

/** What is known of one sign-in. A read that outlives it finds another session in its place, and drops its answers. */
interface Session {
  /** Writes reported so far; how many of them the latest read started, and the latest that succeeded, cover. */
  writes: number;
  startedCover: number;
  readCover: number;
  /** Reads that failed since the last success. */
  failures: number;
  lastAttempt: number;
  /** The slip list as it came: an unchanged one is the very same object again. */
  slipsAnswer?: unknown;
  clientsReadAt?: number;
  archivingStarted?: boolean;
  running?: Promise<void>;
  /** Starts when the running read ends. */
  followUp?: Promise<void>;
}

const newSession = (): Session => ({ writes: 0, startedCover: 0, readCover: 0, failures: 0, lastAttempt: 0 });

const shown = createScreenState({ store: new SlipsStore() });
let session = newSession();

// --- For pages ---

/** The store, kept fresh for as long as the component is shown. */
export const useSlips = (): SlipsStore => useSyncExternalStore(watchSlips, slipsState);

/** The store as it is, for pages that only look something up in it. */
export const useSlipsStore = (): SlipsStore => useScreenState(shown).store;

/** Reads the list anew. The promise ends with the read, and never fails. */
export function rafraichirBordereaux(): Promise<void> {
  const current = session;
  if (!current.running) return startRead();
  current.followUp ??= current.running.then(() => {
    current.followUp = undefined;
    if (session === current) return current.running ?? startRead();
  });
  return current.followUp;
}

/** Reports that slips were changed at the server computer. `relire: false` leaves the read for later. */
export function marquerBordereauxPerimes({ relire = true }: { relire?: boolean } = {}): void {
  session.writes++;
  if (slipsState().luA !== null && !slipsState().perimee) publish({ perimee: true });
  if (relire) relireBordereauxSiPerimes();
}

/** Reads the list anew when a write was reported since the latest read began. The first read is left to the list page. */
export function relireBordereauxSiPerimes(): void {
  const wasRead = slipsState().luA !== null || session.running;
  if (wasRead && platform.visible() && session.writes > session.startedCover) void rafraichirBordereaux();
}

/** Follows the session and the phone's screen until the result is called. */
export function startSlips(): Stop {
  const stops = [
    platform.on('zuvi.session.cleared', resetSlipsStore),
    platform.on('zuvi-resume', surRetourPremierPlan),
    platform.onVisibility(surRetourPremierPlan),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

function resetSlipsStore(): void {
  session = newSession();
  publish(new SlipsStore());
}

// --- Subscriptions and polling ---

const TICK_MS = 5_000;
const FRESH_MS = 30_000;
const JUST_READ_MS = 2_000;

let pollingPages = 0;
let stopPolling: Stop = () => {};

export const slipsState = (): SlipsStore => shown.read().store;

/** Keeps the store fresh until the result is called. */
export function watchSlips(listener: () => void): Stop {
  const unsubscribe = shown.subscribe(() => safely(listener));
  if (pollingPages++ === 0) stopPolling = platform.every(TICK_MS, pollSlips);
  pollSlips();
  return () => {
    unsubscribe();
    if (--pollingPages === 0) stopPolling();
  };
}

type Changes = Partial<Omit<SlipsStore, 'all'>>;

function publish(changes: Changes): void {
  shown.change({ store: Object.assign(new SlipsStore(), slipsState(), changes) });
}

function pollSlips(): void {
  if (isDue()) void readSlipsIfFree();
}

/** Time for the next read: failures space the reads out, two or more of them fourfold. */
function isDue(): boolean {
  const { failures, lastAttempt } = session;
  const { luA, perimee } = slipsState();
  const delay = (luA === null || perimee ? TICK_MS : FRESH_MS) * [1, 2, 4][Math.min(failures, 2)]!;
  const since = failures > 0 ? lastAttempt : perimee ? 0 : (luA ?? 0);
  return age(since) >= delay;
}

function surRetourPremierPlan(): void {
  const { luA, perimee } = slipsState();
  const fresh = luA !== null && !perimee && age(luA) < JUST_READ_MS;
  if (pollingPages > 0 && !fresh) void readSlipsIfFree();
}

/** Unless a read is running already. A hidden page waits until it is looked at. */
export function readSlipsIfFree(): Promise<void> | undefined {
  if (platform.visible() && !session.running) return startRead();
}

// --- One read ---

const CLIENTS_FRESH_MS = 120_000;
/** Writing thousands of customers takes a slow phone a quarter of a second: the list is painted first. */
const SAVE_CLIENTS_AFTER_MS = 1_000;

function startRead(): Promise<void> {
  const current = session;
  current.running = loadSlips(current).finally(() => {
    current.running = undefined;
  });
  return current.running;
}

async function loadSlips(current: Session): Promise<void> {
  const { writes } = current;
  current.startedCover = writes;
  publish({ enCours: true });
  // The pages of single slips need it, even when this list does not.
  void loadSplitRuleSince();
  const [slips, clients] = await Promise.allSettled([readSlips(current), readClients(current)]);
  if (session !== current) return;

  const changes: Changes = { enCours: false, erreur: null };
  if (slips.status === 'fulfilled') {
    // Not before both have come: a setting that was out of reach until then gets another chance.
    changes.slips = await completeBalances(current, slips.value);
    if (session !== current) return;
    current.readCover = writes;
  } else {
    changes.erreur = messageErreurChargement(slips.reason);
  }
  if (clients.status === 'fulfilled') {
    changes.clients = clients.value;
    if (clients.value !== slipsState().clients)
      platform.after(SAVE_CLIENTS_AFTER_MS, () => saveClientsDirectory(clients.value));
  } else if (current.clientsReadAt === undefined) {
    changes.erreur ??= `Clients illisibles : impossible de trier les bordereaux par entrepôt (${messageErreurChargement(clients.reason)})`;
  }
  const now = platform.now();
  if (changes.erreur === null) changes.luA = now;
  current.failures = changes.erreur === null ? 0 : current.failures + 1;
  current.lastAttempt = now;
  const wasRead = (changes.luA ?? slipsState().luA) !== null;
  publish({ ...changes, perimee: wasRead && current.writes > current.readCover });

  if (!current.archivingStarted && slipsState().slips.length > 0 && can('settlements:archive')) {
    current.archivingStarted = true;
    void archiverBordereauxSoldes(current);
  }
}

async function readSlips(current: Session): Promise<readonly ServerSlip[]> {
  const request = apiRequest('/settlementSlips/list');
  platform.after(0, nameOrder);
  const answer = await request;
  if (!Array.isArray(answer)) throw new Error('Réponse du serveur inattendue (liste des bordereaux)');
  if (answer === current.slipsAnswer) return slipsState().slips;

  current.slipsAnswer = answer;
  const slips = recordsOf<ServerSlip>(answer);
  // There is time for it while the customers are awaited. What is in order already is soon sorted again.
  return current.clientsReadAt === undefined ? sortSlips(slips) : slips;
}

async function completeBalances(current: Session, slips: readonly ServerSlip[]): Promise<readonly ServerSlip[]> {
  if (slips.every(hasBalances)) return slips;
  const rule = await loadSplitRuleSince();
  // Balances worked out without the setting are provisional: the next read works them out again.
  if (!rule.ok) current.slipsAnswer = undefined;
  const since = rule.ok ? rule.value : null;
  return slips.map((slip) => (hasBalances(slip) ? slip : withBalances(slip, since)));
}

export const hasBalances = ({ nuBalance, embBalance }: ServerSlip): boolean =>
  typeof nuBalance === 'number' && typeof embBalance === 'number';

/** Works the balances out that the server computer has not cached. */
export function withBalances(serverSlip: ServerSlip, since: number | null): SettlementSlip {
  const slip = normalizeSlip(serverSlip);
  const { nu, emb } = soldesBordereau(slip, since);
  return { ...slip, nuBalance: nu, embBalance: emb };
}

async function readClients(current: Session): Promise<readonly Client[]> {
  const { clientsReadAt } = current;
  if (slipsState().clients.length > 0 && clientsReadAt !== undefined && age(clientsReadAt) < CLIENTS_FRESH_MS) {
    return slipsState().clients;
  }
  const clients = await lireClientsAvecRelance();
  current.clientsReadAt = platform.now();
  // While the slips are awaited, there is time for what they will need of the customers.
  if (!current.slipsAnswer) rankNames(recordsOf<Client>(clients).map(({ name }) => name));
  clientOfSlip({}, clients);
  return clients;
}

// --- Settled slips ---

const bordereauxAArchiver = (slips: readonly ServerSlip[]): ServerSlip[] =>
  slips.filter(
    ({ status, totalAmount }) =>
      status === 'validated' && typeof totalAmount === 'number' && Math.abs(totalAmount) < SEUIL_PETIT_SOLDE,
  );

/** Once in each session. A slip that cannot be archived now waits for the next one. */
async function archiverBordereauxSoldes(current: Session): Promise<void> {
  const settled = bordereauxAArchiver(slipsState().slips);
  if (settled.length === 0) return;
  const now = new Date(platform.now()).toISOString();
  const body = { status: 'archived', archivedAt: now, updatedAt: now };
  for (const { id } of settled) {
    const path = recordPath('settlement_slips', id);
    // Something may have been delivered on it since the list was read.
    const slip = await apiRequest<ServerSlip | null>(path).catch(() => null);
    // What is left must not be sent in the name of the next user.
    if (session !== current) return;
    if (slip && bordereauxAArchiver([slip]).length > 0) {
      await apiRequest(path, { method: 'PATCH', body }).catch(() => {});
    }
  }
  if (session === current) await rafraichirBordereaux();
}
