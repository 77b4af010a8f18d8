import { isTurnedAway } from '../../journal/delivery';
import { MSG_VERIFICATION_IMPOSSIBLE } from '../../journal/record';
import { createScreenState, type ScreenState } from '../../kit/screenState';
import { apiRequest } from '../../link/apiRequest';
import { type ErreurApi, isDuplicateId } from '../../link/errors';
import { REGLE_ACHAT } from '../../products/colisAchatParDefaut';
import type { PurchaseOrder } from '../purchaseOrder';

interface Sends {
  /** Outcomes still to come. They speak of the entry as it stands: nobody may change it meanwhile. */
  underWay: number;
  /** The entries that left without a clear answer, as fingerprints: one of them may be stored. */
  inDoubt: readonly { entry: string }[];
  /** The server computer has refused a second copy. */
  isDuplicate: boolean;
}

export interface OrderSends extends ScreenState<Sends> {
  /** Gives the order as it was recorded. `expectedUpdatedAt`: the version that an edit was made on. */
  send(order: PurchaseOrder, entry: string, expectedUpdatedAt?: string | null): Promise<PurchaseOrder>;
}

/** The sends of one opening of the form. All carry one id, so that the server computer keeps one copy at most. */
export function createOrderSends(isNew: boolean): OrderSends {
  const state = createScreenState<Sends>({ underWay: 0, inDoubt: [], isDuplicate: false });
  const { read, change } = state;

  async function send(order: PurchaseOrder, entry: string, expectedUpdatedAt?: string | null): Promise<PurchaseOrder> {
    const sent = { entry };
    const wasInDoubt = read().inDoubt.length > 0;
    change({ underWay: read().underWay + 1, inDoubt: [...read().inDoubt, sent] });
    try {
      const body = { order, isNew, regleAchat: REGLE_ACHAT, ...(expectedUpdatedAt && { expectedUpdatedAt }) };
      const path = '/_operations/purchase-order-save';
      const answer = await apiRequest<{ number?: unknown } | null>(path, { method: 'POST', body });
      return { ...order, number: String(answer?.number ?? '') || order.number };
    } catch (error) {
      const { status = 0, peutEtreEnregistre } = error as Partial<ErreurApi>;
      // A 5xx does not tell what became of the order.
      if (!peutEtreEnregistre && status < 500) change({ inDoubt: read().inDoubt.filter((other) => other !== sent) });
      if (isNew && isDuplicateOrderIdError(error)) change({ isDuplicate: true });
      throw wasInDoubt && isTurnedAway(error as Partial<ErreurApi>) ? new Error(MSG_VERIFICATION_IMPOSSIBLE) : error;
    } finally {
      change({ underWay: read().underWay - 1 });
    }
  }
  return { ...state, send };
}

export const isDuplicateOrderIdError = (error: unknown): boolean => isDuplicateId(error, 'purchase_orders');
