import { hasLeft, lireEcriture, oublierEcriture, sameJson } from '../../journal/marker';
import { MSG_ETAT_SERVEUR_ILLISIBLE, MSG_VERIFICATION_IMPOSSIBLE, NothingSent } from '../../journal/record';
import { sendVerified } from '../../journal/sendVerified';
import type { Press } from '../../journal/useGuardedSend';
import { readStored } from '../../journal/verifierEnregistrement';
import { apiRequest } from '../../link/apiRequest';
import { isMissing } from '../../link/errors';
import { platform } from '../../link/platform';
import { currentUser } from '../../link/session';
import { receptionBody, type StockTransfer, whatEnters } from './stockTransfer';

/** The marker's kind. There is one for each transfer. */
export const RECEPTION = 'reception-transfert';

/** The server computer forgets a reception's key after 10 minutes: a later resend would count the stock twice. */
const RECEPTION_KEY_LIFE_MS = 600_000;

export const MSG_RECEPTION_IN_DOUBT =
  'La réponse s’est perdue en route : le transfert a peut-être été réceptionné. Appuyez de nouveau sur « Confirmer » : le poste reconnaît cette réception (10 minutes) et ne la refait pas ; le stock n’est jamais compté deux fois.';

const MSG_CHANGED =
  'Ce transfert a été modifié depuis son affichage. Vérifiez les quantités, puis appuyez de nouveau sur « Confirmer ».';

/**
 * Brings a transfer into the stock, once. It is read first in any case: the list that showed it may be hours old, an earlier
 * press may have received it, and the office may have corrected it, which is shown before anything comes in. Gives false when
 * this press was given up meanwhile.
 */
export async function receiveTransfer(
  press: Press,
  shown: StockTransfer,
  show: (transfer: StockTransfer) => void,
): Promise<boolean> {
  const { id } = shown;
  const earlier = lireEcriture(RECEPTION, id);
  const isInDoubt = earlier !== null && hasLeft(earlier);
  const stored = (await readStored('stock_transfers', id).catch((error) => {
    if (isMissing(error)) throw error;
    return null;
  })) as StockTransfer | null;
  if (stored?.status === 'received') {
    oublierEcriture(RECEPTION, id);
    return true;
  }
  if (!press.isLatest() || !press.isOpen()) return false;
  // Withdrawn, or a status that the phone does not know: whether the earlier press had received it, nobody can tell.
  const isForgotten = isInDoubt && platform.now() - Date.parse(earlier.date) > RECEPTION_KEY_LIFE_MS;
  if (!stored || (isForgotten && stored.status !== 'validated')) {
    throw new NothingSent(isInDoubt ? MSG_VERIFICATION_IMPOSSIBLE : MSG_ETAT_SERVEUR_ILLISIBLE);
  }
  if (!sameJson(whatEnters(stored), whatEnters(shown))) {
    show(stored);
    throw new Error(MSG_CHANGED);
  }

  const body = receptionBody(stored, currentUser());
  const send = (idempotencyKey: string) =>
    apiRequest('/_operations/transfer-receive', { method: 'POST', body, idempotencyKey });
  // Whoever receives it: the goods come in once.
  await sendVerified(press, RECEPTION, id, { content: id, inDoubt: MSG_RECEPTION_IN_DOUBT, send });
  return true;
}
