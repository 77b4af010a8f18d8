import { MSG_ETAT_SERVEUR_ILLISIBLE, NothingSent } from '../journal/record';
import { sameAmount } from '../kit/cents';
import { avecRelance } from '../link/avecRelance';
import { recordedSinceRead } from '../slips/recordedSinceRead';
import { type Parts, SLIP_PARTS } from '../slips/slipParts';
import type { SettlementSlip } from '../slips/slipRecord';
import { changedElsewhere } from './changedElsewhere';
import { isReturnInDoubt } from './returns/returnWrite';

/** The sheet has gone, or another user has signed in, while the due amount was being read. */
export const MSG_NOT_SENT = 'Ce paiement n’a pas été envoyé : rien n’est enregistré.';

const MSG_DUE_CHANGED =
  'Le solde du bordereau a changé : rien n’a été enregistré. Vérifiez les montants, puis appuyez de nouveau.';

const MSG_SLIP_CHANGED =
  'Le bordereau a changé : rien n’a été enregistré. Vérifiez les quantités, puis appuyez de nouveau.';

/** A press waits this long for the slip. */
const LONGEST_WAIT_MS = 16_000;

/**
 * Before money is recorded on a slip: fails, with the sentence to show, unless what the user saw is due. Others may have
 * paid since, lock or no lock: the slip is always read again. One that cannot be read is believed as long as this phone has
 * recorded nothing on it since, nor may have taken something back.
 *
 * `read` gives what is due now; nothing when it failed.
 */
export async function confirmDue(
  slipId: string,
  shown: Parts<number>,
  read: () => Promise<Parts<number> | undefined>,
): Promise<void> {
  const due = await afterRead(slipId, read);
  if (due && !SLIP_PARTS.every((part) => sameAmount(due[part], shown[part]))) throw new NothingSent(MSG_DUE_CHANGED);
}

/** The same before goods or packaging are taken back: the slip must still be as the sheet shows it. */
export async function confirmReturnable(
  shown: SettlementSlip,
  read: () => Promise<SettlementSlip | undefined>,
): Promise<void> {
  const slip = await afterRead(shown.id, read);
  if (slip && changedElsewhere(shown, slip)) throw new NothingSent(MSG_SLIP_CHANGED);
}

async function afterRead<T>(slipId: string, read: () => Promise<T | undefined>): Promise<T | undefined> {
  const wait = { relanceApresMs: 0, attenteFinaleMs: LONGEST_WAIT_MS };
  const answer = await avecRelance(read, wait).catch(() => undefined);
  const isOld = recordedSinceRead(slipId).length > 0 || (!answer && isReturnInDoubt(slipId));
  if (isOld) throw new NothingSent(MSG_ETAT_SERVEUR_ILLISIBLE);
  return answer;
}
