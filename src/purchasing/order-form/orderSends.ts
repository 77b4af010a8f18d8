import { isTurnedAway } from '../../journal/delivery';
import { MSG_VERIFICATION_IMPOSSIBLE, NothingSent } from '../../journal/record';
import { texteReponseTardive } from '../../journal/sentences';
import { createScreenState, type ScreenState } from '../../kit/screenState';
import { apiRequest } from '../../link/apiRequest';
import { type ErreurApi, isDuplicateId } from '../../link/errors';
import { REGLE_ACHAT } from '../../products/colisAchatParDefaut';
import { storedOrderFingerprint } from '../order-lines/orderLines';
import type { PurchaseOrder } from '../purchaseOrder';
import { readStoredOrder } from '../storedOrder';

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
      if (wasInDoubt && !isNew && status === 409) return await findEdit(order.id, entry, error);
      throw wasInDoubt && isTurnedAway(error as Partial<ErreurApi>) ? new Error(MSG_VERIFICATION_IMPOSSIBLE) : error;
    } finally {
      change({ underWay: read().underWay - 1 });
    }
  }

  /** The order has changed since it was opened: by an earlier send whose answer was lost, or elsewhere. */
  async function findEdit(id: string, entry: string, refusal: unknown): Promise<PurchaseOrder> {
    const stored = await readStoredOrder(id).catch(() => {
      throw new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
    });
    const held = stored && storedOrderFingerprint(stored);
    if (held === entry) return stored!;
    throw read().inDoubt.some((sent) => sent.entry === held) ? new Error(texteReponseTardive()) : refusal;
  }
  return { ...state, send };
}

export const isDuplicateOrderIdError = (error: unknown): boolean => isDuplicateId(error, 'purchase_orders');
