import { readStored } from '../../journal/verifierEnregistrement';

const MERGES_MAX = 5;

/**
 * The slip that holds an invoice today: slips are merged into others, and those again. A slip that cannot be read, or leads
 * back to one that was seen, ends the search.
 */
export async function slipAfterMerges(firstId: string): Promise<string> {
  const seen = [firstId];
  for (let id = firstId; ; ) {
    const slip = await readStored('settlement_slips', id).catch(() => null);
    const next = slip?.status === 'merged' ? slip.mergedIntoId : undefined;
    if (typeof next !== 'string' || !next || seen.includes(next) || seen.length > MERGES_MAX) return id;
    seen.push(next);
    id = next;
  }
}
