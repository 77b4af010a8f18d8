import { isTravelling, lireEcriture } from '../../journal/marker';
import { MSG_VERIFICATION_IMPOSSIBLE, NothingSent } from '../../journal/record';
import type { Press } from '../../journal/useGuardedSend';
import type { WritingSheet } from '../../journal/useSheetWrite';
import { findOut, type ResultatVerification } from '../../journal/verifierEnregistrement';
import { recordPath } from '../../kit/reads/reads';
import { recordsOf } from '../../kit/reads/recordValues';
import { apiRequest } from '../../link/apiRequest';
import {
  normalizeSlip,
  type RecoveryDateEntry,
  type ServerSlip,
  type SettlementSlip,
  type SlipDocument,
} from '../../slips/slipRecord';

/** What the changes of a slip's own record have in common: they rest on the slip as it is now at the server computer. */

export interface SlipChangeSheetProps extends WritingSheet {
  slip: SettlementSlip;
}

/** Nothing when the server computer answers without a slip. The lines of its invoices may be missing: see `readWholeSlip`. */
export async function readSlip(id: string): Promise<SettlementSlip | undefined> {
  const slip = await apiRequest<ServerSlip | null>(recordPath('settlement_slips', id));
  return slip?.id ? normalizeSlip(slip) : undefined;
}

/** The markers of the writes that replace a slip's history whole. */
const HISTORY_WRITES = ['report', 'litige-set', 'litige-resolve'] as const;
export type HistoryWrite = (typeof HISTORY_WRITES)[number];

/** The same for a write of its history: what others have added must be in it, or would be lost. */
export async function readSlipToChange(id: string, kind: HistoryWrite): Promise<SettlementSlip> {
  const isOnItsWay = (other: HistoryWrite) => {
    const marker = lireEcriture(other, id);
    return other !== kind && marker !== null && isTravelling(marker);
  };
  // Of two that are under way, the last to arrive would erase the other.
  if (HISTORY_WRITES.some(isOnItsWay)) throw new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
  const slip = await readSlip(id);
  if (!slip) throw new Error('Bordereau introuvable sur le serveur');
  return slip;
}

/** Makes the change on the slip as it is now. Gives false when its press was given up meanwhile. */
export async function changeSlip(
  { isLatest, isOpen }: Press,
  id: string,
  kind: HistoryWrite,
  change: (slip: SettlementSlip) => Promise<void>,
): Promise<boolean> {
  const slip = await readSlipToChange(id, kind);
  // The time limit has freed the button meanwhile: another press may have written something else.
  if (!isLatest() || !isOpen()) return false;
  await change(slip);
  return true;
}

/** After a lost answer: whether the slip shows the change. */
export const isOnSlip = (id: string, isDone: (slip: SettlementSlip) => boolean): Promise<ResultatVerification> =>
  findOut(async () => {
    const slip = await readSlip(id);
    return slip ? isDone(slip) : null;
  });

/** `key`: of a write that must not be taken twice. */
export const patchSlip = (id: string, body: object, key?: string) =>
  apiRequest(recordPath('settlement_slips', id), { method: 'PATCH', body, idempotencyKey: key });

/** Some slips name their customer only in their documents. */
export function customerOf(slip: SettlementSlip) {
  const [document] = recordsOf<SlipDocument>(slip.documents);
  return {
    clientId: slip.clientId || document?.clientId || '',
    clientName: slip.clientName || document?.clientName || '',
  };
}

/** The server computer replaces the history whole. */
export const historyWith = ({ recoveryDateHistory }: SettlementSlip, entry: RecoveryDateEntry) => ({
  recoveryDateHistory: [...(recoveryDateHistory ?? []), entry],
});
