import type { ReactNode } from 'react';
import { vibrate } from '../kit/gestures';
import { noteRecorded } from '../slips/recordedSinceRead';
import type { PackagingAggregate } from '../slips/slipCalculations';
import type { RoundedBreakdown, SettlementSlip } from '../slips/slipRecord';
import type { SlipReading } from '../slips/useSlip';
import { AddBlSheet } from './changes/AddBlSheet';
import { LitigeSheet } from './changes/LitigeSheet';
import { RescheduleSheet } from './changes/RescheduleSheet';
import { DocumentDetailsSheet } from './documents/DocumentDetailsSheet';
import type { SlipActionId } from './offeredActions';
import { SlipPaymentSheet } from './payments/SlipPaymentSheet';
import { PackagingReturnSheet } from './returns/PackagingReturnSheet';
import { ProductReturnSheet } from './returns/ProductReturnSheet';

/** What the page of a slip hands to the sheet that is open. */
export interface SlipSheet {
  slip: SettlementSlip;
  /** The final breakdown, once it is known. */
  balance: RoundedBreakdown | undefined;
  /** That of the slip as it was read meanwhile. */
  balanceOf: (slip: SettlementSlip) => RoundedBreakdown;
  /** Its bottles and crates. */
  aggregates: readonly PackagingAggregate[];
  reading: SlipReading;
  close: () => void;
  /** Something was recorded: reads the slip again. */
  refresh: () => void;
}

interface SheetRule {
  /**
   * What is entered rests on the slip's documents: what others have changed in them meanwhile has to be seen first. The
   * other sheets read the slip before they write, or name one document.
   */
  restsOnSlip?: true;
  draw: (sheet: SlipSheet) => ReactNode;
}

/** The sheets that change a slip, by the action that opens them. */
export const SLIP_SHEETS: Readonly<Record<SheetAction, SheetRule>> = {
  payment: { restsOnSlip: true, draw: (sheet) => <Payment {...sheet} /> },
  refund: { restsOnSlip: true, draw: (sheet) => <Payment {...sheet} isRefund /> },
  product_return: {
    restsOnSlip: true,
    draw: (sheet) => <ProductReturnSheet {...changing(sheet)} reading={sheet.reading} />,
  },
  packaging_return: {
    restsOnSlip: true,
    draw: (sheet) => (
      <PackagingReturnSheet {...changing(sheet)} reading={sheet.reading} aggregates={sheet.aggregates} />
    ),
  },
  reschedule: { draw: (sheet) => <RescheduleSheet {...changing(sheet)} /> },
  set_litige: { draw: (sheet) => <LitigeSheet {...changing(sheet)} mode="set" /> },
  resolve_litige: { draw: (sheet) => <LitigeSheet {...changing(sheet)} mode="resolve" /> },
  add_bl: { draw: (sheet) => <AddBlSheet {...changing(sheet)} /> },
};

type SheetAction = Exclude<SlipActionId, 'petit_reste' | 'archive' | 'print_58' | 'print_88'>;

/** The one sheet that the page shows: that of an action, the packaging of the slip, or one of its documents by its id. */
export type OpenSheet = SheetAction | 'packaging' | { documentId: string };

/** Nothing when the document has gone meanwhile. */
export function sheetRule(open: Exclude<OpenSheet, 'packaging'>, { documents }: SettlementSlip): SheetRule | undefined {
  if (typeof open === 'string') return SLIP_SHEETS[open];
  const doc = documents.find(({ id }) => id === open.documentId);
  return doc && { draw: (sheet) => <DocumentDetailsSheet {...changing(sheet)} doc={doc} /> };
}

const changing = ({ slip, close, refresh }: SlipSheet) => ({
  slip,
  onClose: close,
  onDoubt: refresh,
  onSuccess(recorded?: string) {
    // Nobody pays what the slip owed before, should it not be read again.
    noteRecorded(slip.id, recorded);
    refresh();
  },
});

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
