import { texteMemeIdentifiant } from '../journal/sentences';
import { roundToCent } from '../kit/cents';
import type { OfflinePayment } from './offlinePayment';
import { addOfflinePayment, deleteOfflinePayment, getOfflinePayment } from './receiptChanges';
import { receiptsToChange, writeOfflinePayments } from './receiptList';
import { attendreCopieDurable, copieDurableRefusee, messageEncaissementNonSur } from './receiptsCopy';
import { MSG_ENCAISSEMENTS_ILLISIBLES, messageStockageNonSur } from './storageFailures';

export const MSG_STORAGE_FULL =
  'Enregistrement local impossible : la mémoire du téléphone réservée à l’application est pleine. Rapprochez ou supprimez d’anciens encaissements, puis réessayez.';

/** Null once the receipt is kept; otherwise the sentence to show. */
export type KeepOutcome = string | null;

/**
 * Keeps a new receipt so that it outlives a crash, or not at all. Only where the phone has a database does that take time.
 */
export function keepReceipt(receipt: OfflinePayment): KeepOutcome | Promise<KeepOutcome> {
  const known = getOfflinePayment(receipt.id);
  const added = addOfflinePayment(receipt);
  if (!added.ok) {
    if (added.raison === 'illisible') return MSG_ENCAISSEMENTS_ILLISIBLES;
    return added.raison === 'doublon' ? sentenceForSameId(known, receipt) : MSG_STORAGE_FULL;
  }
  // A receipt of an earlier save may stand in this list and not in its copy, which will replace it at the next start.
  if (known && !writeAgain()) return MSG_STORAGE_FULL;

  const isSafe = attendreCopieDurable();
  if (isSafe === true) return null;
  return isSafe.then((safe) => {
    if (safe) return null;
    if (!known) deleteOfflinePayment(receipt.id);
    // Where it stays, nobody may be told to record the same cash elsewhere.
    const stays = getOfflinePayment(receipt.id) !== null;
    return stays && copieDurableRefusee() ? messageStockageNonSur({ refus: true }) : messageEncaissementNonSur();
  });
}

function sentenceForSameId(known: OfflinePayment | null, { clientId, amount }: OfflinePayment): string {
  return known?.clientId === clientId && roundToCent(known.amount) === roundToCent(amount)
    ? texteMemeIdentifiant('Un encaissement')
    : 'Cet encaissement existe déjà avec un montant différent : fermez cette fenêtre et vérifiez la liste des encaissements.';
}

function writeAgain(): boolean {
  const receipts = receiptsToChange();
  return receipts !== null && writeOfflinePayments(receipts);
}
