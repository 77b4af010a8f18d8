/** Makers of sample purchases: lines, orders, and settlements with their documents. */
import { roundToCent, toNumber } from '../../src/kit/cents';
import type { DocumentLine } from '../../src/orders/orderRecord';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import type { SupplierDocument, SupplierSettlement } from '../../src/purchasing/supplierRecord';
import { soldeDocuments } from '../../src/supplier-settlements/settlementBalances';
import type { Calendar } from './calendar';
import { PRODUCTS } from './catalogue';
import { depositLine } from './documents';
import { SUPPLIERS } from './suppliers';

/** A supplier's package: its id, its label and its units. */
type Package = readonly [id: string, label: string, units: number];

/** The discount is taken off the line, and tax is in `totalPrice`. */
export function goods(
  productId: string,
  quantity: number,
  unitPrice: number,
  { package: box, ...fields }: Partial<DocumentLine> & { package?: Package } = {},
): DocumentLine {
  const line = {
    type: 'product' as const,
    productId,
    product: PRODUCTS.find(({ id }) => id === productId),
    quantity,
    unitsPerPackage: box?.[2] ?? 1,
    unitPrice,
    discount: 0,
    vatRate: 20,
    ...(box && { supplierPackagingId: box[0], supplierPackagingLabel: `${box[1]} (×${box[2]})` }),
    ...fields,
  };
  const { net, vat } = amounts(line);
  return { totalPrice: net + vat, ...line };
}

/** Pieces of each bottle and crate, as their deposits stand on a purchase. */
export const deposits = (pieces: Readonly<Record<string, number>>): DocumentLine[] =>
  Object.entries(pieces).map(([item, quantity]) => {
    const line = depositLine(item, quantity) as DocumentLine;
    const packagingType = line.bottleId ? 'bottle' : 'crate';
    return { ...line, id: `pkg-${packagingType}-${item}`, packagingType };
  });

export function purchaseOrder(
  { day, dayKey }: Calendar,
  id: string,
  supplierId: string,
  daysAgo: number,
  lines: readonly DocumentLine[],
  fields: Partial<PurchaseOrder> = {},
): PurchaseOrder {
  const digits = id.slice(2).padStart(3, '0');
  const isReceived = fields.status === 'received';
  const { transportFee = 0, currency = 'MGA' } = fields;
  const subtotal = sum(lines, (line) => amounts(line).net);
  const vatAmount = sum(lines, (line) => amounts(line).vat);
  return {
    id,
    number: `BC261201${digits}`,
    supplierId,
    supplierName: nameOf(supplierId),
    date: dayKey(daysAgo),
    expectedDate: dayKey(daysAgo - 3),
    status: 'pending',
    currency,
    lines: lines.map((line, index) => ({
      id: `L${id}-${index + 1}`,
      ...(isReceived && { receivedQuantity: line.quantity }),
      ...line,
    })),
    subtotal,
    vatAmount,
    total: roundToCent(subtotal + vatAmount + transportFee),
    transportFee,
    transportFeeMode: 'none',
    transportFeeUnitCost: 0,
    transportFeeUnitCount: 0,
    warehouseId: '3',
    ...(isReceived && { blNumber: `BLF${digits.padStart(6, '0')}`, receivedAt: day(daysAgo, 15) }),
    createdAt: day(daysAgo),
    updatedAt: day(daysAgo),
    ...fields,
  };
}

/** A document before its settlement knows it. */
type Draft = Omit<SupplierDocument, 'id'> & { id?: string };

/** An amount stands for goods that nobody has listed. */
export function invoice(content: number | readonly DocumentLine[], fields: Partial<SupplierDocument> = {}): Draft {
  const lines = linesOf(content);
  const amount = sum(lines, ({ totalPrice }) => totalPrice) + toNumber(fields.transportFee);
  return { type: 'invoice', lines, amount: roundToCent(amount), ...fields };
}

export const invoiceOf = ({
  id: orderId,
  number,
  date,
  total: amount,
  vatAmount,
  transportFee,
  lines,
  warehouseId,
}: PurchaseOrder): Draft => ({
  type: 'invoice',
  number,
  date: `${date}T12:00:00.000Z`,
  amount,
  vatAmount,
  transportFee,
  lines,
  orderId,
  warehouseId,
});

/** A balance brought in from elsewhere. */
export const openingBalance = (product: number, packaging = 0): Draft => {
  const line = { quantity: 1, unitPrice: 0, totalPrice: 0, vatRate: 0, designation: 'Solde initial (import)' };
  const parts = { __import__: ['product', product], __import_pkg__: ['packaging', packaging] } as const;
  const lines = Object.entries(parts).map(([productId, [type, amount]]) => {
    return { ...line, type, productId, unitPrice: amount, totalPrice: amount };
  });
  return invoice(
    lines.filter(({ totalPrice }) => totalPrice > 0),
    { orderId: '__import__' },
  );
};

export const creditNote = (
  creditNoteType: SupplierDocument['creditNoteType'],
  content: number | readonly DocumentLine[],
  fields: Partial<SupplierDocument> = {},
): Draft => ({ ...invoice(content), type: 'creditNote', creditNoteType, ...fields });

export const payment = (
  paymentType: 'product' | 'packaging',
  amount: number,
  fields: Partial<SupplierDocument> = {},
): Draft => ({ type: 'payment', paymentType, amount, method: 'transfer', treasuryId: PURCHASES_ACCOUNT, ...fields });

/** Whence the sample payments went out. */
export const PURCHASES_ACCOUNT = 'T11';

export interface SettlementWithDocuments {
  settlement: SupplierSettlement;
  documents: readonly SupplierDocument[];
}

/** How the ids and the numbers of documents begin. */
const PREFIXES: Record<string, readonly [id: string, number: string]> = {
  invoice: ['INV', 'FA'],
  creditNote: ['CN', 'AV'],
  payment: ['SPAY', 'PAY'],
};

export function settlement(
  fields: Pick<SupplierSettlement, 'id' | 'supplierId' | 'date'> & Partial<SupplierSettlement>,
  drafts: readonly Draft[],
): SettlementWithDocuments {
  const { id, supplierId, date, supplierName = nameOf(supplierId) } = fields;
  const documents = drafts.map((draft, index): SupplierDocument => {
    const [prefix, short] = PREFIXES[draft.type ?? ''] ?? [];
    const created = draft.date ?? date;
    const own = draft.id ?? `${prefix}-${id}-${index + 1}`;
    return {
      number: `${short}-${id.replace(/\D/g, '').slice(-2)}${index + 1}`,
      date: created,
      supplierId,
      supplierName,
      isUsedInSettlement: 1,
      settlementId: id,
      createdAt: created,
      updatedAt: created,
      ...draft,
      id: own,
      // Old ones hold them as text.
      lines: Array.isArray(draft.lines) ? draft.lines.map(withIds(own)) : draft.lines,
    };
  });
  const made = { createdAt: date, updatedAt: date, amount: soldeDocuments(documents) };
  return { settlement: { supplierName, currency: 'MGA', status: 'pending', ...made, ...fields }, documents };
}

const withIds = (documentId: string) => (line: DocumentLine, index: number) => ({
  ...line,
  id: line.id ?? `L-${documentId}-${index + 1}`,
});

function linesOf(content: number | readonly DocumentLine[]): readonly DocumentLine[] {
  if (typeof content !== 'number') return content;
  const designation = 'Marchandise selon facture';
  return [{ type: 'product', designation, quantity: 1, unitPrice: content, totalPrice: content, vatRate: 0 }];
}

/** Before and without the tax, each rounded to the Ariary. */
function amounts({ quantity, unitPrice, discount, vatRate }: Omit<DocumentLine, 'totalPrice'>) {
  const gross = quantity * unitPrice;
  const net = gross - Math.round((gross * toNumber(discount)) / 100);
  return { net, vat: Math.round((net * toNumber(vatRate)) / 100) };
}

const nameOf = (supplierId: string) => SUPPLIERS.find(({ id }) => id === supplierId)?.name;

const sum = (lines: readonly DocumentLine[], amount: (line: DocumentLine) => number) =>
  roundToCent(lines.reduce((total, line) => total + amount(line), 0));
