import { isValidIdempotencyKey, nouvelUuid } from '../link/keys';
import {
  DUREE_MARQUE_ECRITURE,
  effacerMarqueEcriture,
  isHalfDone,
  lireMarqueEcriture,
  PREFIXE_MARQUE_ECRITURE,
  poserMarqueEcriture,
} from '../link/markers';
import { platform, type Stop } from '../link/platform';

/*
 * The write journal. Its rule: an id under which a request has left stays, and is asked about, until the server computer
 * has answered for it. A marker is such an id, with what has become of each request that uses it.
 */

export type RequestState =
  /** Has not left. */
  | 'planned'
  /** On its way, as far as the phone knows. */
  | 'travelling'
  /** Nobody has told its user what became of it. */
  | 'unanswered'
  /** Its user knows that it is not recorded. It may still arrive. */
  | 'absent'
  | 'recorded';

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
  /** ISO time of the send; of the first one while parts of the write are recorded. */
  date: string;
  /** In ms; the marker's life counts from here, and begins anew with each send. */
  creeLe: number;
  /** In the order in which they were planned. A write of one request calls it `ONE`. */
  requests: Record<string, JournalRequest>;
  /** Counts what was done under this id: a late answer learns from it that others have gone on. */
  turn: number;
  /** When the travelling request was last known to be under way, in ms. */
  seen?: number;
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
  [field: string]: unknown;
}

export const ONE = 'envoi';

// ---------- Reading and keeping ----------

export function lireEcriture(type: string, id: string): MarqueEcriture | null {
  const stored = parse(lireMarqueEcriture(storageKey(type, id))) as MarqueEcriture | null;
  if (!isValidIdempotencyKey(stored?.cle) || typeof stored.id !== 'string' || typeof stored.date !== 'string') {
    return null;
  }
  if (platform.now() - stored.creeLe > DUREE_MARQUE_ECRITURE && !isHalfDone(stored)) {
    oublierEcriture(type, id);
    return null;
  }
  return stored.requests ? stored : fromOlderForm(stored);
}

/** Lays these fields over the marker; a new one when there is none. */
export function majEcriture(
  type: string,
  id: string,
  fields: Partial<Omit<MarqueEcriture, 'envoye' | 'etapes' | 'plan' | 'incertaine'>>,
): MarqueEcriture {
  const marker = { ...(lireEcriture(type, id) ?? newMarker()), ...fields };
  const names = (...states: RequestState[]) =>
    Object.keys(marker.requests).filter((name) => states.includes(marker.requests[name]!.state));
  const steps = Object.keys(marker.requests).filter((name) => name !== ONE);
  const [incertaine] = names('travelling', 'unanswered').filter((name) => name !== ONE);
  const kept: MarqueEcriture = {
    ...marker,
    envoye: owesAnswer(marker),
    etapes: names('recorded'),
    plan: steps.length > 0 ? steps : undefined,
    incertaine,
  };
  poserMarqueEcriture(storageKey(type, id), JSON.stringify(kept), hasLeft(kept));
  return kept;
}

export function noterExtra(type: string, id: string, field: string, value: unknown): void {
  const marker = lireEcriture(type, id);
  if (marker) majEcriture(type, id, { extra: { ...marker.extra, [field]: value } });
}

export const noterContenu = (type: string, id: string, content: unknown) => noterExtra(type, id, 'contenu', content);

/** The write is recorded and its user knows, or he gives it up. */
export const oublierEcriture = (type: string, id: string) => effacerMarqueEcriture(storageKey(type, id));

export function newMarker(): MarqueEcriture {
  const now = platform.now();
  return {
    cle: nouvelUuid(),
    id: nouvelUuid().replace(/-/g, '').slice(0, 20),
    date: new Date(now).toISOString(),
    creeLe: now,
    requests: {},
    turn: 0,
    envoye: false,
    etapes: [],
  };
}

/** A marker as it was kept before it told the state of each request. */
function fromOlderForm(stored: MarqueEcriture): MarqueEcriture {
  const { cle, envoye, incertaine, extra } = stored;
  const { enCours, vu, depart } = (extra?.dernierEnvoi ?? {}) as { enCours?: boolean; vu?: number; depart?: number };
  const etapes = Array.isArray(stored.etapes) ? stored.etapes : [];
  const last = incertaine ?? (etapes.length === 0 ? ONE : undefined);
  const requests: MarqueEcriture['requests'] = {};
  for (const name of [...(stored.plan ?? []), ...etapes]) {
    requests[name] = { state: etapes.includes(name) ? 'recorded' : 'planned' };
  }
  if (envoye && last) requests[last] = { state: enCours ? 'travelling' : 'unanswered', key: cle };
  return { ...stored, etapes, requests, turn: 0, seen: vu ?? depart };
}

export const storageKey = (type: string, id: string) => `${PREFIXE_MARQUE_ECRITURE}${clean(type)}.${clean(id)}`;

const clean = (value: unknown) =>
  String(value ?? '')
    .replace(/[^A-Za-z0-9_.:-]/g, '_')
    .slice(0, 80);

export const sameJson = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);

function parse(text: string | null): unknown {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}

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

/** A request that its sender was last known to wait for this long ago is over: the longest time limit is 95 s. */
const LONGEST_REQUEST_MS = 100_000;

export const isTravelling = (marker: MarqueEcriture) =>
  states(marker).includes('travelling') &&
  // A clock set back a little is no reason to trust a check, one set back by a day no reason to wait that long.
  Math.abs(platform.now() - (marker.seen ?? 0)) < LONGEST_REQUEST_MS;

// ---------- The forms that hold markers ----------

/** One opening of a form. */
export interface EcritureForm {
  readonly type: string;
  readonly id: string;
}

const openForms = new Map<string, EcritureForm>();

/** The form holds its marker until the result is called. One under which nothing has left goes with the form. */
export function holdEcriture(form: EcritureForm): Stop {
  const { type, id } = form;
  openForms.set(storageKey(type, id), form);
  ecritureAEnvoyer(type, id);
  return () => {
    if (openForm(type, id) === form) openForms.delete(storageKey(type, id));
    const marker = lireEcriture(type, id);
    if (marker && !hasLeft(marker)) oublierEcriture(type, id);
  };
}

export const openForm = (type: string, id: string): EcritureForm | undefined => openForms.get(storageKey(type, id));

/** The marker under which something has left, else a fresh one. */
export function ecritureAEnvoyer(type: string, id: string): MarqueEcriture {
  const marker = lireEcriture(type, id);
  return marker && hasLeft(marker) ? marker : majEcriture(type, id, newMarker());
}
