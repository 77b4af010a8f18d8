import { type MarqueEcriture, sameJson } from '../../journal/marker';
import { roundToCent } from '../../kit/cents';
import { formatAriary } from '../../kit/formats';
import { empreinteTexte } from '../../link/keys';
import type { DocumentLine } from '../../orders/orderRecord';
import type { PurchaseOrder } from '../../purchasing/purchaseOrder';
import type { Supplier, SupplierDocument, SupplierSettlement } from '../../purchasing/supplierRecord';
import { documentNumber, trimmed } from '../settlementRecord';

/** An invoice or an accounting credit note as it is typed, and the document that it becomes. */

export type TypedAmount = number | '';

interface DocumentEntry {
  number: string;
  /** "2027-01-04" */
  date: string;
  amount: TypedAmount;
  reference: string;
}

/** How the journal knows an entry again. */
export interface EntryContent {
  libelle: string;
  signature: string;
}

/** For whom and into what a document is entered. */
interface Place {
  settlement: SupplierSettlement;
  supplier: Supplier;
}

const refusalOf = ({ number, date, amount }: DocumentEntry, noNumber: string): string | undefined => {
  if (!number.trim()) return noNumber;
  if (!date) return 'Date requise';
  return Number(amount) > 0 ? undefined : 'Montant doit être > 0';
};

/** What both have in common. Its times are those of the first send, so that a repeat carries the same. */
const documentOf = (
  { number, date, amount, reference }: DocumentEntry,
  { settlement, supplier }: Place,
  sentAt: string,
) => ({
  number: number.trim(),
  date: `${date}T00:00:00.000Z`,
  supplierId: supplier.id,
  supplierName: supplier.name,
  amount: Number(amount),
  reference: reference.trim() || undefined,
  isUsedInSettlement: 1,
  settlementId: settlement.id,
  createdAt: sentAt,
  updatedAt: sentAt,
});

type Sent = Pick<MarqueEcriture, 'id' | 'date'>;

// ---------- Invoice ----------

export interface InvoiceEntry extends DocumentEntry {
  vatAmount: TypedAmount;
  transportFee: TypedAmount;
  /** The order that is invoiced; its number, date and amounts are those of the invoice. */
  order?: PurchaseOrder;
}

export const refusalOfInvoice = (entry: InvoiceEntry) => refusalOf(entry, 'Numéro de facture requis');

const NO_ORDER = { order: undefined, number: '', amount: '', vatAmount: '', transportFee: '' } as const;

/** The fields, once the order is chosen; without one, what came from the last one goes. */
export function withOrder(entry: InvoiceEntry, order: PurchaseOrder | undefined): InvoiceEntry {
  if (!order) return entry.order ? { ...entry, ...NO_ORDER } : entry;
  const { number, date, total, vatAmount, transportFee } = order;
  return {
    ...entry,
    order,
    number: number ?? '',
    date: date?.slice(0, 10) || entry.date,
    amount: total ?? '',
    vatAmount: vatAmount ?? '',
    transportFee: transportFee ?? '',
  };
}

/** The orders of the supplier whose goods have come and that nobody has invoiced. */
export const ordersToInvoice = (orders: readonly PurchaseOrder[], { id }: Supplier): PurchaseOrder[] =>
  orders.filter(
    ({ supplierId, status, settlementId, deletedAt }) =>
      String(supplierId) === String(id) && status === 'received' && !settlementId && !deletedAt,
  );

export const invoiceContent = (entry: InvoiceEntry): EntryContent => {
  const { number, date, amount, vatAmount, transportFee, reference, order } = entry;
  return {
    libelle: `Facture ${number.trim()} — ${formatAriary(Number(amount))}`,
    signature: JSON.stringify([
      number.trim(),
      date,
      Number(amount),
      vatAmount,
      transportFee,
      reference.trim(),
      order?.id ?? '',
    ]),
  };
};

/** Also by the lines of its order. */
export const isSameInvoice = (a: InvoiceEntry, b: InvoiceEntry): boolean =>
  invoiceContent(a).signature === invoiceContent(b).signature && sameJson(a.order?.lines, b.order?.lines);

export const invoiceId = ({ id }: Pick<MarqueEcriture, 'id'>): string => `INV${id}`;

export function invoiceDocument(entry: InvoiceEntry, place: Place, sent: Sent): SupplierDocument {
  const { order, transportFee, vatAmount } = entry;
  return {
    id: invoiceId(sent),
    type: 'invoice',
    ...documentOf(entry, place, sent.date),
    vatAmount: Number(vatAmount),
    transportFee: Number(transportFee),
    lines: order?.lines.length ? order.lines : [singleLine(entry, sent)],
    ...(order && { orderId: order.id }),
    ...(order?.warehouseId && { warehouseId: order.warehouseId }),
  };
}

/** Balances add the transport to the lines: what is typed as one amount stands here without it. */
export function singleLine(
  {
    number,
    amount,
    vatAmount,
    transportFee,
  }: Partial<Record<'number' | 'amount' | 'vatAmount' | 'transportFee', unknown>>,
  { id }: Pick<Sent, 'id'>,
): DocumentLine {
  const total = Number(amount);
  const fee = Number(transportFee);
  const goods = fee <= total ? roundToCent(total - fee) : total;
  return {
    id: `L${id}`,
    type: 'product',
    quantity: 1,
    unitPrice: goods,
    totalPrice: goods,
    vatRate: total > 0 ? Math.round((Number(vatAmount) / total) * 100) : 0,
    designation: `Facture ${trimmed(number)}`,
  };
}

// ---------- Accounting credit note ----------

export type CreditNoteMode = 'product' | 'packaging';

export interface CreditNoteEntry extends DocumentEntry {
  /** The user knows that the stock stays as it is. */
  isConfirmed: boolean;
}

/** What it lowers: a part of the settlement, or one of its invoices. */
export interface CreditNoteTarget {
  mode: CreditNoteMode;
  invoice?: SupplierDocument;
}

export const CREDIT_NOTE_TITLES: Readonly<Record<CreditNoteMode, string>> = {
  product: 'Avoir comptable NU',
  packaging: 'Avoir comptable Emballage',
};

export const refusalOfCreditNote = (entry: CreditNoteEntry) =>
  refusalOf(entry, 'Numéro requis') ??
  (entry.isConfirmed ? undefined : 'Cochez la case pour confirmer que le stock ne sera PAS ajusté.');

/** One entry can be in doubt for each part, and for each invoice. */
export const creditNoteMarker = ({ id }: Pick<SupplierSettlement, 'id'>, { mode, invoice }: CreditNoteTarget): string =>
  empreinteTexte([id, mode, invoice?.id ?? ''].join('|'));

export const creditNoteContent = (
  { number, date, amount, reference }: CreditNoteEntry,
  { mode, invoice }: CreditNoteTarget,
): EntryContent => ({
  libelle: `Avoir ${number.trim()} — ${formatAriary(Number(amount))}`,
  signature: JSON.stringify([mode, number.trim(), date, Number(amount), reference.trim(), invoice?.id ?? '']),
});

export const creditNoteId = ({ id }: Pick<MarqueEcriture, 'id'>): string => `CN${id}`;

export function creditNoteDocument(
  entry: CreditNoteEntry,
  { mode, invoice }: CreditNoteTarget,
  place: Place,
  sent: Sent,
): SupplierDocument {
  const amount = Number(entry.amount);
  const line: DocumentLine = {
    id: `L${sent.id}`,
    type: mode,
    quantity: 1,
    unitPrice: amount,
    totalPrice: amount,
    vatRate: 0,
    designation: CREDIT_NOTE_TITLES[mode],
  };
  return {
    id: creditNoteId(sent),
    type: 'creditNote',
    creditNoteType: mode,
    ...documentOf(entry, place, sent.date),
    lines: [line],
    ...(invoice && { cancelledInvoiceId: invoice.id }),
  };
}

export const creditNoteReference = (invoice: SupplierDocument | undefined): string =>
  invoice ? `Avoir sur ${documentNumber(invoice)}` : '';
