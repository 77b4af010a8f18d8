import { roundToCent, toNumber } from '../kit/cents';
import { formatAriaryCentimes as money } from '../kit/formats';
import { isTrue } from '../kit/reads/recordValues';
import { isMissing } from '../link/errors';
import { platform } from '../link/platform';
import { currentUser } from '../link/session';
import { readWholeSlip, type WholeSlip } from '../slips/readWholeSlip';
import { soldesBordereau } from '../slips/slipBalances';
import type { SettlementSlip, SlipDocument } from '../slips/slipRecord';
import { loadSplitRuleSince } from '../slips/splitRuleSetting';
import type { Treasury } from '../treasury/treasuryRecord';
import { caissesUtilisables, choisirCaisseParDefaut } from '../treasury/usableTreasuries';
import { LATE_ARRIVAL_MS, minutesToArrive } from './lateSends';
import { type AttemptPart, type OfflinePayment, partsDeTentative, type ReconciliationAttempt } from './offlinePayment';
import { MSG_TENTATIVE_ABANDONNEE } from './reconciliationReports';
import {
  abortReconciliation,
  completeReconciliation,
  completeReconciliationPartial,
  envoiDeRapprochement,
  nowIso,
  setReconciliationEnvoi,
  setReconciliationTreasury,
} from './reconciliations';
import { partEnregistree, verdictRapprochement } from './recordedReconciliations';
import { verifierTentative } from './recovery';
import {
  envoiEnCours,
  envoyerTentative,
  findAttempt,
  keepUser,
  type ProgressionEnvoi,
  recordIdOf,
} from './sendReconciliation';

/* The two ways out of an attempt that was interrupted: its missing parts are sent, or it is given up. */

// ---------- Resume ----------

/** Why nothing was sent. */
export class NothingResumed extends Error {
  /** `needsTreasury`: the user has to choose one first. */
  constructor(
    message: string,
    readonly needsTreasury = false,
  ) {
    super(message);
  }
}

const MSG_NO_ANSWER =
  'Le serveur n’a pas répondu à la vérification : rien n’a été envoyé. Réessayez avec une connexion stable.';

/** The treasuries as the sheet shows them. */
export interface TreasuryChoice {
  chosenId: string;
  accessible: readonly Treasury[];
  /** Null when they cannot be read. */
  refresh: () => Promise<Treasury[] | null>;
}

/**
 * Sends what the server computer does not hold of an attempt. True once the receipt says that it is settled, false when
 * the phone could not note that.
 */
export async function completeAttempt(
  receipt: OfflinePayment,
  attempt: ReconciliationAttempt,
  choice: TreasuryChoice,
  progress: ProgressionEnvoi,
): Promise<boolean> {
  const checkUser = keepUser();
  const found = await verifierTentative(attempt);
  if (found.verdict === 'enregistree') return completeReconciliation(receipt.id, attempt.sessionId);
  if (found.incertain) throw new NothingResumed(MSG_NO_ANSWER);

  const parts = partsDeTentative(attempt).filter((part) => !partEnregistree(found, part));
  let treasuryId = attempt.treasuryId || choice.chosenId;
  if (parts.some((part) => part !== 'round')) {
    await checkSlip(attempt, parts);
    treasuryId = await treasuryFor(receipt, attempt, choice, money(montantDesParts(attempt, parts)));
    if (treasuryId !== attempt.treasuryId) setReconciliationTreasury(receipt.id, attempt.sessionId, treasuryId);
  }
  checkUser();
  return envoyerTentative(receipt.id, attempt, { treasuryId, progress, parts });
}

const montantDesParts = ({ nuAmount, embAmount }: ReconciliationAttempt, parts: readonly AttemptPart[]) =>
  roundToCent((parts.includes('product') ? nuAmount : 0) + (parts.includes('packaging') ? embAmount : 0));

/** The money of these parts may go on the slip only as long as that is what it was when the attempt began. */
async function checkSlip(attempt: ReconciliationAttempt, parts: readonly AttemptPart[]): Promise<void> {
  const { slipId, slipNumber } = attempt;
  const missing = money(montantDesParts(attempt, parts));
  const { slip, unreadableLines }: WholeSlip = await readWholeSlip(slipId).catch((error) => {
    throw new NothingResumed(
      isMissing(error)
        ? `Le bordereau ${slipNumber} n’existe plus au serveur (supprimé au bureau ?) : les ${missing} qui manquent ne sont pas envoyés. Libérez-les avec « Abandonner cette tentative » : ils redeviennent rapprochables.`
        : MSG_NO_ANSWER,
    );
  });
  if (slip?.status === 'archived' || slip?.status === 'cancelled') {
    throw new NothingResumed(
      `Le bordereau ${slipNumber} est déjà soldé ou annulé : les ${missing} qui manquent ne sont pas envoyés, pour ne jamais payer deux fois. Libérez-les avec « Abandonner cette tentative » : ils redeviennent rapprochables.`,
    );
  }
  if (slip?.status === 'merged') {
    throw new NothingResumed(
      `Le bordereau ${slipNumber} a été fusionné au bureau : les ${missing} qui manquent ne sont pas envoyés. Libérez-les avec « Abandonner cette tentative », puis rapprochez-les sur le bordereau fusionné.`,
    );
  }
  const rule = await loadSplitRuleSince();
  if (!slip || unreadableLines || !rule.ok) throw new NothingResumed(MSG_NO_ANSWER);
  if (bordereauAChange(attempt, parts, slip, rule.value) === 'change') {
    throw new NothingResumed(
      `Le bordereau ${slipNumber} a changé depuis le début de ce rapprochement (paiement ou avoir enregistré au bureau ?) : les ${missing} qui manquent ne sont pas envoyés, pour ne jamais payer deux fois le même argent. Vérifiez avec le bureau, puis libérez-les avec « Abandonner cette tentative » : ils redeviennent rapprochables.`,
    );
  }
}

/** Whether these parts of an attempt no longer fit on the slip, or something else was paid on them since it began. */
export function bordereauAChange(
  attempt: ReconciliationAttempt,
  parts: readonly AttemptPart[],
  slip: SettlementSlip,
  splitRuleSince: number | null,
): 'change' | 'ok' {
  const { sessionId, repere, isRounding, nuAmount, embAmount, roundNu, roundEmb } = attempt;
  const balances = soldesBordereau(slip, splitRuleSince);
  const payments = slip.documents.filter(({ type, isRefund }) => type === 'payment' && !isTrue(isRefund));
  const isOfOthers = ({ id, isRounding }: SlipDocument) =>
    repere !== undefined &&
    !isTrue(isRounding) &&
    !repere.includes(String(id)) &&
    !String(id).startsWith(`${sessionId}_`);
  const money = {
    product: { sum: nuAmount, rounding: roundNu, due: balances.nu },
    packaging: { sum: embAmount, rounding: roundEmb, due: balances.emb },
  };

  const hasChanged = parts.some((part) => {
    if (part === 'round') return false;
    const { sum, rounding, due } = money[part];
    const own = payments.find(({ id }) => id === recordIdOf(attempt, part));
    // A gain was to be paid on top of what is due.
    const gain = isRounding ? Math.max(0, -toNumber(rounding)) : 0;
    const room = due + toNumber(own?.amount) + gain;
    const onPart = payments.filter(({ paymentType }) => (paymentType === 'packaging') === (part === 'packaging'));
    return roundToCent(sum - room) > 0.01 || onPart.some(isOfOthers);
  });
  return hasChanged ? 'change' : 'ok';
}

/** Where the missing money goes: the cash box of the attempt may have been closed since. */
async function treasuryFor(
  { method = 'cash' }: OfflinePayment,
  { treasuryId = '' }: ReconciliationAttempt,
  { chosenId, accessible, refresh }: TreasuryChoice,
  missing: string,
): Promise<string> {
  const usableOf = (treasuries: readonly Treasury[]) => caissesUtilisables(treasuries, method, currentUser()?.id);
  if (usableOf(accessible).some(({ id }) => id === chosenId)) return chosenId;
  const fresh = await refresh();
  if (!fresh) {
    throw new NothingResumed(
      'La liste des caisses n’a pas pu être lue (connexion perdue ou refusée) : rien n’a été envoyé. Réessayez avec une connexion stable.',
      true,
    );
  }
  const id = choisirCaisseParDefaut(usableOf(fresh), treasuryId, method);
  if (id) return id;
  throw new NothingResumed(
    `Il reste ${missing} à envoyer au serveur pour finir ce rapprochement : choisissez une caisse (pour des espèces, ouvrez votre caisse depuis l’onglet « Caisse »), ou libérez ce montant avec « Abandonner cette tentative ».`,
    true,
  );
}

// ---------- Abandon ----------

export type IssueAbandon =
  | { issue: 'refusee' | 'confirmee' | 'partielle' | 'abandonnee'; message: string }
  /** Something else has settled the attempt meanwhile. */
  | { issue: 'reglee'; tentative: ReconciliationAttempt | undefined };

const refused = (message: string): IssueAbandon => ({ issue: 'refusee', message });

const MSG_STILL_SENDING =
  'Un envoi de ce paiement est encore en cours (réponse du serveur attendue) : l’abandon n’est possible qu’à sa fin, pour ne jamais payer deux fois. Réessayez dans un instant.';

/** Gives up an attempt of which nothing is recorded and nothing can still arrive. What is recorded is counted. */
export async function deciderAbandon(receiptId: string, sessionId: string): Promise<IssueAbandon> {
  const read = () => findAttempt(receiptId, sessionId);
  const asked = read();
  if (asked?.status !== 'sending') return { issue: 'reglee', tentative: asked };
  if (envoiEnCours(sessionId)) return refused(MSG_STILL_SENDING);
  const found = await verdictRapprochement(asked);
  if (found.verdict === 'inconnue') {
    return refused(
      'Le serveur n’a pas répondu à la vérification (connexion perdue ou refusée) : l’abandon est refusé, car ce paiement est peut-être déjà enregistré. Réessayez avec une connexion stable.',
    );
  }
  const attempt = read();
  if (attempt?.status !== 'sending') return { issue: 'reglee', tentative: attempt };
  const { nuAmount, embAmount, slipNumber, isRounding } = attempt;

  if (found.verdict === 'enregistree') {
    const message = completeReconciliation(receiptId, sessionId)
      ? `Ce paiement était déjà enregistré au serveur : ${money(nuAmount + embAmount)} rapproché sur ${slipNumber}. L’abandon est refusé — rien n’est compté deux fois.`
      : 'Ce paiement est déjà enregistré au serveur — la resynchronisation locale reste à reprendre (stockage local plein ?). L’abandon est refusé.';
    return { issue: 'confirmee', message };
  }
  if (envoiEnCours(sessionId)) return refused(MSG_STILL_SENDING);

  const missing = partsDeTentative(attempt).filter((part) => !partEnregistree(found, part));
  const now = platform.now();
  for (const part of partsEnvoyeesApres(attempt, missing, now)) {
    // The clock was set back since: the wait begins anew.
    setReconciliationEnvoi(receiptId, sessionId, part, nowIso());
  }
  const minutes = Math.max(
    minutesAvantAbandon(attempt, missing, now),
    minutesToArrive(missing.map((part) => recordIdOf(attempt, part))),
  );
  if (minutes > 0) {
    return refused(
      `Le dernier envoi de ce paiement date de moins de 10 minutes : il peut encore arriver au serveur. Pour ne jamais payer deux fois, l’abandon sera possible dans ${minutes} min.`,
    );
  }

  if (found.verdict === 'absente') {
    return abortReconciliation(receiptId, sessionId)
      ? { issue: 'abandonnee', message: MSG_TENTATIVE_ABANDONNEE }
      : refused("Impossible d'abandonner cette tentative.");
  }
  const nu = found.nuEnregistre ? nuAmount : 0;
  const emb = found.embEnregistre ? embAmount : 0;
  return {
    issue: 'partielle',
    message: completeReconciliationPartial(receiptId, sessionId, nu, emb)
      ? sayPartlyRecorded(money(nu + emb), slipNumber, Boolean(isRounding && !found.arrondiEnregistre))
      : 'Une partie de ce paiement est déjà enregistrée au serveur — la resynchronisation locale reste à reprendre (stockage local plein ?).',
  };
}

const sayPartlyRecorded = (sum: string, slipNumber: string, lacksRounding: boolean): string =>
  lacksRounding
    ? `Une partie de ce paiement était déjà enregistrée au serveur (${sum} sur ${slipNumber}) : elle est rapprochée. Le reste redevient rapprochable sur un bordereau du client. L’arrondi n’a pas été posé : le bordereau garde son petit reste.`
    : `Une partie de ce paiement était déjà enregistrée au serveur (${sum} sur ${slipNumber}) : elle est rapprochée. Le reste redevient rapprochable sur un bordereau du client.`;

const sentAt = (attempt: ReconciliationAttempt, part: AttemptPart): number =>
  Date.parse(envoiDeRapprochement(attempt, part) ?? '');

export const partsEnvoyeesApres = (
  attempt: ReconciliationAttempt,
  parts: readonly AttemptPart[],
  time: number,
): AttemptPart[] => parts.filter((part) => sentAt(attempt, part) > time);

/** How long the last send of these parts may still arrive, in whole minutes. */
export const minutesAvantAbandon = (
  attempt: ReconciliationAttempt,
  parts: readonly AttemptPart[],
  now: number,
): number =>
  Math.max(
    0,
    ...parts
      .map((part) => sentAt(attempt, part))
      .filter((time) => !Number.isNaN(time))
      .map((time) => Math.ceil((Math.min(time, now) + LATE_ARRIVAL_MS - now) / 60_000)),
  );
