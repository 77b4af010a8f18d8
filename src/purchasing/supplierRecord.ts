import { toNumber } from '../kit/cents';
import type { Tone } from '../kit/colors';
import { parseList, recordsOf, withAllTexts } from '../kit/reads/recordValues';
import type { DocumentLine } from '../orders/orderRecord';

/** From whom the business buys. */
export interface Supplier {
  id: string;
  name: string;
  email?: string | null;
  phone?: string | null;
  address?: string | null;
  nif?: string | null;
  stat?: string | null;
  rcs?: string | null;
  /** In days. Missing or 0 stands for 30. */
  paymentTerms?: number | null;
  createdAt?: string | null;
  updatedAt?: string | null;
  /** He is archived. */
  deletedAt?: string | null;
}

export type SettlementStatus = 'pending' | 'paid' | 'cancelled' | 'merged';

/** What the business owes a supplier for one or more deliveries. */
export interface SupplierSettlement {
  id: string;
  number?: string | null;
  /** ISO time. */
  date?: string | null;
  /** A day, or an ISO time. */
  dueDate?: string | null;
  supplierId: string;
  supplierName?: string | null;
  /** Its purchase order; "__merged__" after a merge, "__import__" for a balance brought in from elsewhere. */
  orderId?: string | null;
  /** The balance, as the server computer keeps it. */
  amount?: number;
  /** Missing or empty stands for "MGA". */
  currency?: string | null;
  status?: SettlementStatus | (string & {});
  mergedIntoId?: string | null;
  /** The ids of the settlements merged into it: a list, or its JSON text. */
  mergedFrom?: unknown;
  /** Which documents came from which merged settlement: a list of `OriginalDocuments`, or its JSON text. */
  originalDocuments?: unknown;
  createdAt?: string | null;
  updatedAt?: string | null;
  deletedAt?: string | null;
}

export interface OriginalDocuments {
  settlementId: string;
  documentIds: readonly string[];
}

/** An invoice, a credit note or a payment on a supplier's settlement. */
export interface SupplierDocument {
  id: string;
  /** Old credit notes: "credit_note". */
  type?: 'invoice' | 'creditNote' | 'payment' | (string & {});
  number?: string | null;
  /** ISO time. */
  date?: string | null;
  supplierId?: string;
  supplierName?: string | null;
  /** With tax and transport, above 0 for every type. */
  amount?: number;
  vatAmount?: number | null;
  /** Part of the goods. */
  transportFee?: number | null;
  reference?: string | null;
  lines?: readonly DocumentLine[];
  /** Of invoices: their purchase order; "__import__" for a balance brought in from elsewhere. */
  orderId?: string | null;
  /** The warehouse whose stock it moved. */
  warehouseId?: string | null;
  isUsedInSettlement?: unknown;
  settlementId?: string | null;
  creditNoteType?: 'cancellation' | 'product' | 'packaging' | null;
  /** Of credit notes: the invoice that they cancel, or from whose row they were entered. */
  cancelledInvoiceId?: string | null;
  method?: 'cash' | 'check' | 'transfer' | 'mobile_money' | (string & {}) | null;
  /** Of payments: goods, or the deposit on packaging. */
  paymentType?: 'product' | 'packaging' | null;
  /** Whence the money left; none on the payment of a rebate. */
  treasuryId?: string | null;
  /** The supplier has granted a rebate that counts this invoice. */
  discountApplied?: unknown;
  createdAt?: string | null;
  updatedAt?: string | null;
  deletedAt?: string | null;
}

/** A document as the pages read it: `lines` may be stored as JSON text. */
export const readSupplierDocument = (row: object): SupplierDocument => withLines<SupplierDocument>(row);

/** A row whose `lines` are a list of lines with numbers, whatever form they were stored in: "10" and one more are not 101. */
export const withLines = <T extends { lines?: readonly DocumentLine[] }>(row: object): T => {
  const lines = withAllTexts(recordsOf<DocumentLine>(parseList((row as { lines?: unknown }).lines)));
  return { ...row, lines: lines.map(withNumbers) } as unknown as T;
};

const withNumbers = ({ quantity, unitPrice, totalPrice, ...line }: DocumentLine): DocumentLine => ({
  ...line,
  quantity: toNumber(quantity),
  unitPrice: toNumber(unitPrice),
  totalPrice: toNumber(totalPrice),
});

/** No tone is neutral. A status that is not in the table is shown as "pending". */
const SETTLEMENT_STATUS_CHIPS: Readonly<Record<SettlementStatus, { label: string; tone?: Tone }>> = {
  pending: { label: 'En attente', tone: 'warning' },
  paid: { label: 'Payé', tone: 'success' },
  cancelled: { label: 'Annulé' },
  merged: { label: 'Fusionné' },
};

export const settlementStatusChip = ({ status }: Pick<SupplierSettlement, 'status'>) =>
  SETTLEMENT_STATUS_CHIPS[status as SettlementStatus] ?? SETTLEMENT_STATUS_CHIPS.pending;

export const currencyOf = ({ currency }: Pick<SupplierSettlement, 'currency'>): string => currency?.trim() || 'MGA';
