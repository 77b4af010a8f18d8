/* What has left a treasury for an advance. */
import { isTravelling, lireEcriture, type MarqueEcriture } from '../../journal/marker';
import { MSG_STEP_UNVERIFIABLE } from '../../journal/recordSteps';
import { roundToCent, toNumber } from '../../kit/cents';
import { queryCollection } from '../../kit/reads/reads';
import type { TreasuryMovement } from '../../treasury/treasuryRecord';
import { readLive } from '../payroll/payrollReads';
import type { SalaryAdvance } from '../payroll/payrollRecords';
import { unreadable } from './entryWrite';

export const ADVANCE = 'avance';
export const ADVANCE_CHANGE = 'avance-modif';

export const advanceId = ({ id }: Pick<MarqueEcriture, 'id'>): string => `ADV${id}`;

export interface PaidAdvance extends SalaryAdvance {
  /** What has left a treasury and has not come back, whatever the record says: a write may have stopped half-way. */
  out?: { treasuryId: string; amount: number };
}

export const isPaidOut = ({ status, treasuryId, out }: Partial<PaidAdvance>): boolean =>
  out !== undefined || (status === 'approved' && Boolean(treasuryId));

/** As it stands now. Fails while the money of a new one may be on its way. */
export async function readAdvance(id: string): Promise<PaidAdvance | null> {
  const stored = await readLive<SalaryAdvance>('salary_advances', id);
  return stored && { ...stored, out: await readMoneyOut(stored) };
}

async function readMoneyOut(advance: SalaryAdvance): Promise<PaidAdvance['out']> {
  const { id, employeeId, treasuryId } = advance;
  const first = lireEcriture(ADVANCE, employeeId);
  if (first && advanceId(first) === id && isTravelling(first)) throw new Error(MSG_STEP_UNVERIFIABLE);
  const moves = await queryCollection<TreasuryMovement>('treasury_movements', { where: { documentId: id } });
  const outOf = (treasury: string) => {
    const own = moves.filter((move) => move.treasuryId === treasury);
    return roundToCent(own.reduce((sum, { type, amount }) => sum + toNumber(amount) * (type === 'out' ? 1 : -1), 0));
  };
  const left = moves.find((move) => outOf(move.treasuryId) > 0);
  if (left) return { treasuryId: left.treasuryId, amount: outOf(left.treasuryId) };
  // The office may pay out under other ids than those by which this phone knows an advance: it counts as paid once approved.
  const isFromPhone = /^ADV[0-9a-f]{20}$/.test(id);
  return !isFromPhone && isPaidOut(advance) ? { treasuryId: treasuryId!, amount: toNumber(advance.amount) } : undefined;
}

/** Before an advance is deleted. Fails when nobody can tell, or while its money may be on its way. */
export async function isMoneyOut(id: string): Promise<boolean> {
  const change = lireEcriture(ADVANCE_CHANGE, id);
  const now = change && isTravelling(change) ? undefined : await readAdvance(id).catch(() => undefined);
  if (now === undefined) throw unreadable(ADVANCE_CHANGE, id);
  return now?.out !== undefined;
}
