import type { ReactNode } from 'react';
import type { Client } from '../client-records/clientRecord';
import type { Confirm } from '../kit/sheets/ConfirmProvider';
import { ClientEncoursSheet } from './ClientEncoursSheet';
import { ClientOrderSheet } from './ClientOrderSheet';
import { ClientReceiptSheet } from './ClientReceiptSheet';

/** What a page hands to the sheet that is open on one customer. */
export interface ClientSheet {
  client: Client;
  close: () => void;
  /** The page's own, which still asks when the sheet has gone. */
  confirm: Confirm;
  /** He owes more or less than the page shows. */
  onOutstanding?: () => void;
}

/** What he owes; a new order; cash taken from him without a link. */
export type ClientSheetName = 'outstanding' | 'order' | 'receipt';

/** The list and the customer's own page open them. */
export const CLIENT_SHEETS: Record<ClientSheetName, (sheet: ClientSheet) => ReactNode> = {
  outstanding: ({ client: { id, name }, close }) => (
    <ClientEncoursSheet clientId={id} clientName={name} onClose={close} />
  ),
  order: (sheet) => <ClientOrderSheet {...sheet} />,
  receipt: (sheet) => <ClientReceiptSheet {...sheet} />,
};
