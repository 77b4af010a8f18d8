/* What settling a receipt on a slip comes to: which slips it can pay, what may be typed, and what becomes of a small gap. */
import { exceeds, roundToCent, toNumber } from '../../kit/cents';
import { formatAriaryCentimes as money } from '../../kit/formats';
import {
  deviseSansDecimales,
  ecartArrondissable,
  type RoundingSetting,
  seuilArrondi,
  smallRemainderThreshold,
} from '../../slips/restesArrondi';
import type { RoundingTerms } from '../../slips/roundingTerms';
import { eachPart, type Parts, SLIP_PARTS, type SlipPart } from '../../slips/slipParts';
import type { SettlementSlip } from '../../slips/slipRecord';
import type { Treasury } from '../../treasury/treasuryRecord';
import { type OfflinePayment, resteARapprocher } from '../offlinePayment';

export type CandidateSlip = Pick<SettlementSlip, 'id' | 'number' | 'date' | 'nuBalance' | 'embBalance'>;

export interface ReconciliationFormState {
  receipt: OfflinePayment;
  slip: CandidateSlip;
  /** The customer has another slip to pay. */
  hasOtherSlip: boolean;
  typed: TypedAmounts;
  treasury: Pick<Treasury, 'currency'> | undefined;
  terms: RoundingTerms;
  online: boolean;
  busy: boolean;
}

// ---------- Choosing and typing ----------

/** The customer's slips that the receipt can pay, the oldest first. Their balances have been worked out before. */
export const candidateSlips = <Slip extends CandidateSlip & Pick<SettlementSlip, 'clientId' | 'status'>>(
  slips: readonly Slip[],
  clientId: string,
): Slip[] =>
  slips
    .filter((slip) => slip.clientId === clientId && slip.status === 'validated')
    .filter(({ nuBalance, embBalance }) => toNumber(nuBalance) > 0 || toNumber(embBalance) > 0)
    .sort((a, b) => timeOf(a) - timeOf(b));

const timeOf = ({ date }: CandidateSlip) => Date.parse(date ?? '') || 0;

/** What stands in the fields for the two parts; the empty text for an empty one. */
export type TypedAmounts = Parts<number | ''>;

/** What a chosen slip fills in: the goods first, then the packaging. */
export function firstAmounts(receipt: OfflinePayment, slip: CandidateSlip): TypedAmounts {
  const due = dueOf(slip);
  const remainder = resteARapprocher(receipt);
  const product = Math.min(remainder, due.product);
  return { product: product || '', packaging: Math.min(roundToCent(remainder - product), due.packaging) || '' };
}

/** Both fields once one was typed in: the other takes what is left, as far as its part owes it. */
export function enterPart(
  part: SlipPart,
  typed: number | '',
  { max, remainder }: Pick<Figures, 'max' | 'remainder'>,
): TypedAmounts {
  const own = typed && Math.min(typed, max[part]);
  const left = roundToCent(remainder - toNumber(own));
  return eachPart((each) => (each === part ? own : Math.min(max[each], left) || ''));
}

// ---------- Amounts ----------

/** What is paid on each part, and what is rounded off: above 0 a loss, below 0 a gain. */
export interface Split {
  nuAmount: number;
  embAmount: number;
  roundNu: number;
  roundEmb: number;
}

export type Figures = ReturnType<typeof workOut>;

export function workOut({ receipt, slip, typed, treasury, terms, online }: ReconciliationFormState) {
  const { setting, reading, accepts } = terms;
  const remainder = resteARapprocher(receipt);
  const due = dueOf(slip);
  const totalDue = roundToCent(due.product + due.packaging);
  const gap = roundToCent(totalDue - remainder);
  const paid = eachPart((part) => toNumber(typed[part]));
  const total = roundToCent(paid.product + paid.packaging);
  const rest = Math.max(0, roundToCent(remainder - total));
  const threshold = seuilArrondi(setting);

  const overpaid = overpaidPart(slip);
  const wholeCurrency = treasury !== undefined && deviseSansDecimales(treasury.currency);
  const isRoundable = totalDue > 0 && ecartArrondissable(gap, threshold);
  const mayRound = setting.enabled && wholeCurrency && !overpaid;
  const settles = mayRound && isRoundable && (accepts === true || ecartDansReglage(gap, setting));
  const objection = remainderObjection(total, rest, roundToCent(totalDue - total), threshold);
  const rounded = roundedToHundred(totalDue, setting);
  /** The sum was paid as the company rounds it, into a cash box that does not round. */
  const isPaidRounded =
    setting.enabled && !wholeCurrency && !overpaid && rounded !== totalDue && Math.abs(remainder - rounded) < 0.5;
  return {
    remainder,
    due,
    totalDue,
    gap,
    paid,
    total,
    rest,
    overpaid,
    wholeCurrency,
    isRoundable,
    isPaidRounded,
    settles,
    max: eachPart((part) => Math.min(due[part], remainder)),
    refusal: mayRound && reading === 'ok' && accepts === true && !settles ? objection : undefined,
    waiting:
      online &&
      reading === 'attente' &&
      !overpaid &&
      (treasury === undefined || wholeCurrency) &&
      (isRoundable || objection !== undefined),
  };
}

const balancesOf = ({ nuBalance, embBalance }: CandidateSlip): Parts<number> => ({
  product: roundToCent(toNumber(nuBalance)),
  packaging: roundToCent(toNumber(embBalance)),
});

export function dueOf(slip: CandidateSlip): Parts<number> {
  const balances = balancesOf(slip);
  return eachPart((part) => Math.max(0, balances[part]));
}

function overpaidPart(slip: CandidateSlip): { part: SlipPart; amount: number } | undefined {
  const balances = balancesOf(slip);
  const part = SLIP_PARTS.find((part) => exceeds(0, balances[part]));
  return part && { part, amount: -balances[part] };
}

/**
 * All of the receipt goes onto the slip. The goods are paid first; what is missing is a loss, and an excess is a gain that
 * the goods payment brings.
 */
export function splitRemainder(remainder: number, due: Parts<number>): Split {
  const excess = Math.max(0, roundToCent(remainder - due.product - due.packaging));
  const nuAmount = roundToCent(Math.min(remainder, due.product) + excess);
  const embAmount = roundToCent(remainder - nuAmount);
  return {
    nuAmount,
    embAmount,
    roundNu: roundToCent(due.product - nuAmount),
    roundEmb: roundToCent(due.packaging - embAmount),
  };
}

/** Whether the company's own rounding to the hundred allows for the gap: older server computers take no other. */
function ecartDansReglage(gap: number, { downBelow, upFrom }: RoundingSetting): boolean {
  const cents = roundToCent(gap);
  if (!ecartArrondissable(cents, 100) || Math.abs(cents) <= 0.5) return false;
  return cents > 0 ? cents < Math.min(downBelow, 100) : -cents <= 100 - Math.min(upFrom, 100) + 0.5;
}

function roundedToHundred(due: number, { downBelow, upFrom }: RoundingSetting): number {
  const whole = Math.round(due);
  const over = whole % 100;
  if (over === 0) return whole;
  if (over < downBelow) return whole - over;
  return over >= upFrom ? whole - over + 100 : whole;
}

/** A remainder below the threshold is left neither on the receipt nor on the slip. */
function remainderObjection(total: number, rest: number, slipRest: number, threshold: number): string | undefined {
  if (total <= 0 || !exceeds(rest, 0)) return undefined;
  const limit = money(smallRemainderThreshold());
  if (ecartArrondissable(rest, threshold)) {
    return `Il resterait ${money(rest)} sur l’encaissement : un reste de moins de ${limit} n’est plus gardé. Rapprochez tout le montant, ou laissez au moins ${limit}.`;
  }
  if (exceeds(slipRest, 0) && ecartArrondissable(slipRest, threshold)) {
    return `Il resterait ${money(slipRest)} à payer sur ce bordereau : un reste de moins de ${limit} n’est plus laissé. Rapprochez tout le solde de ce poste.`;
  }
  return undefined;
}
