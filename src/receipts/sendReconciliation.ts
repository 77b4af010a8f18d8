import { erreurPeutEtreEnregistree } from '../journal/sendRequest';
import { roundToCent, toNumber } from '../kit/cents';
import { formatDate } from '../kit/formats';
import { recordPath } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';
import { ErreurApi } from '../link/errors';
import { cleDepuisTexte, cleEtape } from '../link/keys';
import { platform } from '../link/platform';
import { msgSessionExpired } from '../link/serverTexts';
import { signInNumber } from '../link/session';
import { noteRecorded } from '../slips/recordedSinceRead';
import type { SettlementSlip, SlipDocument } from '../slips/slipRecord';
import { marquerBordereauxPerimes } from '../slips/slipsStore';
import { rememberSend } from './lateSends';
import { type AttemptPart, type OfflinePayment, partsDeTentative, type ReconciliationAttempt } from './offlinePayment';
import { getOfflinePayment } from './receiptChanges';
import { attendreCopieDurable, copieDurableRefusee } from './receiptsCopy';
import {
  completeReconciliation,
  envoiDeRapprochement,
  type NewAttempt,
  nowIso,
  setReconciliationEnvoi,
  setReconciliationRepere,
} from './reconciliations';
import { StockageNonSur } from './storageFailures';

/** What of a send went, or may have gone, to the server computer. Filled also when the send fails. */
export interface ProgressionEnvoi {
  partie: boolean;
  especes: number;
}

export const newProgress = (): ProgressionEnvoi => ({ partie: false, especes: 0 });

/** Something else completed or abandoned the attempt while it was being sent. */
export class TentativeRegleeAilleurs extends Error {
  readonly partsParties: boolean;
  readonly montantParti: number;

  /** `tentative`: as it stands now. */
  constructor(
    readonly tentative: ReconciliationAttempt | undefined,
    { partie, especes }: ProgressionEnvoi,
  ) {
    super('TENTATIVE_REGLEE_AILLEURS');
    this.name = 'TentativeRegleeAilleurs';
    this.partsParties = partie;
    this.montantParti = especes;
  }
}

export const findAttempt = (receiptId: string, sessionId: string): ReconciliationAttempt | undefined =>
  getOfflinePayment(receiptId)?.reconciliations.find((attempt) => attempt.sessionId === sessionId);

/** `parts`: those of an earlier send that are missing; without it, all. */
interface SendOptions {
  treasuryId: string;
  progress: ProgressionEnvoi;
  parts?: readonly AttemptPart[];
}

/**
 * Sends an attempt part by part. Before each leaves, the phone has noted so in a way that outlives a crash; its record has
 * an id of its own, which the server computer takes once. False when all is there and the phone could not note that.
 */
export async function envoyerTentative(
  receiptId: string,
  attempt: NewAttempt,
  { treasuryId, progress, parts }: SendOptions,
): Promise<boolean> {
  const { sessionId } = attempt;
  const receipt = getOfflinePayment(receiptId);
  if (!receipt) throw new Error('Encaissement introuvable');
  const whole = partsDeTentative(attempt);
  if (whole.length === 0) throw new Error('Aucun montant à rapprocher');

  const checkUser = keepUser();
  const checkAttempt = () => {
    const stored = findAttempt(receiptId, sessionId);
    if (stored?.status !== 'sending') throw new TentativeRegleeAilleurs(stored, progress);
    return stored;
  };
  const customer = await readCustomer(receipt, attempt, parts === undefined);
  const stamp = platform.now();
  const key = cleDepuisTexte(`${sessionId}-${stamp.toString(36)}`);

  for (const [rank, part] of whole.entries()) {
    if (parts && !parts.includes(part)) continue;
    const before = envoiDeRapprochement(checkAttempt(), part);
    const mark = (time?: string) => setReconciliationEnvoi(receiptId, sessionId, part, time);
    let forget = () => {};
    try {
      if (!mark(nowIso())) throw new StockageNonSur();
      const isSafe = attendreCopieDurable();
      if (isSafe !== true && !(await isSafe)) throw new StockageNonSur(copieDurableRefusee());
      checkAttempt();
      checkUser();
      forget = rememberSend(recordIdOf(attempt, part));
      const request = requestOf({ receipt, attempt, customer, treasuryId, part, rank, stamp });
      await operate(request, cleEtape(key, KEY_ENDINGS[part]));
    } catch (error) {
      if (erreurPeutEtreEnregistree(error)) noteSent(progress, attempt, part);
      else {
        mark(before);
        forget();
      }
      throw error;
    }
    noteSent(progress, attempt, part);
  }

  if (completeReconciliation(receiptId, sessionId)) return true;
  const stored = findAttempt(receiptId, sessionId);
  if (stored?.status === 'aborted') throw new TentativeRegleeAilleurs(stored, progress);
  return false;
}

/** The server computer takes each record once: a part that is sent again collides with itself. */
export const recordIdOf = ({ sessionId }: Pick<ReconciliationAttempt, 'sessionId'>, part: AttemptPart): string =>
  `${sessionId}_${part}`;

/** Fails once another user has signed in: nothing may leave in his name. */
export function keepUser(): () => void {
  const signIn = signInNumber();
  return () => {
    if (signInNumber() !== signIn) throw new ErreurApi(0, msgSessionExpired);
  };
}

/** The part has arrived, or may have. */
function noteSent(progress: ProgressionEnvoi, { slipId, nuAmount, embAmount }: NewAttempt, part: AttemptPart): void {
  const money = { product: nuAmount, packaging: embAmount, round: 0 }[part];
  Object.assign(progress, { partie: true, especes: roundToCent(progress.especes + money) });
  noteRecorded(slipId);
  marquerBordereauxPerimes();
}

// ---------- Requests ----------

/** By the kind of the part, also where another is missing. */
const KEY_ENDINGS: Record<AttemptPart, number> = { product: 1, packaging: 2, round: 3 };

interface Customer {
  clientId: string;
  clientName: string;
}

/** The customer as the slip names him. Notes before a first send which payments the slip holds. */
async function readCustomer(receipt: OfflinePayment, attempt: NewAttempt, isFirst: boolean): Promise<Customer> {
  const { clientId, clientName } = receipt;
  try {
    const slip = await apiRequest<Partial<SettlementSlip>>(recordPath('settlement_slips', attempt.slipId));
    const documents = Array.isArray(slip.documents) ? (slip.documents as SlipDocument[]) : null;
    if (isFirst && documents) {
      const payments = documents.filter(({ type }) => type === 'payment').map(({ id }) => id);
      setReconciliationRepere(receipt.id, attempt.sessionId, payments);
    }
    const [first] = documents ?? [];
    return {
      clientId: slip.clientId || first?.clientId || clientId,
      clientName: slip.clientName || first?.clientName || clientName,
    };
  } catch {
    return { clientId, clientName };
  }
}

interface PartToSend {
  receipt: OfflinePayment;
  attempt: NewAttempt;
  customer: Customer;
  treasuryId: string;
  part: AttemptPart;
  /** Its place among all parts of the attempt. */
  rank: number;
  stamp: number;
}

function requestOf({ receipt, attempt, customer, treasuryId, part, rank, stamp }: PartToSend) {
  const { slipId, nuAmount, embAmount, roundNu, roundEmb } = attempt;
  const { collectedAt, method, reference = '' } = receipt;
  const name = customer.clientName ?? '';
  const collected = formatDate(collectedAt);
  if (part === 'round') {
    const rounding = { adjId: recordIdOf(attempt, part), roundNu: toNumber(roundNu), roundEmb: toNumber(roundEmb) };
    const description = `Arrondi de règlement ${name} — Encaissement terrain du ${collected}`;
    return {
      operation: 'settlement-rounding-adjust',
      body: { slipId, ...rounding, description, date: collectedAt },
    };
  }
  const payment: SlipDocument = {
    id: recordIdOf(attempt, part),
    type: 'payment',
    number: `RG-HL${String(stamp).slice(-6)}${rank > 0 ? `-${rank}` : ''}`,
    date: collectedAt,
    ...customer,
    amount: part === 'product' ? nuAmount : embAmount,
    method,
    reference,
    isUsedInSettlementSlip: 1,
    settlementSlipId: slipId,
    treasuryId,
    paymentType: part,
  };
  const movementDescription =
    part === 'product'
      ? `Paiement client ${name} (Nu) — Encaissement terrain du ${collected}`
      : `Paiement client ${name} (Emballage) — Encaissement terrain du ${collected}`;
  return { operation: 'settlement-add-payment', body: { slipId, payment, treasuryId, movementDescription } };
}

const operate = ({ operation, body }: ReturnType<typeof requestOf>, idempotencyKey: string) =>
  apiRequest(`/_operations/${operation}`, { method: 'POST', body, idempotencyKey });

// ---------- Sends under way ----------

const underWay = new Map<string, number>();

/** Until the result is called, also when the sheet that sends has gone. */
export function marquerEnvoiEnCours(sessionId: string): () => void {
  const change = (by: 1 | -1) => underWay.set(sessionId, (underWay.get(sessionId) ?? 0) + by);
  let isReleased = false;
  change(1);
  return () => {
    if (!isReleased) change(-1);
    isReleased = true;
  };
}

export const envoiEnCours = (sessionId: string): boolean => (underWay.get(sessionId) ?? 0) > 0;
