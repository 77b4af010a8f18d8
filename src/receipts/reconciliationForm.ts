import { exceeds, roundToCent, toNumber } from '../kit/cents';
import { formatNombre, formatAriaryCentimes as money } from '../kit/formats';
import {
  deviseSansDecimales,
  ecartArrondissable,
  MSG_LECTURE_REGLAGE,
  msgSeuilArrondi,
  type RoundingSetting,
  seuilArrondi,
  smallRemainderThreshold,
} from '../slips/restesArrondi';
import type { RoundingTerms } from '../slips/roundingTerms';
import { eachPart, type Parts, SLIP_PARTS, type SlipPart } from '../slips/slipParts';
import type { SettlementSlip } from '../slips/slipRecord';
import type { Treasury } from '../treasury/treasuryRecord';
import { type OfflinePayment, type ReconciliationAttempt, resteARapprocher } from './offlinePayment';

/** All that the sheet shows and allows while a receipt is settled on a slip, as one function of what was entered and read. */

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

export interface ReconciliationForm {
  /** What the receipt still holds. */
  remainder: number;
  due: Parts<number>;
  max: Parts<number>;
  /** What is entered for each part. */
  paid: Parts<number>;
  total: number;
  /** Left on the receipt afterwards. */
  rest: number;
  /** Slip and receipt are settled at once. The fields for the parts then go. */
  settlement: Settlement | null;
  /** The terms of the rounding are still to be read, and matter here. */
  waiting: boolean;
  /** Why these amounts cannot leave. */
  refusal?: string;
  /** What becomes of the rest. */
  restNote?: string;
  /** Why a small gap is not settled. */
  warning?: string;
  button: { label: string; enabled: boolean };
}

/** What is paid on each part, and what is rounded off: above 0 a loss, below 0 a gain. */
export interface Split {
  nuAmount: number;
  embAmount: number;
  roundNu: number;
  roundEmb: number;
}

export interface Settlement extends Split {
  title: string;
  /** Beside the amount that the cash box receives. */
  rounding: { label: string; value: string };
  explanation: string;
  /** Where an excess could pay another slip instead. */
  hint?: string;
}

export function reconciliationForm(state: ReconciliationFormState): ReconciliationForm {
  const figures = workOut(state);
  const { remainder, due, max, paid, total, rest, settles, waiting, refusal } = figures;
  const { treasury, online, busy } = state;
  const withinLimits =
    !exceeds(paid.product, max.product) && !exceeds(paid.packaging, max.packaging) && !exceeds(total, remainder);
  const sendable = settles || (total > 0 && withinLimits && !refusal && !waiting);
  return {
    remainder,
    due,
    max,
    paid,
    total,
    rest,
    waiting,
    refusal,
    settlement: settles ? settlementOf(state, figures) : null,
    restNote:
      rest > 0 && !settles && !refusal && !waiting
        ? 'Le reliquat restera « en attente » — rapprochable plus tard sur un autre bordereau du même client.'
        : undefined,
    warning: whyUnsettled(state, figures),
    button: { label: buttonLabel(state, figures), enabled: sendable && treasury !== undefined && online && !busy },
  };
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
  { max, remainder }: Pick<ReconciliationForm, 'max' | 'remainder'>,
): TypedAmounts {
  const own = typed && Math.min(typed, max[part]);
  const left = roundToCent(remainder - toNumber(own));
  return eachPart((each) => (each === part ? own : Math.min(max[each], left) || ''));
}

// ---------- Amounts ----------

type Figures = ReturnType<typeof workOut>;

function workOut({ receipt, slip, typed, treasury, terms, online }: ReconciliationFormState) {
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
export function ecartDansReglage(gap: number, { downBelow, upFrom }: RoundingSetting): boolean {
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

// ---------- What the sheet says ----------

function settlementOf({ slip, hasOtherSlip }: ReconciliationFormState, figures: Figures): Settlement {
  const { due, totalDue, remainder, gap } = figures;
  const size = money(Math.abs(gap));
  const number = slip.number || slip.id;
  const split = splitRemainder(remainder, due);
  const title = msgSeuilArrondi();
  if (gap > 0) {
    return {
      ...split,
      title,
      rounding: { label: "Perte d'arrondi", value: `-${size}` },
      explanation: `Solde dû ${money(totalDue)} → encaissé ${money(remainder)}. Le bordereau ${number} et l’encaissement seront soldés (NU et Emballage à 0) : la caisse reçoit le cash encaissé, l’écart de ${size} est une perte d’arrondi, tracée, sans mouvement de caisse.`,
    };
  }
  return {
    ...split,
    title,
    rounding: { label: "Gain d'arrondi", value: `+${size}` },
    explanation: `Solde dû ${money(totalDue)} → encaissé ${money(remainder)}. Le bordereau ${number} et l’encaissement seront soldés (NU et Emballage à 0) : la caisse reçoit le cash encaissé, l’écart de ${size} est un gain d’arrondi, tracé, sans mouvement de caisse.`,
    hint: hasOtherSlip
      ? `Ce client a un autre bordereau en cours : pour que l’excédent de ${size} serve à le payer au lieu d’être un gain d’arrondi, touchez « Changer de bordereau » et rapprochez d’abord cet autre bordereau.`
      : undefined,
  };
}

function whyUnsettled({ treasury, terms }: ReconciliationFormState, figures: Figures): string | undefined {
  const { gap, isRoundable, isPaidRounded, settles, wholeCurrency, overpaid } = figures;
  const isSmallGap = isRoundable || (isPaidRounded && treasury !== undefined);
  if (!isSmallGap || settles || terms.reading === 'attente') return undefined;
  const size = money(Math.abs(gap));
  if (terms.reading === 'illisible') {
    return `Le réglage « Arrondi des règlements » n’a pas pu être lu : l’écart de ${size} n’est pas soldé tout seul. Rapprochement normal possible, ou fermez puis rouvrez la feuille avec une connexion stable.`;
  }
  if (!terms.setting.enabled || !treasury) return undefined;
  if (!wholeCurrency) {
    const currency = treasury.currency || '?';
    return `Caisse en ${currency}, une devise à centimes : aucun arrondi, le paiement se rapproche au centime près (l’écart de ${withCents(gap, currency)} n’est pas soldé tout seul).`;
  }
  if (overpaid) {
    return overpaid.part === 'product'
      ? `Ce bordereau porte un trop-perçu de ${money(overpaid.amount)} sur le NU : l’écart n’est pas soldé tout seul (rapprochement normal).`
      : `Ce bordereau porte un trop-perçu de ${money(overpaid.amount)} sur l’Emballage : l’écart n’est pas soldé tout seul (rapprochement normal).`;
  }
  return terms.accepts === false
    ? `Écart de ${size} : le poste serveur est d’une version d’avant la 2.0.33, qui refuse un tel arrondi. Mettez d’abord le poste serveur à jour ; en attendant, rapprochement normal (l’écart reste à solder).`
    : `Écart de ${size} : la version du poste serveur n’a pas pu être lue, l’écart n’est pas soldé tout seul. Rapprochement normal possible, ou fermez puis rouvrez la feuille avec une connexion stable.`;
}

/** 1 234,50 EUR; a currency that is not known is left out. */
function withCents(gap: number, currency: string): string {
  const [whole, cents] = Math.abs(gap).toFixed(2).split('.');
  const value = `${formatNombre(Number(whole))},${cents}`;
  return currency === '?' ? value : `${value} ${currency}`;
}

function buttonLabel({ busy }: ReconciliationFormState, { settles, waiting, remainder, total }: Figures): string {
  if (busy) return 'Envoi…';
  if (settles) return `Arrondir et solder ${money(remainder)}`;
  return waiting ? MSG_LECTURE_REGLAGE : `Rapprocher ${money(total)}`;
}

// ---------- An attempt that was interrupted ----------

/** What is known of it, and what resuming it does. */
export function resumeTexts({ nuAmount, embAmount, slipNumber, isRounding, roundNu, roundEmb }: ReconciliationAttempt) {
  const text = `Un rapprochement de ${money(nuAmount + embAmount)} vers le bordereau ${slipNumber} a été lancé mais jamais confirmé (NU ${money(nuAmount)} · Emb ${money(embAmount)}). La reprise vérifie d’abord au serveur : ce qui y est déjà est compté sans rien renvoyer ; seule une part manquante est envoyée, avec une caisse.`;
  const rounding = isRounding ? roundToCent(toNumber(roundNu) + toNumber(roundEmb)) : 0;
  if (rounding === 0) return [text];
  return [
    text,
    rounding < 0
      ? `Écart soldé tout seul par cette reprise : gain d’arrondi de ${money(-rounding)} (tracé sur le bordereau, sans mouvement de caisse).`
      : `Écart soldé tout seul par cette reprise : perte d’arrondi de ${money(rounding)} (tracée sur le bordereau, sans mouvement de caisse).`,
  ];
}
