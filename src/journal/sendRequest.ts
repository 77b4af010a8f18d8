import { type ErreurApi, messageOf } from '../link/errors';
import { cleEtape } from '../link/keys';
import { platform } from '../link/platform';
import { currentUser } from '../link/session';
import {
  awaitedKeys,
  type EcritureExtra,
  hasLeft,
  isComplete,
  isTravelling,
  type JournalRequest,
  lireEcriture,
  type MarqueEcriture,
  majEcriture,
  newMarker,
  ONE,
  oublierEcriture,
  owesAnswer,
  setAside,
} from './marker';

/** Somebody at a sheet, who wants to know what became of a write. */
export interface SheetUser {
  /** He still sees the sheet, signed in as before: nobody else hears what he is told, or sends in his name. */
  isOpen(): boolean;
}

/** The same, with the place of the write's marker. */
export interface JournalPress extends SheetUser {
  readonly type: string;
  readonly id: string;
}

/** Whether nobody has gone on under this id since, or begun another. */
export function isCurrent({ type, id }: JournalPress, marker: MarqueEcriture): boolean {
  const kept = lireEcriture(type, id);
  return kept?.id === marker.id && kept.turn === marker.turn;
}

// ---------- Asking ----------

/** Asks which requests of a marker the server computer holds, by name; null when it cannot tell. */
export type Find = (marker: MarqueEcriture) => Promise<readonly string[] | null>;

/**
 * What the server computer holds, where somebody hears it and it can be believed: that something is missing proves nothing
 * while a request is on its way, and an answer says nothing of a marker with which others have gone on.
 */
export async function ask(press: JournalPress, marker: MarqueEcriture, find: Find): Promise<readonly string[] | null> {
  // As of the question: its answer may travel longer than the request that it knows nothing about.
  const travelling = isTravelling(marker);
  const held = await find(marker).catch(() => null);
  if (!held || !isCurrent(press, marker) || !press.isOpen()) return null;
  const isMissing = Object.values(answered(marker, held)).some(({ state }) => state === 'absent');
  return travelling && isMissing ? null : held;
}

/** The requests, once it is known which of them the server computer holds. */
export const answered = ({ requests }: MarqueEcriture, held: readonly string[]): MarqueEcriture['requests'] =>
  Object.fromEntries(
    Object.entries(requests).map(([name, request]) => {
      if (held.includes(name)) return [name, { ...request, state: 'recorded' }];
      return [name, /planned|recorded/.test(request.state) ? request : { ...request, state: 'absent' }];
    }),
  );

/** Keeps what the user is told now. The id is done with once he knows that everything under it is recorded, or refused. */
export function settle(press: JournalPress, marker: MarqueEcriture, requests: MarqueEcriture['requests']): void {
  if (!isCurrent(press, marker) || !press.isOpen()) return;
  if (isComplete({ requests }) || !hasLeft({ requests })) oublierEcriture(press.type, press.id);
  else majEcriture(press.type, press.id, { requests });
}

/** The same for an earlier send. What another user has recorded waits until he is told himself. */
export function settleEarlier(press: JournalPress, marker: MarqueEcriture, held: readonly string[]): void {
  const requests = answered(marker, held);
  const isDone = isComplete({ requests }) && isCurrent(press, marker) && press.isOpen();
  if (!isDone || !setAside(press.type, press.id)) settle(press, marker, requests);
}

// ---------- Sending ----------

/** "found": its answer was lost. "known": an earlier request had recorded it, perhaps with another content. */
export type RequestOutcome = { marker: MarqueEcriture } & (
  | { became: 'recorded' | 'found' | 'known' }
  /** "refused": nothing was recorded, and the error says why. "absent": it verifiably never arrived. */
  | { became: 'refused' | 'absent' | 'unknown'; error: unknown }
);

interface RequestOptions {
  name: string;
  /** The end of its key; else its place in the plan. */
  suffix?: string;
  /** It goes out again under its last key: nothing else tells the server computer a repeat from a second record. */
  repeats?: boolean;
  /** Without it nothing tells whether the request was recorded. */
  find?: Find;
  extra?: EcritureExtra;
  send(key: string, marker: MarqueEcriture): Promise<unknown>;
}

/** How often a marker notes that its request is still under way. */
const HEARTBEAT_MS = 5_000;

/** Never sent, or turned away before the server computer looked at the request: that says nothing of an earlier one. */
export const isTurnedAway = ({ status = 400, peutEtreEnregistre }: Partial<ErreurApi>): boolean =>
  !peutEtreEnregistre && [0, 401, 429].includes(status);

/**
 * Sends a request under the id of the marker, and finds out what became of it. Never fails. Nothing leaves when the user has
 * left, gone on to another entry or given this one up since then: it would be recorded behind his back.
 *
 * | the request is                | asked then, the server computer | it became        | in the marker |
 * | ----------------------------- | ------------------------------- | ---------------- | ------------- |
 * | answered                      | holds it, or is not asked       | `recorded`       | `recorded`    |
 * | turned away, or never left    | –                               | `refused`        | as it was     |
 * | the same after a doubt        | –                               | `unknown`        | as it was     |
 * | refused                       | holds no earlier one            | `refused`        | `planned`     |
 * | lost, failed or there already | holds it                        | `found`, `known` | `recorded`    |
 * |                               | does not hold it                | `absent`         | `absent`      |
 * |                               | does not tell                   | `unknown`        | `unanswered`  |
 */
export async function sendRequest(
  press: JournalPress,
  since: MarqueEcriture,
  { name, suffix, repeats, find, extra, send }: RequestOptions,
): Promise<RequestOutcome> {
  const { type, id } = press;
  const before = lireEcriture(type, id);
  if (!before || !isCurrent(press, since) || !press.isOpen()) {
    return { became: 'unknown', marker: since, error: undefined };
  }
  const known = before.requests[name];
  const repeated = repeats ? known?.key : undefined;
  const key = repeated ?? newKey(before, name, suffix);
  const now = platform.now();
  const marker = majEcriture(type, id, {
    // The server computer forgets a key some time after its first send: whoever counts that time reads this date.
    date: repeated || before.etapes.length > 0 ? before.date : new Date(now).toISOString(),
    creeLe: now,
    turn: before.turn + 1,
    user: currentUser()?.id,
    requests: { ...before.requests, [name]: { ...known, state: 'travelling', key } },
    extra: { ...before.extra, ...extra },
  });
  const change = (fields: Partial<MarqueEcriture>) => {
    if (isCurrent(press, marker)) majEcriture(type, id, { creeLe: platform.now(), ...fields });
  };
  /** A sheet that was opened meanwhile may have found it recorded: that stands. */
  const note = (request: JournalRequest) => {
    const { requests } = lireEcriture(type, id) ?? marker;
    if (requests[name]?.state !== 'recorded') change({ requests: { ...requests, [name]: request } });
  };
  const withRequest = (request: JournalRequest) => ({ ...marker, requests: { ...marker.requests, [name]: request } });

  // A request may have to wait for a link or a new sign-in, and leave long after it was made.
  const stop = platform.every(HEARTBEAT_MS, () => change({}));
  awaitedKeys.add(key);
  const error = await failureOf(() => send(key, marker));
  awaitedKeys.delete(key);
  stop();
  // An earlier one under the same key may be on its way longer than this one.
  const unanswered = { ...known, state: isTravelling(before) ? 'travelling' : 'unanswered', key } as const;
  const sent = withRequest(unanswered);
  note(unanswered);

  const { status = 400, dejaEnregistre = false } = error ?? {};
  const isDoubtful = erreurPeutEtreEnregistree(error);
  const isRefusal = error !== undefined && !isDoubtful && status < 500;
  const earlier: JournalRequest = known ?? { state: 'planned' };
  const wasInDoubt = owesAnswer({ requests: { earlier } });
  if (isRefusal && isTurnedAway(error)) {
    change({ date: before.date });
    if (wasInDoubt) note(earlier);
    settle(press, marker, withRequest(earlier).requests);
    // That this press recorded nothing must not be taken for news of the one before it.
    return wasInDoubt ? { became: 'unknown', marker, error: undefined } : { became: 'refused', marker, error };
  }
  // The server computer forgets a key after 10 minutes: it may refuse this one because an earlier one has arrived.
  const isAnswer = isRefusal && (earlier.state === 'planned' || !find);
  // To a key that it knows the server computer gives its first answer again, whatever has become of the record since.
  const found = find && !isAnswer && (error || repeated) ? await ask(press, sent, find) : null;
  if (isAnswer || (isRefusal && found && !found.includes(name))) {
    const refusal = { state: repeated ? 'planned' : earlier.state, refusals: (earlier.refusals ?? 0) + 1 } as const;
    settle(press, marker, withRequest(refusal).requests);
    return { became: 'refused', marker, error };
  }
  const held = found ?? (error ? null : [name]);
  if (!held) return { became: 'unknown', marker, error: isRefusal ? undefined : error };
  settle(press, marker, answered(sent, held));
  if (held.includes(name)) return { became: !error ? 'recorded' : dejaEnregistre ? 'known' : 'found', marker };
  if (!error || dejaEnregistre) {
    // Recorded once, and removed at the office since: its id stays taken, and the next send needs another.
    change({ ...newMarker(), requests: { [name]: { state: 'planned' } } });
  }
  return { became: error && !isDoubtful ? 'refused' : 'absent', marker, error };
}

async function failureOf(run: () => Promise<unknown>): Promise<Partial<ErreurApi> | undefined> {
  try {
    await run();
    return undefined;
  } catch (failure) {
    return failure ?? {};
  }
}

/** A key that the server computer has not answered yet. */
function newKey({ cle, requests }: MarqueEcriture, name: string, suffix?: string): string {
  const { key, refusals = 0 } = requests[name] ?? {};
  const steps = Object.keys(requests).filter((step) => step !== ONE);
  const place = suffix ?? (name === ONE ? '' : `${steps.indexOf(name) + 1}`);
  if (key) return cleEtape(cle, `${place}r${platform.now().toString(36)}`);
  if (refusals > 0) return cleEtape(cle, `${place}f${refusals}`);
  return place ? cleEtape(cle, place) : cle;
}

// ---------- Failures ----------

export function erreurPeutEtreEnregistree(error: unknown): boolean {
  const { peutEtreEnregistre, dejaEnregistre } = (error ?? {}) as Partial<ErreurApi>;
  return peutEtreEnregistre === true || dejaEnregistre === true;
}

export function messageErreurEcriture(error: unknown, fallback = 'Erreur lors de l’enregistrement'): string {
  return messageOf(error) || fallback;
}

/** The same where another part of the write is recorded: that nothing was is true of this request alone. */
export const reasonAlone = (error: unknown, fallback?: string): string =>
  messageErreurEcriture(error, fallback).replace(/^Rien n’a été enregistré : | : rien n’a été enregistré(?=\.)/, '');
