import { toNumber } from '../kit/cents';
import type { Tone } from '../kit/colors';
import type { IconName } from '../kit/icons';
import type { DocumentLine, Order } from '../orders/orderRecord';

/** What was delivered to a customer, "BL": the server computer makes it of an order. Amounts in Ariary. */
export interface DeliveryNote {
  id: string;
  number: string;
  /** "pending" until it is invoiced. */
  status: string;
  /** The order that it was made of. */
  orderId?: string | null;
  /** On a pending note: its invoice was cancelled, and it is never invoiced again. */
  invoiceId?: string | null;
  clientId: string;
  clientName: string;
  warehouseId?: string | null;
  date: string;
  createdAt?: string;
  updatedAt?: string;
  deletedAt?: string | null;
  /** With tax. */
  totalAmount: number;
  /** Goods before tax. */
  subtotal?: number;
  vatAmount?: number;
  discount?: number;
  deliveryFee?: number;
  packagingDeposit?: number;
  returnsTotal?: number;
  /** Each line with the warehouse that it left. May arrive as JSON text: read them with `goodsOf` and `packagingOf`. */
  lines: readonly DocumentLine[];
  returns?: readonly DocumentLine[];
  driverName?: string | null;
  vehiclePlate?: string | null;
  deliveryDate?: string | null;
  notes?: string | null;
}

/** What the deliveries pages show: both have the same fields, but for the total. */
export type DeliveryDocument = Order | DeliveryNote;

/** With tax. */
export function documentTotal(document: DeliveryDocument): number {
  if ('totalAmount' in document) return toNumber(document.totalAmount);
  return toNumber(document.netTotal ?? document.total);
}

/** The three figures of a card. */
export function documentFigures(document: DeliveryDocument): { goods: number; packaging: number; total: number } {
  const total = documentTotal(document);
  const packaging = toNumber(document.packagingDeposit);
  const { subtotal } = document;
  return { goods: typeof subtotal === 'number' ? subtotal : Math.max(0, total - packaging), packaging, total };
}

interface DeliveryStatus {
  label: string;
  tone: Tone;
  icon: IconName;
}

const PENDING: DeliveryStatus = { label: 'En attente', tone: 'warning', icon: 'clock' };

/** A map, since a status is a text from outside: "constructor" must find nothing. */
const STATUTS_LIVRAISON: ReadonlyMap<string, DeliveryStatus> = new Map<string, DeliveryStatus>([
  ['pending', PENDING],
  ['invoiced', { label: 'Facturé', tone: 'success', icon: 'success' }],
  ['cancelled', { label: 'Annulé', tone: 'brand', icon: 'warning' }],
  ['delivered', { label: 'Livré', tone: 'info', icon: 'deliveries' }],
  ['confirmed', { label: 'Confirmé', tone: 'info', icon: 'success' }],
]);

export const statusOf = ({ status }: { status?: string | null }): DeliveryStatus =>
  STATUTS_LIVRAISON.get(status ?? '') ?? PENDING;
