/**
 * Cash that belongs to no other document: money into or out of a treasury, and transfers to another one. The server
 * computer makes their ids, so an entry whose answer was lost is known again by what it says.
 */
import type { MarqueEcriture } from '../../journal/marker';
import { type RecordOutcome, recordCashEntry } from '../../journal/record';
import type { Press } from '../../journal/useGuardedSend';
import type { ResultatVerification } from '../../journal/verifierEnregistrement';
import { sameAmount } from '../../kit/cents';
import { formatAriary } from '../../kit/formats';
import {
  mouvementCaisseEnregistre,
  repereMouvementCaisse,
  repereTransfert,
  transfertEnregistre,
} from '../earlierEntries';
import { treasuryOperation } from '../treasuryWrites';

export interface CashMovementEntry {
  treasuryId: string;
  type: 'in' | 'out';
  amount: number;
  /** The motive. */
  description: string;
  reference?: string;
  /** When the money moved; without it, when it is recorded. */
  dateIso?: string;
}

export interface TransferEntry {
  fromTreasuryId: string;
  toTreasuryId: string;
  amount: number;
  description?: string;
}

/** Also sent by the payroll, which names the document that it pays. */
interface TreasuryMovementRequest extends Omit<CashMovementEntry, 'dateIso'> {
  date?: string;
  documentId?: string;
  documentType?: string;
  documentNumber?: string;
}

/** `date`: the text of a local date and time field. */
export function cashMovementEntry(
  typed: Pick<CashMovementEntry, 'treasuryId' | 'type' | 'amount'> & {
    motive: string;
    reference: string;
    date: string;
  },
): CashMovementEntry {
  const { treasuryId, type, amount, motive, reference, date } = typed;
  const moved = new Date(date);
  return {
    treasuryId,
    type,
    amount,
    description: motive.trim(),
    ...(reference.trim() && { reference: reference.trim() }),
    ...(!Number.isNaN(moved.getTime()) && { dateIso: moved.toISOString() }),
  };
}

/** No more than lies in the cash box, in whole units. Where nothing lies, the sheet says that the money is missing. */
export const atMostBalance = (typed: number | '', balance: number): number | '' =>
  balance > 0 && Number(typed) > balance ? Math.floor(balance) : typed;

export const treasuryMovementRequest = ({ dateIso, ...entry }: CashMovementEntry): TreasuryMovementRequest =>
  dateIso ? { ...entry, date: dateIso } : entry;

/** Sent as it is. */
export function transferEntry({
  motive,
  ...transfer
}: Omit<TransferEntry, 'description'> & { motive: string }): TransferEntry {
  const description = motive.trim();
  return description ? { ...transfer, description } : transfer;
}

export function libelleMouvementCaisse({ type, amount, description }: CashMovementEntry): string {
  const label = type === 'in' ? `Encaisser ${formatAriary(amount)}` : `Décaisser ${formatAriary(amount)}`;
  return description ? `${label} — ${description}` : label;
}

export function libelleTransfert({ amount, description }: TransferEntry): string {
  const label = `Transfert de ${formatAriary(amount)}`;
  return description ? `${label} — ${description}` : label;
}

type MaybeEntry<E> = E | null | undefined;

/** The reference and the date may differ: what is recorded is not looked for by them. */
export const memeMouvementCaisse = (a: MaybeEntry<CashMovementEntry>, b: MaybeEntry<CashMovementEntry>): boolean =>
  !!a &&
  !!b &&
  a.treasuryId === b.treasuryId &&
  a.type === b.type &&
  sameAmount(a.amount, b.amount) &&
  a.description === b.description;

export const memeTransfert = (a: MaybeEntry<TransferEntry>, b: MaybeEntry<TransferEntry>): boolean =>
  !!a &&
  !!b &&
  a.fromTreasuryId === b.fromTreasuryId &&
  a.toTreasuryId === b.toTreasuryId &&
  sameAmount(a.amount, b.amount) &&
  (a.description ?? '') === (b.description ?? '');

// ---------- How each kind is recorded ----------

type Verifier<E> = (entry: E, marker: MarqueEcriture) => Promise<ResultatVerification>;

const verifierMouvementCaisse: Verifier<CashMovementEntry> = ({ treasuryId, type, amount, description }, { extra }) =>
  mouvementCaisseEnregistre(treasuryId, type, amount, { description, repere: extra?.repere });

const verifierTransfert: Verifier<TransferEntry> = ({ fromTreasuryId, toTreasuryId, amount, description }, { extra }) =>
  transfertEnregistre(fromTreasuryId, toTreasuryId, amount, { description, repere: extra?.repere });

/** Records the entry at most once, however often it is pressed. `id`: of its write marker. */
export const recordEntry = <E extends object>(
  press: Press,
  { type, same, count, find, send, neverReceived }: CashEntryKind<E>,
  id: string,
  entry: E,
): Promise<RecordOutcome<E>> =>
  recordCashEntry<E>(press, type, id, {
    entry,
    same,
    find,
    neverReceived,
    count: () => count(entry),
    send: (key) => send(entry, key),
  });

export interface CashEntryKind<E> {
  /** Of its write marker. */
  type: string;
  /** The entry in words. */
  label(entry: E): string;
  same(a: MaybeEntry<E>, b: MaybeEntry<E>): boolean;
  /** How many such entries there are, taken just before the send. */
  count(entry: E): Promise<object | null>;
  /** Whether there is one more since. */
  find: Verifier<E>;
  send(entry: E, key: string): Promise<unknown>;
  neverReceived: string;
}

export const CASH_MOVEMENT: CashEntryKind<CashMovementEntry> = {
  type: 'mouvement',
  label: libelleMouvementCaisse,
  same: memeMouvementCaisse,
  count: ({ treasuryId, type, amount, description }) => repereMouvementCaisse(treasuryId, type, amount, description),
  find: verifierMouvementCaisse,
  send: (entry, key) => treasuryOperation('movement', treasuryMovementRequest(entry), key),
  neverReceived:
    'Le serveur n’a pas reçu ce mouvement : rien n’est enregistré. Vous pouvez réessayer : le serveur est interrogé avant chaque nouvel envoi, ce mouvement ne sera pas enregistré deux fois.',
};

export const TRANSFER: CashEntryKind<TransferEntry> = {
  type: 'transfert',
  label: libelleTransfert,
  same: memeTransfert,
  count: ({ fromTreasuryId, toTreasuryId, amount, description }) =>
    repereTransfert(fromTreasuryId, toTreasuryId, amount, description),
  find: verifierTransfert,
  send: (entry, key) => treasuryOperation('transfer-create', entry, key),
  neverReceived:
    'Le serveur n’a pas reçu ce transfert : rien n’est enregistré. Vous pouvez réessayer : le serveur est interrogé avant chaque nouvel envoi, ce transfert ne sera pas enregistré deux fois.',
};
