import type { Order } from '../../orders/orderRecord';
import { MSG_OFFLINE } from './confirmState';

export const LIBELLE_TRANSFORMER_BL = 'Transformer en BL';
export const PERMISSION_CONVERTIR_BL = 'deliveries:convert_to_bl';

export interface ConversionOffer {
  visible: boolean;
  actif: boolean;
  /** Why it cannot be used now. */
  raison: string | null;
}

/** Whether an order offers to be turned into a delivery note. */
export function regleTransformerBl(
  order: Order | null | undefined,
  { peut, enLigne }: { peut: (right: string) => boolean; enLigne: boolean },
): ConversionOffer {
  const isWaiting = order?.status === 'pending' && !order.deletedAt && isDelivery(order);
  const visible = isWaiting && String(order.warehouseId ?? '').trim() !== '' && peut(PERMISSION_CONVERTIR_BL);
  if (!visible) return { visible: false, actif: false, raison: null };
  return { visible, actif: enLigne, raison: enLigne ? null : MSG_OFFLINE };
}

/** The office has orders of other kinds. */
export const isDelivery = ({ type }: Pick<Order, 'type'>): boolean => !type || type === 'delivery';
