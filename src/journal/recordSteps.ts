import { ErreurApi } from '../link/errors';
import {
  hasLeft,
  lireEcriture,
  type MarqueEcriture,
  majEcriture,
  newMarker,
  oublierEcriture,
  owesAnswer,
  sameJson,
} from './marker';
import {
  answered,
  ask,
  erreurPeutEtreEnregistree,
  type Find,
  isCurrent,
  messageErreurEcriture,
  reasonAlone,
  type SheetUser,
  sendRequest,
  settle,
} from './sendRequest';

export const MSG_STEP_UNVERIFIABLE =
  'Impossible de vérifier ce qui a été enregistré (serveur injoignable). Rien n’est renvoyé : réessayez quand la connexion revient.';

/** One request of a write that takes several. */
export interface Step {
  /** Unique within the write. */
  name: string;
  send(key: string, marker: MarqueEcriture): Promise<unknown>;
  /** The server computer makes the record's id: only the key tells a repeat from a second record. */
  keepsKey?: boolean;
  /** The end of its key, where the server computer expects one; else its place. */
  suffix?: string;
  /** `find` cannot tell whether it was recorded: it is repeated under its key, and the answer believed. */
  unchecked?: boolean;
}

export interface StepsWrite<E> {
  /** What was entered, as JSON. */
  entry: E;
  /** Which of the marker's requests the server computer holds, by name; null when it cannot tell. */
  find: Find;
  /**
   * The marker's `date` that was sent with the record that `find` has found. Several entries may have left under its id, and
   * this tells which of them has arrived. Not needed where a page compares the record itself with what was entered.
   */
  sentAt?(marker: MarqueEcriture): Promise<unknown>;
  /**
   * The requests, in their order. `entry` is the earlier one when a part of it is recorded: what was begun is finished
   * first. `found`: what earlier sends turn out to have recorded. Without a step nothing leaves.
   */
  steps(entry: E, found: readonly string[]): Step[];
}

export interface StepsOutcome {
  /** What earlier sends had recorded, unknown to the phone. */
  found: string[];
  sent: string[];
}

export class ErreurEtapes extends Error {
  readonly peutEtreEnregistre: boolean;

  constructor(
    readonly causeOriginale: unknown,
    /** Steps recorded so far. */
    readonly faites: number,
    readonly total: number,
    /** The step verifiably never arrived. */
    readonly isAbsent = false,
  ) {
    super(
      faites > 0 && faites < total
        ? `${reasonAlone(causeOriginale)} — ${texteEtapesFaites(faites, total)}.`
        : messageErreurEcriture(causeOriginale),
    );
    this.name = 'ErreurEtapes';
    this.peutEtreEnregistre = !isAbsent && erreurPeutEtreEnregistree(causeOriginale);
  }
}

/** Records a write of several requests, each at most once; pressed again, it goes on where it stopped. */
export async function recordSteps<E>(
  { isOpen }: SheetUser,
  type: string,
  id: string,
  { entry, steps, ...write }: StepsWrite<E>,
): Promise<StepsOutcome> {
  const press = { type, id, isOpen };
  /** The entry of which the server computer holds a part, and the one that is being recorded now. */
  let arrived: E | undefined;
  let begun: E | undefined;
  /** An earlier one has arrived after all, which says nothing of this one: the next press finishes it first. */
  const isOtherThere = () => begun !== undefined && arrived !== undefined && !sameJson(arrived, begun);
  const find: Find = async (marker) => {
    const held = await write.find(marker);
    if (held?.length) arrived = entrySentAt<E>(marker, isMixed(marker) && (await write.sentAt?.(marker)));
    return isOtherThere() ? null : held;
  };
  let marker = lireEcriture(type, id) ?? newMarker();
  let { requests } = marker;
  let names = Object.keys(requests);
  const fail = (error: unknown, isAbsent?: boolean) => {
    const { etapes } = lireEcriture(type, id) ?? marker;
    return new ErreurEtapes(error, etapes.length, new Set([...etapes, ...names]).size, isAbsent);
  };

  // What has become of earlier sends.
  const wasSent = hasLeft(marker);
  if (wasSent) {
    const held = await ask(press, marker, find);
    if (!held) throw fail(cannotTell());
    requests = answered(marker, held);
    // The page may have noted what it has found.
    marker = lireEcriture(type, id) ?? marker;
  }
  const recorded = Object.keys(requests).filter((name) => requests[name]!.state === 'recorded');
  const found = recorded.filter((name) => !marker.etapes.includes(name));
  const earlier = marker.extra?.requetes as E | undefined;

  // What is to be sent now.
  begun = recorded.length > 0 ? (arrived ?? earlier ?? entry) : entry;
  const isOther = earlier !== undefined && !sameJson(earlier, begun);
  const wanted = steps(begun, found);
  names = wanted.map(({ name }) => name);
  // What was planned, never left and is not wanted any more must not look like a missing part.
  const left = Object.entries(requests).filter(([, { state, refusals }]) => state !== 'planned' || refusals);
  const planned = names.map((name) => [name, requests[name] ?? { state: 'planned' }] as const);
  marker = majEcriture(type, id, {
    ...marker,
    requests: Object.fromEntries([...left, ...planned]),
    extra: {
      ...marker.extra,
      requetes: begun,
      // Where an entry was turned away, the date is still that of the one before it, which is noted already.
      ...(wasSent && write.sentAt && { sent: { [marker.date]: earlier, ...marker.extra?.sent } }),
    },
  });
  if (wasSent) settle(press, marker, marker.requests);

  const sent: string[] = [];
  for (const { name, send, keepsKey, unchecked, suffix } of wanted) {
    if (recorded.includes(name)) continue;
    // Under its old key, another content would be answered with "done", and not taken.
    const repeats = (keepsKey || unchecked) && !isOther;
    const outcome = await sendRequest(press, marker, {
      name,
      suffix,
      repeats,
      find: unchecked ? undefined : find,
      send,
    });
    marker = outcome.marker;
    if ('error' in outcome) {
      // "Already recorded" would be read of this one.
      const error = isOtherThere() ? undefined : outcome.error;
      throw fail(error ?? cannotTell(), outcome.became === 'absent');
    }
    (outcome.became === 'known' ? found : sent).push(name);
  }
  // Another entry that never arrived may be left under this id.
  if (sent.length > 0 && isCurrent(press, marker) && press.isOpen()) oublierEcriture(type, id);
  return { found, sent };
}

/** The entry that left with this date of its marker; the last one where nobody can tell. */
const entrySentAt = <E>({ extra }: MarqueEcriture, date: unknown) =>
  (extra?.sent?.[String(date)] ?? extra?.requetes) as E | undefined;

/** Different entries have left under its id. */
const isMixed = ({ extra }: MarqueEcriture): boolean =>
  Object.values(extra?.sent ?? {}).some((entry) => !sameJson(entry, extra?.requetes));

const cannotTell = () => new ErreurApi(0, MSG_STEP_UNVERIFIABLE, { peutEtreEnregistre: true });

export function texteEtapesFaites(done: number, total: number): string {
  return done > 1
    ? `${done} étapes sur ${total} enregistrées : appuyez sur Reprendre pour finir`
    : `${done} étape sur ${total} enregistrée : appuyez sur Reprendre pour finir`;
}

/** The marker of a write of several steps that waits to be resumed. */
export function repriseEnAttente(type: string, id: string): MarqueEcriture | null {
  const marker = lireEcriture(type, id);
  return marker && (marker.etapes.length > 0 || owesAnswer(marker)) ? marker : null;
}
