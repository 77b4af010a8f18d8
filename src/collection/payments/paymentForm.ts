/* All that the sheet of a payment or refund shows and allows, as one function of what was entered and read. */
import { formatAriary, formatAriaryCentimes as money, roundTo } from '../../kit/formats';
import { MSG_LECTURE_REGLAGE, msgSeuilArrondi, type RoundingPlan } from '../../slips/restesArrondi';
import { PART_LABELS, type PartSums, SLIP_PARTS, type SlipPart } from '../../slips/slipParts';
import type { Treasury } from '../../treasury/treasuryRecord';
import { EXCESS_REASONS, GAP_REASONS, type Obstacle, PART_GAP_REASONS } from './gapReasons';
import { type PaymentFigures, type PaymentFormState, workOut } from './paymentFigures';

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

interface AmountField {
  part: SlipPart;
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
  const withinDue = SLIP_PARTS.every((part) => paid[part] <= max[part] + 1);
  const sendable = payable && total > 0 && treasury !== undefined && !isShort && (plan !== null || withinDue);
  return {
    combined,
    total,
    plan,
    remainder,
    waiting,
    fields: open.map((part) => amountField(part, state, figures)),
    amounts: Object.fromEntries(open.filter((part) => paid[part] > 0).map((part) => [part, paid[part]])),
    planLines: plan ? linesOf(plan, state, figures) : [],
    reason: unsettled?.reason,
    shortage: isShort ? shortageOf(treasury, figures) : undefined,
    summary: plan ? summaryOf(plan, figures) : unsettled ? [unsettled.summary] : [],
    button: { label: buttonLabel(state, figures), enabled: !busy && (settled || (sendable && !inDoubt && !waiting)) },
  };
}

/** What a field keeps of a typed amount: no more is paid back than possible. */
export const keptAmount = <Typed extends number | ''>(typed: Typed, max: number, isRefund: boolean): Typed | number =>
  isRefund && max > 0 && typed !== '' ? Math.min(typed, max) : typed;

// ---------- What the sheet says ----------

function amountField(part: SlipPart, { isRefund }: PaymentFormState, figures: PaymentFigures): AmountField {
  const { full } = PART_LABELS[part];
  const { combined } = figures;
  const max = figures.max[part];
  const isOver = !isRefund && max > 0 && figures.typed[part] > max;
  const isCut = isOver && figures.paid[part] === max;
  const limit = isOver && !isCut ? `— dû ${money(max)}` : `— max ${money(max)}`;
  if (isRefund) {
    return combined
      ? { part, label: full, limit, max, fill: `Tout rembourser : ${money(max)}`, isCut }
      : { part, label: `Montant (à rembourser) — ${full}`, max, fill: `Rembourser tout : ${money(max)}`, isCut };
  }
  return combined
    ? { part, label: full, limit, max, fill: `Tout encaisser : ${money(max)}`, isCut }
    : { part, label: `Montant (reçu) — ${full}`, max, fill: `Encaisser tout : ${money(max)}`, isCut };
}

function shortageOf({ balance }: Pick<Treasury, 'balance'>, { combined, total }: PaymentFigures): string {
  return combined
    ? `⚠ Solde de caisse insuffisant (${formatAriary(balance)} disponible pour ${money(total)} demandé)`
    : `⚠ Solde de caisse insuffisant (${formatAriary(balance)} disponible)`;
}

function linesOf(plan: RoundingPlan, state: PaymentFormState, figures: PaymentFigures): string[] {
  const { payNu, payEmb } = plan;
  return [
    msgSeuilArrondi(figures.seuil),
    ...(plan.parPart ? linesByPart(plan, state, figures) : [settlementLine(plan, state, figures)]),
    ...(figures.redistributed
      ? [`Encaissement réparti : ${money(payNu)} sur le NU, ${money(payEmb)} sur l’Emballage.`]
      : []),
  ];
}

function settlementLine({ ecart }: RoundingPlan, { slipNumber }: PaymentFormState, figures: PaymentFigures): string {
  const total = money(figures.total);
  const due = money(figures.totalDue);
  return ecart < 0
    ? `Solde dû ${due} → encaissé ${total}. Le bordereau ${slipNumber} sera soldé (NU et Emballage à 0) : la caisse reçoit ${total}, l’écart de ${money(-ecart)} est un gain d’arrondi, tracé, sans mouvement de caisse.`
    : `Solde dû ${due} → encaissé ${total}. Le bordereau ${slipNumber} sera soldé (NU et Emballage à 0) : la caisse reçoit ${total}, l’écart de ${money(ecart)} est une perte d’arrondi, tracée, sans mouvement de caisse.`;
}

function linesByPart(
  { roundNu, roundEmb }: RoundingPlan,
  { balances }: PaymentFormState,
  { paid }: PaymentFigures,
): string[] {
  const rounding = { product: roundNu, packaging: roundEmb };
  return SLIP_PARTS.filter((part) => roundTo(balances[part]) > 0).map((part) => {
    const label = PART_LABELS[part].short;
    if (rounding[part] !== 0) {
      return `${label} : écart de ${money(rounding[part])} soldé en perte d’arrondi (${money(paid[part])} encaissés pour ${money(balances[part])} dus), sans mouvement de caisse pour l’écart.`;
    }
    const rest = roundTo(balances[part] - paid[part]);
    return rest > 0 ? `${label} : encore dû ${money(rest)}.` : `${label} : soldé par le paiement.`;
  });
}

function summaryOf(
  { ecart, parPart, payNu, payEmb }: RoundingPlan,
  { remainder, redistributed }: PaymentFigures,
): string[] {
  const outcome = parPart
    ? `Écart de ${money(ecart)} soldé, encore dû ${money(remainder)}`
    : ecart < 0
      ? `Le bordereau sera soldé, dont gain d’arrondi : ${money(-ecart)}`
      : `Le bordereau sera soldé, dont perte d’arrondi : ${money(ecart)}`;
  return redistributed ? [outcome, `Réparti : NU ${money(payNu)}, Emballage ${money(payEmb)}`] : [outcome];
}

function whyUnsettled(
  { terms }: PaymentFormState,
  figures: PaymentFigures,
): { reason: string; summary: string } | undefined {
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

const stillDue = (gap: number) => `Écart de ${money(gap)} non soldé : il restera dû`;

function buttonLabel(
  { isRefund, busy, settled, recorded }: PaymentFormState,
  { total, plan, waiting }: PaymentFigures,
): string {
  if (busy) return 'Enregistrement…';
  if (settled) return 'Fermer';
  if (waiting) return MSG_LECTURE_REGLAGE;
  if (plan?.parPart) return `Encaisser ${money(total)} et solder l’écart`;
  if (plan) return `Encaisser et solder ${money(total)}`;
  if (Object.keys(recorded).length > 0) {
    return isRefund ? `Reprendre — rembourser ${money(total)}` : `Reprendre — encaisser ${money(total)}`;
  }
  return isRefund ? `Rembourser ${money(total)}` : `Encaisser ${money(total)}`;
}
