import { utcDay } from '../kit/days';
import { vibrate } from '../kit/gestures';
import { isTrue } from '../kit/reads/recordValues';
import { platform } from '../link/platform';
import { msgSessionExpired } from '../link/serverTexts';
import { signInNumber } from '../link/session';
import { readWholeSlip } from '../slips/readWholeSlip';
import type { SettlementSlip, SlipDocument } from '../slips/slipRecord';
import { customerOf, historyWith, patchSlip, readSlip } from './changes/slipChange';
import type { SlipFlow } from './slipFlow';
import { totalOnSlip } from './totalOnSlip';

/** Archives a slip for good when the user agrees, and says whether that was done. */
export async function archiveSlip(slip: SettlementSlip, { confirm, setBusy }: SlipFlow): Promise<boolean> {
  const confirmed = await confirm({
    title: 'Archiver le bordereau ?',
    message: `Le bordereau ${slip.number || slip.id} sera retiré des bordereaux en cours et visible uniquement dans l'onglet Archivés. Cette action est définitive.`,
    confirmLabel: 'Archiver',
    cancelLabel: 'Annuler',
  });
  if (!confirmed) return false;

  setBusy('Archivage en cours…');
  const failure = await writeArchived(slip).catch((error: Error) => error);
  setBusy();
  vibrate(failure ? 100 : 60);
  if (!failure) return true;
  await confirm({
    title: 'Archivage impossible',
    message: failure.message || 'Une erreur est survenue.',
    confirmLabel: 'OK',
    hideCancel: true,
  });
  return false;
}

/**
 * Looks first at what the slip has become at the server computer. Fails with the sentence to show; after a lost answer
 * the next try finds the slip archived, or writes the same again.
 */
async function writeArchived({ id, number }: SettlementSlip): Promise<void> {
  const signIn = signInNumber();
  const { slip, unreadableLines } = await readWholeSlip(id);
  // Another user may have signed in while the answer travelled: nothing is archived in his name.
  if (signInNumber() !== signIn) throw new Error(msgSessionExpired);
  if (!slip) throw new Error(`Bordereau ${number || id} introuvable sur le serveur`);
  if (unreadableLines) throw unreadableLines;
  const refusal = archiveRefusal(slip);
  if (refusal) throw new Error(refusal);

  await patchSlip(id, archived(slip, new Date(platform.now())));
  // It was answered: that nobody can look takes nothing back.
  const after = await readSlip(id).catch(() => ({ status: 'archived' }));
  if (after?.status !== 'archived') {
    throw new Error(`L'archivage n'a pas été persisté (statut courant: ${after?.status ?? null})`);
  }
}

function archiveRefusal({ status, documents }: SettlementSlip): string | undefined {
  if (status === 'archived') return 'Ce bordereau est déjà archivé.';
  if (status === 'merged' || status === 'cancelled') {
    return `Impossible d'archiver un bordereau au statut "${status}".`;
  }
  const balance = Math.round(documents.reduce((sum, document) => sum + signedTotal(document), 0));
  if (balance <= 0) return undefined;
  return `Solde non nul sur le serveur: ${balance.toLocaleString()} — impossible d'archiver. Tirez vers le bas pour rafraîchir.`;
}

function signedTotal(document: SlipDocument): number {
  const total = totalOnSlip(document);
  if (document.type === 'invoice') return total;
  if (document.type === 'creditNote') return -total;
  if (document.type === 'payment') return isTrue(document.isRefund) ? total : -total;
  return 0;
}

/** The fields that archive a slip at this moment. */
function archived(slip: SettlementSlip, now: Date) {
  const time = now.toISOString();
  return {
    status: 'archived',
    ...customerOf(slip),
    ...historyWith(slip, {
      date: utcDay(now),
      changedAt: time,
      reason: 'archived-mobile',
      previousStatus: slip.status || 'unknown',
    }),
    archivedAt: time,
    updatedAt: time,
  };
}
