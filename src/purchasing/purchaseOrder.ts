import { recordOf } from '../kit/reads/reads';
import type { DocumentLine } from '../orders/orderRecord';
import { withLines } from './supplierRecord';

/** What the business orders from one supplier for one warehouse, "BC". Amounts in the order's currency. */
export interface PurchaseOrder {
  id: string;
  number?: string | null;
  /** The number of the delivery note, given at the reception. */
  blNumber?: string | null;
  supplierId: string;
  supplierName?: string | null;
  /** A day. */
  date?: string | null;
  expectedDate?: string | null;
  status?: 'draft' | 'pending' | 'received' | 'cancelled' | (string & {});
  currency?: string | null;
  /** The goods, then the deposits on bottles and crates. Discounts are not taken off `unitPrice`, tax is in `totalPrice`. */
  lines: readonly DocumentLine[];
  /** Goods and deposits before tax. */
  subtotal?: number;
  vatAmount?: number;
  total?: number;
  transportFee?: number;
  transportFeeMode?: TransportMode | null;
  transportFeeUnitCost?: number | null;
  transportFeeUnitCount?: number | null;
  /** Missing on orders that never named one. */
  warehouseId?: string | null;
  receivedAt?: string | null;
  /** The settlement into which it was invoiced. */
  settlementId?: string | null;
  createdAt?: string | null;
  updatedAt?: string | null;
  deletedAt?: string | null;
}

export type TransportMode = 'none' | 'flat' | 'per_bottle' | 'per_package';

/** In the order in which they are offered. */
export const TRANSPORT_MODE_LABELS: Readonly<Record<TransportMode, string>> = {
  none: 'Aucun',
  flat: 'Forfait',
  per_bottle: 'Par bouteille',
  per_package: 'Par colis',
};

/** Names the transport fee, with what it is counted by where that is known. */
export function transportTitle({ transportFeeMode: mode }: Pick<PurchaseOrder, 'transportFeeMode'>): string {
  const label = mode && mode !== 'none' && TRANSPORT_MODE_LABELS[mode];
  return label ? `Transport (${label})` : 'Transport';
}

/** The only door for orders: lists and single answers go through it, for `lines` may be stored as JSON text. */
export const readPurchaseOrder = (row: unknown): PurchaseOrder =>
  withLines<PurchaseOrder>(recordOf<PurchaseOrder>(row));

/** The number of the delivery note where there is one, else the order's. */
export const orderDisplayNumber = ({ blNumber, number }: Pick<PurchaseOrder, 'blNumber' | 'number'>): string =>
  String(blNumber ?? '').trim() || String(number ?? '').trim();
