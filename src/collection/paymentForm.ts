import { formatMontant, parseMontant, saisieMontant } from '../kit/amount';
import { formatAriaryCentimes as amount, formatAriary, roundTo } from '../kit/formats';
import type { CompanySettings, ServerHealth } from '../kit/reads';
import {
  deviseSansDecimales,
  ecartArrondissable,
  lireReglageArrondi,
  MSG_LECTURE_REGLAGE,
  msgSeuilArrondi,
  type PartAmounts,
  planArrondi,
  REGLAGE_ARRONDI_PAR_DEFAUT,
  type RoundingPlan,
  type RoundingSetting,
  reglageArrondiEffectif,
  serveurArrondiParPart,
  serveurSoldeEcart,
  seuilArrondi,
} from '../slips/restesArrondi';
import type { Treasury } from '../treasury/treasuryRecord';
import { EXCESS_REASONS, GAP_REASONS, type Obstacle, PART_GAP_REASONS } from './gapReasons';

/** All that the sheet of a payment or refund shows and allows, as one function of what was entered and read. */

export type PaymentPart = 'product' | 'packaging';
export type Parts<T> = Readonly<Record<PaymentPart, T>>;
/** The amounts of those parts that have one. */
export type PartSums = Partial<Record<PaymentPart, number>>;

export const PAYMENT_PARTS = ['product', 'packaging'] as const;

export const PART_LABELS: Parts<{ short: string; full: string }> = {
  product: { short: 'NU', full: 'NU (Marchandise)' },
  packaging: { short: 'Emballage', full: 'Emballage (Consigne)' },
};

/** Whether a small gap is settled with the payment, as far as that was read. */
export interface RoundingTerms {
  reading: 'attente' | 'ok' | 'illisible';
  setting: RoundingSetting;
  /** What the server computer can do; null when it does not say. */
  settlesGap: boolean | null;
  settlesOnePart: boolean | null;
}

export const TERMS_TO_READ: RoundingTerms = {
  reading: 'attente',
  setting: REGLAGE_ARRONDI_PAR_DEFAUT,
  settlesGap: null,
  settlesOnePart: null,
};

/** Each record is null when it could not be read. */
export const roundingTerms = (company: CompanySettings | null, health: ServerHealth | null): RoundingTerms => ({
  reading: company ? 'ok' : 'illisible',
  setting: company ? reglageArrondiEffectif(lireReglageArrondi(company), health) : REGLAGE_ARRONDI_PAR_DEFAUT,
  settlesGap: serveurSoldeEcart(health),
  settlesOnePart: serveurArrondiParPart(health),
});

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

export interface PaymentForm {
  /** Both parts can be paid at once. */
  combined: boolean;
  fields: readonly AmountField[];
  /** What leaves with the button. */
  amounts: PartSums;
  total: number;
  plan: RoundingPlan | null;
  /** Still due after that. */
  remainder: number;
  planLines: readonly string[];
  /** Why a small gap stays due. */
  reason?: string;
  /** The button waits for the terms of the rounding. */
  waiting: boolean;
  /** The treasury holds less than the refund. */
  shortage?: string;
  /** What becomes of the gap, in short, beside the button. */
  summary: readonly string[];
  button: { label: string; enabled: boolean };
}

export interface EnteredAmount {
  text: string;
  amount: number;
}

export interface AmountField {
  part: PaymentPart;
  label: string;
  /** Beside the label of a combined payment. */
  limit?: string;
  max: number;
  /** Of the button that enters the maximum. */
  fill: string;
  /** More than the maximum was typed, and the maximum counts. */
  isCut: boolean;
}

export function paymentForm(state: PaymentFormState): PaymentForm {
  const figures = workOut(state);
  const { combined, open, max, payable, paid, total, plan, remainder, waiting } = figures;
  const { isRefund, inDoubt, treasury, busy, settled } = state;
  const unsettled = whyUnsettled(state, figures);
  const isShort = isRefund && treasury !== undefined && total > treasury.balance;
  const withinDue = PAYMENT_PARTS.every((part) => paid[part] <= max[part] + 1);
  const sendable = payable && total > 0 && treasury !== undefined && !isShort && (plan !== null || withinDue);
  return {
    ...{ combined, total, plan, remainder, waiting },
    fields: open.map((part) => amountField(part, state, figures)),
    amounts: Object.fromEntries(open.filter((part) => paid[part] > 0).map((part) => [part, paid[part]])),
    planLines: plan ? linesOf(plan, state, figures) : [],
    reason: unsettled?.reason,
    shortage: isShort ? shortageOf(treasury, figures) : undefined,
    summary: plan ? summaryOf(plan, figures) : unsettled ? [unsettled.summary] : [],
    button: { label: buttonLabel(state, figures), enabled: !busy && (settled || (sendable && !inDoubt && !waiting)) },
  };
}

/** What a field holds once its text has changed. No more is paid back than possible. */
export function enterAmount(text: string, { max }: AmountField, isRefund: boolean): EnteredAmount {
  const amount = parseMontant(text);
  if (isRefund && max > 0 && amount > max) return { text: formatMontant(max), amount: max };
  return { text: saisieMontant(text), amount };
}

// ---------- Amounts ----------

type Figures = ReturnType<typeof workOut>;

function workOut({ isRefund, balances, typed: entered, recorded, inDoubt, treasury, terms }: PaymentFormState) {
  const combined = balances.product > 0 && balances.packaging > 0;
  const single = balances.product > 0 ? 'product' : 'packaging';
  const open = PAYMENT_PARTS.filter((part) => (combined || part === single) && recorded[part] === undefined);
  const max = eachPart((part) => {
    if (!isRefund) return Math.max(0, roundTo(balances[part]));
    return Math.max(0, Math.min(Math.round(balances[part]), treasury ? Math.floor(treasury.balance) : Infinity));
  });
  // Somebody else may have paid the slip meanwhile: not even a small amount is taken then, as a gain.
  const payable = Math.max(max.product, max.packaging) > 0;
  // What was typed into a field that has gone since does not count.
  const typed = eachPart((part) => (open.includes(part) ? entered[part] : 0));

  const fresh = payable && !isRefund && Object.keys(recorded).length === 0;
  const overpaid = Math.min(balances.product, balances.packaging) < -0.005;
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
  const total = sum(paid);
  const plan = available && treasury ? (typedPlan ?? planOf(paid)) : null;

  const totalDue = sum(eachPart((part) => Math.max(0, balances[part])));
  const smallGap = (collected: number) => {
    const gap = Math.abs(roundTo(totalDue - collected));
    return fresh && collected > 0 && ecartArrondissable(gap, seuil) ? gap : 0;
  };
  const partPlan = mayRound ? planOf(paid, true) : null;
  /** What a rounding could settle: the gap of the whole payment, or that of a part paid alone. */
  const gap = smallGap(total);
  const partGap = partPlan?.parPart ? partPlan.ecart : 0;
  return {
    ...{ combined, open, max, payable, typed, paid, total, totalDue },
    ...{ plan, gap, partGap, overpaid, currencyAllowed, seuil },
    /** Typed above what is due, and not recorded. */
    excess: roundTo(sum(typed) - total),
    excessMayRound: typedPlan !== null || (overpaid && !inDoubt && smallGap(sum(typed)) > 0),
    waiting: pending && (gap > 0 || partGap > 0),
    remainder: Math.max(0, roundTo(totalDue - total - (plan?.ecart ?? 0))),
    redistributed: plan !== null && !sameAmounts(plan, paid),
  };
}

const eachPart = <T>(make: (part: PaymentPart) => T): Parts<T> => ({
  product: make('product'),
  packaging: make('packaging'),
});

const sum = ({ product, packaging }: Parts<number>): number => roundTo(product + packaging);

const asAmounts = ({ product, packaging }: Parts<number>): PartAmounts => ({ nu: product, emb: packaging });

const sameAmounts = ({ payNu, payEmb }: RoundingPlan, { product, packaging }: Parts<number>): boolean =>
  Math.abs(payNu - product) < 0.005 && Math.abs(payEmb - packaging) < 0.005;

// ---------- What the sheet says ----------

function amountField(part: PaymentPart, { isRefund }: PaymentFormState, figures: Figures): AmountField {
  const { full } = PART_LABELS[part];
  const { combined } = figures;
  const max = figures.max[part];
  const isOver = !isRefund && max > 0 && figures.typed[part] > max;
  const isCut = isOver && figures.paid[part] === max;
  const limit = isOver && !isCut ? `— dû ${amount(max)}` : `— max ${amount(max)}`;
  if (isRefund) {
    return combined
      ? { part, label: full, limit, max, fill: `Tout rembourser : ${amount(max)}`, isCut }
      : { part, label: `Montant (à rembourser) — ${full}`, max, fill: `Rembourser tout : ${amount(max)}`, isCut };
  }
  return combined
    ? { part, label: full, limit, max, fill: `Tout encaisser : ${amount(max)}`, isCut }
    : { part, label: `Montant (reçu) — ${full}`, max, fill: `Encaisser tout : ${amount(max)}`, isCut };
}

function shortageOf({ balance }: Pick<Treasury, 'balance'>, { combined, total }: Figures): string {
  return combined
    ? `⚠ Solde de caisse insuffisant (${formatAriary(balance)} disponible pour ${amount(total)} demandé)`
    : `⚠ Solde de caisse insuffisant (${formatAriary(balance)} disponible)`;
}

function linesOf(plan: RoundingPlan, state: PaymentFormState, figures: Figures): string[] {
  const { payNu, payEmb } = plan;
  return [
    msgSeuilArrondi(figures.seuil),
    ...(plan.parPart ? linesByPart(plan, state, figures) : [settlementLine(plan, state, figures)]),
    ...(figures.redistributed
      ? [`Encaissement réparti : ${amount(payNu)} sur le NU, ${amount(payEmb)} sur l’Emballage.`]
      : []),
  ];
}

function settlementLine({ ecart }: RoundingPlan, { slipNumber }: PaymentFormState, figures: Figures): string {
  const total = amount(figures.total);
  const due = amount(figures.totalDue);
  return ecart < 0
    ? `Solde dû ${due} → encaissé ${total}. Le bordereau ${slipNumber} sera soldé (NU et Emballage à 0) : la caisse reçoit ${total}, l’écart de ${amount(-ecart)} est un gain d’arrondi, tracé, sans mouvement de caisse.`
    : `Solde dû ${due} → encaissé ${total}. Le bordereau ${slipNumber} sera soldé (NU et Emballage à 0) : la caisse reçoit ${total}, l’écart de ${amount(ecart)} est une perte d’arrondi, tracée, sans mouvement de caisse.`;
}

function linesByPart({ roundNu, roundEmb }: RoundingPlan, { balances }: PaymentFormState, { paid }: Figures): string[] {
  const rounding = { product: roundNu, packaging: roundEmb };
  return PAYMENT_PARTS.filter((part) => balances[part] > 0.005).map((part) => {
    const label = PART_LABELS[part].short;
    if (rounding[part] !== 0) {
      return `${label} : écart de ${amount(rounding[part])} soldé en perte d’arrondi (${amount(paid[part])} encaissés pour ${amount(balances[part])} dus), sans mouvement de caisse pour l’écart.`;
    }
    const rest = roundTo(balances[part] - paid[part]);
    return rest > 0.005 ? `${label} : encore dû ${amount(rest)}.` : `${label} : soldé par le paiement.`;
  });
}

function summaryOf({ ecart, parPart, payNu, payEmb }: RoundingPlan, { remainder, redistributed }: Figures): string[] {
  const outcome = parPart
    ? `Écart de ${amount(ecart)} soldé, encore dû ${amount(remainder)}`
    : ecart < 0
      ? `Le bordereau sera soldé, dont gain d’arrondi : ${amount(-ecart)}`
      : `Le bordereau sera soldé, dont perte d’arrondi : ${amount(ecart)}`;
  return redistributed ? [outcome, `Réparti : NU ${amount(payNu)}, Emballage ${amount(payEmb)}`] : [outcome];
}

function whyUnsettled({ terms }: PaymentFormState, figures: Figures): { reason: string; summary: string } | undefined {
  const { plan, gap, partGap, excess, excessMayRound, overpaid, currencyAllowed, total } = figures;
  if (plan || terms.reading === 'attente') return undefined;
  const obstacle = (able: boolean | null): Obstacle | undefined => {
    if (terms.reading === 'illisible') return 'unreadable';
    if (!terms.setting.enabled || !currencyAllowed) return undefined;
    if (overpaid) return 'overpaid';
    if (able === null) return 'unknownServer';
    return able ? undefined : 'oldServer';
  };

  const why = obstacle(terms.settlesGap);
  if (gap > 0 && why) return { reason: GAP_REASONS[why](gap), summary: stillDue(gap) };
  if (excess > 0 && excessMayRound && why) {
    return {
      reason: EXCESS_REASONS[why](excess, total),
      summary: 'Montant ramené au dû : l’écart n’est pas soldé tout seul',
    };
  }
  const whyPart = obstacle(terms.settlesOnePart);
  return partGap > 0 && whyPart
    ? { reason: PART_GAP_REASONS[whyPart](partGap), summary: stillDue(partGap) }
    : undefined;
}

const stillDue = (gap: number) => `Écart de ${amount(gap)} non soldé : il restera dû`;

function buttonLabel(
  { isRefund, busy, settled, recorded }: PaymentFormState,
  { total, plan, waiting }: Figures,
): string {
  if (busy) return 'Enregistrement…';
  if (settled) return 'Fermer';
  if (waiting) return MSG_LECTURE_REGLAGE;
  if (plan?.parPart) return `Encaisser ${amount(total)} et solder l’écart`;
  if (plan) return `Encaisser et solder ${amount(total)}`;
  if (Object.keys(recorded).length > 0) {
    return isRefund ? `Reprendre — rembourser ${amount(total)}` : `Reprendre — encaisser ${amount(total)}`;
  }
  return isRefund ? `Rembourser ${amount(total)}` : `Encaisser ${amount(total)}`;
}
