import type { ReactNode } from 'react';
import { vibrate } from '../kit/gestures';
import type { RoundedBreakdown, SettlementSlip } from '../slips/slipRecord';
import type { SlipActionId } from './offeredActions';
import { SlipPaymentSheet } from './SlipPaymentSheet';

/** What the page of a slip hands to the sheet that is open. */
export interface SlipSheet {
  slip: SettlementSlip;
  /** The final breakdown, once it is known. */
  balance: RoundedBreakdown | undefined;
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

function Payment({ slip, balance, close, refresh, isRefund = false }: SlipSheet & { isRefund?: boolean }) {
  if (!balance) return null;
  const payable = (part: number) => (isRefund ? Math.max(0, -part) : part);
  return (
    <SlipPaymentSheet
      open
      slip={slip}
      productBalance={payable(balance.productBalance)}
      packagingBalance={payable(balance.packagingBalance)}
      isRefund={isRefund}
      onClose={close}
      onSuccess={() => {
        vibrate(40);
        refresh();
      }}
    />
  );
}
