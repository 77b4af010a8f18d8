import { useOneAction } from '../journal/useOneAction';
import { deleteRecord } from '../kit/controleSuppression';
import { formatAriary } from '../kit/formats';
import { isTrue } from '../kit/reads/recordValues';
import type { Confirm, ConfirmOptions } from '../kit/sheets/ConfirmProvider';
import { nouvelUuid } from '../link/keys';
import { type CaisseReferences, MSG_VERIFICATION_RESEAU, referencesCaisse } from './earlierEntries';
import type { Treasury } from './treasuryRecord';
import { resetTreasuriesCache } from './useTreasuries';

/** Deletes one cash box at a time. `deleting`: its id. */
export function useTreasuryDeletion(onDeleted: () => unknown) {
  const { busyId, run, confirm } = useOneAction();
  const remove = (treasury: Treasury) =>
    run(treasury.id, async () => {
      if (await deleteTreasury(treasury, confirm)) onDeleted();
    });
  return { deleting: busyId, remove };
}

/** Deletes a cash box that was never used, and tells why another one cannot go. True when it is gone. */
async function deleteTreasury(treasury: Treasury, confirm: Confirm): Promise<boolean> {
  const tell = async (reason: Pick<ConfirmOptions, 'title' | 'message' | 'deniesAll'>) => {
    await confirm({ ...reason, confirmLabel: 'OK', hideCancel: true });
    return false;
  };
  const references = await referencesCaisse(treasury.id);
  if (!references) {
    return tell({ title: 'Vérification impossible', message: MSG_VERIFICATION_RESEAU, deniesAll: true });
  }
  const reasons = reasonsToKeep(treasury, references);
  if (reasons.length > 0) {
    const message = `Cette caisse ne peut pas être supprimée : ${reasons.join(', ')}.`;
    return tell({ title: 'Suppression impossible', message });
  }
  const isSure = await confirm({
    title: 'Supprimer la caisse ?',
    message: `${treasury.name} sera définitivement supprimée.`,
    confirmLabel: 'Supprimer',
    danger: true,
  });
  if (!isSure) return false;
  await deleteRecord('treasuries', treasury.id, nouvelUuid());
  resetTreasuriesCache();
  return true;
}

function reasonsToKeep({ balance, isOpen }: Treasury, { movements, transfers, receipts }: CaisseReferences): string[] {
  const reasons: [applies: boolean, reason: string][] = [
    [Boolean(balance), `solde non nul (${formatAriary(balance)})`],
    [movements, 'mouvements'],
    [transfers, 'transferts'],
    [receipts, 'reçus de clôture'],
    [isTrue(isOpen), "caisse ouverte (clôturer d'abord)"],
  ];
  return reasons.flatMap(([applies, reason]) => (applies ? reason : []));
}
