import { sameAmount } from '../kit/cents';
import {
  computeSlipBalancesByRule,
  computeSlipBalancesLegacy,
  computeSlipBalancesRounded,
  usesCorrectedSplitRule,
} from '../slips/slipBalances';
import { type PaymentsSummary, slipPaymentsSummary } from '../slips/slipCalculations';
import type { RoundedBreakdown, SettlementSlip } from '../slips/slipRecord';

/** The money of one slip, as far as it is known. */
export interface SlipFigures {
  /** By the rule that the slip follows. Whatever moves money needs it. */
  final?: RoundedBreakdown;
  /** For the eye: the final one, or before it one that holds under either rule. */
  shown?: RoundedBreakdown;
  payments?: PaymentsSummary;
}

/** `since`: the instant of the corrected rule, null when there is none, undefined until it was read. */
export function slipFigures(slip: SettlementSlip, since: number | null | undefined): SlipFigures {
  const final = since === undefined ? undefined : computeSlipBalancesByRule(slip, since);
  const shown = final ?? breakdownOfBothRules(slip);
  if (!shown) return {};
  const corrected = !final || usesCorrectedSplitRule(slip, since);
  const payments = slipPaymentsSummary(slip.documents, shown.productPayments + shown.packagingPayments, corrected);
  return { final, shown, payments };
}

const SHOWN_TOTALS = [
  'invoiceProductTotal',
  'invoicePackagingTotal',
  'cnProductTotal',
  'cnPackagingTotal',
  'productPayments',
  'packagingPayments',
  'totalBalance',
] as const satisfies (keyof RoundedBreakdown)[];

/** The rules seldom differ in what the page shows first, which then need not wait for the setting. */
function breakdownOfBothRules(slip: SettlementSlip): RoundedBreakdown | undefined {
  const corrected = computeSlipBalancesRounded(slip);
  const old = computeSlipBalancesLegacy(slip.documents);
  return SHOWN_TOTALS.every((field) => sameAmount(corrected[field], old[field])) ? corrected : undefined;
}
