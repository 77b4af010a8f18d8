import { recordPath } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';
import { isMissing } from '../link/errors';
import { type PurchaseOrder, readPurchaseOrder } from './purchaseOrder';

/** The order as it stands now; null when there is none any more. */
export async function readStoredOrder(id: string): Promise<PurchaseOrder | null> {
  try {
    const answer = await apiRequest(recordPath('purchase_orders', id));
    const order = answer ? readPurchaseOrder(answer) : null;
    return order?.deletedAt ? null : order;
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}
