import { sameAmount } from '../kit/cents';
import { formatAriary } from '../kit/formats';

/**
 * Cash that belongs to no other document: money into or out of a treasury, and transfers to another one. The server
 * computer makes their ids, so an entry whose answer was lost is known again by what it says.
 */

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
export interface TreasuryMovementRequest extends Omit<CashMovementEntry, 'dateIso'> {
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
    ...{ treasuryId, type, amount, description: motive.trim() },
    ...(reference.trim() && { reference: reference.trim() }),
    ...(!Number.isNaN(moved.getTime()) && { dateIso: moved.toISOString() }),
  };
}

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
