/*
 * The write marker of a payment or refund. The ids of the payments are made from it: the server computer refuses a second
 * payment with the same id, and tells whether it holds the first.
 */
import { lireEcriture, type MarqueEcriture, noterExtra } from '../../journal/marker';
import { toNumber } from '../../kit/cents';
import { formatAriaryCentimes as money, roundTo } from '../../kit/formats';
import { recordPath } from '../../kit/reads/reads';
import { apiRequest } from '../../link/apiRequest';
import { isMissing } from '../../link/errors';
import type { RoundingPlan } from '../../slips/restesArrondi';
import {
  eachPart,
  PART_LABELS,
  type PartSums,
  type Parts,
  SLIP_PARTS,
  type SlipPart,
  sumOf,
} from '../../slips/slipParts';
import type { SettlementSlip, SlipDocument } from '../../slips/slipRecord';

/** A slip has at most one payment and one refund under way. */
export type PaymentKind = 'paiement' | 'remboursement';

/** The request that records all parts and their rounding. */
export const ROUNDED = 'arrondi';

/** What the marker keeps of the amounts that left, or were found. */
interface Sent {
  montants: PartSums;
  arrondi?: RoundingPlan;
}

export const sentWith = (marker: MarqueEcriture | null): Sent => ({
  montants: {},
  ...(marker?.extra as Partial<Sent>),
});

export const paymentId = ({ id }: MarqueEcriture, part: SlipPart): string => `PAY_${id}_${part}`;

/** The parts that an interrupted send has recorded: they are not sent again. */
export function montantsDejaEnregistres(slipId: string, kind: PaymentKind): PartSums {
  const marker = lireEcriture(kind, slipId);
  const recorded = SLIP_PARTS.filter((part) => marker?.etapes.includes(part));
  return Object.fromEntries(recorded.map((part) => [part, toNumber(sentWith(marker).montants[part])]));
}

/** What is due once the slip shows the parts that an interrupted send has recorded. */
export function dueAfterSend(slip: SettlementSlip, kind: PaymentKind, balances: Parts<number>): Parts<number> {
  const marker = lireEcriture(kind, slip.id);
  const recorded = montantsDejaEnregistres(slip.id, kind);
  const isMissingOn = (part: SlipPart) => !slip.documents.some(({ id }) => marker && id === paymentId(marker, part));
  return eachPart((part) => {
    const paid = recorded[part];
    return paid !== undefined && isMissingOn(part) ? roundTo(balances[part] - paid) : balances[part];
  });
}

/** What is in doubt, in words. */
export function libelleEtapesRestantes(marker: MarqueEcriture): string {
  const { montants } = sentWith(marker);
  return marker.incertaine === ROUNDED
    ? `Paiement et arrondi ${money(sumOf(montants))}`
    : inWords(marker.incertaine as SlipPart, montants);
}

export const inWords = (part: SlipPart, amounts: PartSums) => `${PART_LABELS[part].short} ${money(amounts[part])}`;

export const allInWords = (amounts: PartSums) =>
  SLIP_PARTS.filter((part) => part in amounts).map((part) => inWords(part, amounts));

/**
 * Which requests of a payment the server computer holds, by name; null when it cannot tell. `held` takes the amounts:
 * under the same id, an earlier send may have carried another one.
 */
export async function verifierEtapesPaiement(
  slipId: string,
  kind: PaymentKind,
  marker: MarqueEcriture,
  held: PartSums,
): Promise<string[] | null> {
  const unknown = SLIP_PARTS.filter((part) => !marker.etapes.includes(part));
  const amounts = await Promise.all(unknown.map((part) => heldAmount(paymentId(marker, part))));
  if (amounts.includes(null)) return null;
  for (const [index, part] of unknown.entries()) if (amounts[index] !== false) held[part] = toNumber(amounts[index]);
  const kept = lireEcriture(kind, slipId);
  // A late answer may still ask about this payment when the next one has begun.
  if (kept?.id === marker.id) noterExtra(kind, slipId, 'montants', { ...sentWith(kept).montants, ...held });
  const found = Object.keys(held);
  // A rounding that was refused or never arrived does not account for a part that was sent by itself since.
  const isOut = /planned|absent/.test(marker.requests[ROUNDED]?.state ?? '');
  const hasRounded = !isOut || found.some((part) => !marker.requests[part]);
  const isHeld = (name: string) => (name === ROUNDED ? found.length > 0 && hasRounded : found.includes(name));
  return Object.keys(marker.requests).filter(isHeld);
}

async function heldAmount(id: string): Promise<number | false | null> {
  try {
    const payment = await apiRequest<SlipDocument | null>(recordPath('payments', id));
    if (payment?.id !== id) return null;
    return payment.deletedAt ? false : toNumber(payment.amount);
  } catch (error) {
    return isMissing(error) ? false : null;
  }
}
