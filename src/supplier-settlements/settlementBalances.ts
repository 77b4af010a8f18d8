import { roundToCent, toNumber } from '../kit/cents';
import type { SupplierDocument } from '../purchasing/supplierRecord';
import { estFactureAnnulee, isCreditNote } from './settlementRecord';

/**
 * The page's balances, in Ariary and not rounded. They come from the documents: what the server computer keeps as the amount
 * of the settlement does not know its two parts.
 */
export interface SupplierSettlementTotals {
  invoiceProductTotal: number;
  invoicePackagingTotal: number;
  invoiceTransportFeeTotal: number;
  cnProductTotal: number;
  cnPackagingTotal: number;
  productPayments: number;
  packagingPayments: number;
  /** Above 0: owed to the supplier. The transport is part of the goods. */
  productBalance: number;
  packagingBalance: number;
  balance: number;
}

/** Up to this, in Ariary, a balance counts as paid. */
export const SETTLED = 0.01;

/** Goods, and the deposits on packaging. */
type Part = 'product' | 'packaging';

/** What the lines of a document come to in one of its parts. Old lines of goods have no type. */
export const partTotal = ({ lines = [] }: SupplierDocument, part: Part): number =>
  sum(
    lines.filter(({ type }) => (type || 'product') === part),
    ({ totalPrice }) => totalPrice,
  );

export function settlementTotals(documents: readonly SupplierDocument[]): SupplierSettlementTotals {
  const live = documents.filter(({ deletedAt }) => !deletedAt);
  const ofType = (type: string) => live.filter((document) => document.type === type);
  const invoices = ofType('invoice');
  const creditNotes = ofType('creditNote');
  const linesOf = (list: readonly SupplierDocument[], part: Part) => sum(list, (document) => partTotal(document, part));
  const paid = (part: Part) =>
    sum(
      ofType('payment').filter(({ paymentType }) => paymentType === part),
      ({ amount }) => amount,
    );
  // The credit note that cancels an invoice copies its lines, not its transport.
  const cancelled = invoices.filter(({ id }) => estFactureAnnulee(id, live));

  const invoiceProductTotal = linesOf(invoices, 'product');
  const invoicePackagingTotal = linesOf(invoices, 'packaging');
  const invoiceTransportFeeTotal = feesOf(invoices);
  const cnProductTotal = linesOf(creditNotes, 'product');
  const cnPackagingTotal = linesOf(creditNotes, 'packaging');
  const productPayments = paid('product');
  const packagingPayments = paid('packaging');
  const productBalance =
    invoiceProductTotal + invoiceTransportFeeTotal - feesOf(cancelled) - cnProductTotal - productPayments;
  const packagingBalance = invoicePackagingTotal - cnPackagingTotal - packagingPayments;
  return {
    invoiceProductTotal,
    invoicePackagingTotal,
    invoiceTransportFeeTotal,
    cnProductTotal,
    cnPackagingTotal,
    productPayments,
    packagingPayments,
    productBalance,
    packagingBalance,
    balance: productBalance + packagingBalance,
  };
}

/** The balance by the amounts of whole documents, to the cent: what decides whether an invoice can leave. */
export const soldeDocuments = (documents: readonly SupplierDocument[]): number =>
  roundToCent(
    sum(documents, (document) => {
      const amount = document.deletedAt ? 0 : toNumber(document.amount);
      if (document.type === 'invoice') return amount;
      return isCreditNote(document) || document.type === 'payment' ? -amount : 0;
    }),
  );

const feesOf = (invoices: readonly SupplierDocument[]) => sum(invoices, ({ transportFee }) => transportFee);

const sum = <T>(list: readonly T[], amountOf: (element: T) => unknown): number =>
  list.reduce((total, element) => total + toNumber(amountOf(element)), 0);
