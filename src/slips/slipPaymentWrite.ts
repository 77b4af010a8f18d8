import { nombre } from '../kit/centimes';
import { formatAriaryCentimes as montant, roundTo } from '../kit/formats';
import { cheminDe } from '../kit/lectures';
import { apiRequest } from '../link/apiRequest';
import { nouvelUuid } from '../link/cles';
import {
  apresEchecEtapes,
  type ErreurEtapes,
  envoyerEtapes,
  erreurPeutEtreEnregistree,
  estInchangee,
  lireEcriture,
  type MarqueEcriture,
  MSG_VERIFICATION_IMPOSSIBLE,
  majEcriture,
  messageErreurEcriture,
  noterExtra,
  oublierEcriture,
  reinitialiserEcriture,
  texteEtapesFaites,
  verifierMarque,
} from '../link/ecriture';
import type { ErreurApi } from '../link/erreurs';
import { plateforme } from '../link/plateforme';
import { PART_LABELS, PAYMENT_PARTS, type PartSums, type PaymentPart } from './paymentForm';
import { sayAlreadyRecorded, sayAlreadyRounded, sayRounded } from './paymentOutcomes';
import type { RoundingPlan } from './restesArrondi';
import type { PaymentMethod, SettlementSlip, SlipDocument } from './slipRecord';

/**
 * Records a payment or refund on a slip, at most once. Each part is a step of its own, and its payment's id is made from
 * the write marker: the server computer refuses a second one, and tells whether it holds the first. A payment with a
 * rounding is a single step.
 */

/** Of the write marker: a slip has at most one payment and one refund under way. */
export type PaymentKind = 'paiement' | 'remboursement';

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

type FoundOutcome =
  /** At least a part stems from an earlier send; its amount may have been another. */
  | { outcome: 'found'; text: string[] }
  /** Recorded together with the rounding of its gap. */
  | ({ outcome: 'rounded'; text: string[]; found: boolean } & RoundedRest);

export interface RoundedRest {
  onePart: boolean;
  /** What the slip still owes; null when nobody can tell. */
  remaining: number | null;
}

export async function enregistrerPaiementBordereau(order: PaymentOrder): Promise<PaymentOutcome> {
  const { slip, plan } = order;
  const amounts: PartSums = plan ? { product: plan.payNu, packaging: plan.payEmb } : order.amounts;
  const parts = PAYMENT_PARTS.filter((part) => nombre(amounts[part]) > 0);
  if (!slip.documents[0]) return { outcome: 'failed', message: 'Aucun document trouvé sur le bordereau' };
  if (parts.length === 0) return { outcome: 'failed', message: 'Au moins un montant doit être supérieur à 0' };

  const other = await settleOtherEntry(order, plan ? [ROUNDED] : parts);
  if (other) return other;
  try {
    return plan ? await recordRounded(order, plan, parts) : await recordParts(order, parts);
  } catch (error) {
    return afterFailure(order, error as ErreurEtapes);
  }
}

// ---------- The write marker of a payment ----------

/** The step that records all parts and their rounding. */
const ROUNDED = 'arrondi';

/** What the marker keeps of the amounts that left. */
interface Sent {
  montants: PartSums;
  arrondi?: RoundingPlan;
}

const sentWith = (marker: MarqueEcriture | null): Sent => ({ montants: {}, ...(marker?.extra as Partial<Sent>) });

const paymentId = ({ id }: MarqueEcriture, part: PaymentPart): string => `PAY_${id}_${part}`;

/** The parts that an interrupted send has recorded: they are not sent again. */
export function montantsDejaEnregistres(slipId: string, kind: PaymentKind): PartSums {
  const marker = lireEcriture(kind, slipId);
  const recorded = PAYMENT_PARTS.filter((part) => marker?.etapes.includes(part));
  return Object.fromEntries(recorded.map((part) => [part, nombre(sentWith(marker).montants[part])]));
}

/**
 * The marker of a send of which nobody knows whether it was recorded. `shown`: the one that the user already sees. Its
 * own press may have settled it since and taken its marker away, but the server computer can still tell.
 */
export function paiementEnDoute(
  slipId: string,
  kind: PaymentKind,
  shown?: MarqueEcriture | null,
): MarqueEcriture | null {
  const stored = lireEcriture(kind, slipId);
  const marker = shown && stored?.id !== shown.id ? shown : stored;
  return marker?.envoye && marker.incertaine ? marker : null;
}

/** What is in doubt, in words. */
export function libelleEnDoute(marker: MarqueEcriture): string {
  const { montants } = sentWith(marker);
  return marker.incertaine === ROUNDED
    ? `Paiement et arrondi ${montant(nombre(montants.product) + nombre(montants.packaging))}`
    : inWords(marker.incertaine as PaymentPart, montants);
}

const inWords = (part: PaymentPart, amounts: PartSums) => `${PART_LABELS[part].short} ${montant(amounts[part])}`;

// ---------- What the server computer holds ----------

/**
 * Asks which payments of this marker were recorded, other than those known: their amounts, false when there are none,
 * null when it cannot tell.
 */
export const verifierEtapesPaiement = (slipId: string, kind: PaymentKind, marker: MarqueEcriture) =>
  verifierMarque(kind, slipId, marker, () => heldPayments(marker));

async function heldPayments(marker: MarqueEcriture): Promise<PartSums | false | null> {
  const unknown = PAYMENT_PARTS.filter((part) => !marker.etapes.includes(part));
  const amounts = await Promise.all(unknown.map((part) => heldAmount(paymentId(marker, part))));
  if (amounts.includes(null)) return null;
  const held = unknown.map((part, index) => [part, amounts[index]] as const).filter(([, amount]) => amount !== false);
  return held.length > 0 && Object.fromEntries(held);
}

/** The amount counts, not only the payment: under the same id, an earlier send may have carried another one. */
async function heldAmount(id: string): Promise<number | false | null> {
  try {
    const payment = await apiRequest<(SlipDocument & { deletedAt?: string | null }) | null>(cheminDe('payments', id));
    if (payment?.id !== id) return null;
    return payment.deletedAt ? false : nombre(payment.amount);
  } catch (error) {
    return (error as ErreurApi).status === 404 ? false : null;
  }
}

export type BilanVerificationEtapes =
  | 'toutEcrit'
  /** A part was recorded, another never left. */
  | 'suiteManquante'
  | 'rienEcrit'
  | 'inconnu';

/** Settles the marker by the answer. Only for someone who tells the user: nobody will ask again. */
export function conclureVerification(
  slipId: string,
  kind: PaymentKind,
  marker: MarqueEcriture,
  held: PartSums | false | null,
): BilanVerificationEtapes {
  if (!held) return held === null ? 'inconnu' : 'rienEcrit';
  const etapes = [...marker.etapes, ...Object.keys(held)];
  const complete = (marker.plan ?? []).every((step) => step === ROUNDED || etapes.includes(step));
  if (estInchangee(kind, slipId, marker)) {
    if (complete) oublierEcriture(kind, slipId);
    else {
      const extra = { ...marker.extra, montants: { ...sentWith(marker).montants, ...held } };
      majEcriture(kind, slipId, { etapes, incertaine: undefined, extra });
    }
  }
  return complete ? 'toutEcrit' : 'suiteManquante';
}

/** What an earlier send had recorded, for a user who may have entered something else since. */
export function outcomeFound({ number, id }: SettlementSlip, marker: MarqueEcriture, held: PartSums): FoundOutcome {
  const { arrondi } = sentWith(marker);
  const asPlanned = arrondi && nombre(held.product) === arrondi.payNu && nombre(held.packaging) === arrondi.payEmb;
  if (marker.incertaine !== ROUNDED || !asPlanned) {
    const parts = PAYMENT_PARTS.filter((part) => part in held);
    return { outcome: 'found', text: sayAlreadyRecorded(parts.map((part) => inWords(part, held))) };
  }
  const rest = { onePart: arrondi.parPart === true, remaining: null };
  const text = sayAlreadyRounded({ number: number || id, rounding: arrondi.ecart, ...rest });
  return { outcome: 'rounded', text, found: true, ...rest };
}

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
    const held = await verifierEtapesPaiement(slip.id, kind, marker);
    if (held === null) return { outcome: 'unknown', message: MSG_VERIFICATION_IMPOSSIBLE };
    if (!held) reinitialiserEcriture(kind, slip.id);
    else if (estInchangee(kind, slip.id, marker)) oublierEcriture(kind, slip.id);
    return held ? { outcome: 'found', text: outcomeFound(slip, marker, held).text } : null;
  }
  // What was planned, never left and is not wanted any more must not look like a missing part of this payment.
  const plan = marker?.plan?.filter((step) => marker.etapes.includes(step) || steps.includes(step));
  if (plan) majEcriture(kind, slip.id, { plan });
  return null;
}

async function afterFailure(order: PaymentOrder, error: ErreurEtapes): Promise<PaymentOutcome> {
  const { slip, kind, plan } = order;
  apresEchecEtapes(kind, slip.id, error);
  const message = messageErreurEcriture(error);
  const marker = paiementEnDoute(slip.id, kind);
  if (!marker || !erreurPeutEtreEnregistree(error)) return { outcome: 'failed', message };

  const held = await verifierEtapesPaiement(slip.id, kind, marker);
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
