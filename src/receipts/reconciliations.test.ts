import { beforeEach, describe, expect, test } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { attempt, receipt } from '../../tests/support/receipts';
import { installPlatform } from '../link/platform';
import type { ArrondiReste, OfflinePayment, ReconciliationAttempt } from './offlinePayment';
import { getOfflinePayment } from './receiptChanges';
import { writeOfflinePayments } from './receiptList';
import {
  abortReconciliation,
  ajouterRapprochementRetrouve,
  completeReconciliation,
  completeReconciliationPartial,
  crediterReste,
  envoiDeRapprochement,
  setReconciliationEnvoi,
  setReconciliationRepere,
  setReconciliationTreasury,
  startReconciliation,
} from './reconciliations';
import {
  annulerArrondiReste,
  classerReste,
  completeArrondiReste,
  noteResteCompte,
  noterEnvoiArrondiReste,
  startArrondiReste,
} from './remainderRecords';

const NOW = '2027-01-04T08:00:00.000Z';

beforeEach(() => installPlatform(createPhone().platform));

/** A receipt of 100 with this account, in the phone's list. */
function keep(fields: Partial<OfflinePayment> = {}): void {
  writeOfflinePayments([receipt('A', { amount: 100, ...fields })]);
}
const kept = () => getOfflinePayment('A')!;
const lastAttempt = () => kept().reconciliations.at(-1)!;

describe('an attempt', () => {
  test.each<[string, number, boolean, object]>([
    ['all that is left', 60, false, { ok: true }],
    ['a cent more', 60.01, false, { ok: true }],
    ['two cents more', 60.02, false, { ok: false, raison: 'reliquat', reliquat: 60 }],
    ['less', 10, false, { ok: true }],
    ['less, though it is to settle all', 59.98, true, { ok: false, raison: 'reliquat', reliquat: 60 }],
    ['a cent less, and it is to settle all', 59.99, true, { ok: true }],
  ])('starts with %s', (_, nuAmount, solde, outcome) => {
    keep({ reconciledAmount: 40 });
    expect(startReconciliation('A', attempt('A-1', { nuAmount, embAmount: 0 }), { solde })).toEqual(outcome);
  });

  test('starts alone', () => {
    const start = () => startReconciliation('A', attempt('A-2'));
    expect(start()).toEqual({ ok: false, raison: 'introuvable', reliquat: 0 });
    keep({ reconciliations: [attempt('A-1')] });
    expect(start()).toMatchObject({ raison: 'enCours', reliquat: 100 });
    keep({ arrondiReste: { status: 'sending' } as ArrondiReste });
    expect(start()).toMatchObject({ raison: 'arrondiReste' });
  });

  test('keeps what was sent of it, and when', () => {
    keep({ reconciliations: [attempt('A-1', { isRounding: true, roundNu: 5 })] });
    // Of an older version: all that it has may have left as it started.
    expect(envoiDeRapprochement(lastAttempt(), 'round')).toBe(lastAttempt().reconciledAt);
    expect(setReconciliationEnvoi('A', 'A-1', 'product', NOW)).toBe(true);
    expect(setReconciliationEnvoi('A', 'A-1', 'round')).toBe(true);
    expect(lastAttempt().envois).toEqual({ product: NOW, packaging: lastAttempt().reconciledAt });
    expect(setReconciliationTreasury('A', 'A-1', 'T1')).toBe(true);
    expect(setReconciliationRepere('A', 'A-1', ['P1', 2, 'P1'])).toBe(true);
    expect(setReconciliationRepere('A', 'A-1', ['P3'])).toBe(false);
    expect(lastAttempt()).toMatchObject({ treasuryId: 'T1', repere: ['P1', '2'] });
  });

  const credited = (credite: number) => ({ ok: true, credite, depasse: 0 });
  const complete = () => completeReconciliation('A', 'A-1');
  const completePartly = () => completeReconciliationPartial('A', 'A-1', 30, 0);
  const abort = () => abortReconciliation('A', 'A-1');
  const find = (nu: boolean, emb: boolean) => () => crediterReste('A', 'A-1', nu, emb);

  /** An attempt of 30 + 20 on a receipt of 100 of which 40 are settled; then what the receipt has settled. */
  test.each<{
    name: string;
    before: Partial<ReconciliationAttempt>;
    act: () => unknown;
    answer: unknown;
    settled: number;
    after?: Partial<ReconciliationAttempt>;
  }>([
    {
      name: 'is completed',
      before: { repere: ['P1'] },
      act: complete,
      answer: true,
      settled: 90,
      after: { status: 'done', repere: undefined },
    },
    { name: 'is completed again', before: { status: 'done' }, act: complete, answer: true, settled: 40 },
    { name: 'is completed too late', before: { status: 'aborted' }, act: complete, answer: false, settled: 40 },
    {
      name: 'is recorded in part',
      before: { isRounding: true, roundEmb: 5 },
      act: completePartly,
      answer: true,
      settled: 70,
      after: { status: 'done', embAmount: 0, resteEmb: 20, isRounding: false, roundEmb: 0 },
    },
    {
      name: 'is recorded in part, as an older version had half noted',
      act: completePartly,
      answer: true,
      before: { embAmount: 0, resteEmb: 20 },
      settled: 70,
      after: { status: 'done', resteEmb: 20 },
    },
    {
      name: 'is abandoned',
      before: { repere: ['P1'] },
      act: abort,
      answer: true,
      settled: 40,
      after: { status: 'aborted', abandonneeLe: NOW, repere: undefined },
    },
    { name: 'is abandoned too late', before: { status: 'done' }, act: abort, answer: false, settled: 40 },
    {
      name: 'was abandoned, and its goods are found',
      act: find(true, false),
      answer: credited(30),
      before: { status: 'aborted', abandonneeLe: NOW },
      settled: 70,
      after: { status: 'done', nuAmount: 30, embAmount: 0, resteEmb: 20, abandonneeLe: NOW },
    },
    {
      name: 'was recorded in part, and the rest is found',
      act: find(true, true),
      answer: credited(20),
      before: { status: 'done', embAmount: 0, resteEmb: 20 },
      settled: 60,
      after: { nuAmount: 30, embAmount: 20, resteEmb: undefined },
    },
    {
      name: 'has nothing left to find',
      act: find(true, true),
      answer: credited(0),
      before: { status: 'done' },
      settled: 40,
    },
    {
      name: 'is still under way when it is found',
      act: find(true, true),
      answer: { ...credited(0), ok: false },
      before: {},
      settled: 40,
    },
  ])('$name', ({ before, act, answer, settled, after }) => {
    keep({ reconciledAmount: 40, reconciliations: [attempt('A-1', before)] });
    expect(act()).toEqual(answer);
    expect(kept()).toMatchObject({ reconciledAmount: settled, status: 'pending' });
    expect(lastAttempt()).toEqual({ ...lastAttempt(), ...(after ?? attempt('A-1', before)) });
  });

  test('found at the server computer is counted once, and tells how much is too much', () => {
    const rounding: ArrondiReste = { id: 'R', montant: 10, treasuryId: 'T1', status: 'sending', commenceLe: NOW };
    const found = attempt('A-9', { nuAmount: 20, embAmount: 0 });
    for (const [arrondiReste, depasse] of [[undefined, 10] as const, [rounding, 20] as const]) {
      keep({ reconciledAmount: 90, arrondiReste });
      expect(ajouterRapprochementRetrouve('A', found)).toEqual({ ok: true, credite: 20, depasse });
      expect(ajouterRapprochementRetrouve('A', found)).toMatchObject({ credite: 0, connue: true });
      expect(kept()).toMatchObject({ reconciledAmount: 110, status: 'reconciled' });
      expect(lastAttempt()).toMatchObject({ status: 'done', retrouveeAuServeur: true, reconciledAt: NOW });
    }
  });
});

describe('a small remainder', () => {
  const reserve = (montant: number, threshold = 250, treasuryId = 'T1') =>
    startArrondiReste('A', { id: 'R', montant, treasuryId }, threshold);

  test('is reserved, sent and credited once', () => {
    keep({ reconciledAmount: 40 });
    expect(reserve(60)).toEqual({ ok: true });
    expect(noterEnvoiArrondiReste('A', 'R', NOW)).toBe(true);
    expect(reserve(60, 0, 'T2')).toEqual({ ok: true });
    expect(kept().arrondiReste).toMatchObject({ treasuryId: 'T2', envoiLe: NOW, status: 'sending' });
    expect(reserve(50)).toEqual({ ok: false, raison: 'pasUnPetitReste' });
    for (let times = 0; times < 2; times++) expect(completeArrondiReste('A', 'R', 'T4')).toBe(true);
    expect(kept()).toMatchObject({ reconciledAmount: 100, status: 'reconciled', arrondiReste: { treasuryId: 'T4' } });
    expect(annulerArrondiReste('A', 'R')).toBe(false);
    expect(annulerArrondiReste('A', 'other')).toBe(true);
    expect(kept().arrondiReste?.envoiLe).toBeUndefined();
    expect(noteResteCompte('A', { montant: 60 })).toBe(false);
  });

  test.each<[string, Partial<OfflinePayment>, number, string]>([
    ['at the threshold', { reconciledAmount: 40 }, 60, 'pasUnPetitReste'],
    ['of a receipt that nothing is settled of', {}, 250, 'pasUnPetitReste'],
    ['while an attempt is under way', { reconciledAmount: 40, reconciliations: [attempt('A-1')] }, 250, 'enCours'],
  ])('is none %s', (_, fields, threshold, raison) => {
    keep(fields);
    expect(reserve(100 - (fields.reconciledAmount ?? 0), threshold)).toEqual({ ok: false, raison });
  });

  test('that was counted at a closing is classified once', () => {
    keep({ reconciledAmount: 40 });
    reserve(60);
    expect(noteResteCompte('A', { montant: 60, caisse: 'Caisse 4' })).toBe(true);
    expect(kept()).toMatchObject({ reconciledAmount: 40, resteCompte: { montant: 60, caisse: 'Caisse 4', vuLe: NOW } });
    expect(kept().arrondiReste).toBeUndefined();
    expect(classerReste('A', { montant: 60.006 })).toBe(false);
    for (let times = 0; times < 2; times++) expect(classerReste('A', { montant: 60, journalId: 'J1' })).toBe(true);
    expect(kept()).toMatchObject({ reconciledAmount: 100, status: 'reconciled', resteClasse: { journalId: 'J1' } });
  });
});
