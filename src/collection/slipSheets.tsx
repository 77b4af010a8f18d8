import type { ReactNode } from 'react';
import { vibrate } from '../kit/gestures';
import type { RoundedBreakdown, SettlementSlip } from '../slips/slipRecord';
import type { SlipActionId } from './offeredActions';
import { SlipPaymentSheet } from './SlipPaymentSheet';
import type { SlipReading } from './useSlip';

/** What the page of a slip hands to the sheet that is open. */
export interface SlipSheet {
  slip: SettlementSlip;
  /** The final breakdown, once it is known. */
  balance: RoundedBreakdown | undefined;
  /** That of the slip as it was read meanwhile. */
  balanceOf: (slip: SettlementSlip) => RoundedBreakdown;
  reading: SlipReading;
  close: () => void;
  /** Something was recorded: reads the slip again. */
  refresh: () => void;
}

/** The sheets that change a slip, by the action that opens them. An action whose sheet is missing is not offered. */
export const SLIP_SHEETS = {
  payment: (sheet) => <Payment {...sheet} />,
  refund: (sheet) => <Payment {...sheet} isRefund />,
} satisfies { [Id in SlipActionId]?: (sheet: SlipSheet) => ReactNode };

export type SlipSheetName = keyof typeof SLIP_SHEETS;

function Payment({
  slip,
  balance,
  balanceOf,
  reading,
  close,
  refresh,
  isRefund = false,
}: SlipSheet & { isRefund?: boolean }) {
  if (!balance) return null;
  const payable = ({ productBalance, packagingBalance }: RoundedBreakdown) => {
    const part = (amount: number) => (isRefund ? Math.max(0, -amount) : amount);
    return { product: part(productBalance), packaging: part(packagingBalance) };
  };
  const due = payable(balance);
  return (
    <SlipPaymentSheet
      open
      slip={slip}
      productBalance={due.product}
      packagingBalance={due.packaging}
      isRefund={isRefund}
      reading={reading}
      balancesOf={(fresh) => payable(balanceOf(fresh))}
      onClose={close}
      onSuccess={() => {
        vibrate(40);
        refresh();
      }}
    />
  );
}
