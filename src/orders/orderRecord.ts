import { roundTo } from '../kit/formats';
import { parseList } from '../kit/reads/recordValues';
import { platform } from '../link/platform';
import type { Bottle, Crate, Product } from '../products/productRecord';

/** One line of a commercial document: of orders, delivery notes, invoices, purchase orders and supplier documents. */
export interface DocumentLine {
  /** Lines from the office may lack it. */
  id?: string;
  /** "packaging" is the deposit on bottles or crates; missing means goods. */
  type?: 'product' | 'packaging' | null;
  /** In packages where `unitsPerPackage` is set, else in units, bottles or crates. */
  quantity: number;
  /** Of one package, unit, bottle or crate. On sales the discount is already taken off. */
  unitPrice: number;
  /** Before tax. */
  totalPrice: number;
  /** In percent. On sales it only records what was taken off. */
  discount?: number;
  /** In percent. */
  vatRate?: number | null;
  currency?: string;
  warehouseId?: string | null;

  productId?: string | null;
  /** The product as it was when the line was made. */
  product?: Product | null;
  /** The package that the product is sold in; none on a line of single units. */
  packagingId?: string | null;
  packagingLabel?: string | null;
  unitsPerPackage?: number | null;
  /** The tariff chosen for this line alone. */
  linePricingCategoryId?: string | null;
  linePricingCategoryName?: string | null;

  bottleId?: string | null;
  bottle?: Bottle | null;
  crateId?: string | null;
  crate?: Crate | null;

  /** On documents from the office, and on purchases. */
  designation?: string;
  productName?: string | null;
  /** What a line without a package counts: "bouteille". */
  unit?: string | null;
  baseUnit?: string | null;
  packagingType?: 'bottle' | 'crate' | null;
  supplierPackagingId?: string | null;
  supplierPackagingLabel?: string | null;
  receivedQuantity?: number | null;
  /** These pieces move no stock. */
  skipStockAdjust?: boolean;
  note?: string | null;
}

/** A customer's order, "BC". Amounts in Ariary. */
export interface Order {
  id: string;
  number: string;
  /** The office has orders of other kinds; those of old have none. */
  type?: string | null;
  clientId: string;
  clientName: string;
  date: string;
  /** "pending" until it is delivered. */
  status: string;
  currency?: string;
  /** The goods, then the deposits on them. */
  lines: readonly DocumentLine[];
  returns?: readonly DocumentLine[];
  /** Goods before tax. */
  subtotal: number;
  vatAmount: number;
  discount?: number;
  total: number;
  packagingDeposit: number;
  deliveryFee: number;
  returnsTotal?: number;
  netTotal?: number;
  warehouseId?: string | null;
  notes?: string | null;
  createdAt?: string;
  updatedAt?: string;
  deletedAt?: string | null;
}

export type OrderTotals = Pick<Order, 'subtotal' | 'vatAmount' | 'packagingDeposit' | 'deliveryFee' | 'total'>;

/** The goods of any document; its lines may be a list, or its JSON text. Old lines of goods have no type. */
export const goodsOf = (document: { lines?: unknown }): DocumentLine[] =>
  parseList<DocumentLine>(document.lines).filter(({ type }) => type !== 'packaging');

/** Its deposits on bottles and crates. */
export const packagingOf = (document: { lines?: unknown }): DocumentLine[] =>
  parseList<DocumentLine>(document.lines).filter(({ type }) => type === 'packaging');

/** The units on a line, whatever they are packed in. */
export const effectiveUnits = ({ quantity, unitsPerPackage }: DocumentLine): number =>
  quantity * (unitsPerPackage || 1);

/** The cart without its deposit lines, the deposits, and the fee. */
export function orderTotals(
  cart: readonly DocumentLine[],
  deposits: readonly DocumentLine[],
  deliveryFee: number,
): OrderTotals {
  const subtotal = roundTo(sum(cart, ({ totalPrice }) => totalPrice));
  const vatAmount = roundTo(sum(cart, ({ totalPrice, vatRate }) => (totalPrice * (vatRate ?? 0)) / 100));
  const packagingDeposit = depositTotal(deposits);
  const total = roundTo(subtotal + vatAmount + packagingDeposit + deliveryFee);
  return { subtotal, vatAmount, packagingDeposit, deliveryFee, total };
}

export const depositTotal = (deposits: readonly DocumentLine[]): number =>
  roundTo(sum(deposits, ({ totalPrice }) => totalPrice));

export const orderNumber = (id: string): string => `BC${id.slice(-6)}`;

/** The order as it is sent, under the id of the pending order. */
export function buildOrder(entry: {
  id: string;
  client: { id: string; name: string };
  cart: readonly DocumentLine[];
  deposits: readonly DocumentLine[];
  deliveryFee: number;
  warehouseId: string | null;
  newLineId: LineIds;
}): Order {
  const { id, client, cart, deposits, deliveryFee, warehouseId, newLineId } = entry;
  const now = new Date(platform.now()).toISOString();
  const totals = orderTotals(cart, deposits, deliveryFee);
  return {
    id,
    number: orderNumber(id),
    type: 'delivery',
    clientId: client.id,
    clientName: client.name,
    date: now,
    status: 'pending',
    currency: 'MGA',
    lines: [...cart, ...deposits.map((line) => ({ ...line, id: newLineId('LP') }))],
    returns: [],
    ...totals,
    discount: 0,
    returnsTotal: 0,
    netTotal: totals.total,
    warehouseId,
    createdAt: now,
    updatedAt: now,
  };
}

/** Gives a new id for a line of goods ("L") or of deposits ("LP"). */
export type LineIds = (prefix: 'L' | 'LP') => string;

/** The line ids of one entry; none comes twice. */
export function createLineIds(): LineIds {
  let counter = 0;
  return (prefix) => `${prefix}${platform.now()}_${++counter}`;
}

const sum = (lines: readonly DocumentLine[], amount: (line: DocumentLine) => number): number =>
  lines.reduce((total, line) => total + amount(line), 0);
