import { hasLeft, lireEcriture, oublierEcriture } from '../journal/marker';
import { MSG_VERIFICATION_IMPOSSIBLE } from '../journal/record';
import { sendVerified } from '../journal/sendVerified';
import type { Press } from '../journal/useGuardedSend';
import { findOut, readStored } from '../journal/verifierEnregistrement';
import { apiRequest } from '../link/apiRequest';
import { platform } from '../link/platform';

/** The marker's kind. There is one for each transfer. */
export const RECEPTION = 'reception-transfert';

/** The server computer forgets a reception's key after 10 minutes: a later resend would count the stock twice. */
const RECEPTION_KEY_LIFE_MS = 600_000;

export const MSG_RECEPTION_IN_DOUBT =
  'La réponse s’est perdue en route : le transfert a peut-être été réceptionné. Appuyez de nouveau sur « Confirmer » : le poste reconnaît cette réception (10 minutes) et ne la refait pas ; le stock n’est jamais compté deux fois.';

/**
 * Brings a transfer into the stock, once. It is read first in any case: the list that showed it may be hours old, and an
 * earlier press may have received it. Gives false when this press was given up meanwhile.
 */
export async function receiveTransfer(press: Press, id: string, body: object): Promise<boolean> {
  const earlier = lireEcriture(RECEPTION, id);
  const isInDoubt = earlier !== null && hasLeft(earlier);
  const status = await findOut(async () => (await readStored('stock_transfers', id))?.status ?? null);
  if (status === 'received') {
    oublierEcriture(RECEPTION, id);
    return true;
  }
  if (!press.isLatest() || !press.isOpen()) return false;
  // Withdrawn, or a status that the phone does not know: whether the earlier press had received it, nobody can tell.
  const isForgotten = isInDoubt && platform.now() - Date.parse(earlier.date) > RECEPTION_KEY_LIFE_MS;
  if (isForgotten && status !== 'validated') throw new Error(MSG_VERIFICATION_IMPOSSIBLE);

  const send = (idempotencyKey: string) =>
    apiRequest('/_operations/transfer-receive', { method: 'POST', body, idempotencyKey });
  // Whoever receives it: the goods come in once.
  await sendVerified(RECEPTION, id, { content: id, inDoubt: MSG_RECEPTION_IN_DOUBT, send });
  return true;
}
