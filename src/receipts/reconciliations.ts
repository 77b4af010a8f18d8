import { roundToCent, toNumber } from '../kit/cents';
import { platform } from '../link/platform';
import {
  ATTEMPT_PARTS,
  type AttemptPart,
  creditReceipt,
  hasSendingReconciliation,
  type OfflinePayment,
  partsDeTentative,
  type ReconciliationAttempt,
  resteARapprocher,
  signedRemainder,
} from './offlinePayment';
import { changeReceipt, getOfflinePayment } from './receiptChanges';

/*
 * The account of the attempts to settle a receipt on slips. Each step is noted in the receipt before its request leaves
 * and after its answer, so that whoever finds an interrupted attempt knows what may have been paid. Operations on one
 * attempt answer false when it is not in the state for them, or when the phone could not write.
 */

// ---------- Sending ----------

export type NewAttempt = Omit<ReconciliationAttempt, 'status'>;

export type StartOutcome =
  | { ok: true }
  | { ok: false; raison: 'introuvable' | 'enCours' | 'arrondiReste' | 'reliquat' | 'stockage'; reliquat: number };

/** `solde`: the attempt has to settle all that is left of the receipt. */
export function startReconciliation(receiptId: string, attempt: NewAttempt, { solde = false } = {}): StartOutcome {
  const raison = changeReceipt(receiptId, (receipt) => {
    if (hasSendingReconciliation(receipt)) return 'enCours';
    if (receipt.arrondiReste?.status === 'sending') return 'arrondiReste';
    const excess = roundToCent(attempt.nuAmount + attempt.embAmount - resteARapprocher(receipt));
    if (excess > TOLERANCE || (solde && excess < -TOLERANCE)) return 'reliquat';
    const sending: ReconciliationAttempt = { ...attempt, status: 'sending', envois: attempt.envois ?? {} };
    return { ...receipt, reconciliations: [...receipt.reconciliations, sending] };
  });
  if (raison === 'ok') return { ok: true };
  const receipt = getOfflinePayment(receiptId);
  return { ok: false, raison, reliquat: receipt ? resteARapprocher(receipt) : 0 };
}

const TOLERANCE = 0.01;

export const setReconciliationTreasury = (receiptId: string, sessionId: string, treasuryId: string): boolean =>
  changeAttempt(receiptId, sessionId, (attempt) => {
    if (attempt.status !== 'sending') return 'refuse';
    return attempt.treasuryId === treasuryId ? 'ok' : { ...attempt, treasuryId };
  });

/** The payments that the slip held just before the first send: noted once. */
export const setReconciliationRepere = (receiptId: string, sessionId: string, ids: readonly unknown[]): boolean =>
  changeAttempt(receiptId, sessionId, (attempt) => {
    if (attempt.status !== 'sending' || attempt.repere) return 'refuse';
    return { ...attempt, repere: [...new Set(ids.map(String))] };
  });

/** When the part was last sent. An attempt without markers may have sent all its parts as it started. */
export function envoiDeRapprochement(attempt: ReconciliationAttempt, part: AttemptPart): string | undefined {
  if (attempt.envois) return attempt.envois[part];
  return partsDeTentative(attempt).includes(part) ? attempt.reconciledAt : undefined;
}

/** Before a part is sent; without a time, or with the one before, when it surely did not arrive. */
export const setReconciliationEnvoi = (receiptId: string, sessionId: string, part: AttemptPart, time?: string) =>
  changeAttempt(receiptId, sessionId, (attempt) => {
    const markers = ATTEMPT_PARTS.map((each) => [each, envoiDeRapprochement(attempt, each)]);
    return { ...attempt, envois: { ...Object.fromEntries(markers), [part]: time } };
  });

// ---------- Ending ----------

/** All its parts are at the server computer. May be repeated. */
export const completeReconciliation = (receiptId: string, sessionId: string): boolean =>
  changeAttempt(receiptId, sessionId, (attempt) => {
    if (attempt.status === 'done') return 'ok';
    return attempt.status === 'sending' ? complete(attempt) : 'refuse';
  });

/** Only so much of it is there. The rest is looked for again later; a rounding that did not go through whole is dropped. */
export const completeReconciliationPartial = (
  receiptId: string,
  sessionId: string,
  nuSent: number,
  embSent: number,
): boolean =>
  changeAttempt(receiptId, sessionId, (attempt) => {
    if (attempt.status !== 'sending') return 'refuse';
    const nuAmount = notBelowZero(nuSent);
    const embAmount = notBelowZero(embSent);
    return complete({
      ...attempt,
      ...NO_ROUNDING,
      nuAmount,
      embAmount,
      resteNu: leftover(toNumber(attempt.resteNu) + notBelowZero(attempt.nuAmount - nuAmount)),
      resteEmb: leftover(toNumber(attempt.resteEmb) + notBelowZero(attempt.embAmount - embAmount)),
    });
  });

/** Nothing of it is at the server computer: its amount can go elsewhere. May be repeated. */
export const abortReconciliation = (receiptId: string, sessionId: string): boolean =>
  changeAttempt(receiptId, sessionId, (attempt) => {
    if (attempt.status === 'aborted') return 'ok';
    if (attempt.status === 'done') return 'refuse';
    return { ...attempt, status: 'aborted', abandonneeLe: nowIso(), repere: undefined };
  });

// ---------- What the server computer was found to hold ----------

export interface CreditOutcome {
  ok: boolean;
  /** What the receipt was credited now. */
  credite: number;
  /** How much more than its amount is settled by it. */
  depasse: number;
  /** The attempt was known already. */
  connue?: true;
}

const NOT_CREDITED: CreditOutcome = { ok: false, credite: 0, depasse: 0 };
const NOTHING_TO_CREDIT: CreditOutcome = { ok: true, credite: 0, depasse: 0 };

/** Credits the parts of an abandoned attempt, or the leftovers of a completed one, that have arrived after all. */
export function crediterReste(
  receiptId: string,
  sessionId: string,
  creditNu: boolean,
  creditEmb: boolean,
): CreditOutcome {
  return credit(receiptId, (receipt) => {
    const attempt = receipt.reconciliations.find((each) => each.sessionId === sessionId);
    if (!attempt || attempt.status === 'sending') return NOT_CREDITED;
    const isAborted = attempt.status === 'aborted';
    // What is not counted yet: all of an abandoned attempt.
    const nu = roundToCent(toNumber(isAborted ? attempt.nuAmount : attempt.resteNu));
    const emb = roundToCent(toNumber(isAborted ? attempt.embAmount : attempt.resteEmb));
    const credite = roundToCent((creditNu ? nu : 0) + (creditEmb ? emb : 0));
    if (credite <= 0) return NOTHING_TO_CREDIT;
    const counted = isAborted ? { ...attempt, ...NO_ROUNDING, nuAmount: 0, embAmount: 0 } : attempt;
    const credited: ReconciliationAttempt = {
      ...counted,
      status: 'done',
      nuAmount: roundToCent(counted.nuAmount + (creditNu ? nu : 0)),
      embAmount: roundToCent(counted.embAmount + (creditEmb ? emb : 0)),
      resteNu: creditNu ? undefined : leftover(nu),
      resteEmb: creditEmb ? undefined : leftover(emb),
    };
    return { credite, changed: withAttempt(receipt, credited) };
  });
}

type FoundAttempt = Pick<
  ReconciliationAttempt,
  'sessionId' | 'slipId' | 'slipNumber' | 'nuAmount' | 'embAmount' | 'treasuryId'
>;

/** Adds an attempt that the server computer has recorded and this phone has lost. */
export function ajouterRapprochementRetrouve(receiptId: string, found: FoundAttempt): CreditOutcome {
  return credit(receiptId, (receipt) => {
    const isKnown = receipt.reconciliations.some(({ sessionId }) => sessionId === found.sessionId);
    if (isKnown) return { ...NOTHING_TO_CREDIT, connue: true };
    const nuAmount = notBelowZero(found.nuAmount);
    const embAmount = notBelowZero(found.embAmount);
    const credite = roundToCent(nuAmount + embAmount);
    if (credite <= 0) return NOTHING_TO_CREDIT;
    const { sessionId, slipId, slipNumber, treasuryId } = found;
    const attempt: ReconciliationAttempt = {
      sessionId,
      slipId,
      slipNumber,
      nuAmount,
      embAmount,
      treasuryId,
      reconciledAt: nowIso(),
      status: 'done',
      retrouveeAuServeur: true,
    };
    return { credite, changed: { ...receipt, reconciliations: [...receipt.reconciliations, attempt] } };
  });
}

/** `remaining`: what is left of the receipt after a credit. A rounding that is under way had counted on it. */
function depasseArrondiReste({ arrondiReste }: OfflinePayment, remaining: number): number {
  const rounding = arrondiReste?.status === 'sending' ? roundToCent(arrondiReste.montant) : 0;
  return Math.max(0, roundToCent(rounding - remaining));
}

// ---------- Steps of the operations ----------

export const nowIso = () => new Date(platform.now()).toISOString();

const NO_ROUNDING = { roundNu: 0, roundEmb: 0, isRounding: false } as const;

const notBelowZero = (amount: number) => roundToCent(Math.max(0, toNumber(amount)));

const leftover = (amount: number) => (roundToCent(amount) > 0 ? roundToCent(amount) : undefined);

const complete = (attempt: ReconciliationAttempt): ReconciliationAttempt => ({
  ...attempt,
  status: 'done',
  repere: undefined,
});

const withAttempt = (receipt: OfflinePayment, changed: ReconciliationAttempt): OfflinePayment => ({
  ...receipt,
  reconciliations: receipt.reconciliations.map((each) => (each.sessionId === changed.sessionId ? changed : each)),
});

/** Changes one attempt, and credits its receipt when that completes it. */
function changeAttempt(
  receiptId: string,
  sessionId: string,
  change: (attempt: ReconciliationAttempt) => ReconciliationAttempt | 'ok' | 'refuse',
): boolean {
  const outcome = changeReceipt(receiptId, (receipt) => {
    const attempt = receipt.reconciliations.find((each) => each.sessionId === sessionId);
    const changed = attempt ? change(attempt) : 'refuse';
    if (typeof changed === 'string') return changed;
    const next = withAttempt(receipt, changed);
    const isCompleted = attempt?.status === 'sending' && changed.status === 'done';
    return isCompleted ? creditReceipt(next, changed.nuAmount + changed.embAmount) : next;
  });
  return outcome === 'ok';
}

/** Writes a receipt that is credited, unless `find` gives the outcome at once. */
function credit(
  receiptId: string,
  find: (receipt: OfflinePayment) => CreditOutcome | { credite: number; changed: OfflinePayment },
): CreditOutcome {
  let answer = NOT_CREDITED;
  const outcome = changeReceipt(receiptId, (receipt) => {
    const found = find(receipt);
    if (!('changed' in found)) {
      answer = found;
      return 'unchanged';
    }
    const credited = creditReceipt(found.changed, found.credite);
    answer = { ok: true, credite: found.credite, depasse: depasseArrondiReste(receipt, signedRemainder(credited)) };
    return credited;
  });
  return outcome === 'ok' || outcome === 'unchanged' ? answer : NOT_CREDITED;
}
