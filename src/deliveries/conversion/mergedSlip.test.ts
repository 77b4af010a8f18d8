import { beforeEach, expect, test, vi } from 'vitest';
import { answers, asked, forgetReads } from '../../../tests/support/reads';
import { slipAfterMerges } from './mergedSlip';

vi.mock('../../link/apiRequest', () => import('../../../tests/support/reads'));
beforeEach(forgetReads);

test.each([
  ['one that was not merged', ['1'], '1', 1],
  ['merged twice', ['1', '2', '3'], '3', 3],
  ['merged six times, which is further than anybody looks', ['1', '2', '3', '4', '5', '6', '7'], '6', 6],
  ['two that were merged into each other', ['1', '2', '1'], '2', 2],
])('the slip of an invoice: %s', async (_, merges, found, reads) => {
  for (const [index, id] of merges.entries()) {
    const mergedIntoId = merges[index + 1];
    const path = `/settlement_slips/${id}`;
    if (!answers.has(path)) answers.set(path, { id, status: mergedIntoId ? 'merged' : 'validated', mergedIntoId });
  }
  expect([await slipAfterMerges('1'), asked.length]).toEqual([found, reads]);
});
