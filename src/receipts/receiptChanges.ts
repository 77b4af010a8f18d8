import { roundToCent, toNumber } from '../kit/cents';
import { platform } from '../link/platform';
import { hasSendingReconciliation, isOfflinePaymentIntact, type OfflinePayment } from './offlinePayment';
import { encaissementsIllisibles, readOfflinePayments, receiptsToChange, writeOfflinePayments } from './receiptList';

/*
 * What is done with receipts on the phone. Each operation reads the whole list, changes it and writes it back in one
 * step, and answers what became of that: none fails.
 */

export const getOfflinePayment = (id: string): OfflinePayment | null =>
  readOfflinePayments().find((receipt) => receipt.id === id) ?? null;

/** The newest first. */
export const offlinePaymentsOfUser = (userId: string): OfflinePayment[] =>
  readOfflinePayments()
    .filter(({ collectedByUserId }) => collectedByUserId === userId)
    .sort((a, b) => (Date.parse(b.collectedAt) || 0) - (Date.parse(a.collectedAt) || 0));

export type AddOutcome = { ok: true } | { ok: false; raison: 'illisible' | 'doublon' | 'plein' };

/** A receipt that is there already counts once. Then nothing is written, and the list may not be safe yet. */
export function addOfflinePayment(receipt: OfflinePayment): AddOutcome {
  const isUnreadable = encaissementsIllisibles();
  const receipts = receiptsToChange();
  if (isUnreadable) return { ok: false, raison: 'illisible' };
  if (!receipts) return { ok: false, raison: 'plein' };
  const known = receipts.find(({ id }) => id === receipt.id);
  if (known) return isRepetition(known, receipt) ? { ok: true } : { ok: false, raison: 'doublon' };
  return writeOfflinePayments([...receipts, receipt]) ? { ok: true } : { ok: false, raison: 'plein' };
}

const REPETITION_MAX_MS = 600_000;

/**
 * The same entry saved again. Its id outlives a save that died, for the next user too: what another collected, what was
 * collected longer ago, or what has been settled since, is other money.
 */
const isRepetition = (known: OfflinePayment, receipt: OfflinePayment) =>
  Math.abs(platform.now() - Date.parse(known.collectedAt)) < REPETITION_MAX_MS &&
  known.clientId === receipt.clientId &&
  roundToCent(toNumber(known.amount)) === roundToCent(toNumber(receipt.amount)) &&
  known.collectedByUserId === receipt.collectedByUserId &&
  isOfflinePaymentIntact(known);

export type ChangeOutcome = 'ok' | 'introuvable' | 'stockage';

/**
 * Changes one receipt as it stands now. `change` gives the changed receipt, or the answer when there is nothing to write.
 */
export function changeReceipt<Reason extends string = never>(
  id: string,
  change: (receipt: OfflinePayment) => OfflinePayment | Reason,
): ChangeOutcome | Reason {
  const receipts = receiptsToChange();
  if (!receipts) return 'stockage';
  const index = receipts.findIndex((receipt) => receipt.id === id);
  if (index < 0) return 'introuvable';
  const changed = change(receipts[index]!);
  if (typeof changed === 'string') return changed;
  receipts[index] = changed;
  return writeOfflinePayments(receipts) ? 'ok' : 'stockage';
}

type Editable = Pick<OfflinePayment, 'clientId' | 'clientName' | 'amount' | 'method' | 'reference' | 'note'>;

/** A field that is given without a value is emptied. */
export const updateOfflinePayment = (id: string, fields: Partial<Editable>): ChangeOutcome | 'plusIntact' =>
  changeReceipt(id, (receipt) => (isOfflinePaymentIntact(receipt) ? { ...receipt, ...fields } : 'plusIntact'));

export function deleteOfflinePayment(id: string): boolean {
  const receipts = receiptsToChange() ?? [];
  const receipt = receipts.find((each) => each.id === id);
  if (!receipt || !isOfflinePaymentIntact(receipt)) return false;
  return writeOfflinePayments(receipts.filter((each) => each !== receipt));
}

const KEPT_MS = 90 * 24 * 3_600_000;

/** Settled receipts leave the phone 90 days after their last attempt. Gives how many have left. */
export function purgeOfflinePayments(now = platform.now()): number {
  const receipts = receiptsToChange() ?? [];
  const kept = receipts.filter((receipt) => !isSettledBefore(receipt, now - KEPT_MS));
  if (kept.length === receipts.length) return 0;
  return writeOfflinePayments(kept) ? receipts.length - kept.length : 0;
}

function isSettledBefore(receipt: OfflinePayment, limit: number): boolean {
  if (receipt.status !== 'reconciled' || hasSendingReconciliation(receipt)) return false;
  const done = receipt.reconciliations
    .filter(({ status }) => status === 'done')
    .map(({ reconciledAt }) => Date.parse(reconciledAt))
    .filter((time) => !Number.isNaN(time));
  // A date that cannot be read is before nothing.
  return (done.length > 0 ? Math.max(...done) : Date.parse(receipt.collectedAt)) < limit;
}
