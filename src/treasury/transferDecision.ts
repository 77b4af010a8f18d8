/** What can be done with a transfer that waits: who decides, when, and in which words. */
import type { IconName } from '../kit/icons';
import { isTrue } from '../kit/reads/recordValues';
import type { Treasury, TreasuryTransfer } from './treasuryRecord';
import type { TransferAction } from './treasuryWrites';

/** The transfers that wait at one of these treasuries for the user. Somebody else has to confirm his own. */
export const transfersToDecide = (
  transfers: readonly TreasuryTransfer[],
  treasuryIds: readonly string[],
  userId: string | undefined,
): TreasuryTransfer[] =>
  transfers.filter(
    ({ status, toTreasuryId, createdByUserId }) =>
      status === 'pending' && treasuryIds.includes(toTreasuryId) && createdByUserId !== userId,
  );

interface TransferActionLook {
  title: string;
  text: string;
  button: string;
  whileBusy: string;
  icon: IconName;
  /** Red without one. */
  tone?: 'warning';
  /** The money goes back where it came from. */
  isIrreversible?: true;
}

export const TRANSFER_ACTIONS: Record<TransferAction, TransferActionLook> = {
  validate: {
    title: 'Valider la réception du transfert',
    text: 'Confirmez la réception des fonds — le solde de la caisse destination sera crédité.',
    button: 'Confirmer',
    whileBusy: 'Validation…',
    icon: 'tick',
  },
  reject: {
    title: 'Refuser le transfert',
    text: 'Les fonds seront recrédités sur la caisse source. Cette action est irréversible.',
    button: 'Refuser',
    whileBusy: 'Refus…',
    icon: 'refusal',
    tone: 'warning',
    isIrreversible: true,
  },
  cancel: {
    title: 'Annuler le transfert',
    text: 'Les fonds seront recrédités sur votre caisse. Cette action est irréversible.',
    button: 'Confirmer',
    whileBusy: 'Annulation…',
    icon: 'refusal',
    tone: 'warning',
    isIrreversible: true,
  },
};

/** Why the decision cannot be taken now. `destination`: unknown where the user may not use it. */
export const decisionRefusal = (action: TransferAction, destination: Treasury | undefined): string | undefined =>
  action === 'validate' && destination && !isTrue(destination.isOpen)
    ? 'La caisse destination est fermée — demandez sa réouverture avant de valider la réception.'
    : undefined;

/** Open treasuries other than the source. The present destination is among them in any case. */
export function redirectTargets(treasuries: readonly Treasury[], transfer: TreasuryTransfer): Treasury[] {
  const open = treasuries.filter(({ id, isOpen }) => isTrue(isOpen) && id !== transfer.fromTreasuryId);
  const isListed = open.some(({ id }) => id === transfer.toTreasuryId);
  return isListed ? open : [...treasuries.filter(({ id }) => id === transfer.toTreasuryId), ...open];
}
