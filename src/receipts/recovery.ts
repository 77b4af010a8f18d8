import { roundToCent, toNumber } from '../kit/cents';
import { platform } from '../link/platform';
import { numeroBordereau } from '../slips/documentsOnSlip';
import {
  hasSendingReconciliation,
  type OfflinePayment,
  type ReconciliationAttempt,
  tropPercuEncaissement,
} from './offlinePayment';
import { getOfflinePayment, offlinePaymentsOfUser } from './receiptChanges';
import { type FoundAttempt, type FoundMoney, messagesRetrouvees, type ResultatReprise } from './reconciliationReports';
import { ajouterRapprochementRetrouve, completeReconciliation, crediterReste } from './reconciliations';
import {
  type ConstatRapprochement,
  type PaiementRetrouve,
  paiementsDeSession,
  verdictRapprochement,
} from './recordedReconciliations';

/*
 * Asks the server computer what it holds of a user's receipts, and brings them in line. Nothing here writes there, and no
 * missing answer counts as "absent".
 */

const CHECK_MAX_MS = 20_000;

/** What a check found; null when that takes too long. The checks themselves answer null when they fail. */
function attendreAuPlus<T>(check: Promise<T | null>, ms = CHECK_MAX_MS): Promise<T | null> {
  return new Promise((answer) => {
    const cancel = platform.after(ms, () => answer(null));
    void check.then(answer).finally(cancel);
  });
}

// ---------- One attempt ----------

const UNDETERMINED: ConstatRapprochement = {
  verdict: 'inconnue',
  nuEnregistre: false,
  embEnregistre: false,
  arrondiEnregistre: false,
  incertain: true,
};

export const verifierTentative = async (
  attempt: Parameters<typeof verdictRapprochement>[0],
): Promise<ConstatRapprochement> => (await attendreAuPlus(verdictRapprochement(attempt))) ?? UNDETERMINED;

/** Completes an attempt that is recorded whole. Of any other, its user decides what becomes. */
export async function confirmerTentative(receiptId: string, attempt: ReconciliationAttempt) {
  const { verdict } = await verifierTentative(attempt);
  const confirmee = verdict === 'enregistree' && completeReconciliation(receiptId, attempt.sessionId);
  return { verdict, confirmee };
}

// ---------- Money of one receipt that the phone does not count ----------

export interface ResultatRetrouvees extends FoundMoney {
  /** "inconnue": nothing was found, and not everything could be asked. */
  issue: 'retrouvees' | 'inconnue' | 'rien';
  retrouvees: readonly (FoundAttempt & { dejaComptee?: true })[];
}

/** What was given up or left over, and may have arrived after all. */
const tentativesAReprendre = (receipt: OfflinePayment | null) =>
  (receipt?.reconciliations ?? []).flatMap((attempt) => {
    const { status, nuAmount, embAmount, resteNu, resteEmb } = attempt;
    if (status === 'sending') return [];
    const [nu, emb] = status === 'aborted' ? [nuAmount, embAmount] : [toNumber(resteNu), toNumber(resteEmb)];
    return nu > 0 || emb > 0 ? [{ attempt, nu, emb }] : [];
  });

export async function retrouverTentativesAbandonnees(receiptId: string): Promise<ResultatRetrouvees> {
  const search = startSearch(receiptId);
  for (const { attempt, nu, emb } of tentativesAReprendre(getOfflinePayment(receiptId))) {
    const { sessionId, slipId, slipNumber: numero } = attempt;
    const { incertain, nuEnregistre, embEnregistre } = await verifierTentative({
      sessionId,
      slipId,
      nuAmount: nu,
      embAmount: emb,
    });
    if (incertain) search.leaveOpen();
    if (!nuEnregistre && !embEnregistre) continue;
    const montant = roundToCent((nuEnregistre ? nu : 0) + (embEnregistre ? emb : 0));
    search.note({ sessionId, numero, montant }, crediterReste(receiptId, sessionId, nuEnregistre, embEnregistre));
  }
  return search.result();
}

async function retrouverTentativesPerdues(receiptId: string): Promise<ResultatRetrouvees> {
  const search = startSearch(receiptId);
  if (!getOfflinePayment(receiptId)) return search.result();
  const payments = await attendreAuPlus(paiementsDeSession(receiptId));
  if (!payments) search.leaveOpen();
  // Read now: an attempt that has begun since the question is not lost.
  const known = getOfflinePayment(receiptId)?.reconciliations.map(({ sessionId }) => sessionId) ?? [];
  const lost = (payments ?? []).filter(({ sessionId }) => !known.includes(sessionId));
  for (const found of bySession(lost)) {
    const slipNumber = found.slipId && (await attendreAuPlus(numeroBordereau(found.slipId)));
    if (slipNumber === null) {
      search.leaveOpen();
      continue;
    }
    const montant = roundToCent(found.nuAmount + found.embAmount);
    const { sessionId } = found;
    search.note(
      { sessionId, numero: slipNumber, montant, perdue: true },
      ajouterRapprochementRetrouve(receiptId, { ...found, slipNumber }),
    );
  }
  return search.result();
}

/** The payments of each attempt together, in the order met. */
function bySession(payments: readonly PaiementRetrouve[]) {
  const sessions = new Map<
    string,
    Pick<ReconciliationAttempt, 'sessionId' | 'slipId' | 'nuAmount' | 'embAmount' | 'treasuryId'>
  >();
  for (const { sessionId, slipId, treasuryId, part, montant } of payments) {
    const session = sessions.get(sessionId) ?? { sessionId, slipId, treasuryId, nuAmount: 0, embAmount: 0 };
    const amount = part === 'product' ? 'nuAmount' : 'embAmount';
    sessions.set(sessionId, { ...session, [amount]: roundToCent(session[amount] + montant) });
  }
  return sessions.values();
}

function startSearch(receiptId: string) {
  const retrouvees: ResultatRetrouvees['retrouvees'][number][] = [];
  let isConclusive = true;
  let depasse = 0;
  return {
    leaveOpen() {
      isConclusive = false;
    },
    /** `montant` of what was found; what was credited of it counts, unless the receipt had it already. */
    note(found: FoundAttempt, credit: ReturnType<typeof crediterReste>) {
      if (!credit.ok) isConclusive = false;
      else if (credit.credite > 0) retrouvees.push({ ...found, montant: credit.credite });
      else retrouvees.push({ ...found, dejaComptee: true });
      depasse = Math.max(depasse, credit.depasse);
    },
    result(): ResultatRetrouvees {
      const isCounted = retrouvees.some(({ dejaComptee }) => dejaComptee);
      const excess = isCounted ? tropPercuEncaissement(getOfflinePayment(receiptId)) : 0;
      const issue = retrouvees.length > 0 ? 'retrouvees' : isConclusive ? 'rien' : 'inconnue';
      return { issue, retrouvees, depasse: Math.max(depasse, excess) };
    },
  };
}

const MSG_ABANDONED_UNKNOWN =
  'Impossible de vérifier au serveur une tentative abandonnée de cet encaissement (connexion perdue ou refusée) : rien n’a été envoyé, pour ne jamais payer deux fois. Réessayez avec une connexion stable.';

const MSG_LOST_UNKNOWN =
  'Impossible de vérifier au serveur les rapprochements déjà enregistrés pour cet encaissement (connexion perdue ou refusée) : rien n’a été envoyé, pour ne jamais payer deux fois. Réessayez avec une connexion stable.';

/**
 * To ask before any money of a receipt is sent: what the server computer holds of it is counted first. Gives the sentences
 * that stop the send, null when nothing does. `isChanged`: the receipt holds less now than its user saw.
 */
export async function verifierAvantEnvoi(receiptId: string): Promise<{ texte: string; isChanged: boolean } | null> {
  const searches = [
    { search: retrouverTentativesAbandonnees, unknown: MSG_ABANDONED_UNKNOWN },
    { search: retrouverTentativesPerdues, unknown: MSG_LOST_UNKNOWN },
  ];
  for (const { search, unknown } of searches) {
    const found = await search(receiptId);
    if (found.issue === 'inconnue') return { texte: unknown, isChanged: false };
    if (found.issue === 'retrouvees') return { texte: messagesRetrouvees(found).join('\n'), isChanged: true };
  }
  return null;
}

// ---------- All receipts of a user ----------

/** How often, and how long after the end of the last one, an inconclusive verification is repeated. */
export const RELANCES_VERIFICATION = { essais: 3, delaiMs: 15_000 };

const running = new Map<string, Promise<ResultatReprise[]>>();
const inconclusive = new Set<string>();

export const verificationEnCoursDe = (userId: string) => running.get(userId);

/** The last verification could not ask everything. */
export const verificationIncertaine = (userId: string): boolean => inconclusive.has(userId);

/** Whoever asks while one runs shares it. */
export function verifierRapprochementsEnSuspens(userId: string): Promise<ResultatReprise[]> {
  const known = running.get(userId);
  if (known) return known;
  const verification = verifyAll(userId).finally(() => running.delete(userId));
  running.set(userId, verification);
  return verification;
}

async function verifyAll(userId: string): Promise<ResultatReprise[]> {
  // Stays so when it fails.
  inconclusive.add(userId);
  const results: ResultatReprise[] = [];
  let isConclusive = true;

  for (const { id, reconciliations } of offlinePaymentsOfUser(userId)) {
    for (const attempt of reconciliations.filter(({ status }) => status === 'sending')) {
      const { verdict, confirmee } = await confirmerTentative(id, attempt);
      if (verdict === 'inconnue') isConclusive = false;
      if (confirmee) results.push({ recordId: id, confirmee: attempt });
    }
  }

  const search = async (receipt: OfflinePayment, find: typeof retrouverTentativesPerdues) => {
    const { issue, retrouvees, depasse } = await find(receipt.id);
    if (issue === 'inconnue') isConclusive = false;
    const found = retrouvees.map((each) => ({ recordId: receipt.id, retrouvee: each, enTrop: depasse > 0 }));
    results.push(...found.slice(0, -1), ...found.slice(-1).map((last) => ({ ...last, depasse })));
  };
  for (const receipt of offlinePaymentsOfUser(userId)) {
    // A remainder that was closed may have been closed on top of money that arrives only now.
    const isOpen = receipt.status === 'pending' || receipt.arrondiReste || receipt.resteClasse;
    if (!isOpen || hasSendingReconciliation(receipt) || tentativesAReprendre(receipt).length === 0) continue;
    await search(receipt, retrouverTentativesAbandonnees);
  }
  for (const receipt of offlinePaymentsOfUser(userId)) {
    if (receipt.status === 'pending') await search(receipt, retrouverTentativesPerdues);
  }

  if (isConclusive) inconclusive.delete(userId);
  return results;
}
