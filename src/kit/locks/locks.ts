/** The lock on a stored record while a sheet edits it: taken and renewed by this phone, ruled by the server computer. */
import { useCallback, useEffect, useRef, useState } from 'react';
import { apiRequest } from '../../link/apiRequest';
import { age, platform, type Stop } from '../../link/platform';
import { safely } from '../../link/safely';
import { currentUser } from '../../link/session';
import { onLinkReturn } from '../online';
import { recordsOf, withTexts } from '../reads/recordValues';
import { useLatest } from '../useLatest';

export interface LockHolder {
  userName?: string;
  stationName?: string;
  lockedAt?: string;
}

export interface DocumentLock {
  /** A lock exists, this phone's or another station's. */
  locked: boolean;
  /** This phone holds it. */
  acquired: boolean;
  /** Another station holds it. */
  readOnly: boolean;
  lockedBy?: LockHolder;
  /** This phone held the lock during this opening, and another station has taken it since. */
  perdu?: boolean;
  /** The last request did not reach the server computer: editing goes on without a lock. */
  sansVerrou?: boolean;
}

export type LockAnswer = { etat: 'acquis' | 'injoignable' } | { etat: 'occupe'; lockedBy?: LockHolder };

// --- States ---

/** A lock as one opening of an editor has known it. */
export interface TrackedLock extends DocumentLock {
  /** This phone held the lock at some moment. */
  held?: boolean;
  /** The user has touched the form: what stands in it must not go away. */
  touched?: boolean;
  /** The record was changed elsewhere under the form. Only closing it leads out. */
  outdated?: boolean;
}

/** What can happen to a lock: an answer, the first touch in the form, a record read again and found changed. */
type LockEvent = LockAnswer | { etat: 'entame' | 'change' };

export const NO_LOCK: TrackedLock = { locked: false, acquired: false, readOnly: false };

function nextLock(before: TrackedLock, event: LockEvent): TrackedLock {
  if (before.outdated) return before;
  const { held, touched } = before;
  switch (event.etat) {
    case 'acquis':
      return { locked: true, acquired: true, readOnly: false, held: true, touched };
    case 'occupe':
      return { locked: true, acquired: false, readOnly: true, lockedBy: event.lockedBy, perdu: held, held, touched };
    case 'injoignable':
      return { ...before, sansVerrou: true };
    case 'entame':
      return touched ? before : { ...before, touched: true };
    case 'change':
      return { ...before, readOnly: true, lockedBy: before.lockedBy ?? {}, perdu: true, outdated: true };
  }
}

export const isBlocked = (lock: DocumentLock): boolean => lock.readOnly && lock.lockedBy !== undefined;

/**
 * What becomes of the form. Under a lost lock it stays in view; a form that was begun is kept aside, so that nothing
 * typed is lost; an untouched one goes away and later opens anew.
 */
export function formVisibility(tracked: TrackedLock): 'visible' | 'masque' | 'absent' {
  if (!isBlocked(tracked) || tracked.perdu) return 'visible';
  return tracked.touched ? 'masque' : 'absent';
}

/** Reads the record again into the page, and says whether it is no longer the one that the form was opened with. */
export type Reread = () => Promise<boolean>;

/**
 * The lock comes to a form whose record another station held, or may have held. `change` is null when the record
 * could not be read again; without an outcome the next renewal asks once more.
 */
function afterReread(tracked: TrackedLock, change: boolean | null): LockEvent | undefined {
  const absent = formVisibility(tracked) === 'absent';
  if (change === null && (absent || !tracked.readOnly)) return undefined;
  return { etat: change === false || absent ? 'acquis' : 'change' };
}

// --- Holding a lock ---

const RENEW_EVERY_MS = 30_000;
/** The server computer lets a lock lapse after some 90 s: another station may have held the record since. */
const SUSPECT_SILENCE_MS = 80_000;

/** Takes the lock, renews it, and releases it in the end. */
export function holdLock(
  docType: string,
  docId: string,
  onTracked: (tracked: TrackedLock) => void,
  reread: () => Reread | undefined = () => undefined,
): { touch: () => void; release: Stop } {
  let tracked = NO_LOCK;
  let lastGranted = platform.now();
  let rereading: object | undefined;
  let released = false;

  const dispatch = (event: LockEvent) => {
    if (released) return;
    if (event.etat === 'acquis') lastGranted = platform.now();
    tracked = nextLock(tracked, event);
    onTracked(tracked);
  };

  const ask = async () => {
    const answer = await acquireLock(docType, docId);
    if (answer.etat === 'occupe') rereading = undefined; // What is being read is already old.
    const doubtful = answer.etat === 'acquis' && (tracked.readOnly || age(lastGranted) > SUSPECT_SILENCE_MS);
    const toReread = doubtful ? reread() : undefined;
    if (toReread) await check(toReread);
    else dispatch(answer);
  };

  const check = async (toReread: Reread) => {
    if (rereading || released) return;
    const thisOne = {};
    rereading = thisOne;
    const change = await toReread().catch(() => null);
    if (rereading !== thisOne) return;
    rereading = undefined;
    const event = afterReread(tracked, change);
    if (event) dispatch(event);
  };

  const renew = () => {
    if (platform.visible()) void ask();
  };
  void ask();
  // After a long time without a link, the user must not save before he learns that the record was changed.
  const stops = [platform.every(RENEW_EVERY_MS, renew), platform.onVisibility(renew), onLinkReturn(renew)];
  return {
    // Told with the next answer: a page drawn while a letter is being typed would take the letter away again.
    touch() {
      tracked = nextLock(tracked, { etat: 'entame' });
    },
    release() {
      released = true;
      for (const stop of stops) stop();
      void releaseLock(docType, docId);
    },
  };
}

/** The lock of a record for as long as the component shows. Without an id nothing is locked. */
export function useDocumentLock(
  docType: string,
  docId: string | null | undefined,
  reread?: Reread,
): TrackedLock & { touch: () => void } {
  const [tracked, setTracked] = useState(NO_LOCK);
  const latestReread = useLatest(reread);
  const touch = useRef<() => void>(() => {});
  useEffect(() => {
    setTracked(NO_LOCK);
    if (!docId) return;
    const lock = holdLock(docType, docId, setTracked, () => latestReread.current);
    touch.current = lock.touch;
    return () => {
      touch.current = () => {};
      lock.release();
    };
  }, [docType, docId, latestReread]);
  return { ...tracked, touch: useCallback(() => touch.current(), []) };
}

// --- Requests ---

/** The calls under way for one record. They must reach the server computer in the order in which they were made. */
interface Calls {
  acquisitions: Set<Promise<unknown>>;
  release?: Promise<unknown>;
  /** Rises with each call: a release that is overtaken by a new opening does not leave. */
  latest: number;
}

const calls = new Map<string, Calls>();

type SendRequest = (path: string, options: { method: string; body: unknown }) => Promise<unknown>;

/** Takes or renews a lock. Never fails: a request that fails is an answer of its own. */
export function acquireLock(
  docType: string,
  docId: string,
  stationId = getStationId(),
  stationName = getStationName(),
  request: SendRequest = apiRequest,
): Promise<LockAnswer> {
  const running = callsFor(docType, docId);
  running.latest += 1;
  const acquire = async (): Promise<LockAnswer> => {
    // A release still on its way would free the new lock.
    await running.release;
    try {
      const body = { docType, docId, stationId, stationName };
      const answer = await request('/_locks/acquire', { method: 'POST', body });
      const { acquired, lockedBy } = (answer ?? {}) as { acquired?: unknown; lockedBy?: unknown };
      const [holder] = withTexts(recordsOf<LockHolder>([lockedBy]));
      return acquired === true ? { etat: 'acquis' } : { etat: 'occupe', lockedBy: holder };
    } catch {
      return { etat: 'injoignable' };
    }
  };
  const acquisition = acquire();
  running.acquisitions.add(acquisition);
  void acquisition.then(() => running.acquisitions.delete(acquisition));
  return acquisition;
}

export const MSG_LOCKED =
  "Pour éviter les conflits, l'édition est bloquée tant que l'autre poste n'a pas fermé le document. Réessayez dans quelques instants.";

/** Before a write that two stations must not make at once: their editors open without a lock when no answer comes. */
export async function checkLock(docType: string, docId: string): Promise<void> {
  const { etat } = await acquireLock(docType, docId);
  if (etat === 'occupe') throw new Error(MSG_LOCKED);
}

/** Releases a lock once the calls before it are answered. When it fails, the lock ends by itself. */
export async function releaseLock(
  docType: string,
  docId: string,
  stationId = getStationId(),
  request: SendRequest = apiRequest,
): Promise<void> {
  const running = callsFor(docType, docId);
  running.latest += 1;
  const call = running.latest;
  await Promise.all(running.acquisitions);
  if (call !== running.latest) return;
  const body = { docType, docId, stationId };
  running.release = request('/_locks/release', { method: 'POST', body }).catch(() => undefined);
  await running.release;
}

function callsFor(docType: string, docId: string): Calls {
  const key = `${docType}/${docId}`;
  const known = calls.get(key) ?? { acquisitions: new Set(), latest: 0 };
  calls.set(key, known);
  return known;
}

// --- This station ---

const STATION_KEY = 'zuvi.mobile.stationId';

/** This phone's name among the stations that lock records, made on first use. */
export function getStationId(): string {
  const known = safely(() => platform.local.read(STATION_KEY));
  if (known) return known;
  station ??= `mobile-${platform.now()}-${Math.random().toString(36).slice(2, 8)}`;
  const fresh = station;
  safely(() => platform.local.write(STATION_KEY, fresh));
  return fresh;
}

/** For a phone whose storage refuses: the lock must be released under the name that took it. */
let station: string | undefined;

/** What the other stations read: whose phone holds the record. */
export function getStationName(): string {
  const user = currentUser();
  const name = user?.fullName || user?.username;
  return name ? `Mobile · ${name}` : 'Mobile';
}
