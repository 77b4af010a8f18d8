import { formatAriaryCentimes as money } from '../../kit/formats';
import { derniereLecture } from '../../kit/reads/derniereLecture';
import { createScreenState } from '../../kit/screenState';
import { messageOf } from '../../link/errors';
import { etatLiaison } from '../../link/wifi/etatWifi';
import type { SlipPart } from '../../slips/slipParts';
import {
  getSendingReconciliation,
  newReconciliationSessionId,
  type OfflinePayment,
  type ReconciliationAttempt,
  resteARapprocher,
  tropPercuEncaissement,
} from '../offlinePayment';
import { getOfflinePayment } from '../receiptChanges';
import { copieDurableRefusee, waitForTakeOver } from '../receiptsCopy';
import {
  abandoned,
  endOf,
  messagesRetrouvees,
  type ReconciliationResult,
  recorded,
  sayFailedResume,
  sayFailedSend,
  sayNotNoted,
  sayNotStarted,
  sayOverpaid,
  sayReconciled,
  sayResumed,
} from '../reconciliationReports';
import { type NewAttempt, nowIso, type StartOutcome, startReconciliation } from '../reconciliations';
import { confirmerTentative, retrouverTentativesAbandonnees, verifierAvantEnvoi } from '../recovery';
import { completeAttempt, deciderAbandon, NothingResumed, type TreasuryChoice } from '../resumeReconciliation';
import {
  envoyerTentative,
  findAttempt,
  marquerEnvoiEnCours,
  newProgress,
  type ProgressionEnvoi,
  TentativeRegleeAilleurs,
} from '../sendReconciliation';
import { MSG_ENCAISSEMENTS_ILLISIBLES, StockageNonSur } from '../storageFailures';
import { hasSameBalances, readCandidates } from './readCandidates';
import { type CandidateSlip, enterPart, firstAmounts, type TypedAmounts } from './reconciliationFigures';
import type { ReconciliationForm } from './reconciliationForm';

export interface ReconciliationState {
  /** The customer's open slips, the oldest first; null until they are read. */
  slips: readonly CandidateSlip[] | null;
  slipsError: string | null;
  choice: { slip: CandidateSlip; typed: TypedAmounts } | null;
  /** What became of the receipt here: the sheet shows nothing else any more. */
  result: ReconciliationResult | null;
  /** The attempt that this sheet has shown or begun. Where something else settles it, its end is shown. */
  watched: string | undefined;
  failedResumes: number;
  /** A resume has no treasury for what is missing. */
  needsTreasury: boolean;
}

/** One press of a button, whose outcome can come long after its time limit. */
export interface Turn {
  /** The sheet still shows, in the same opening, and nobody has pressed since. */
  isCurrent(): boolean;
  /** What went before takes as long as the server computer needs to tell. */
  startLimit(): void;
}

export const MSG_OFFLINE_RESUME = 'Connexion requise pour reprendre';
export const MSG_OFFLINE_ABANDON =
  'Connexion nécessaire pour vérifier au serveur si ce paiement est déjà enregistré : l’abandon est refusé tant que le serveur ne répond pas. Réessayez avec une connexion stable.';

/**
 * One opening of the sheet that settles a receipt. The presses fail with the sentence to show; `onDone`: the receipts may
 * have changed.
 */
export function openReconciliation(receipt: OfflinePayment, onDone: () => void) {
  const { id: receiptId, clientId } = receipt;
  const screen = createScreenState<ReconciliationState>({
    slips: null,
    slipsError: null,
    choice: null,
    result: null,
    watched: firstWatched(receipt)?.sessionId,
    failedResumes: 0,
    needsTreasury: false,
  });
  const { change } = screen;
  const forgetChoice = () => change({ choice: null });

  // ---------- The slip ----------

  const reads = derniereLecture();
  const choose = (slip: CandidateSlip) => {
    const stored = getOfflinePayment(receiptId) ?? receipt;
    change({ choice: { slip, typed: firstAmounts(stored, slip) } });
  };
  /** Also brings the chosen slip up to date. Null when the slips cannot be read. */
  const readSlips = async (): Promise<readonly CandidateSlip[] | null> => {
    const number = reads.demarrer();
    change({ slipsError: null });
    try {
      const slips = await readCandidates(clientId);
      if (!reads.estLaDerniere(number)) return slips;
      const { choice } = screen.read();
      change({ slips, slipsError: null });
      const fresh = choice && slips.find(({ id }) => id === choice.slip.id);
      if (choice && !fresh) forgetChoice();
      else if (fresh && !hasSameBalances(fresh, choice.slip)) choose(fresh);
      return slips;
    } catch (error) {
      const slipsError = messageOf(error) || 'Erreur de chargement des bordereaux';
      if (reads.estLaDerniere(number)) change({ slipsError });
      return null;
    }
  };
  /** Others may have paid the slip since it was shown. */
  const checkSlip = async (shown: CandidateSlip): Promise<void> => {
    const slips = await readSlips();
    if (!slips) {
      throw new Error(
        'Le bordereau n’a pas pu être relu au serveur juste avant l’envoi : rien n’est envoyé. Réessayez avec une connexion stable.',
      );
    }
    const slip = slips.find(({ id }) => id === shown.id);
    if (!slip) {
      throw new Error(
        `Ce bordereau vient de changer (solde relu au serveur : ${money(0)}) : rien n’est envoyé. Revenez au choix du bordereau pour repartir du solde à jour.`,
      );
    }
    if (!hasSameBalances(slip, shown)) {
      const { nuBalance = 0, embBalance = 0 } = slip;
      throw new Error(
        `Ce bordereau vient de changer (solde relu au serveur : ${money(nuBalance + embBalance)}) : rien n’est envoyé. La feuille affiche le solde à jour : vérifiez-le, puis recommencez.`,
      );
    }
  };

  // ---------- Sending ----------

  /** Sends, and finds out what became of it where the answer does not tell. */
  const deliver = async (attempt: NewAttempt, progress: ProgressionEnvoi, send: () => Promise<boolean>) => {
    const { sessionId } = attempt;
    const release = marquerEnvoiEnCours(sessionId);
    try {
      return await send();
    } catch (error) {
      if (error instanceof TentativeRegleeAilleurs || error instanceof NothingResumed) throw error;
      const stored = findAttempt(receiptId, sessionId);
      if (stored && (await confirmerTentative(receiptId, stored)).confirmee) return true;
      const now = findAttempt(receiptId, sessionId);
      if (progress.partie && now && now.status !== 'sending') throw new TentativeRegleeAilleurs(now, progress);
      throw error;
    } finally {
      release();
    }
  };

  /** Something else has ended the attempt during its send. */
  const settledElsewhere = async (
    { sessionId, slipNumber }: NewAttempt,
    { tentative, partsParties, montantParti }: TentativeRegleeAilleurs,
  ): Promise<ReconciliationResult> => {
    if (partsParties) {
      const found = await retrouverTentativesAbandonnees(receiptId);
      const { status, resteNu = 0, resteEmb = 0 } = findAttempt(receiptId, sessionId) ?? { ...tentative };
      const isWhole = status === 'done' && resteNu <= 0 && resteEmb <= 0;
      if (found.retrouvees.length > 0 || !isWhole) {
        // It has been told now.
        change({ watched: undefined });
        throw new Error(
          found.retrouvees.length > 0
            ? messagesRetrouvees(found).join('\n')
            : `Ce rapprochement a été abandonné ailleurs pendant son envoi, alors que ${money(montantParti)} (bordereau ${slipNumber}) étaient déjà partis au serveur : ils n’ont pas pu y être vérifiés. Prévenez le responsable — ce montant est peut-être enregistré deux fois au serveur ; rien n’est corrigé automatiquement.`,
        );
      }
    }
    const end = endOf(findAttempt(receiptId, sessionId) ?? tentative);
    if (!end) throw new Error(MSG_ENCAISSEMENTS_ILLISIBLES);
    return end;
  };

  const refuseStart = (refusal: Extract<StartOutcome, { ok: false }>): never => {
    if (refusal.raison === 'arrondiReste' || refusal.raison === 'reliquat') forgetChoice();
    throw new Error(sayNotStarted(refusal));
  };

  /** Runs a press, and shows its result unless the user has gone on. Its failure is the sentence to show. */
  const press = async (turn: Turn, offline: string, run: () => Promise<ReconciliationResult | null>) => {
    if (!etatLiaison().enLigne) throw new Error(offline);
    try {
      // Before that, an attempt may be known to the copy of the receipts only.
      if (!(await waitForTakeOver())) throw new StockageNonSur(copieDurableRefusee());
      const result = await run();
      if (result && turn.isCurrent()) change({ result });
    } finally {
      onDone();
    }
  };

  return {
    ...screen,
    readSlips,
    choose,
    /** Another slip is wanted: the list, read anew where the last read of it failed. */
    changeSlip(): void {
      forgetChoice();
      if (screen.read().slipsError !== null) void readSlips();
    },
    enter(part: SlipPart, typed: number | '', form: ReconciliationForm): void {
      const { choice } = screen.read();
      if (choice) change({ choice: { ...choice, typed: enterPart(part, typed, form) } });
    },

    /** Puts what the form says on the chosen slip. */
    reconcile: ({ settlement, paid }: ReconciliationForm, treasuryId: string, turn: Turn) =>
      press(turn, 'Connexion requise pour rapprocher', async () => {
        const { choice } = screen.read();
        if (!choice) return null;
        const { slip } = choice;
        const objection = await verifierAvantEnvoi(receiptId);
        if (objection?.isChanged) forgetChoice();
        if (objection) throw new Error(objection.texte);
        if (turn.isCurrent()) await checkSlip(slip);
        if (!turn.isCurrent()) return null;
        turn.startLimit();

        const attempt: NewAttempt = {
          sessionId: newReconciliationSessionId(receiptId),
          slipId: slip.id,
          slipNumber: slip.number || slip.id,
          ...(settlement
            ? { ...amountsOf(settlement), isRounding: true }
            : { nuAmount: paid.product, embAmount: paid.packaging }),
          reconciledAt: nowIso(),
          treasuryId,
        };
        const started = startReconciliation(receiptId, attempt, { solde: settlement !== null });
        if (!started.ok) return refuseStart(started);
        change({ watched: attempt.sessionId });
        const progress = newProgress();
        try {
          const send = () => envoyerTentative(receiptId, attempt, { treasuryId, progress });
          const isNoted = await deliver(attempt, progress, send);
          const rest = resteARapprocher(getOfflinePayment(receiptId) ?? receipt);
          return recorded(isNoted ? sayReconciled(attempt, rest) : sayNotNoted(attempt));
        } catch (error) {
          if (error instanceof TentativeRegleeAilleurs) return settledElsewhere(attempt, error);
          throw new Error(sayFailedSend(error, progress.partie));
        }
      }),

    /** Sends what is missing of the interrupted attempt. */
    resume: (treasuries: TreasuryChoice, turn: Turn) =>
      press(turn, MSG_OFFLINE_RESUME, async () => {
        const stored = getOfflinePayment(receiptId);
        const attempt = stored && getSendingReconciliation(stored);
        // Something else has ended it: the sheet shows that as soon as the receipt is read again.
        if (!attempt) return null;
        const progress = newProgress();
        try {
          const send = () => completeAttempt(stored, attempt, treasuries, progress);
          const isNoted = await deliver(attempt, progress, send);
          return recorded(
            isNoted
              ? sayResumed(attempt)
              : 'Paiements enregistrés au serveur — la resynchronisation locale reste à reprendre (stockage local plein ?).',
          );
        } catch (error) {
          if (error instanceof TentativeRegleeAilleurs) return settledElsewhere(attempt, error);
          const needsTreasury = error instanceof NothingResumed && error.needsTreasury;
          const { failedResumes, needsTreasury: before } = screen.read();
          change({ failedResumes: failedResumes + 1, needsTreasury: before || needsTreasury });
          throw error instanceof NothingResumed ? error : new Error(sayFailedResume(error));
        }
      }),

    /** Gives the interrupted attempt up, when nothing of it is recorded nor can be. */
    abandon: (turn: Turn) =>
      press(turn, MSG_OFFLINE_ABANDON, async () => {
        const stored = getOfflinePayment(receiptId);
        const attempt = stored && getSendingReconciliation(stored);
        if (!attempt) return null;
        const outcome = await deciderAbandon(receiptId, attempt.sessionId);
        switch (outcome.issue) {
          case 'refusee':
            throw new Error(outcome.message);
          case 'reglee': {
            const end = endOf(outcome.tentative);
            if (!end) throw new Error(MSG_ENCAISSEMENTS_ILLISIBLES);
            return end;
          }
          case 'abandonnee':
            return abandoned(outcome.message);
          default:
            return recorded(outcome.message);
        }
      }),
  };
}

/** The attempt that the sheet opens with; of a settled receipt the one that settled it. */
function firstWatched(receipt: OfflinePayment): ReconciliationAttempt | undefined {
  const sending = getSendingReconciliation(receipt);
  if (sending || resteARapprocher(receipt) > 0) return sending ?? undefined;
  return [...receipt.reconciliations].reverse().find(({ status }) => status === 'done');
}

/** What the sheet has to say of a receipt of which more is settled than was received. */
export const overpaidAlert = (receipt: OfflinePayment): string | undefined =>
  tropPercuEncaissement(receipt) > 0 ? sayOverpaid(tropPercuEncaissement(receipt)) : undefined;

const amountsOf = ({ nuAmount, embAmount, roundNu, roundEmb }: NonNullable<ReconciliationForm['settlement']>) => ({
  nuAmount,
  embAmount,
  roundNu,
  roundEmb,
});
