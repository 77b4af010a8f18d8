/* The day on which the money of a slip is to be collected, as somebody chose it. */
import { lireEcriture, oublierEcriture } from '../../journal/marker';
import { AGE_MAX_ENVOI_SIMPLE, sendVerified } from '../../journal/sendVerified';
import type { Press } from '../../journal/useGuardedSend';
import { utcDay, utcMidnight } from '../../kit/days';
import type { SettlementSlip } from '../../slips/slipRecord';
import { type HistoryWrite, historyWith, isOnSlip, patchSlip } from './slipChange';

type DueDay = Pick<SettlementSlip, 'rescheduledRecoveryDate' | 'recoveryDate'>;

export const chosenDueDate = ({ rescheduledRecoveryDate, recoveryDate }: DueDay): string =>
  rescheduledRecoveryDate || recoveryDate || '';

/** The day in UTC; nothing for a date that is missing or cannot be read. */
export function utcDayOf(date: string): string {
  const instant = new Date(date);
  return Number.isNaN(instant.getTime()) ? '' : utcDay(instant);
}

/** A real day, and not before today. */
export const canBeDue = (day: string, today: string): boolean => !Number.isNaN(utcMidnight(day)) && day >= today;

export interface NewDay {
  /** "2027-01-04" */
  date: string;
  note: string | null;
}

/** The marker's kind. */
export const RESCHEDULE = 'report' satisfies HistoryWrite;

/** `slip`: as it is now, or its new history would lack what others have added. */
export async function rescheduleSlip(press: Press, slip: SettlementSlip, { date, note }: NewDay): Promise<void> {
  const isDue = ({ rescheduledRecoveryDate }: SettlementSlip) => rescheduledRecoveryDate?.slice(0, 10) === date;
  const sentAt = lireEcriture(RESCHEDULE, slip.id)?.date;
  const landed = slip.recoveryDateHistory?.find(({ reason, changedAt }) => reason === 'report' && changedAt === sentAt);
  if (landed) {
    oublierEcriture(RESCHEDULE, slip.id);
    if (isDue(slip) && landed.date === date && (landed.note ?? null) === note) return;
  }

  await sendVerified(press, RESCHEDULE, slip.id, {
    content: { date, note },
    maxAgeMs: AGE_MAX_ENVOI_SIMPLE,
    isDone: () => isOnSlip(slip.id, isDue),
    send: (key, { date: changedAt }) =>
      patchSlip(
        slip.id,
        {
          rescheduledRecoveryDate: date,
          ...historyWith(slip, {
            date,
            changedAt,
            reason: 'report',
            previousDate: utcDayOf(chosenDueDate(slip)) || null,
            note,
          }),
          updatedAt: changedAt,
        },
        key,
      ),
    neverReceived:
      'Le serveur n’a pas reçu cette demande : la date du bordereau est inchangée. Vous pouvez réessayer — rien ne sera enregistré deux fois.',
  });
}
