import { roundToCent, toNumber } from '../kit/cents';
import { formatAriary } from '../kit/formats';
import { isTrue, parseList } from '../kit/recordValues';
import { apiRequest } from '../link/apiRequest';
import { ErreurApi } from '../link/errors';

/**
 * After a lost answer: asks the server computer whether the write was recorded. No check ever fails: what it could not
 * find out is null, and nobody sends anything again on a null.
 */

/** Recorded, verified absent, or null: cannot tell. */
export type ResultatVerification = boolean | null;

/** The same, with the sentence to show when the write was found. */
export type ConstatVerification = { message: string } | false | null;

type Document = Record<string, unknown>;

// By record: the phone chose its id, so its presence proves the write.

export const documentPresent = (collection: string, id: string): Promise<ResultatVerification> =>
  findOut(async () => {
    const document = await read(collection, id);
    return document !== null && !document.deletedAt;
  }, neverReceived);

export const paiementPresent = (id: string) => documentPresent('payments', id);

export async function verifierDocument(collection: string, id: string, message: string): Promise<ConstatVerification> {
  return (await documentPresent(collection, id)) && { message };
}

export const mouvementDeDocumentExiste = (documentId: string): Promise<ResultatVerification> =>
  findOut(async () => {
    const movements = await ask('/treasury_movements/query', { where: { documentId }, limit: 1 });
    return Array.isArray(movements) && movements.length > 0;
  });

// By counting: the server chose the id, but one more matching record than just before the send proves the write.

/** How many matching records there were just before the send. */
export interface RepereCompte {
  n: number;
}

interface CountOptions {
  description?: string;
  /** The snapshot as the write marker kept it. */
  repere: unknown;
}

export const repereMouvementCaisse = (treasuryId: string, type: string, amount: number, description?: string) =>
  takeCount('treasury_movements', { treasuryId, type, amount, description });

export const mouvementCaisseEnregistre = (
  treasuryId: string,
  type: string,
  amount: number,
  { description, repere }: CountOptions,
) => compareCount('treasury_movements', { treasuryId, type, amount, description }, repere);

export const repereTransfert = (from: string, to: string, amount: number, description?: string) =>
  takeCount('treasury_transfers', transferCriteria(from, to, amount, description));

export const transfertEnregistre = (from: string, to: string, amount: number, { description, repere }: CountOptions) =>
  compareCount('treasury_transfers', transferCriteria(from, to, amount, description), repere);

export const repereMouvementDocument = (documentId: string, type: string, amount: number) =>
  takeCount('treasury_movements', { documentId, type, amount });

export const mouvementDocumentEnregistre = (documentId: string, type: string, amount: number, snapshot: unknown) =>
  compareCount('treasury_movements', { documentId, type, amount }, snapshot);

// By state: a cash box or a transfer is no longer as it was before the send.

/** `earlier`: the `openedAt` noted before the send. */
export const caisseOuverteDepuis = (treasuryId: string, earlier?: unknown): Promise<ResultatVerification> =>
  findOut(async () => {
    const treasury = await read('treasuries', treasuryId);
    return treasury !== null && isTrue(treasury.isOpen) && (treasury.openedAt ?? null) !== (earlier ?? null);
  });

/** `earlier`: the `closedAt` noted before the send. */
export const caisseFermeeDepuis = (treasuryId: string, earlier?: unknown): Promise<ResultatVerification> =>
  findOut(async () => {
    const treasury = await read('treasuries', treasuryId);
    return treasury !== null && !isTrue(treasury.isOpen) && (treasury.closedAt ?? null) !== (earlier ?? null);
  });

export const decisionTransfertAppliquee = (
  transferId: string,
  action: 'validate' | 'reject' | 'cancel',
): Promise<ResultatVerification> =>
  findOut(async () => {
    const transfer = await read('treasury_transfers', transferId);
    return transfer?.status === { validate: 'validated', reject: 'rejected', cancel: 'cancelled' }[action];
  }, neverReceived);

// In settlement slips, which the office may merge while the answer is lost.

/** Where a document lies now. */
export interface DocumentPlace {
  /** Empty when the slip has no number. */
  numero: string;
  /** In another slip than the one asked about. */
  fusionne: boolean;
}

export function documentDansBordereau(slipId: string, documentId: string): Promise<DocumentPlace | false | null> {
  let found = false;
  const place: DocumentPlace = { numero: '', fusionne: false };
  const result = () => found && place;
  return findOut(async () => {
    // On to the last slip even after a find: that is where the user has to look.
    for await (const { id, bordereau } of followMerges(slipId)) {
      found ||= contains(bordereau, [documentId]);
      place.numero = text(bordereau.number);
      place.fusionne = id !== slipId;
    }
    return result();
  }, result);
}

/** `label`: the document as the subject of the sentence, such as "Ce retour". */
export async function verifierDansBordereau(
  slipId: string,
  documentId: string,
  label: string,
): Promise<ConstatVerification> {
  const place = await documentDansBordereau(slipId, documentId);
  return place && { message: texteDejaEnregistre(label, place) };
}

export function texteDejaEnregistre(label: string, { numero, fusionne }: DocumentPlace): string {
  const where = fusionne ? ` (il est dans le bordereau fusionné ${numero || 'du bureau'})` : '';
  return `${label} était déjà enregistré${where} : l’envoi précédent avait abouti, seule la réponse s’était perdue. Rien n’a été ajouté.`;
}

export const numeroBordereau = (slipId: string): Promise<string | null> =>
  findOut(
    async () => {
      const slip = await read('settlement_slips', slipId);
      return slip && (text(slip.number) || slipId);
    },
    () => slipId,
  );

// Offline receipts: what of a reconciliation reached the server.

/** What an attempt to settle a part of an offline receipt on a slip should have recorded. */
interface ReconciliationAttempt {
  sessionId: string;
  slipId: string;
  nuAmount: number;
  embAmount: number;
  isRounding?: boolean;
  roundNu?: number;
  roundEmb?: number;
}

export interface ConstatRapprochement {
  verdict: 'enregistree' | 'absente' | 'partielle' | 'inconnue';
  nuEnregistre: boolean;
  embEnregistre: boolean;
  arrondiEnregistre: boolean;
  /** The check of an expected part gave no answer. */
  incertain: boolean;
}

export async function verdictRapprochement(attempt: ReconciliationAttempt): Promise<ConstatRapprochement> {
  const { sessionId, slipId, nuAmount, embAmount, isRounding, roundNu, roundEmb } = attempt;
  const expected = [nuAmount > 0, embAmount > 0, Boolean(isRounding && (roundNu || roundEmb))] as const;
  const [nu, emb, rounding] = await Promise.all([
    expected[0] && paiementPresent(`${sessionId}_product`),
    expected[1] && paiementPresent(`${sessionId}_packaging`),
    expected[2] && documentsDansBordereau(slipId, `${sessionId}_round`),
  ]);
  const findings = [nu, emb, rounding];
  const found = findings.filter(Boolean).length;
  const incertain = findings.includes(null);
  let verdict: ConstatRapprochement['verdict'] = 'partielle';
  if (incertain) verdict = 'inconnue';
  else if (found === 0) verdict = 'absente';
  else if (found === expected.filter(Boolean).length) verdict = 'enregistree';
  return {
    verdict,
    nuEnregistre: nu === true,
    embEnregistre: emb === true,
    arrondiEnregistre: rounding === true,
    incertain,
  };
}

/** A payment of a reconciliation, found at the server. */
export interface PaiementRetrouve {
  id: string;
  sessionId: string;
  part: 'product' | 'packaging';
  montant: number;
  /** Empty when the payment names no slip. */
  slipId: string;
  treasuryId?: string;
}

export const paiementsDeSession = (prefix: string): Promise<PaiementRetrouve[] | null> =>
  findOut(async () => {
    // "." is the character after "-": the range holds the ids that begin with the prefix and "-".
    const where = { id: { $gte: `${prefix}-`, $lt: `${prefix}.` } };
    const payments = await ask('/payments/query', { where });
    return Array.isArray(payments) ? payments.flatMap((payment) => readPayment(payment, `${prefix}-`)) : null;
  });

function readPayment(payment: Document, start: string): PaiementRetrouve[] {
  const id = text(payment.id);
  const [, sessionId, part] = /^(.*)_(product|packaging)$/.exec(id) ?? [];
  const montant = roundToCent(toNumber(payment.amount));
  if (!sessionId || !id.startsWith(start) || payment.deletedAt || montant <= 0) return [];
  return [
    {
      id,
      sessionId,
      part: part as PaiementRetrouve['part'],
      montant,
      slipId: text(payment.settlementSlipId),
      ...(payment.treasuryId ? { treasuryId: text(payment.treasuryId) } : {}),
    },
  ];
}

// Supplier payments.

export type EtatDocumentFournisseur =
  { etat: 'present' | 'supprime'; doc: Document } | { etat: 'absent' | 'inconnu'; doc?: undefined };

export async function lireDocumentFournisseur(id: string): Promise<EtatDocumentFournisseur> {
  const result = await findOut<EtatDocumentFournisseur>(
    async () => {
      const doc = await read('supplier_documents', id);
      return doc && { etat: doc.deletedAt ? 'supprime' : 'present', doc };
    },
    () => ({ etat: 'absent' }),
  );
  return result ?? { etat: 'inconnu' };
}

export function paiementCorrespond(
  document: unknown,
  expected: { amount: number; type: string; treasuryId?: string },
): boolean {
  if (!isDocument(document)) return false;
  const { type, amount, paymentType, treasuryId } = document;
  return (
    (type ?? 'payment') === 'payment' &&
    typeof amount === 'number' &&
    Math.abs(amount - expected.amount) <= 0.005 &&
    (paymentType === 'packaging') === (expected.type === 'packaging') &&
    (!treasuryId || !expected.treasuryId || text(treasuryId) === expected.treasuryId)
  );
}

/**
 * The outcome of one send of supplier payments, of which there are at most two: goods ("N") and packaging ("E").
 * `targets` holds the letters of those that were sent.
 */
export async function verifierPaiementFournisseur(
  base: string,
  targets: string,
): Promise<{ supprime: boolean; message: string } | false | null> {
  const letters = ['N', 'E'] as const;
  const readings = letters.map((letter) => lireDocumentFournisseur(`SPAY${base}${letter}`));
  const payments = (await Promise.all(readings)).map((reading, i) => ({ ...reading, letter: letters[i]! }));
  const nameAll = (wanted: EtatDocumentFournisseur['etat']) =>
    payments.flatMap(({ etat, doc }) => (etat === wanted && doc ? [paymentName(doc)] : [])).join(' et ');

  const presentNames = nameAll('present');
  if (presentNames) {
    const missing = payments
      .filter(({ etat, letter }) => etat !== 'present' && targets.includes(letter))
      .map(({ etat, letter }) => {
        const part = letter === 'E' ? 'Emballage' : 'NU';
        return etat === 'inconnu'
          ? ` Le paiement ${part} n’a pas pu être vérifié : regardez le bordereau.`
          : ` Le paiement ${part} de ce même envoi n’est PAS enregistré.`;
      });
    const message = `Le paiement ${presentNames} envoyé plus tôt était déjà enregistré : l’envoi avait abouti, seule la réponse s’était perdue. Rien n’a été ajouté ni débité une 2e fois.${missing.join('')} Regardez le bordereau, puis saisissez un nouveau paiement s’il en manque un.`;
    return { supprime: false, message };
  }
  if (payments.some(({ etat }) => etat === 'inconnu')) return null;
  const deleted = nameAll('supprime');
  return (
    deleted !== '' && {
      supprime: true,
      message: `Le paiement ${deleted} envoyé plus tôt a été supprimé au bureau : il n’est plus enregistré. Saisissez-le de nouveau si besoin.`,
    }
  );
}

const paymentName = ({ paymentType, amount }: Document) =>
  `${paymentType === 'packaging' ? 'Emballage' : 'NU'} de ${formatAriary(toNumber(amount))}`;

// Before a cash box is deleted.

export const MSG_VERIFICATION_RESEAU =
  "Vérification impossible (réseau) : rien n'a été supprimé. Réessayez avec une connexion stable.";

export interface CaisseReferences {
  movements: boolean;
  transfers: boolean;
  receipts: boolean;
}

export const referencesCaisse = (treasuryId: string): Promise<CaisseReferences | null> =>
  findOut(async () => {
    const answer = await ask('/_operations/check-references', { entity: 'treasury', id: treasuryId });
    if (!isDocument(answer)) return null;
    const { movements, transfers, receipts } = answer;
    const complete = [movements, transfers, receipts].every((reference) => typeof reference === 'boolean');
    return complete ? ({ movements, transfers, receipts } as CaisseReferences) : null;
  });

// ---------- Requests ----------

/** Runs a check. Its failure means "cannot tell"; where the server says that the record does not exist, `ifAbsent`. */
async function findOut<T>(check: () => Promise<T | null>, ifAbsent?: () => T | null): Promise<T | null> {
  try {
    return await check();
  } catch (error) {
    return ifAbsent && error instanceof ErreurApi && error.status === 404 ? ifAbsent() : null;
  }
}

const neverReceived = () => false;

const ask = (path: string, body: Document) => apiRequest(path, { method: 'POST', body });

/** The record, or null when the server answers without one. */
async function read(collection: string, id: string): Promise<Document | null> {
  const answer = await apiRequest(`/${collection}/${encodeURIComponent(id)}`);
  if (!answer) return null;
  if (!isDocument(answer)) throw new Error(`${collection}: not a record`);
  return answer;
}

/** The slip, then those it was merged into, one after another. */
async function* followMerges(slipId: string) {
  let id = slipId;
  for (let reads = 0; reads < 5; reads++) {
    const bordereau = await read('settlement_slips', id);
    if (!bordereau) throw new Error('settlement_slips: no record');
    yield { id, bordereau };
    if (bordereau.status !== 'merged' || !bordereau.mergedIntoId) return;
    id = text(bordereau.mergedIntoId);
  }
}

/** A rounding on both parts of a slip is two documents, named after one base. */
const documentsDansBordereau = (slipId: string, base: string): Promise<ResultatVerification> =>
  findOut(async () => {
    for await (const { bordereau } of followMerges(slipId)) {
      if (contains(bordereau, [base, `${base}_nu`, `${base}_emb`])) return true;
    }
    return false;
  }, neverReceived);

const contains = (slip: Document, ids: string[]) =>
  parseList<Document | null>(slip.documents).some((document) => ids.includes(text(document?.id)));

type Criteria = Record<string, string | number | undefined>;

const transferCriteria = (from: string, to: string, amount: number, description?: string): Criteria => ({
  fromTreasuryId: from,
  toTreasuryId: to,
  amount,
  description: description?.trim() || undefined,
});

async function takeCount(table: string, criteria: Criteria): Promise<RepereCompte | null> {
  const n = await count(table, criteria);
  return n === null ? null : { n };
}

async function compareCount(table: string, criteria: Criteria, snapshot: unknown): Promise<ResultatVerification> {
  const before = isDocument(snapshot) ? snapshot.n : undefined;
  if (!isCount(before)) return null;
  const now = await count(table, criteria);
  // Fewer than before: records were removed meanwhile, and ours may be among them.
  return now === null || now < before ? null : now > before;
}

const count = (table: string, criteria: Criteria): Promise<number | null> =>
  findOut(async () => {
    const answer = await ask(`/${table}/count`, { where: criteria });
    const result = isDocument(answer) ? answer.count : undefined;
    const count = typeof result === 'string' && result.trim() ? Number(result) : result;
    return isCount(count) ? count : null;
  });

const isCount = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 0;

const isDocument = (value: unknown): value is Document =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

const text = (value: unknown): string => String(value ?? '');
