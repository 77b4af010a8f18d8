import type { Tone } from '../kit/colors';
import { parseList, recordsOf } from '../kit/reads/recordValues';
import { orderDisplayNumber, type PurchaseOrder } from './purchaseOrder';

/** How far an order has come: ordered, received in part, received, invoiced; or cancelled. */
export type OrderState = 'bc' | 'partiel' | 'bl' | 'facture' | 'annule';

export const ORDER_STATE_CHIPS: Readonly<Record<OrderState, { label: string; tone?: Tone }>> = {
  bc: { label: 'BC', tone: 'warning' },
  partiel: { label: 'Reçu en partie', tone: 'warning' },
  bl: { label: 'BL reçu', tone: 'success' },
  facture: { label: 'Facturé' },
  annule: { label: 'Annulée', tone: 'danger' },
};

export function orderDocumentState({
  status,
  settlementId,
  lines,
}: Pick<PurchaseOrder, 'status' | 'settlementId'> & { lines: unknown }): OrderState {
  if (String(status ?? '').trim() === 'cancelled') return 'annule';
  if (String(settlementId ?? '').trim()) return 'facture';
  if (status === 'received') return 'bl';
  return isOpenOrder({ status }) && hasReceivedQuantity(lines) ? 'partiel' : 'bc';
}

/** `lines`: a list, or its JSON text. */
const hasReceivedQuantity = (lines: unknown): boolean =>
  recordsOf<{ receivedQuantity?: unknown }>(parseList(lines)).some(({ receivedQuantity }) => {
    const received = Number(receivedQuantity);
    return Number.isFinite(received) && received > 0;
  });

/** It can still be changed, deleted and received. */
export const isOpenOrder = ({ status }: Pick<PurchaseOrder, 'status'>): boolean =>
  status === 'pending' || status === 'draft';

const DRAFT: StatusChip = { label: 'Brouillon' };

interface StatusChip {
  label: string;
  tone?: Tone;
}

/** The status in words. A map, since a status is a text from outside: "constructor" must find nothing. */
export const ORDER_STATUS_CHIPS: ReadonlyMap<unknown, StatusChip> = new Map([
  ['draft', DRAFT],
  ['pending', { label: 'En attente', tone: 'warning' }],
  ['received', { label: 'Reçue', tone: 'success' }],
  ['cancelled', { label: 'Annulée', tone: 'danger' }],
]);

/** An unknown status is shown as a draft. */
export const orderStatusChip = ({ status }: Pick<PurchaseOrder, 'status'>): StatusChip =>
  ORDER_STATUS_CHIPS.get(status) ?? DRAFT;

/** Nothing more can be done to what has come in. */
export const alreadyReceivedText = ({ blNumber }: Pick<PurchaseOrder, 'blNumber'>): string =>
  blNumber
    ? `Ce bon a déjà été reçu (${blNumber}) : rien de plus n’entre en stock.`
    : 'Ce bon a déjà été reçu : rien de plus n’entre en stock.';

/** Names the order to whoever finds it open on another station. */
export function orderLockTitle(order: PurchaseOrder): string {
  const state = orderDocumentState(order);
  const number = orderDisplayNumber(order);
  return state === 'bl' || state === 'facture' ? `BL ${number}` : `BC ${number}`;
}
