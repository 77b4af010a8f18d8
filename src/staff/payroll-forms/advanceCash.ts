/* What has left a treasury for an advance. */
import { isTravelling, lireEcriture } from '../../journal/marker';
import type { RepereCompte } from '../../journal/verifierEnregistrement';
import { roundToCent } from '../../kit/cents';
import { queryCollection } from '../../kit/reads/reads';
import { repereMouvementDocument } from '../../treasury/earlierEntries';
import type { TreasuryMovement } from '../../treasury/treasuryRecord';
import { readLive } from '../payroll/payrollReads';
import { type SalaryAdvance, sumOf } from '../payroll/payrollRecords';
import { type CashMove, unreadable } from './entryWrite';

export const ADVANCE_CHANGE = 'avance-modif';

export const isPaidOut = ({ status, treasuryId }: Pick<SalaryAdvance, 'status' | 'treasuryId'>): boolean =>
  status === 'approved' && Boolean(treasuryId);

export const readAdvance = (id: string) => readLive<SalaryAdvance>('salary_advances', id);

/**
 * As it is stored, or as its money says: that may have left for an advance which does not know it, when a change was given up
 * half-way.
 */
export async function readAsPaid(id: string): Promise<SalaryAdvance | null> {
  const stored = await readAdvance(id);
  if (!stored || stored.status === 'deducted' || isPaidOut(stored)) return stored;
  return { ...stored, ...(await readMoneyOut(id)) };
}

/** What has left a treasury for an advance, under its id, and has not come back: as the advance should say it. */
async function readMoneyOut(documentId: string): Promise<Partial<SalaryAdvance> | undefined> {
  const moves = await queryCollection<TreasuryMovement>('treasury_movements', { where: { documentId } });
  const outOf = (treasuryId: string) => {
    const own = moves.filter((move) => move.treasuryId === treasuryId);
    const sumOfType = (type: TreasuryMovement['type']) =>
      sumOf(
        own.filter((move) => move.type === type),
        'amount',
      );
    return roundToCent(sumOfType('out') - sumOfType('in'));
  };
  const left = moves.find(({ treasuryId }) => outOf(treasuryId) > 0);
  return left && { status: 'approved', treasuryId: left.treasuryId, amount: outOf(left.treasuryId) };
}

/** Before an advance is deleted. Fails when nobody can tell, or while its money may be on its way. */
export async function isMoneyOut(id: string): Promise<boolean> {
  const change = lireEcriture(ADVANCE_CHANGE, id);
  const out = change && isTravelling(change) ? null : await readMoneyOut(id).catch(() => null);
  if (out === null) throw unreadable(ADVANCE_CHANGE, id);
  return out !== undefined;
}

export async function countMoves(
  id: string,
  { type, amount }: Pick<CashMove, 'type' | 'amount'>,
): Promise<RepereCompte> {
  const count = await repereMouvementDocument(id, type, amount);
  if (!count) throw unreadable(ADVANCE_CHANGE, id);
  return count;
}
