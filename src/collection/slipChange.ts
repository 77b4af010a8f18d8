import { recordPath } from '../kit/reads';
import { recordsOf } from '../kit/recordValues';
import { apiRequest } from '../link/apiRequest';
import {
  normalizeSlip,
  type RecoveryDateEntry,
  type ServerSlip,
  type SettlementSlip,
  type SlipDocument,
} from '../slips/slipRecord';

/** What the changes of a slip's own record have in common: they rest on the slip as it is now at the server computer. */

/** Nothing when the server computer answers without a slip. The lines of its invoices may be missing: see `readWholeSlip`. */
export async function readSlip(id: string): Promise<SettlementSlip | undefined> {
  const slip = await apiRequest<ServerSlip | null>(recordPath('settlement_slips', id));
  return slip?.id ? normalizeSlip(slip) : undefined;
}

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
