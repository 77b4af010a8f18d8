import { answered, ask, deliver, type Press, pressOn, settle } from './delivery';
import { type EcritureExtra, hasLeft, lireEcriture, type MarqueEcriture, majEcriture, ONE, sameJson } from './marker';
import type { ResultatVerification } from './verifierEnregistrement';

export const MSG_VERIFICATION_IMPOSSIBLE =
  'Impossible de vérifier si la saisie précédente a été enregistrée (serveur injoignable). Rien n’est renvoyé, pour ne pas l’enregistrer deux fois : réessayez quand la connexion revient.';
export const MSG_ETAT_SERVEUR_ILLISIBLE =
  'Impossible de lire l’état du serveur avant l’envoi (serveur injoignable). Rien n’a été envoyé : réessayez quand la connexion revient.';

export type RecordOutcome<C> =
  | { outcome: 'recorded' }
  /** A record with this id was there before, and may hold another entry: the user has to look. */
  | { outcome: 'sameId' }
  /** An earlier send had recorded this entry ("same") or another one; nothing has left now. */
  | { outcome: 'same' | 'other'; earlier?: C; sentAt: string };

interface Write<C> {
  /** What was entered, as JSON. */
  entry: C;
  /** Whether the server computer holds the record of an entry that was sent with this marker. */
  find(entry: C, marker: MarqueEcriture): Promise<ResultatVerification>;
  /** The ids of the record are made from the marker's id. */
  send(key: string, marker: MarqueEcriture): Promise<unknown>;
  /** The sentence for an entry that verifiably never arrived; without it, the failure of the send. */
  neverReceived?: string;
}

export interface DocumentWrite<C> extends Write<C> {
  entry: C & { signature?: string };
}

export interface CashWrite<C> extends Write<C> {
  /** Whether two entries are the same. */
  same?(earlier: C, entry: C): boolean;
  /** What `find` compares with: the count of such records just before the send; null when it cannot tell. */
  count(): Promise<object | null>;
}

/** Records a document, whose id the phone makes. Fails with the sentence to show. */
export const recordDocument = <C extends object>(type: string, id: string, write: DocumentWrite<C>) =>
  recordOnce<C & { signature?: string }>(type, id, {
    ...write,
    same: (earlier, entry) => earlier.signature === entry.signature,
  });

/** Records an entry whose id the server computer makes. Fails with the sentence to show. */
export const recordCashEntry = <C extends object>(type: string, id: string, write: CashWrite<C>) =>
  recordOnce<C>(type, id, write);

/** Nothing has left, because nobody knows what became of an earlier send. */
export class NothingSent extends Error {}

type Entry<C> = Pick<CashWrite<C>, 'entry' | 'same' | 'find'>;

/** Asks about an earlier send before another one leaves. Gives its outcome when it was recorded, else what stays of it. */
export async function checkEarlier<C>(
  press: Press,
  { entry, same = sameJson, find }: Entry<C>,
): Promise<{ outcome?: RecordOutcome<C>; extra?: EcritureExtra }> {
  const earlier = lireEcriture(press.type, press.id);
  if (!earlier || !hasLeft(earlier)) return {};
  const before = entryOf<C>(earlier);
  const isSame = before === undefined || same(before, entry);
  const { mixed = false, repere } = earlier.extra ?? {};
  const question = findOne((marker) => find(before ?? entry, marker));
  const held = await ask(press, earlier, question);
  if (!held) throw new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
  settle(press, earlier, answered(earlier, held));
  // The lost request may still arrive: the same entry goes out under its key, and against its count.
  if (held.length === 0) return { extra: isSame ? { mixed, repere } : { mixed: repere === undefined } };
  if (mixed) return { outcome: { outcome: 'sameId' } };
  return { outcome: { outcome: isSame ? 'same' : 'other', earlier: before, sentAt: earlier.date } };
}

export async function recordOnce<C extends object>(
  type: string,
  id: string,
  { count, send, neverReceived, ...write }: Write<C> & Partial<CashWrite<C>>,
): Promise<RecordOutcome<C>> {
  const press = pressOn(type, id);
  const { outcome, extra = {} } = await checkEarlier(press, write);
  if (outcome) return outcome;
  // Takes the turn from a press that is still counting: it must not send once this one has said that nothing left.
  const marker = majEcriture(type, id, { turn: (lireEcriture(type, id)?.turn ?? 0) + 1 });
  const repeats = extra.repere !== undefined;
  if (count && !repeats) {
    extra.repere = await count();
    if (!extra.repere) throw new NothingSent(MSG_ETAT_SERVEUR_ILLISIBLE);
  }

  const find = findOne((marker) => write.find(write.entry, marker));
  const options = { name: ONE, repeats, find, send, extra: { ...extra, contenu: write.entry } };
  const delivery = await deliver(press, marker, options);
  if (!('error' in delivery)) {
    const isOurs = delivery.became === 'recorded' || (delivery.became === 'found' && !extra.mixed);
    return { outcome: isOurs ? 'recorded' : 'sameId' };
  }
  if (delivery.became === 'absent' && neverReceived) throw new Error(neverReceived);
  throw delivery.error ?? new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
}

export const entryOf = <C>(marker: MarqueEcriture | null) => (marker?.extra?.contenu ?? undefined) as C | undefined;

/** The question about a write of one request. */
export const findOne = (find: (marker: MarqueEcriture) => Promise<unknown>) => async (marker: MarqueEcriture) => {
  const found = await find(marker);
  if (found === null) return null;
  return found ? [ONE] : [];
};
