import { beforeEach, expect, test, vi } from 'vitest';
import { answers, forgetReads, unreachable } from '../../tests/support/reads';
import { paiementsDeSession, verdictRapprochement } from './recordedReconciliations';

vi.mock('../link/apiRequest', () => import('../../tests/support/reads'));
beforeEach(forgetReads);

const record = { id: 'x', deletedAt: null };

test.each([
  [{ nuAmount: 500 }, ['product'], 'enregistree'],
  [{ nuAmount: 500, embAmount: 100 }, ['product'], 'partielle'],
  [{ nuAmount: 500, embAmount: 100 }, [], 'absente'],
  [{}, ['product'], 'absente'],
  [{ nuAmount: 500, isRounding: true, roundEmb: -3 }, ['product', 'round'], 'enregistree'],
  [{ nuAmount: 500, isRounding: true, roundNu: 0 }, ['product'], 'enregistree'],
  [{ nuAmount: 500, embAmount: 100 }, ['product', 'unreachable'], 'inconnue'],
] as const)('the reconciliation %j of which %j is there', async (amounts, there, verdict) => {
  const has = (part: string) => (there as readonly string[]).includes(part);
  if (has('product')) answers.set('/payments/S-1_product', record);
  if (has('unreachable')) answers.set('/payments/S-1_packaging', unreachable);
  answers.set('/settlement_slips/A', { documents: has('round') ? [{ id: 'S-1_round_emb' }] : [] });
  const attempt = { sessionId: 'S-1', slipId: 'A', nuAmount: 0, embAmount: 0, ...amounts };
  expect(await verdictRapprochement(attempt)).toEqual({
    verdict,
    nuEnregistre: has('product') && attempt.nuAmount > 0,
    embEnregistre: false,
    arrondiEnregistre: has('round'),
    incertain: has('unreachable'),
  });
});

test('the payments of a reconciliation are found by their ids', async () => {
  const kept = { id: 'OFP_1-a_product', amount: 500.004, settlementSlipId: 'A', treasuryId: 'T1' };
  answers.set('/payments/query', [
    kept,
    { id: 'OFP_1-b_packaging', amount: '20' },
    { ...kept, deletedAt: '2027-01-04' },
    { ...kept, amount: 0.004 },
    { ...kept, id: 'OFP_1-a_round' },
    { ...kept, id: 'OFP_10-a_product' },
  ]);
  expect(await paiementsDeSession('OFP_1')).toEqual([
    { id: kept.id, sessionId: 'OFP_1-a', part: 'product', montant: 500, slipId: 'A', treasuryId: 'T1' },
    { id: 'OFP_1-b_packaging', sessionId: 'OFP_1-b', part: 'packaging', montant: 20, slipId: '' },
  ]);
  answers.set('/payments/query', {});
  expect(await paiementsDeSession('OFP_1')).toBeNull();
});
