/** Documents of a supplier's settlement for tests, each from the few figures that matter. */
import type { DocumentLine } from '../../src/orders/orderRecord';
import type { SupplierDocument } from '../../src/purchasing/supplierRecord';

interface Figures {
  /** With tax. */
  goods?: number;
  deposit?: number;
  fee?: number;
}

type Fields = Partial<SupplierDocument>;

export const invoice = (id: string, { fee = 0, ...figures }: Figures, fields: Fields = {}): SupplierDocument => ({
  id,
  type: 'invoice',
  number: id,
  transportFee: fee,
  amount: total(figures) + fee,
  lines: linesOf(figures),
  ...fields,
});

export const creditNote = (id: string, figures: Figures, fields: Fields = {}): SupplierDocument => ({
  id,
  type: 'creditNote',
  number: id,
  amount: total(figures),
  lines: linesOf(figures),
  ...fields,
});

/** What cancels the invoice: its lines and its whole amount. */
export const cancellation = (id: string, cancelled: SupplierDocument, fields: Fields = {}): SupplierDocument => ({
  id,
  type: 'creditNote',
  creditNoteType: 'cancellation',
  cancelledInvoiceId: cancelled.id,
  amount: cancelled.amount,
  lines: cancelled.lines,
  ...fields,
});

export const payment = (
  amount: number,
  paymentType: SupplierDocument['paymentType'] = 'product',
  fields: Fields = {},
): SupplierDocument => ({ id: 'PAY', type: 'payment', amount, paymentType, ...fields });

const total = ({ goods = 0, deposit = 0 }: Figures) => goods + deposit;

function linesOf({ goods, deposit }: Figures): DocumentLine[] {
  const line = (totalPrice: number) => ({ quantity: 1, unitPrice: totalPrice, totalPrice });
  const lines: DocumentLine[] = [];
  if (goods !== undefined) lines.push({ type: 'product', ...line(goods) });
  if (deposit !== undefined) lines.push({ type: 'packaging', ...line(deposit) });
  return lines;
}
