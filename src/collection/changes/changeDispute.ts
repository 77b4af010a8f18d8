import { oublierEcriture } from '../../journal/marker';
import { AGE_MAX_ENVOI_SIMPLE, sendVerified } from '../../journal/sendVerified';
import type { Press } from '../../journal/useGuardedSend';
import { isLive, type SettlementSlip } from '../../slips/slipRecord';
import { customerOf, type HistoryWrite, historyWith, isOnSlip, patchSlip } from './slipChange';

export type DisputeMode = 'set' | 'resolve';

/** The marker's kind. */
export const disputeKind = (mode: DisputeMode): HistoryWrite => `litige-${mode}`;

/** `slip`: as it is now. Fails with the sentence to show. */
export async function changeDispute(
  press: Press,
  slip: SettlementSlip,
  mode: DisputeMode,
  reason: string,
): Promise<void> {
  const isDone = ({ status, litigeReason }: SettlementSlip) =>
    mode === 'set' ? status === 'litige' && (litigeReason ?? '') === reason : status !== 'litige';
  const kind = disputeKind(mode);
  // Also after an earlier send whose answer was lost: it is settled, or the next dispute would go out under its key.
  if (isDone(slip)) return oublierEcriture(kind, slip.id);
  if (mode === 'set' && !isLive(slip)) {
    throw new Error('Ce bordereau est archivé, fusionné ou annulé : il ne peut plus être mis en litige.');
  }

  await sendVerified(press, kind, slip.id, {
    content: { reason },
    before: slip.updatedAt ?? null,
    maxAgeMs: AGE_MAX_ENVOI_SIMPLE,
    isDone: () => isOnSlip(slip.id, isDone),
    send: (key, { date }) => patchSlip(slip.id, { ...changes(slip, mode, reason, date), updatedAt: date }, key),
    neverReceived:
      'Le serveur n’a pas reçu cette demande : le bordereau est inchangé. Vous pouvez réessayer — rien ne sera enregistré deux fois.',
  });
}

function changes(slip: SettlementSlip, mode: DisputeMode, reason: string, time: string) {
  const customer = customerOf(slip);
  if (mode === 'resolve') return { status: 'validated', litigeReason: null, ...customer };
  return {
    status: 'litige',
    litigeReason: reason,
    ...customer,
    ...historyWith(slip, {
      date: time.slice(0, 10),
      changedAt: time,
      reason: 'litige',
      previousStatus: slip.status || 'unknown',
      note: reason,
    }),
  };
}
