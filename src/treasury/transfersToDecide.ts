import type { TreasuryTransfer } from './treasuryRecord';

/** The transfers that wait at one of these treasuries for the user. Somebody else has to confirm his own. */
export const transfersToDecide = (
  transfers: readonly TreasuryTransfer[],
  treasuryIds: readonly string[],
  userId: string | undefined,
): TreasuryTransfer[] =>
  transfers.filter(
    ({ status, toTreasuryId, createdByUserId }) =>
      status === 'pending' && treasuryIds.includes(toTreasuryId) && createdByUserId !== userId,
  );
