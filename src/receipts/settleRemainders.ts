import { erreurPeutEtreEnregistree, messageErreurEcriture } from '../journal/sendRequest';
import { findOut, readStored, textOf } from '../journal/verifierEnregistrement';
import { sameAmount } from '../kit/cents';
import { listOf, readCompany, readHealth } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';
import type { ErreurApi } from '../link/errors';
import { cleDepuisTexte } from '../link/keys';
import { platform } from '../link/platform';
import {
  fixerSeuilPetitsRestes,
  lireReglageArrondi,
  reglageArrondiEffectif,
  serveurAccepteArrondi,
  serveurClasseRestesComptes,
  smallRemainderThreshold,
} from '../slips/restesArrondi';
import type { Treasury } from '../treasury/treasuryRecord';
import { LATE_ARRIVAL_MS, minutesToArrive, rememberSend } from './lateSends';
import { hasSendingReconciliation, type OfflinePayment, resteARapprocher } from './offlinePayment';
import { getOfflinePayment, offlinePaymentsOfUser } from './receiptChanges';
import { attendreCopieDurable, copieDurableRefusee } from './receiptsCopy';
import { nowIso } from './reconciliations';
import { verificationEnCoursDe, verifierAvantEnvoi } from './recovery';
import {
  annulerArrondiReste,
  classerReste,
  completeArrondiReste,
  noteResteCompte,
  noterEnvoiArrondiReste,
  startArrondiReste,
} from './remainderRecords';
import { countedRemaindersText, type RecheckedRemainders, type ResultatPetitReste } from './remainderReports';
import { keepUser } from './sendReconciliation';
import {
  estResteCompte,
  MSG_SERVER_CANNOT_SETTLE,
  type PlannedRemainder,
  type Remainder,
  rapprochementResume,
  remainderOf,
  type SmallRemainderContext,
  type SmallRemainderPlan,
  totalOf,
} from './smallRemainders';

/* The requests by which small remainders enter their cash boxes, or are noted as counted at a closing. */

/** Of the movement at the server computer that takes a receipt's remainder in. */
const movementId = (receiptId: string) => `ARR-${receiptId}`;

const operate = <T>(operation: string, body: object, idempotencyKey?: string): Promise<T> =>
  apiRequest(`/_operations/offline-rounding-remainder${operation}`, { method: 'POST', body, idempotencyKey });

// ---------- Before ----------

export async function chargerContextePetitsRestes(): Promise<SmallRemainderContext> {
  const treasuries = findOut(async () => listOf<Treasury>(await apiRequest('/treasuries')));
  const [company, health, caisses] = await Promise.all([readCompany(), readHealth(), treasuries]);
  const reglage = company && reglageArrondiEffectif(lireReglageArrondi(company), health);
  if (reglage) fixerSeuilPetitsRestes(reglage);
  return {
    reglage,
    capacite: serveurAccepteArrondi(health),
    classement: serveurClasseRestesComptes(health),
    caisses,
  };
}

interface ClosingCheck {
  restes: readonly { id: string; etat: string; cloture?: unknown; caisse?: unknown }[];
}

/**
 * Takes out of a plan what was counted at a closing; null when the server computer does not tell that of each. `silent`:
 * without a sentence about those, for they are noted in the same run.
 */
export async function verifierPetitsRestesAuServeur(
  plan: SmallRemainderPlan,
  silent = false,
): Promise<{ plan: SmallRemainderPlan; comptes: Remainder[] } | null> {
  if (plan.lignes.length === 0) return { plan, comptes: [] };
  const restes = plan.lignes.map(({ rec, caisse }) => ({
    id: movementId(rec.id),
    treasuryId: caisse.id,
    rapprochement: rapprochementResume(rec),
  }));
  const answer = await findOut(() => operate<ClosingCheck>('-check', { restes }));
  if (!Array.isArray(answer?.restes)) return null;
  const states = new Map((answer as ClosingCheck).restes.map((state) => [textOf(state?.id), state]));
  if (restes.some(({ id }) => !states.has(id))) return null;

  const lignes: PlannedRemainder[] = [];
  const comptes: Remainder[] = [];
  for (const line of plan.lignes) {
    const { rec, montant } = line;
    const { etat, cloture, caisse } = states.get(movementId(rec.id))!;
    if (etat !== 'compte') {
      lignes.push(line);
      continue;
    }
    noteResteCompte(rec.id, { montant, cloture: textIn(cloture), caisse: textIn(caisse) });
    comptes.push({ ...remainderOf(rec), montant });
  }
  const exclus = comptes.length > 0 && !silent ? [countedRemaindersText(comptes), ...plan.exclus] : plan.exclus;
  return { plan: { ...plan, lignes, exclus, total: totalOf(lignes) }, comptes };
}

const textIn = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined);

// ---------- Into the cash box ----------

/** One after the other. */
export async function solderPetitsRestes(
  { lignes }: SmallRemainderPlan,
  userId: string,
): Promise<ResultatPetitReste[]> {
  const checkUser = keepUser();
  await verificationEnCoursDe(userId)?.catch(() => {});
  const results: ResultatPetitReste[] = [];
  for (const line of lignes) results.push(await soldePetitResteUnitaire(line, checkUser));
  return results;
}

const MSG_LATER =
  'Un envoi précédent de ce solde peut encore arriver au serveur : il reste « à reprendre » (jamais écrit deux fois) ; réessayez dans 10 minutes.';

async function soldePetitResteUnitaire(
  { rec, montant, caisse }: PlannedRemainder,
  checkUser: () => void,
): Promise<ResultatPetitReste> {
  const id = movementId(rec.id);
  const remainder = { ...remainderOf(rec), montant };
  const refuse = (...lines: string[]): ResultatPetitReste => ({
    ...remainder,
    issue: 'refuse',
    raison: lines.join('\n'),
  });

  const objection = await verifierAvantEnvoi(rec.id);
  if (objection) return refuse(objection.texte);
  const started = startArrondiReste(rec.id, { id, montant, treasuryId: caisse.id }, smallRemainderThreshold());
  if (!started.ok) {
    return refuse(
      started.raison === 'stockage'
        ? 'le téléphone n’a pas pu l’écrire dans sa mémoire.'
        : 'cet encaissement a changé (relisez la page).',
    );
  }

  // An earlier send of the same remainder may still arrive.
  const sentBefore = getOfflinePayment(rec.id)?.arrondiReste?.envoiLe;
  const takeBack = () => noterEnvoiArrondiReste(rec.id, id, sentBefore);
  const drop = () => annulerArrondiReste(rec.id, id);
  const isMarked = noterEnvoiArrondiReste(rec.id, id, nowIso());
  const isSafe = isMarked && attendreCopieDurable();
  if (isSafe !== true && !(await isSafe)) {
    takeBack();
    if (!sentBefore) drop();
    return refuse(
      copieDurableRefusee()
        ? 'la mémoire interne de ce téléphone refuse d’écrire ; rien n’est parti. Prévenez le responsable.'
        : 'le téléphone n’a pas pu l’écrire de façon sûre dans sa mémoire ; rien n’est parti.',
    );
  }

  let failure: Partial<ErreurApi>;
  let forget = () => {};
  try {
    checkUser();
    forget = rememberSend(id);
    const body = { ...requestOf(rec, montant), treasuryId: caisse.id };
    const answer = await operate<{ treasuryId?: unknown } | null>('', body, keyOf(id));
    completeArrondiReste(rec.id, id, textOf(answer?.treasuryId));
    return { ...remainder, issue: 'fait' };
  } catch (error) {
    failure = error as Partial<ErreurApi>;
  }

  const mayBeRecorded = erreurPeutEtreEnregistree(failure);
  const { code, motif, status = 0 } = failure;
  if (!mayBeRecorded) {
    takeBack();
    forget();
  }
  if (!mayBeRecorded && code === 'RESTE_COMPTE_A_LA_CLOTURE') {
    noteResteCompte(rec.id, { montant, cloture: textIn(motif) });
    return { ...remainder, issue: 'compte' };
  }
  const isRefusal = !mayBeRecorded && status >= 400;
  const reason = sayFailure(
    failure,
    MSG_SERVER_CANNOT_SETTLE,
    isRefusal ? 'refusé par le serveur' : 'connexion coupée',
  );
  if (!mayBeRecorded && !sentBefore && drop()) return refuse(reason);

  const movement = await mouvementArrondiReste(id);
  if (movement) {
    completeArrondiReste(rec.id, id, movement.treasuryId);
    return { ...remainder, issue: 'fait' };
  }
  const isGone = !mayBeRecorded && movement === false && peutEtreDeclareAbsent(rec.id, id) && drop();
  if (isGone) return refuse(reason);
  return isRefusal ? refuse(reason, MSG_LATER) : { ...remainder, issue: 'incertain' };
}

/** `unknown`: where the server computer does not know the operation. */
const sayFailure = (failure: Partial<ErreurApi>, unknown: string, fallback: string): string =>
  failure.status === 404 ? unknown : messageErreurEcriture(failure, fallback);

const requestOf = (receipt: OfflinePayment, amount: number) => {
  const { id, clientId, clientName, collectedAt, method } = receipt;
  return {
    id: movementId(id),
    amount,
    encaissementId: id,
    clientId,
    clientName,
    collectedAt,
    method,
    rapprochement: rapprochementResume(receipt),
  };
};

const keyOf = (id: string) => cleDepuisTexte(`${id}-${platform.now().toString(36)}`);

// ---------- After a lost answer ----------

/** The movement of a remainder, false when there is none, null when nobody can tell. */
const mouvementArrondiReste = (id: string): Promise<{ treasuryId?: string } | false | null> =>
  findOut<{ treasuryId?: string } | false>(
    async () => {
      const movement = await readStored('treasury_movements', id);
      return movement?.id === id ? { treasuryId: textOf(movement.treasuryId) } : null;
    },
    () => false,
  );

/** Whether a remainder that the server computer does not hold can no longer arrive there. */
function peutEtreDeclareAbsent(receiptId: string, id: string, now = platform.now()): boolean {
  const rounding = getOfflinePayment(receiptId)?.arrondiReste;
  if (rounding?.id !== id || rounding.status !== 'sending' || minutesToArrive([id]) > 0) return false;
  if (!rounding.envoiLe) return true;
  const sent = Date.parse(rounding.envoiLe);
  if (sent <= now) return now - sent >= LATE_ARRIVAL_MS;
  // The clock was set back since: the wait begins anew.
  noterEnvoiArrondiReste(receiptId, id, new Date(now).toISOString());
  return false;
}

/** Looks for the remainders of a user whose answer was lost. */
export async function reverifierPetitsRestesEnvoyes(userId: string): Promise<RecheckedRemainders> {
  const faits: Remainder[] = [];
  const absents: Remainder[] = [];
  for (const receipt of offlinePaymentsOfUser(userId)) {
    const { id, arrondiReste } = receipt;
    if (arrondiReste?.status !== 'sending') continue;
    const remainder = { ...remainderOf(receipt), montant: arrondiReste.montant };
    const movement = await mouvementArrondiReste(arrondiReste.id);
    if (movement) {
      if (completeArrondiReste(id, arrondiReste.id, movement.treasuryId)) faits.push(remainder);
    } else if (movement === false && peutEtreDeclareAbsent(id, arrondiReste.id)) {
      if (annulerArrondiReste(id, arrondiReste.id)) absents.push(remainder);
    }
  }
  return { faits, absents };
}

// ---------- Counted at a closing ----------

const MSG_CHANGED = 'cet encaissement a changé depuis (relisez la page) : rien n’a été classé sur ce téléphone.';

const MSG_SERVER_CANNOT_CLASSIFY =
  'Le poste serveur est d’une version d’avant la 2.0.35 : il ne sait pas classer ces restes. Rien n’a été classé.';

export async function classerRestesComptes(receipts: readonly OfflinePayment[]): Promise<ResultatPetitReste[]> {
  const checkUser = keepUser();
  const results: ResultatPetitReste[] = [];
  for (const receipt of receipts) results.push(await classerResteCompte(receipt, checkUser));
  return results;
}

async function classerResteCompte(shown: OfflinePayment, checkUser: () => void): Promise<ResultatPetitReste> {
  const remainder = remainderOf(shown);
  const { montant } = remainder;
  const refuse = (raison: string): ResultatPetitReste => ({ ...remainder, issue: 'refuse', raison });

  const objection = await verifierAvantEnvoi(shown.id);
  if (objection) return refuse(objection.texte);
  const receipt = getOfflinePayment(shown.id);
  const isUnchanged =
    receipt &&
    estResteCompte(receipt) &&
    !receipt.arrondiReste &&
    !hasSendingReconciliation(receipt) &&
    sameAmount(resteARapprocher(receipt), montant);
  if (!isUnchanged) return refuse(MSG_CHANGED);

  const paid = receipt.reconciliations.filter(({ status, treasuryId }) => status === 'done' && treasuryId);
  const treasuryId = paid[paid.length - 1]?.treasuryId;
  let answer: Record<'cloture' | 'caisse' | 'journalId', unknown> | null;
  try {
    checkUser();
    answer = await operate('-classify', { ...requestOf(receipt, montant), treasuryId }, keyOf(`CLA-${receipt.id}`));
  } catch (error) {
    return refuse(sayFailure(error as ErreurApi, MSG_SERVER_CANNOT_CLASSIFY, 'refusé par le serveur'));
  }
  const classified = {
    montant,
    cloture: textIn(answer?.cloture) ?? receipt.resteCompte?.cloture,
    caisse: textIn(answer?.caisse) ?? receipt.resteCompte?.caisse,
    journalId: textIn(answer?.journalId),
  };
  return classerReste(receipt.id, classified) ? { ...remainder, issue: 'classe' } : refuse(MSG_CHANGED);
}
