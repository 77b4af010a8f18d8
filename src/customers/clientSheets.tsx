import type { ReactNode } from 'react';
import { ClientEncoursSheet } from './ClientEncoursSheet';
import { ClientOrderSheet } from './ClientOrderSheet';
import type { Client } from './clientRecord';

/** What a page hands to the sheet that is open on one customer. */
export interface ClientSheet {
  client: Client;
  close: () => void;
  /** He owes more or less than the page shows. */
  onOutstanding?: () => void;
}

/** What he owes; a new order; cash taken from him without a link. */
export type ClientSheetName = 'outstanding' | 'order' | 'receipt';

/** The list and the customer's own page open them. A sheet that is missing is offered on neither. */
export const CLIENT_SHEETS: { [Name in ClientSheetName]?: (sheet: ClientSheet) => ReactNode } = {
  outstanding: ({ client: { id, name }, close }) => (
    <ClientEncoursSheet open clientId={id} clientName={name} onClose={close} />
  ),
  order: ({ client, close, onOutstanding }) => (
    <ClientOrderSheet client={client} onClose={close} onRecorded={() => onOutstanding?.()} />
  ),
};
