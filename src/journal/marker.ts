/*
 * The write journal. Its rule: an id under which a request has left stays, and is asked about, until the server computer
 * has answered for it. A marker is such an id, with what has become of each request that uses it.
 *
 * | state        | means                                                    | next form  | next press                |
 * | ------------ | -------------------------------------------------------- | ---------- | ------------------------- |
 * | `planned`    | has not left, or was refused and its user read why       | –          | sends                     |
 * | `travelling` | on its way, as far as the phone knows                    | asks       | asks; believes no absence |
 * | `unanswered` | nobody has told its user what became of it               | asks, tells | asks first               |
 * | `absent`     | its user knows that it is not recorded; it may yet arrive | –          | asks first, same id       |
 * | `recorded`   | the server computer holds it                             | –          | does not send it again    |
 */

import { isValidIdempotencyKey, nouvelUuid } from '../link/keys';
import {
  effacerMarqueEcriture,
  isHalfDone,
  isMarkerPast,
  lireMarqueEcriture,
  mayStillArrive,
  PREFIXE_MARQUE_ECRITURE,
  poserMarqueEcriture,
} from '../link/markerStorage';
import { platform } from '../link/platform';
import { safely } from '../link/safely';
import { currentUser } from '../link/session';

type RequestState = 'planned' | 'travelling' | 'unanswered' | 'absent' | 'recorded';

export interface JournalRequest {
  state: RequestState;
  /** The key under which it last left; none once the server computer has refused it under that key. */
  key?: string;
  refusals?: number;
}

export interface MarqueEcriture {
  /** The idempotency key of the first send; those of later sends and of steps are made from it. */
  cle: string;
  /** The ids of the records are made from it: the server computer refuses a second copy. */
  id: string;
  /** ISO time of the first send under the present key; of the first part while parts of the write are recorded. */
  date: string;
  /** When something was last under way, in ms. The marker's life counts from here. */
  creeLe: number;
  /** In the order in which they were planned. A write of one request calls it `ONE`. */
  requests: Record<string, JournalRequest>;
  /** Counts what was done under this id: a late answer learns from it that others have gone on. */
  turn: number;
  /** Who has sent it last, and has to be told what became of it: several users can share a phone. */
  user?: string;
  extra?: EcritureExtra;

  // The names by which pages ask, worked out from `requests`.
  /** Its user is owed an answer. The sign-in token stays as it is until then. */
  envoye: boolean;
  etapes: string[];
  plan?: string[];
  incertaine?: string;
}

/** What a page keeps with its write, besides the fields that the journal knows. */
export interface EcritureExtra {
  /** What was entered. Banners show its `libelle`; a `signature` identifies it. */
  contenu?: unknown;
  /** What the server computer held just before the send. */
  repere?: unknown;
  /** Another entry has left under this id before: the record that is found may hold either. */
  mixed?: boolean;
  /** The entry of a write of several requests. */
  requetes?: unknown;
  /** All that have left under this id before, by the `date` with which each was sent. */
  sent?: Record<string, unknown>;
  [field: string]: unknown;
}

export const ONE = 'envoi';

// ---------- Reading and keeping ----------

export function lireEcriture(type: string, id: string): MarqueEcriture | null {
  const key = placeOf(type, id);
  const stored: MarqueEcriture | null | undefined = safely(() => JSON.parse(lireMarqueEcriture(key) ?? 'null'));
  if (!isValidIdempotencyKey(stored?.cle) || typeof stored.id !== 'string' || typeof stored.date !== 'string') {
    return null;
  }
  if (isMarkerPast(key, stored.creeLe) && !isHalfDone(stored)) {
    oublierEcriture(type, id);
    return null;
  }
  return stored.requests ? stored : fromOlderForm(stored);
}

type Facts = Omit<MarqueEcriture, 'envoye' | 'etapes' | 'plan' | 'incertaine'>;

/** Lays these fields over the marker; a new one when there is none. */
export function majEcriture(type: string, id: string, fields: Partial<Facts>): MarqueEcriture {
  const marker = { ...(lireEcriture(type, id) ?? newMarker()), ...fields };
  const names = (...states: RequestState[]) =>
    Object.keys(marker.requests).filter((name) => states.includes(marker.requests[name]!.state));
  const steps = Object.keys(marker.requests).filter((name) => name !== ONE);
  const kept: MarqueEcriture = {
    ...marker,
    envoye: owesAnswer(marker),
    etapes: names('recorded'),
    plan: steps.length > 0 ? steps : undefined,
    incertaine: names('travelling', 'unanswered').find((name) => name !== ONE),
  };
  poserMarqueEcriture(placeOf(type, id), JSON.stringify(kept), hasLeft(kept));
  return kept;
}

export function noterExtra(type: string, id: string, field: string, value: unknown): void {
  const marker = lireEcriture(type, id);
  if (marker) majEcriture(type, id, { extra: { ...marker.extra, [field]: value } });
}

/** The write is recorded and its user knows, or he gives it up. */
export const oublierEcriture = (type: string, id: string) => effacerMarqueEcriture(placeOf(type, id));

/** Older markers name no user. */
export const isOwn = ({ user }: MarqueEcriture): boolean => user === undefined || user === currentUser()?.id;

/** Leaves the form to the present user, and keeps the marker of another one for him. False where there is none. */
export function setAside(type: string, id: string): boolean {
  const marker = lireEcriture(type, id);
  if (!marker?.user || isOwn(marker)) return false;
  oublierEcriture(type, id);
  poserMarqueEcriture(ownPlace(type, id, marker.user), JSON.stringify(marker));
  return true;
}

export function newMarker(): MarqueEcriture {
  const now = platform.now();
  return {
    cle: nouvelUuid(),
    id: nouvelUuid().replace(/-/g, '').slice(0, 20),
    date: new Date(now).toISOString(),
    creeLe: now,
    requests: {},
    turn: 0,
    user: currentUser()?.id,
    extra: undefined,
    envoye: false,
    etapes: [],
  };
}

/** The marker of a phone that was updated while a write was in doubt: it does not tell the state of each request yet. */
function fromOlderForm(stored: MarqueEcriture): MarqueEcriture {
  const { cle, envoye, plan = [], incertaine = ONE } = stored;
  const etapes = Array.isArray(stored.etapes) ? stored.etapes : [];
  const requests: MarqueEcriture['requests'] = {};
  for (const name of [...plan, ...etapes]) requests[name] = { state: etapes.includes(name) ? 'recorded' : 'planned' };
  if (envoye && (incertaine !== ONE || etapes.length === 0)) requests[incertaine] = { state: 'unanswered', key: cle };
  return { ...stored, etapes, requests, turn: 0 };
}

const storageKey = (type: string, id: string) => `${PREFIXE_MARQUE_ECRITURE}${clean(type)}.${clean(id)}`;

const ownPlace = (type: string, id: string, user: string) => `${storageKey(type, id)}@${clean(user)}`;

/** What was set aside for the present user comes before what others have left since. */
function placeOf(type: string, id: string): string {
  const own = ownPlace(type, id, currentUser()?.id ?? '');
  return lireMarqueEcriture(own) === null ? storageKey(type, id) : own;
}

const clean = (value: unknown) =>
  String(value ?? '')
    .replace(/[^A-Za-z0-9_.:-]/g, '_')
    .slice(0, 80);

export const sameJson = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);

// ---------- What a marker says ----------

type Requests = Pick<MarqueEcriture, 'requests'>;

const states = ({ requests }: Requests) => Object.values(requests).map(({ state }) => state);

/** Whether the server computer may know this id. */
export const hasLeft = (marker: Requests) => states(marker).some((state) => state !== 'planned');

export const isComplete = (marker: Requests) =>
  hasLeft(marker) && states(marker).every((state) => state === 'recorded');

/** Whether the next form has to say what became of the write. */
export const owesAnswer = (marker: Requests) =>
  states(marker).some((state) => state === 'travelling' || state === 'unanswered');

/** Of the requests that this run of the application waits for: a clock that jumps says nothing of them. */
export const awaitedKeys = new Set<string | undefined>();

export const isTravelling = ({ requests, creeLe }: MarqueEcriture) =>
  Object.values(requests).some(
    ({ state, key }) => state === 'travelling' && (awaitedKeys.has(key) || mayStillArrive(creeLe)),
  );

/** The marker under which something has left, else a fresh one. */
export function ecritureAEnvoyer(type: string, id: string): MarqueEcriture {
  const marker = lireEcriture(type, id);
  return marker && hasLeft(marker) ? marker : majEcriture(type, id, newMarker());
}
