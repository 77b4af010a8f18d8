/*
 * The write journal records each write at most once, whatever becomes of requests and answers. Which call does a sheet need?
 *
 * | it records                                                                 | call                        |
 * | -------------------------------------------------------------------------- | --------------------------- |
 * | a document, whose id the phone makes: an invoice, a return                 | `recordDocument`            |
 * | an entry whose id the server computer makes: a cash movement, a transfer   | `recordCashEntry`           |
 * | several requests that belong together: a slip payment, an advance          | `recordSteps`               |
 * | a change that its record shows: a cash box opened, a transfer received     | `sendVerified`              |
 * | a new record of a collection without repeat keys: a price, a cash box      | `storeOnce`                 |
 * | one that a form also corrects: a customer, a product                       | `saveRecord`                |
 *
 * Each finds out what became of its request, and gives an outcome or fails with the sentence to show. The first four keep a
 * marker under (type, id), and take the press that makes the write: what its user does not see any more, because he has closed
 * the sheet or another one has signed in, is told by the next sheet, and nothing more leaves for him. Around it, a sheet uses
 *
 * - `useSheetWrite`, where its button makes one write: time limit and alert, then the page is read again;
 * - `useRecordForm` for the form of a record: what is typed, its checks and its save, which may take several requests;
 * - else `useGuardedSend`, on which both stand;
 * - for the first three, the question at its opening what became of an earlier send: `useEnvoiPrecedent` for documents, and
 *   `watchEarlierSend` for the others.
 *
 * Some writes keep an account of their own. `atMostOnce.test.ts` puts them and the journal to the same cases:
 *
 * | it records                              | file                               | a second one is prevented by                  |
 * | --------------------------------------- | ---------------------------------- | --------------------------------------------- |
 * | an order                                | `orders/sending/sendOrderOnce.ts`  | its id, which stays with the cart             |
 * | the delivery note of an order           | `…/conversion/sendWithKey.ts`      | its key, which makes one note for good        |
 * | money received without a link, on slips | `receipts/reconciliations.ts`      | what the receipt itself notes of each attempt |
 * | a breakage line; a count alike          | `stock/breakage/breakageEntry.ts`  | the id of its entry, which is recorded once   |
 * | a supplier's invoice that is cancelled  | `…/corrections/documentActions.ts` | the id of its credit note, which is kept      |
 */

import { type EcritureExtra, hasLeft, lireEcriture, type MarqueEcriture, majEcriture, ONE, sameJson } from './marker';
import { ask, type JournalPress, type SheetUser, sendRequest, settleEarlier } from './sendRequest';
import type { ResultatVerification } from './verifierEnregistrement';

export const MSG_VERIFICATION_IMPOSSIBLE =
  'Impossible de vérifier si la saisie précédente a été enregistrée (serveur injoignable). Rien n’est renvoyé, pour ne pas l’enregistrer deux fois : réessayez quand la connexion revient.';
export const MSG_ETAT_SERVEUR_ILLISIBLE =
  'Impossible de lire l’état du serveur avant l’envoi (serveur injoignable). Rien n’a été envoyé : réessayez quand la connexion revient.';

export type RecordOutcome<C> =
  | { outcome: 'recorded'; earlier?: undefined; sentAt?: undefined }
  /** A record with this id was there before, and may hold another entry: the user has to look. */
  | { outcome: 'sameId'; earlier?: undefined; sentAt?: undefined }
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

export const recordDocument = <C extends object>(press: SheetUser, type: string, id: string, write: DocumentWrite<C>) =>
  recordOnce<C & { signature?: string }>(press, type, id, {
    ...write,
    same: (earlier, entry) => earlier.signature === entry.signature,
  });

export const recordCashEntry = <C extends object>(press: SheetUser, type: string, id: string, write: CashWrite<C>) =>
  recordOnce<C>(press, type, id, write);

/** Nothing has left now: what has to be known first could not be asked, or is not what its user has seen. */
export class NothingSent extends Error {}

async function recordOnce<C extends object>(
  { isOpen }: SheetUser,
  type: string,
  id: string,
  { count, send, neverReceived, ...write }: Write<C> & Partial<CashWrite<C>>,
): Promise<RecordOutcome<C>> {
  const press = { type, id, isOpen };
  const { outcome, mixed = false, repere } = await checkEarlier(press, write);
  if (outcome) return outcome;
  // Takes the turn from a press that is still counting: it must not send once this one has said that nothing left.
  const marker = majEcriture(type, id, { turn: (lireEcriture(type, id)?.turn ?? 0) + 1 });
  const extra: EcritureExtra = { contenu: write.entry, mixed, repere: repere ?? (await count?.()) };
  if (count && !extra.repere) throw new NothingSent(MSG_ETAT_SERVEUR_ILLISIBLE);

  const find = findOne((marker) => write.find(write.entry, marker));
  const result = await sendRequest(press, marker, { name: ONE, repeats: repere !== undefined, find, send, extra });
  if (!('error' in result)) {
    const isOurs = result.became === 'recorded' || (result.became === 'found' && !mixed);
    return { outcome: isOurs ? 'recorded' : 'sameId' };
  }
  if (result.became === 'absent' && neverReceived) throw new Error(neverReceived);
  throw result.error ?? new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
}

/** Asks about an earlier send before another one leaves. Gives its outcome when it was recorded, else what stays of it. */
async function checkEarlier<C>(
  press: JournalPress,
  { entry, same = sameJson, find }: Pick<CashWrite<C>, 'entry' | 'same' | 'find'>,
): Promise<{ outcome?: RecordOutcome<C>; mixed?: boolean; repere?: unknown }> {
  const marker = lireEcriture(press.type, press.id);
  if (!marker || !hasLeft(marker)) return {};
  const earlier = entryOf<C>(marker);
  const isSame = earlier === undefined || same(earlier, entry);
  const { mixed = false, repere } = marker.extra ?? {};
  const question = findOne((marker) => find(earlier ?? entry, marker));
  const held = await ask(press, marker, question);
  if (!held) throw new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
  settleEarlier(press, marker, held);
  // The lost request may still arrive: the same entry goes out under its key, and against its count.
  if (held.length === 0) return isSame ? { mixed, repere } : { mixed: repere === undefined };
  if (mixed) return { outcome: { outcome: 'sameId' } };
  return { outcome: { outcome: isSame ? 'same' : 'other', earlier, sentAt: marker.date } };
}

export const entryOf = <C>(marker: MarqueEcriture | null) => (marker?.extra?.contenu ?? undefined) as C | undefined;

/** The question about a write of one request. */
export const findOne =
  (find: (marker: MarqueEcriture) => Promise<object | ResultatVerification>) => async (marker: MarqueEcriture) => {
    const found = await find(marker);
    if (found === null) return null;
    return found ? [ONE] : [];
  };
