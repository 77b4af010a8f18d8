import { nombre } from '../kit/centimes';
import { formatAriaryCentimes as montant, roundTo } from '../kit/formats';
import { apiRequest } from '../link/apiRequest';
import { nouvelUuid } from '../link/cles';
import {
  conclureEcriture,
  erreurPeutEtreEnregistree,
  estInchangee,
  type FormeEcriture,
  formeOuverte,
  lireEcriture,
  type MarqueEcriture,
  majEcriture,
  messageErreurEcriture,
  noterExtra,
  reinitialiserEcriture,
} from '../link/ecriture';
import { apresEchecEtapes, type ErreurEtapes, envoyerEtapes, texteEtapesFaites } from '../link/envoyerEtapes';
import { MSG_VERIFICATION_IMPOSSIBLE } from '../link/envoyerUneFois';
import type { ErreurApi } from '../link/erreurs';
import { plateforme } from '../link/plateforme';
import { PAYMENT_PARTS, type PartSums, type PaymentPart } from './paymentForm';
import {
  conclureVerification,
  type FoundOutcome,
  heldPayments,
  inWords,
  outcomeFound,
  type PaymentKind,
  paiementEnDoute,
  paymentId,
  ROUNDED,
  sentWith,
  verifierEtapesPaiement,
} from './paymentMarker';
import { sayAlreadyRecorded, sayAlreadyRounded, sayRounded } from './paymentOutcomes';
import type { RoundingPlan } from './restesArrondi';
import type { PaymentMethod, SettlementSlip, SlipDocument } from './slipRecord';

/** Records a payment or refund on a slip, at most once: part by part, or at once when a small gap is rounded with it. */

export interface PaymentOrder {
  slip: SettlementSlip;
  kind: PaymentKind;
  method: PaymentMethod;
  treasuryId: string;
  reference: string;
  /** Without the parts that an interrupted send has recorded. */
  amounts: PartSums;
  plan: RoundingPlan | null;
  /** What the plan leaves due. */
  remainder: number;
}

export type PaymentOutcome =
  | { outcome: 'recorded' }
  | FoundOutcome
  /** Nobody can tell yet. */
  | { outcome: 'unknown'; message: string }
  | { outcome: 'failed'; message: string };

export async function enregistrerPaiementBordereau(order: PaymentOrder): Promise<PaymentOutcome> {
  const { slip, kind, plan } = order;
  const amounts: PartSums = plan ? { product: plan.payNu, packaging: plan.payEmb } : order.amounts;
  const parts = PAYMENT_PARTS.filter((part) => nombre(amounts[part]) > 0);
  if (!slip.documents[0]) return { outcome: 'failed', message: 'Aucun document trouvé sur le bordereau' };
  if (parts.length === 0) return { outcome: 'failed', message: 'Au moins un montant doit être supérieur à 0' };

  const before = { sheet: formeOuverte(kind, slip.id), sent: lireEcriture(kind, slip.id)?.envoye === true };
  const other = await settleOtherEntry(order, plan ? [ROUNDED] : parts);
  if (other) return other;
  try {
    return plan ? await recordRounded(order, plan, parts) : await recordParts(order, parts);
  } catch (error) {
    return afterFailure(order, error as ErreurEtapes, before);
  }
}

// ---------- Before and after ----------

/**
 * An earlier entry in doubt that this one does not repeat is settled first: once this one has taken its place in the
 * marker, nobody would ask about it again.
 */
async function settleOtherEntry(
  { slip, kind }: PaymentOrder,
  steps: readonly string[],
): Promise<PaymentOutcome | null> {
  const marker = lireEcriture(kind, slip.id);
  if (marker?.incertaine && !steps.includes(marker.incertaine)) {
    const sheet = formeOuverte(kind, slip.id);
    const held = await verifierEtapesPaiement(slip.id, kind, marker);
    if (held === null) return { outcome: 'unknown', message: MSG_VERIFICATION_IMPOSSIBLE };
    if (!held) reinitialiserEcriture(kind, slip.id);
    else if (estInchangee(kind, slip.id, marker)) conclureEcriture(kind, slip.id, sheet);
    return held ? { outcome: 'found', text: outcomeFound(slip, marker, held).text } : null;
  }
  // What was planned, never left and is not wanted any more must not look like a missing part of this payment.
  const plan = marker?.plan?.filter((step) => marker.etapes.includes(step) || steps.includes(step));
  if (plan) majEcriture(kind, slip.id, { plan });
  return null;
}

async function afterFailure(
  order: PaymentOrder,
  error: ErreurEtapes,
  before: { sheet: FormeEcriture | undefined; sent: boolean },
): Promise<PaymentOutcome> {
  const { slip, kind, plan } = order;
  apresEchecEtapes(kind, slip.id, error);
  // An earlier send was in doubt once. Should it arrive after all, it must meet the same ids, also from another opening.
  if (before.sent && lireEcriture(kind, slip.id)) majEcriture(kind, slip.id, { envoye: true });
  const message = messageErreurEcriture(error);
  const marker = paiementEnDoute(slip.id, kind);
  if (!marker || !erreurPeutEtreEnregistree(error)) return { outcome: 'failed', message };

  const held = await verifierEtapesPaiement(slip.id, kind, marker);
  // Nobody hears the answer any more: the next opening asks again.
  if (formeOuverte(kind, slip.id) !== before.sheet) return { outcome: 'unknown', message };
  const bilan = conclureVerification(slip.id, kind, marker, held);
  if (bilan === 'inconnu') return { outcome: 'unknown', message };
  if (held && bilan === 'toutEcrit') {
    return plan ? outcomeFound(slip, marker, held) : outcomeOfParts(order, { ...sentWith(marker).montants, ...held });
  }
  if (bilan === 'rienEcrit' && (error.causeOriginale as Partial<ErreurApi>).dejaEnregistre) {
    // Recorded once, and removed at the office since: its id stays taken, and the next send needs another.
    majEcriture(kind, slip.id, { id: nouvelUuid().replace(/-/g, '').slice(0, 20) });
  }
  const { etapes = [], plan: planned = [] } = lireEcriture(kind, slip.id) ?? {};
  return {
    outcome: 'failed',
    message:
      etapes.length > 0
        ? `Le serveur n’a pas reçu la suite de ce paiement. ${texteEtapesFaites(etapes.length, Math.max(planned.length, etapes.length))}.`
        : 'Le serveur n’a pas reçu ce paiement : rien n’est enregistré. Vous pouvez réessayer — il ne sera jamais enregistré deux fois.',
  };
}

// ---------- Part by part ----------

async function recordParts(order: PaymentOrder, parts: readonly PaymentPart[]): Promise<PaymentOutcome> {
  const { slip, kind, method, treasuryId, amounts } = order;
  let held: PartSums = {};
  const steps = parts.map((part, rank) => ({
    nom: part,
    async verifier() {
      const answer = await heldPayments(lireEcriture(kind, slip.id)!);
      held = { ...held, ...answer };
      return answer && part in answer;
    },
    executer(key: string) {
      const marker = lireEcriture(kind, slip.id)!;
      noterExtra(kind, slip.id, 'montants', { ...sentWith(marker).montants, [part]: amounts[part] });
      const request = paymentRequest(order, marker, part, amounts[part], rank);
      return operate('settlement-add-payment', key, { slipId: slip.id, ...request, treasuryId });
    },
  }));
  const targets = parts.map((type) => ({ type, amount: amounts[type] }));
  const { dejaEcrites } = await envoyerEtapes(kind, slip.id, steps, JSON.stringify({ method, treasuryId, targets }));
  return outcomeOfParts(order, held, dejaEcrites as PaymentPart[]);
}

/** `held`: what the server computer holds; `earlier`: the parts that are there from an earlier send. */
function outcomeOfParts({ amounts }: PaymentOrder, held: PartSums, earlier?: readonly PaymentPart[]): PaymentOutcome {
  const entered = PAYMENT_PARTS.filter((part) => amounts[part]);
  const differs = (part: PaymentPart) => Math.abs(nombre(held[part] ?? amounts[part]) - nombre(amounts[part])) > 0.005;
  const found = earlier ?? entered.filter(differs);
  if (found.length === 0) return { outcome: 'recorded' };
  const sent = entered.find((part) => !found.includes(part));
  const texts = found.map((part) =>
    differs(part)
      ? `${inWords(part, held)} (vous aviez saisi ${montant(amounts[part])}, non ajouté)`
      : inWords(part, amounts),
  );
  return { outcome: 'found', text: sayAlreadyRecorded(texts, sent && inWords(sent, amounts)) };
}

// ---------- With a rounding, all at once ----------

interface RoundedAnswer {
  bordereau?: string;
  arrondi?: { nu?: number; emballage?: number };
  totalAmount?: number;
  /** An earlier send under the same key had recorded it. */
  idempotent?: boolean;
}

async function recordRounded(
  order: PaymentOrder,
  plan: RoundingPlan,
  parts: readonly PaymentPart[],
): Promise<PaymentOutcome> {
  const { slip, kind, method, treasuryId } = order;
  const { payNu, payEmb, ecart, parPart } = plan;
  const montants: PartSums = { product: payNu, packaging: payEmb };
  let earlier: FoundOutcome | undefined;
  let answer: RoundedAnswer | null = null;
  const step = {
    nom: ROUNDED,
    async verifier() {
      const marker = lireEcriture(kind, slip.id)!;
      const held = await heldPayments(marker);
      if (held) earlier = outcomeFound(slip, marker, held);
      return held && true;
    },
    async executer(key: string) {
      noterExtra(kind, slip.id, 'montants', montants);
      noterExtra(kind, slip.id, 'arrondi', plan);
      const marker = lireEcriture(kind, slip.id)!;
      const payments = parts.map((part, rank) => paymentRequest(order, marker, part, montants[part], rank));
      const body = { slipId: slip.id, treasuryId, payments, ecart, ...(parPart && { parPart }) };
      answer = await operate<RoundedAnswer>('settlement-pay-rounded', key, body);
    },
  };
  await envoyerEtapes(kind, slip.id, [step], JSON.stringify({ method, treasuryId, arrondi: plan }));
  return earlier ?? outcomeOfRounding(order, plan, answer ?? {});
}

function outcomeOfRounding(
  { slip, remainder }: PaymentOrder,
  plan: RoundingPlan,
  answer: RoundedAnswer,
): PaymentOutcome {
  const { bordereau, arrondi, totalAmount, idempotent: found = false } = answer;
  const onePart = plan.parPart === true;
  const booked = roundTo(nombre(arrondi?.nu) + nombre(arrondi?.emballage));
  const rounding = booked === 0 && (found || onePart) ? plan.ecart : booked;
  const known = typeof totalAmount === 'number' ? Math.max(0, roundTo(totalAmount)) : null;
  const remaining = known ?? (found ? null : remainder);
  const payment = { number: bordereau || slip.number || slip.id, rounding, onePart, remaining };
  const text = found ? sayAlreadyRounded(payment) : sayRounded(payment, roundTo(plan.payNu + plan.payEmb));
  return { outcome: 'rounded', text, found, onePart, remaining };
}

// ---------- Requests ----------

const operate = <T>(operation: string, key: string, body: object): Promise<T | null> =>
  apiRequest(`/_operations/${operation}`, { method: 'POST', idempotencyKey: key, body });

/** A payment that is sent long after the first attempt carries the day on which it is recorded. */
const DATE_LIFE_MS = 1_800_000;

/** `rank`: the place among the parts that leave together. */
function paymentRequest(order: PaymentOrder, marker: MarqueEcriture, part: PaymentPart, amount = 0, rank: number) {
  const { slip, kind, method, reference, treasuryId } = order;
  const { clientId, clientName } = slip.documents[0]!;
  const now = plateforme.maintenant();
  const firstSent = Date.parse(marker.date) || now;
  const isRefund = kind === 'remboursement';
  const payment: SlipDocument = {
    id: paymentId(marker, part),
    type: 'payment',
    number: `RG${String(firstSent).slice(-6)}${rank > 0 ? '-1' : ''}`,
    date: now - firstSent > DATE_LIFE_MS ? new Date(now).toISOString() : marker.date,
    clientId,
    clientName,
    amount,
    method,
    reference,
    isUsedInSettlementSlip: 1,
    settlementSlipId: slip.id,
    treasuryId,
    paymentType: part,
    ...(isRefund && { isRefund: true }),
  };
  const customer = clientName ?? '';
  const what = part === 'product' ? 'Nu' : 'Emballage';
  const movementDescription = isRefund
    ? `Remboursement client ${customer} (${what})`
    : `Paiement client ${customer} (${what})`;
  return { payment, movementDescription };
}
