/* Records a payment or refund on a slip, at most once: part by part, or at once when a small gap is rounded with it. */
import { lireEcriture, type MarqueEcriture, noterExtra } from '../../journal/marker';
import { type ErreurEtapes, recordSteps, texteEtapesFaites } from '../../journal/recordSteps';
import { messageErreurEcriture } from '../../journal/sendRequest';
import type { Press } from '../../journal/useGuardedSend';
import { sameAmount, toNumber } from '../../kit/cents';
import { formatAriaryCentimes as money, roundTo } from '../../kit/formats';
import { apiRequest } from '../../link/apiRequest';
import { platform } from '../../link/platform';
import { cashOf, type RoundingPlan } from '../../slips/restesArrondi';
import { type PartSums, SLIP_PARTS, type SlipPart, sumOf } from '../../slips/slipParts';
import type { PaymentMethod, SettlementSlip, SlipDocument } from '../../slips/slipRecord';
import {
  allInWords,
  inWords,
  montantsDejaEnregistres,
  type PaymentKind,
  paymentId,
  ROUNDED,
  sentWith,
  verifierEtapesPaiement,
} from './paymentMarker';
import { sayAlreadyRecorded, sayAlreadyRounded, sayRounded } from './paymentOutcomes';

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
  | { outcome: 'recorded'; collected: PartSums }
  | FoundOutcome
  /** Refused, never received, or nobody can tell yet: the marker knows. */
  | { outcome: 'failed'; message: string };

/** `collected`: what the server computer holds of it. */
export type FoundOutcome = {
  text: string[];
  collected: PartSums;
} /** At least a part stems from an earlier send; its amount may have been another. */ & (
  | { outcome: 'found' }
  /** Recorded together with the rounding of its gap. */
  | ({ outcome: 'rounded'; found: boolean } & RoundedRest)
);

export interface RoundedRest {
  onePart: boolean;
  /** What the slip still owes; null when nobody can tell. */
  remaining: number | null;
}

export async function enregistrerPaiementBordereau(press: Press, order: PaymentOrder): Promise<PaymentOutcome> {
  const { slip, kind, plan } = order;
  const amounts: PartSums = plan ? cashOf(plan) : order.amounts;
  const parts = SLIP_PARTS.filter((part) => toNumber(amounts[part]) > 0);
  if (!slip.documents[0]) return { outcome: 'failed', message: 'Aucun document trouvé sur le bordereau' };
  if (parts.length === 0) return { outcome: 'failed', message: 'Au moins un montant doit être supérieur à 0' };

  const earlier = sentWith(lireEcriture(kind, slip.id)).arrondi;
  /** A press that has passed its time limit may have recorded a part after the user typed this one. */
  const before = montantsDejaEnregistres(slip.id, kind);
  const held: PartSums = {};
  let answer: RoundedAnswer | null = null;
  const rounded = {
    name: ROUNDED,
    async send(key: string, marker: MarqueEcriture) {
      noterExtra(kind, slip.id, 'montants', amounts);
      noterExtra(kind, slip.id, 'arrondi', plan);
      answer = await payRounded(order, plan!, parts, key, marker);
    },
  };
  const wanted = plan ? [rounded] : parts.map((part, rank) => payPart(order, part, rank));
  const isWanted = (name: string) => wanted.some((step) => step.name === name);
  try {
    const { found } = await recordSteps(press, kind, slip.id, {
      entry: null,
      find: (marker) => verifierEtapesPaiement(slip.id, kind, marker, held),
      // An earlier entry was recorded that this one does not repeat: its user has to know before another leaves.
      steps: (_, found) => (found.every(isWanted) ? wanted : []),
    });
    if (plan && answer) return outcomeOfRounding(order, plan, answer);
    if (plan || !found.every(isWanted))
      return outcomeFound(slip, found.length > 0 ? earlier : (plan ?? undefined), held);
    return outcomeOfParts(order, { ...before, ...held }, found);
  } catch (error) {
    return outcomeOfFailure(error as ErreurEtapes);
  }
}

// ---------- Outcomes ----------

function outcomeOfFailure(error: ErreurEtapes): PaymentOutcome {
  const { isAbsent, faites, total } = error;
  if (!isAbsent) return { outcome: 'failed', message: messageErreurEcriture(error) };
  return {
    outcome: 'failed',
    message:
      faites > 0
        ? `Le serveur n’a pas reçu la suite de ce paiement. ${texteEtapesFaites(faites, total)}.`
        : 'Le serveur n’a pas reçu ce paiement : rien n’est enregistré. Vous pouvez réessayer — il ne sera jamais enregistré deux fois.',
  };
}

/** `held`: what the server computer holds; `earlier`: the parts that are there from an earlier send. */
function outcomeOfParts({ amounts }: PaymentOrder, held: PartSums, earlier: readonly string[]): PaymentOutcome {
  const entered = SLIP_PARTS.filter((part) => amounts[part]);
  const heldOf = (part: SlipPart) => toNumber(held[part] ?? amounts[part]);
  const differs = (part: SlipPart) => !sameAmount(heldOf(part), toNumber(amounts[part]));
  const found = entered.filter((part) => earlier.includes(part) || differs(part));
  const collected = { ...amounts, ...held };
  if (found.length === 0) return { outcome: 'recorded', collected };
  const sent = entered.find((part) => !found.includes(part));
  const texts = found.map((part) =>
    differs(part)
      ? `${inWords(part, held)} (vous aviez saisi ${money(amounts[part])}, non ajouté)`
      : inWords(part, amounts),
  );
  return { outcome: 'found', text: sayAlreadyRecorded(texts, sent && inWords(sent, amounts)), collected };
}

/** What an earlier send had recorded, for a user who may have entered something else since. */
export function outcomeFound(
  { number, id }: SettlementSlip,
  plan: RoundingPlan | undefined,
  held: PartSums,
): FoundOutcome {
  const isPlanned = plan && SLIP_PARTS.every((part) => toNumber(held[part]) === cashOf(plan)[part]);
  if (!isPlanned) {
    return { outcome: 'found', text: sayAlreadyRecorded(allInWords(held)), collected: held };
  }
  const rest = { onePart: plan.parPart === true, remaining: null };
  const text = sayAlreadyRounded({ number: number || id, rounding: plan.ecart, ...rest });
  return { outcome: 'rounded', text, collected: held, found: true, ...rest };
}

interface RoundedAnswer {
  bordereau?: string;
  arrondi?: { nu?: number; emballage?: number };
  totalAmount?: number;
  /** An earlier send under the same key had recorded it. */
  idempotent?: boolean;
}

function outcomeOfRounding(
  { slip, remainder }: PaymentOrder,
  plan: RoundingPlan,
  answer: RoundedAnswer,
): PaymentOutcome {
  const { bordereau, arrondi, totalAmount, idempotent: found = false } = answer;
  const onePart = plan.parPart === true;
  const booked = roundTo(toNumber(arrondi?.nu) + toNumber(arrondi?.emballage));
  const rounding = booked === 0 && (found || onePart) ? plan.ecart : booked;
  const known = typeof totalAmount === 'number' ? Math.max(0, roundTo(totalAmount)) : null;
  const remaining = known ?? (found ? null : remainder);
  const payment = { number: bordereau || slip.number || slip.id, rounding, onePart, remaining };
  const collected = cashOf(plan);
  const text = found ? sayAlreadyRounded(payment) : sayRounded(payment, sumOf(collected));
  return { outcome: 'rounded', text, collected, found, onePart, remaining };
}

// ---------- Requests ----------

/** The request that pays one part. `rank`: its place among the parts that leave together. */
const payPart = (order: PaymentOrder, part: SlipPart, rank: number) => ({
  name: part,
  send(key: string, marker: MarqueEcriture) {
    const { slip, kind, treasuryId, amounts } = order;
    noterExtra(kind, slip.id, 'montants', { ...sentWith(marker).montants, [part]: amounts[part] });
    const request = paymentRequest(order, marker, part, amounts[part], rank);
    return operate('settlement-add-payment', key, { slipId: slip.id, ...request, treasuryId });
  },
});

function payRounded(
  order: PaymentOrder,
  plan: RoundingPlan,
  parts: readonly SlipPart[],
  key: string,
  marker: MarqueEcriture,
): Promise<RoundedAnswer | null> {
  const { slip, treasuryId } = order;
  const { ecart, parPart } = plan;
  const amounts = cashOf(plan);
  const payments = parts.map((part, rank) => paymentRequest(order, marker, part, amounts[part], rank));
  const body = { slipId: slip.id, treasuryId, payments, ecart, ...(parPart && { parPart }) };
  return operate('settlement-pay-rounded', key, body);
}

const operate = <T>(operation: string, key: string, body: object): Promise<T | null> =>
  apiRequest(`/_operations/${operation}`, { method: 'POST', idempotencyKey: key, body });

/** A payment that is sent long after the first attempt carries the day on which it is recorded. */
const DATE_LIFE_MS = 1_800_000;

function paymentRequest(order: PaymentOrder, marker: MarqueEcriture, part: SlipPart, amount = 0, rank: number) {
  const { slip, kind, method, reference, treasuryId } = order;
  const { clientId, clientName } = slip.documents[0]!;
  const now = platform.now();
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
