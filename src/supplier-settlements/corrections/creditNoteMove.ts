import { sendVerified } from '../../journal/sendVerified';
import type { Press } from '../../journal/useGuardedSend';
import type { ResultatVerification } from '../../journal/verifierEnregistrement';
import type { SupplierDocument, SupplierSettlement } from '../../purchasing/supplierRecord';
import { moveSupplierCreditNote } from '../../purchasing/supplierWrites';
import { lireDocumentFournisseur } from '../payments/recordedPayments';

/** Of the write marker; there is one for each credit note. */
export const CREDIT_NOTE_MOVE = 'deplacer-avoir-fournisseur';

/** So long the server computer knows the key of a move. */
const KEY_LIFE_MS = 600_000;

export const MSG_MOVE_IN_DOUBT =
  'La réponse s’est perdue en route : l’avoir a peut-être été déplacé. Appuyez de nouveau sur le même bordereau : le poste reconnaît ce déplacement (10 minutes) et ne le refait pas ; sinon, fermez et vérifiez les deux bordereaux.';

/**
 * Moves a credit note to another settlement of its supplier. Another destination is another move: under the same key the
 * server computer would answer "done" to it, and leave the credit note where the first one has brought it.
 */
export const moveCreditNote = (
  press: Press,
  source: SupplierSettlement,
  creditNote: SupplierDocument,
  target: SupplierSettlement,
): Promise<void> =>
  sendVerified(press, CREDIT_NOTE_MOVE, creditNote.id, {
    content: target.id,
    keyLifeMs: KEY_LIFE_MS,
    // Of this tap: an earlier one may have had another destination.
    isDone: () => liesIn(creditNote.id, target.id),
    send: (idempotencyKey) => moveSupplierCreditNote(source.id, creditNote.id, target.id, { idempotencyKey }),
    neverReceived:
      'Le serveur n’a pas reçu cette demande : le bordereau est inchangé. Vous pouvez réessayer — rien ne sera enregistré deux fois.',
    inDoubt: MSG_MOVE_IN_DOUBT,
  });

async function liesIn(documentId: string, settlementId: string): Promise<ResultatVerification> {
  const { etat, doc } = await lireDocumentFournisseur(documentId);
  return etat === 'inconnu' ? null : etat === 'present' && String(doc.settlementId) === String(settlementId);
}
