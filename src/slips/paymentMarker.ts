import { nombre } from '../kit/centimes';
import { formatAriaryCentimes as montant } from '../kit/formats';
import { cheminDe } from '../kit/lectures';
import { apiRequest } from '../link/apiRequest';
import {
  estInchangee,
  lireEcriture,
  type MarqueEcriture,
  majEcriture,
  oublierEcriture,
  verifierMarque,
} from '../link/ecriture';
import type { ErreurApi } from '../link/erreurs';
import { PART_LABELS, PAYMENT_PARTS, type PartSums, type PaymentPart } from './paymentForm';
import { sayAlreadyRecorded, sayAlreadyRounded } from './paymentOutcomes';
import type { RoundingPlan } from './restesArrondi';
import type { SettlementSlip, SlipDocument } from './slipRecord';

/**
 * The write marker of a payment or refund. The ids of the payments are made from it: the server computer refuses a
 * second payment with the same id, and tells whether it holds the first.
 */

/** A slip has at most one payment and one refund under way. */
export type PaymentKind = 'paiement' | 'remboursement';

/** The step that records all parts and their rounding. */
export const ROUNDED = 'arrondi';

/** What the marker keeps of the amounts that left. */
interface Sent {
  montants: PartSums;
  arrondi?: RoundingPlan;
}

export const sentWith = (marker: MarqueEcriture | null): Sent => ({
  montants: {},
  ...(marker?.extra as Partial<Sent>),
});

export const paymentId = ({ id }: MarqueEcriture, part: PaymentPart): string => `PAY_${id}_${part}`;

/** The parts that an interrupted send has recorded: they are not sent again. */
export function montantsDejaEnregistres(slipId: string, kind: PaymentKind): PartSums {
  const marker = lireEcriture(kind, slipId);
  const recorded = PAYMENT_PARTS.filter((part) => marker?.etapes.includes(part));
  return Object.fromEntries(recorded.map((part) => [part, nombre(sentWith(marker).montants[part])]));
}

/** The marker of a send of which nobody knows whether it was recorded. */
export function paiementEnDoute(slipId: string, kind: PaymentKind): MarqueEcriture | null {
  const marker = lireEcriture(kind, slipId);
  return marker?.envoye && marker.incertaine ? marker : null;
}

/** What is in doubt, in words. */
export function libelleEtapesRestantes(marker: MarqueEcriture): string {
  const { montants } = sentWith(marker);
  return marker.incertaine === ROUNDED
    ? `Paiement et arrondi ${montant(nombre(montants.product) + nombre(montants.packaging))}`
    : inWords(marker.incertaine as PaymentPart, montants);
}

export const inWords = (part: PaymentPart, amounts: PartSums) => `${PART_LABELS[part].short} ${montant(amounts[part])}`;

export const allInWords = (amounts: PartSums) =>
  PAYMENT_PARTS.filter((part) => part in amounts).map((part) => inWords(part, amounts));

// ---------- What the server computer holds of it ----------

/**
 * Asks which payments of this marker were recorded, other than those known: their amounts, false when there are none,
 * null when it cannot tell.
 */
export const verifierEtapesPaiement = (slipId: string, kind: PaymentKind, marker: MarqueEcriture) =>
  verifierMarque(kind, slipId, marker, () => heldPayments(marker));

export async function heldPayments(marker: MarqueEcriture): Promise<PartSums | false | null> {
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

export type FoundOutcome =
  /** At least a part stems from an earlier send; its amount may have been another. */
  | { outcome: 'found'; text: string[] }
  /** Recorded together with the rounding of its gap. */
  | ({ outcome: 'rounded'; text: string[]; found: boolean } & RoundedRest);

export interface RoundedRest {
  onePart: boolean;
  /** What the slip still owes; null when nobody can tell. */
  remaining: number | null;
}

/** What an earlier send had recorded, for a user who may have entered something else since. */
export function outcomeFound({ number, id }: SettlementSlip, marker: MarqueEcriture, held: PartSums): FoundOutcome {
  const { arrondi } = sentWith(marker);
  const asPlanned = arrondi && nombre(held.product) === arrondi.payNu && nombre(held.packaging) === arrondi.payEmb;
  if (marker.incertaine !== ROUNDED || !asPlanned) {
    return { outcome: 'found', text: sayAlreadyRecorded(allInWords(held)) };
  }
  const rest = { onePart: arrondi.parPart === true, remaining: null };
  const text = sayAlreadyRounded({ number: number || id, rounding: arrondi.ecart, ...rest });
  return { outcome: 'rounded', text, found: true, ...rest };
}
