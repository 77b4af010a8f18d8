/**
 * What changes a cash box or a transfer. Each of these writes shows in its record, so it is made once at the most however
 * often it is pressed. All fail with the sentence to show.
 */
import { type MarqueEcriture, oublierEcriture } from '../journal/marker';
import { readWhileInDoubt, sendVerified, type VerifiedWrite } from '../journal/sendVerified';
import type { Press } from '../journal/useGuardedSend';
import { sameAmount, toNumber } from '../kit/cents';
import { isTrue } from '../kit/reads/recordValues';
import { apiRequest } from '../link/apiRequest';
import { waitAtMost } from '../link/waitAtMost';
import {
  type ChangeFinding,
  caisseFermeeDepuis,
  caisseOuverteDepuis,
  decisionTransfertAppliquee,
} from './earlierEntries';
import type { TreasuryCloseRequest } from './sessions/banknotes';
import type { Treasury, TreasuryTransfer } from './treasuryRecord';

export const treasuryOperation = (name: string, body: object, idempotencyKey: string): Promise<unknown> =>
  apiRequest(`/_operations/treasury-${name}`, { method: 'POST', body, idempotencyKey });

/** `initialBalance`: what lies in the cash box once it is open. */
export const openTreasury = (press: Press, { id, openedAt }: Treasury, initialBalance: number): Promise<void> =>
  changeRecord(press, 'ouverture', id, {
    content: initialBalance,
    before: openedAt,
    find: ({ extra }) => caisseOuverteDepuis(id, extra?.avantLe, initialBalance),
    byOther: 'Cette caisse est déjà ouverte.',
    renewsKey: true,
    send: (key) => treasuryOperation('open', { treasuryId: id, initialBalance }, key),
    neverReceived:
      'Le serveur n’a pas reçu l’ouverture : la caisse est toujours fermée. Vous pouvez réessayer — elle ne sera jamais ouverte deux fois.',
  });

export const closeTreasury = (press: Press, { id, closedAt }: Treasury, request: TreasuryCloseRequest): Promise<void> =>
  changeRecord(press, 'cloture', id, {
    content: request,
    before: closedAt,
    find: ({ extra }) => caisseFermeeDepuis(id, extra?.avantLe, request.actualBalance),
    byOther: 'Cette caisse est déjà fermée.',
    renewsKey: true,
    send: (key) => treasuryOperation('close', request, key),
    neverReceived:
      'Le serveur n’a pas reçu la clôture : la caisse est toujours ouverte. Vous pouvez réessayer — elle ne sera jamais clôturée deux fois.',
  });

interface RecordChange extends Omit<VerifiedWrite, 'isDone'> {
  find: (marker: MarqueEcriture) => Promise<ChangeFinding>;
  /** The sentence when a colleague was faster. */
  byOther: string;
}

async function changeRecord(
  press: Press,
  type: string,
  id: string,
  { find, byOther, ...write }: RecordChange,
): Promise<void> {
  let isOther = false;
  const isDone = async (marker: MarqueEcriture) => {
    const found = await find(marker);
    isOther = found === 'other';
    return found === 'other' ? false : found;
  };
  try {
    await sendVerified(press, type, id, { ...write, isDone });
  } catch (error) {
    throw isOther ? new Error(byOther) : error;
  }
}

/** An opening or closing waits this long for the balance, then goes by the one that is shown. */
const LONGEST_WAIT_MS = 10_000;

const MSG_BALANCE_CHANGED =
  'Le solde de la caisse a changé pendant le comptage : rien n’a été enregistré. Vérifiez l’écart, puis appuyez de nouveau.';

const MSG_LEFTOVER_CHANGED =
  'Le solde de la caisse a changé : rien n’a été enregistré. Vérifiez le montant, puis appuyez de nouveau.';

/**
 * Money may come or go while the banknotes are counted, and what lay in a closed cash box may have left it: fails when what
 * would be recorded is not what the user saw. `relire` reads the treasury onto the screen again; null when it cannot.
 */
export async function checkBalance(shown: Treasury, relire: () => Promise<Treasury | null>): Promise<void> {
  const now = await waitAtMost(LONGEST_WAIT_MS, relire());
  const isOpen = isTrue(shown.isOpen);
  // One that was opened or closed since was so by an earlier press, or by somebody else: the write itself finds out.
  if (!now || isTrue(now.isOpen) !== isOpen || sameAmount(toNumber(now.balance), toNumber(shown.balance))) return;
  throw new Error(isOpen ? MSG_BALANCE_CHANGED : MSG_LEFTOVER_CHANGED);
}

export type TransferAction = 'validate' | 'reject' | 'cancel';

const REASONS = { validate: undefined, reject: 'Refusé depuis mobile', cancel: 'Annulé depuis mobile' };

/** `relire` reads the transfer onto the screen again, and tells whether it has changed. */
export async function decideTransfer(
  press: Press,
  transfer: TreasuryTransfer,
  action: TransferAction,
  relire?: () => Promise<boolean>,
): Promise<void> {
  const { id } = transfer;
  if (action === 'validate' && relire) await checkDestination(press, transfer, relire);
  await changeRecord(press, `transfert-${action}`, id, {
    content: action,
    find: () => decisionTransfertAppliquee(id, action),
    byOther: 'Ce transfert a déjà été traité.',
    send: (key) => treasuryOperation(`transfer-${action}`, { transferId: id, reason: REASONS[action] }, key),
    neverReceived:
      'Le serveur n’a pas reçu cette demande : le transfert est toujours en attente. Vous pouvez réessayer — elle ne sera jamais traitée deux fois (si le poste répond encore « peut-être enregistré », patientez quelques minutes).',
  });
}

/** The transfer goes on waiting, at another treasury. */
export const redirectTransfer = (press: Press, { id }: TreasuryTransfer, toTreasuryId: string): Promise<void> =>
  sendVerified(press, 'transfert-destination', id, {
    content: toTreasuryId,
    send: (key) => treasuryOperation('transfer-update-destination', { transferId: id, toTreasuryId }, key),
  });

/**
 * Before a transfer is validated, as long as nobody knows what became of an earlier redirection: fails when the money would go
 * elsewhere than the screen says.
 */
export async function checkDestination(
  press: Press,
  { id }: TreasuryTransfer,
  relire: () => Promise<boolean>,
): Promise<void> {
  const read = await readWhileInDoubt('transfert-destination', id, async () => ({ hasChanged: await relire() }));
  if (!read) return;
  // The user may have gone on while it was read, perhaps to another destination, or in another sheet.
  if (!press.holdsButton() || !press.isOpen()) throw new Error();
  oublierEcriture('transfert-destination', id);
  if (read.hasChanged) throw new Error();
}
