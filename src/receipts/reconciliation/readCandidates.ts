import { roundToCent, toNumber } from '../../kit/cents';
import { parseList, recordsOf } from '../../kit/reads/recordValues';
import { apiRequest } from '../../link/apiRequest';
import type { ServerSlip } from '../../slips/slipRecord';
import { hasBalances, withBalances } from '../../slips/slipsStore';
import { loadSplitRuleSince } from '../../slips/splitRuleSetting';
import { type CandidateSlip, candidateSlips } from './reconciliationFigures';

/** Reads which slips of the customer a receipt can pay, the oldest first. */
export async function readCandidates(clientId: string): Promise<CandidateSlip[]> {
  const answer = await apiRequest('/settlementSlips/list');
  if (!Array.isArray(answer)) throw new Error();
  const own = recordsOf<ServerSlip>(answer).filter((slip) => slip.clientId === clientId);
  // A slip that comes without documents tells nothing more than the balances that it has.
  const isIncomplete = (slip: ServerSlip) => !hasBalances(slip) && parseList(slip.documents).length > 0;
  if (!own.some(isIncomplete)) return candidateSlips(own, clientId);
  const rule = await loadSplitRuleSince();
  const since = rule.ok ? rule.value : null;
  return candidateSlips(
    own.map((slip) => (isIncomplete(slip) ? withBalances(slip, since) : slip)),
    clientId,
  );
}

export const hasSameBalances = (a: CandidateSlip, b: CandidateSlip): boolean =>
  [
    [a.nuBalance, b.nuBalance],
    [a.embBalance, b.embBalance],
  ].every(([one, other]) => roundToCent(Math.abs(toNumber(one) - toNumber(other))) <= 0.01);
