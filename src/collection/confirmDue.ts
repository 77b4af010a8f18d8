import { sameAmount } from '../kit/cents';
import { avecRelance } from '../link/avecRelance';
import { PAYMENT_PARTS, type Parts } from './paymentParts';
import { sayOldSlip } from './readWholeSlip';
import { recordedSinceRead } from './recordedSinceRead';

const MSG_DUE_CHANGED =
  'Le solde du bordereau a changé : rien n’a été enregistré. Vérifiez les montants, puis appuyez de nouveau.';

/** A press waits this long for the slip that is being read behind its sheet. */
const LONGEST_WAIT_MS = 16_000;

/**
 * Before money is recorded on a slip: fails, with the sentence to show, unless what the user saw is due. A slip that
 * cannot be read is believed as long as this phone has recorded nothing on it since.
 *
 * `latest`: what is due by the latest read of the slip, once it has ended; nothing when it failed.
 */
export async function confirmDue(
  slipId: string,
  shown: Parts<number>,
  latest: () => Promise<Parts<number> | undefined>,
): Promise<void> {
  const wait = { relanceApresMs: 0, attenteFinaleMs: LONGEST_WAIT_MS };
  const due = await avecRelance(latest, wait).catch(() => undefined);
  if (recordedSinceRead(slipId).length > 0) throw new Error(sayOldSlip('Délai de requête dépassé'));
  if (due && !PAYMENT_PARTS.every((part) => sameAmount(due[part], shown[part]))) throw new Error(MSG_DUE_CHANGED);
}
