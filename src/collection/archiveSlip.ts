import { nombre } from '../kit/centimes';
import { vibrer } from '../kit/gestes';
import { jourUtc } from '../kit/jours';
import { cheminDe } from '../kit/lectures';
import { drapeau } from '../kit/valeurs';
import { apiRequest } from '../link/apiRequest';
import { plateforme } from '../link/plateforme';
import { numeroConnexion } from '../link/session';
import { msgSessionExpiree } from '../link/textesServeur';
import {
  normaliserBordereau,
  type RecoveryDateEntry,
  recordsOf,
  type ServerSlip,
  type SettlementSlip,
  type SlipDocument,
} from '../slips/slipRecord';
import type { SlipFlow } from './slipFlow';

/** Archives a slip for good when the user agrees, and says whether that was done. */
export async function archiveSlip(slip: SettlementSlip, { confirmer, occuper }: SlipFlow): Promise<boolean> {
  const confirmed = await confirmer({
    title: 'Archiver le bordereau ?',
    message: `Le bordereau ${slip.number || slip.id} sera retiré des bordereaux en cours et visible uniquement dans l'onglet Archivés. Cette action est définitive.`,
    confirmLabel: 'Archiver',
    cancelLabel: 'Annuler',
  });
  if (!confirmed) return false;

  occuper('Archivage en cours…');
  const failure = await writeArchived(slip).catch((error: Error) => error);
  occuper();
  vibrer(failure ? 100 : 60);
  if (!failure) return true;
  await confirmer({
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
  const path = cheminDe('settlement_slips', id);
  const connexion = numeroConnexion();
  const slip = await readSlip(path);
  // Another user may have signed in while the answer travelled: nothing is archived in his name.
  if (numeroConnexion() !== connexion) throw new Error(msgSessionExpiree);
  if (!slip) throw new Error(`Bordereau ${number || id} introuvable sur le serveur`);
  const refusal = refusArchivage(slip);
  if (refusal) throw new Error(refusal);

  await apiRequest(path, { method: 'PATCH', body: archived(slip, new Date(plateforme.maintenant())) });
  const after = await readSlip(path);
  if (after?.status !== 'archived') {
    throw new Error(`L'archivage n'a pas été persisté (statut courant: ${after?.status ?? null})`);
  }
}

async function readSlip(path: string): Promise<SettlementSlip | undefined> {
  const slip = await apiRequest<ServerSlip | null>(path);
  return slip?.id ? normaliserBordereau(slip) : undefined;
}

function refusArchivage({ status, documents }: SettlementSlip): string | undefined {
  if (status === 'archived') return 'Ce bordereau est déjà archivé.';
  if (status === 'merged' || status === 'cancelled') {
    return `Impossible d'archiver un bordereau au statut "${status}".`;
  }
  const balance = Math.round(documents.reduce((sum, document) => sum + signedTotal(document), 0));
  if (balance <= 0) return undefined;
  return `Solde non nul sur le serveur: ${balance.toLocaleString()} — impossible d'archiver. Tirez vers le bas pour rafraîchir.`;
}

function signedTotal({ type, amount, isRefund }: SlipDocument): number {
  if (type === 'invoice') return nombre(amount);
  if (type === 'creditNote') return -nombre(amount);
  if (type === 'payment') return drapeau(isRefund) ? nombre(amount) : -nombre(amount);
  return 0;
}

/** The fields that archive a slip at this moment. */
function archived(slip: SettlementSlip, now: Date) {
  const [document] = recordsOf<SlipDocument>(slip.documents);
  const time = now.toISOString();
  const entry: RecoveryDateEntry = {
    date: jourUtc(now),
    changedAt: time,
    reason: 'archived-mobile',
    previousStatus: slip.status || 'unknown',
  };
  return {
    status: 'archived',
    clientId: slip.clientId || document?.clientId || '',
    clientName: slip.clientName || document?.clientName || '',
    recoveryDateHistory: [...(slip.recoveryDateHistory ?? []), entry],
    archivedAt: time,
    updatedAt: time,
  };
}
