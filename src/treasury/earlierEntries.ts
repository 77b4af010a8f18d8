/* What became of a cash entry, an opening, a closing or a transfer whose answer was lost. Null: cannot tell. */

import {
  findOut,
  hasOneMore,
  isRecord,
  post,
  type RepereCompte,
  type ResultatVerification,
  readStored,
  takeCount,
} from '../journal/verifierEnregistrement';
import { sameAmount, toNumber } from '../kit/cents';
import { isTrue } from '../kit/reads/recordValues';

// ---------- Movements and transfers: one more than before the send ----------

interface CountOptions {
  description?: string;
  /** The count before the send, as the write marker kept it. */
  repere: unknown;
}

export const repereMouvementCaisse = (treasuryId: string, type: string, amount: number, description?: string) =>
  takeCount('treasury_movements', { treasuryId, type, amount, description });

export const mouvementCaisseEnregistre = (
  treasuryId: string,
  type: string,
  amount: number,
  { description, repere }: CountOptions,
) => hasOneMore('treasury_movements', { treasuryId, type, amount, description }, repere);

export const repereTransfert = (from: string, to: string, amount: number, description?: string) =>
  takeCount('treasury_transfers', transferLike(from, to, amount, description));

export const transfertEnregistre = (from: string, to: string, amount: number, { description, repere }: CountOptions) =>
  hasOneMore('treasury_transfers', transferLike(from, to, amount, description), repere);

const transferLike = (fromTreasuryId: string, toTreasuryId: string, amount: number, description?: string) => ({
  fromTreasuryId,
  toTreasuryId,
  amount,
  description: description?.trim() || undefined,
});

// ---------- Movements that pay a document ----------

export const mouvementDeDocumentExiste = (documentId: string): Promise<ResultatVerification> =>
  findOut(async () => {
    const movements = await post('/treasury_movements/query', { where: { documentId }, limit: 1 });
    return Array.isArray(movements) && movements.length > 0;
  });

export const repereMouvementDocument = (
  documentId: string,
  type: string,
  amount: number,
): Promise<RepereCompte | null> => takeCount('treasury_movements', { documentId, type, amount });

export const mouvementDocumentEnregistre = (documentId: string, type: string, amount: number, before: unknown) =>
  hasOneMore('treasury_movements', { documentId, type, amount }, before);

// ---------- Openings, closings and decisions: the record is no longer as it was ----------

/** "other": somebody else was faster, with another amount or decision. */
export type ChangeFinding = ResultatVerification | 'other';

const changedSince =
  (isOpened: boolean, time: 'openedAt' | 'closedAt', balance: 'initialBalance' | 'finalBalance') =>
  (treasuryId: string, before?: unknown, amount?: number): Promise<ChangeFinding> =>
    findOut<ChangeFinding>(async () => {
      const treasury = await readStored('treasuries', treasuryId);
      if (!treasury || isTrue(treasury.isOpen) !== isOpened || (treasury[time] ?? null) === (before ?? null))
        return false;
      const stored = treasury[balance];
      return stored == null || amount === undefined || sameAmount(toNumber(stored), amount) || 'other';
    });

/** `before`: the `openedAt` noted before the send; `amount`: with which it was to be opened. */
export const caisseOuverteDepuis = changedSince(true, 'openedAt', 'initialBalance');
/** The same with the `closedAt`, and what was counted. */
export const caisseFermeeDepuis = changedSince(false, 'closedAt', 'finalBalance');

const STATUS_AFTER = { validate: 'validated', reject: 'rejected', cancel: 'cancelled' } as const;

export const decisionTransfertAppliquee = (
  transferId: string,
  action: keyof typeof STATUS_AFTER,
): Promise<ChangeFinding> =>
  findOut<ChangeFinding>(
    async () => {
      const { status } = (await readStored('treasury_transfers', transferId)) ?? {};
      return status === STATUS_AFTER[action] || (status !== 'pending' && 'other');
    },
    () => false,
  );

// ---------- Before a cash box is deleted ----------

export const MSG_VERIFICATION_RESEAU =
  "Vérification impossible (réseau) : rien n'a été supprimé. Réessayez avec une connexion stable.";

/** What still names the cash box. */
export interface CaisseReferences {
  movements: boolean;
  transfers: boolean;
  receipts: boolean;
}

export const referencesCaisse = (treasuryId: string): Promise<CaisseReferences | null> =>
  findOut(async () => {
    const answer = await post('/_operations/check-references', { entity: 'treasury', id: treasuryId });
    if (!isRecord(answer)) return null;
    const { movements, transfers, receipts } = answer;
    const isComplete = [movements, transfers, receipts].every((reference) => typeof reference === 'boolean');
    return isComplete ? ({ movements, transfers, receipts } as CaisseReferences) : null;
  });
