/* What a payment or refund comes to: how much may be typed, how much leaves, and what becomes of a small gap. */
import { sameAmount } from '../../kit/cents';
import { roundTo } from '../../kit/formats';
import {
  cashOf,
  deviseSansDecimales,
  ecartArrondissable,
  type PartAmounts,
  planArrondi,
  seuilArrondi,
} from '../../slips/restesArrondi';
import type { RoundingTerms } from '../../slips/roundingTerms';
import { eachPart, type PartSums, type Parts, SLIP_PARTS, sumOf } from '../../slips/slipParts';
import type { Treasury } from '../../treasury/treasuryRecord';

export interface PaymentFormState {
  isRefund: boolean;
  slipNumber: string;
  /** What each part owes, below 0 when it is overpaid. Of a refund: what may be paid back. */
  balances: Parts<number>;
  typed: Parts<number>;
  /** What an interrupted send has recorded already. */
  recorded: PartSums;
  /** An earlier send is in doubt: nothing leaves. */
  inDoubt: boolean;
  treasury: Pick<Treasury, 'balance' | 'currency'> | undefined;
  terms: RoundingTerms;
  busy: boolean;
  /** Recorded with its rounding: the sheet only shows the outcome. */
  settled: boolean;
}

export type PaymentFigures = ReturnType<typeof workOut>;

export function workOut({ isRefund, balances, typed: entered, recorded, inDoubt, treasury, terms }: PaymentFormState) {
  const combined = balances.product > 0 && balances.packaging > 0;
  const single = balances.product > 0 ? 'product' : 'packaging';
  const open = SLIP_PARTS.filter((part) => (combined || part === single) && recorded[part] === undefined);
  const max = eachPart((part) => {
    if (!isRefund) return Math.max(0, roundTo(balances[part]));
    return Math.max(0, Math.min(Math.round(balances[part]), treasury ? Math.floor(treasury.balance) : Infinity));
  });
  // Somebody else may have paid the slip meanwhile: not even a small amount is taken then, as a gain.
  const payable = Math.max(max.product, max.packaging) > 0;
  // What was typed into a field that has gone since does not count.
  const typed = eachPart((part) => (open.includes(part) ? entered[part] : 0));

  const fresh = payable && !isRefund && Object.keys(recorded).length === 0;
  const overpaid = SLIP_PARTS.some((part) => roundTo(balances[part]) < 0);
  const currencyAllowed = !treasury || deviseSansDecimales(treasury.currency);
  const mayRound = fresh && !overpaid && currencyAllowed;
  const pending = mayRound && terms.reading === 'attente';
  const available = mayRound && terms.setting.enabled && terms.settlesGap === true;
  const seuil = seuilArrondi(terms.setting);
  const planOf = (paid: Parts<number>, parPart = terms.settlesOnePart) =>
    fresh && !inDoubt ? planArrondi(asAmounts(balances), asAmounts(paid), seuil, { parPart }) : null;

  // More than is due is taken only where a rounding can book the excess as a gain.
  const typedPlan = planOf(typed);
  const takesExcess = typedPlan !== null && (available || pending);
  const within = eachPart((part) => (isRefund || max[part] === 0 ? typed[part] : Math.min(typed[part], max[part])));
  const paid = takesExcess ? typed : within;
  const total = sumOf(paid);
  const plan = available && treasury ? (typedPlan ?? planOf(paid)) : null;

  const totalDue = sumOf(eachPart((part) => Math.max(0, balances[part])));
  const smallGap = (collected: number) => {
    const gap = Math.abs(roundTo(totalDue - collected));
    return fresh && collected > 0 && ecartArrondissable(gap, seuil) ? gap : 0;
  };
  const partPlan = mayRound ? planOf(paid, true) : null;
  /** What a rounding could settle: the gap of the whole payment, or that of a part paid alone. */
  const gap = smallGap(total);
  const partGap = partPlan?.parPart ? partPlan.ecart : 0;
  return {
    combined,
    open,
    max,
    payable,
    typed,
    paid,
    total,
    totalDue,
    plan,
    gap,
    partGap,
    overpaid,
    currencyAllowed,
    seuil,
    /** Typed above what is due, and not recorded. */
    excess: roundTo(sumOf(typed) - total),
    excessMayRound: typedPlan !== null || (overpaid && !inDoubt && smallGap(sumOf(typed)) > 0),
    waiting: pending && (gap > 0 || partGap > 0),
    remainder: Math.max(0, roundTo(totalDue - total - (plan?.ecart ?? 0))),
    redistributed: plan !== null && !sameAmounts(cashOf(plan), paid),
  };
}

const asAmounts = ({ product, packaging }: Parts<number>): PartAmounts => ({ nu: product, emb: packaging });

const sameAmounts = (a: Parts<number>, b: Parts<number>): boolean =>
  SLIP_PARTS.every((part) => sameAmount(a[part], b[part]));
