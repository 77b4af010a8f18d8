/**
 * The balances of a slip under the two rules that split it into goods and packaging. Both give the same total; they
 * differ where a packaging refund meets packaging that was credited beyond what was invoiced.
 */

import { roundToCent, toNumber } from '../kit/cents';
import { utcMidnight } from '../kit/days';
import { roundTo } from '../kit/formats';
import { recordsOf } from '../kit/reads/recordValues';
import type { SlipPart } from './slipParts';
import {
  lignesDocument,
  montantPaiementSigne,
  type RoundedBreakdown,
  type SettlementSlip,
  type SlipBreakdown,
  type SlipDocument,
  type SlipLine,
  valeurLigneTtc,
} from './slipRecord';

interface SplitRule {
  /** The part in which a line or a payment of this type counts, if it counts at all. */
  partOf(type: unknown): SlipPart | undefined;
  linesOf(document: SlipDocument): readonly SlipLine[];
  /** Whether refunded packaging uses up the packaging surplus before the rest of it moves to the goods part. */
  refundsUseSurplus: boolean;
  /** Whether delivery fees are summed apart from the goods. The order of a sum decides about its last cent. */
  feesApart: boolean;
}

const CORRECTED_RULE: SplitRule = {
  partOf(type) {
    if (type === 'packaging') return 'packaging';
    return !type || type === 'product' ? 'product' : undefined;
  },
  linesOf: lignesDocument,
  refundsUseSurplus: true,
  feesApart: true,
};

/** The rule of version 1.3.68. Slips of that time keep their balances by it, so it stays as it was. */
const OLD_RULE: SplitRule = {
  partOf: (type) => (type === 'packaging' ? 'packaging' : 'product'),
  linesOf: ({ lines }) => recordsOf(lines),
  refundsUseSurplus: false,
  feesApart: false,
};

/** By the corrected rule, not rounded. */
export const computeSlipBalances = (documents: unknown): SlipBreakdown => split(documents, CORRECTED_RULE);

/** By the corrected rule, to the cent. */
export const computeSlipBalancesRounded = ({ documents }: Pick<SettlementSlip, 'documents'>): RoundedBreakdown =>
  toCents(computeSlipBalances(documents), roundTo);

/** By the old rule, to the cent. */
export const computeSlipBalancesLegacy = (documents: unknown): RoundedBreakdown =>
  toCents(split(documents, OLD_RULE), roundToCent);

type DatedSlip = Pick<SettlementSlip, 'splitRule' | 'createdAt' | 'date'>;

/** `since`: the instant from which slips follow the corrected rule; without one they all follow the old rule. */
export function usesCorrectedSplitRule(slip: DatedSlip, since: number | null | undefined): boolean {
  if (since == null || !Number.isFinite(since)) return false;
  if (slip.splitRule === 'legacy' || slip.splitRule === 'corrected') return slip.splitRule === 'corrected';
  const created = lireDateIso(slip.createdAt) ?? lireDateIso(slip.date);
  return created !== null && created >= since;
}

/** By the rule that the slip follows, to the cent. */
export const computeSlipBalancesByRule = (
  slip: DatedSlip & Pick<SettlementSlip, 'documents'>,
  since: number | null | undefined,
): RoundedBreakdown =>
  usesCorrectedSplitRule(slip, since) ? computeSlipBalancesRounded(slip) : computeSlipBalancesLegacy(slip.documents);

/** The two balances of a slip by the rule that it follows, to the cent. */
export function soldesBordereau(
  slip: DatedSlip & Pick<SettlementSlip, 'documents'>,
  since: number | null = null,
): { nu: number; emb: number } {
  const { productBalance, packagingBalance } = computeSlipBalancesByRule(slip, since);
  return { nu: productBalance, emb: packagingBalance };
}

/** The packaging credit that stays on the packaging part. */
export const avoirsEmballageNets = ({ cnPackagingTotal, packagingSurplus }: SlipBreakdown): number =>
  cnPackagingTotal - packagingSurplus;

const DATE_ISO = /^(\d{4}-\d{2}-\d{2})(?:[T ]\d{2}:\d{2}(?::\d{2}(?:\.\d{1,6})?)?(?:Z|[+-]\d{2}:?\d{2})?)?$/;

/** Milliseconds since 1970: a bare day is its midnight in UTC, a time without zone is the phone's. */
export function lireDateIso(text: unknown): number | null {
  const [date, day] = (typeof text === 'string' && DATE_ISO.exec(text.trim())) || [];
  if (!date || !day || Number.isNaN(utcMidnight(day))) return null;
  const instant = Date.parse(date);
  return Number.isNaN(instant) ? null : instant;
}

function split(documents: unknown, rule: SplitRule): SlipBreakdown {
  const invoiced = { product: 0, packaging: 0 };
  const credited = { product: 0, packaging: 0 };
  const paid = { product: 0, packaging: 0 };
  let feesApart = 0;

  for (const document of recordsOf<SlipDocument>(documents)) {
    if (document.type === 'payment') {
      const part = rule.partOf(document.paymentType);
      if (part) paid[part] += montantPaiementSigne(document);
    } else if (document.type === 'invoice' || document.type === 'creditNote') {
      const total = document.type === 'invoice' ? invoiced : credited;
      for (const line of rule.linesOf(document)) {
        const part = rule.partOf(line.type);
        if (part) total[part] += valeurLigneTtc(line);
      }
      const fee = document.type === 'invoice' ? toNumber(document.deliveryFee) : 0;
      if (rule.feesApart) feesApart += fee;
      else total.product += fee;
    }
  }
  invoiced.product += feesApart;

  const refunded = rule.refundsUseSurplus ? Math.min(0, paid.packaging) : 0;
  const surplus = Math.max(0, credited.packaging - invoiced.packaging + refunded);
  return {
    invoiceProductTotal: invoiced.product,
    invoicePackagingTotal: invoiced.packaging,
    cnProductTotal: credited.product,
    cnPackagingTotal: credited.packaging,
    productPayments: paid.product,
    packagingPayments: paid.packaging,
    packagingSurplus: surplus,
    productBalance: invoiced.product - credited.product - surplus - paid.product,
    packagingBalance: invoiced.packaging - credited.packaging + surplus - paid.packaging,
  };
}

function toCents(breakdown: SlipBreakdown, round: (amount: number) => number): RoundedBreakdown {
  const rounded = { ...breakdown, totalBalance: breakdown.productBalance + breakdown.packagingBalance };
  for (const field of Object.keys(rounded) as (keyof RoundedBreakdown)[]) rounded[field] = round(rounded[field]);
  return rounded;
}
