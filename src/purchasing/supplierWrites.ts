/**
 * The writes on suppliers and their settlements as plain requests. Who calls one guards it and reads the lists again.
 */
import { type PageCache, pageCache } from '../kit/reads/caches';
import { apiRequest } from '../link/apiRequest';
import { platform } from '../link/platform';
import type { Supplier, SupplierDocument, SupplierSettlement } from './supplierRecord';

export interface SupplierLists {
  suppliers: readonly Supplier[];
  settlements: readonly SupplierSettlement[];
}

/** Shown at once by the next page, which reads both lists anew all the same. */
export const supplierLists: PageCache<SupplierLists> = pageCache('fournisseurs', 'otherServer');

/** After each write: what the pages show stays until their next read. */
export const resetSuppliersCache = (): void => supplierLists.clear();

interface WriteOptions {
  idempotencyKey?: string;
}

export interface ReceptionAnswer {
  /** Exactly false: a part is still to come. */
  fullyReceived?: boolean;
  receivedAt?: string | null;
  blNumber?: string | null;
  /** It was received before; nothing has moved now. */
  dejaRecu?: boolean;
}

export const receivePurchaseOrder = (
  orderId: string,
  receivedLines: readonly { id: string; receivedQuantity: number }[],
  warehouseId: string,
  options: WriteOptions = {},
): Promise<ReceptionAnswer> =>
  supplierOperation<ReceptionAnswer>('purchase-receive', { orderId, receivedLines, warehouseId }, options);

/** Gives the payment as it was sent. */
export async function addPaymentToSettlement(
  settlementId: string,
  fields: Partial<SupplierDocument>,
  { id = `SPAY${platform.now()}`, ...options }: WriteOptions & { id?: string } = {},
): Promise<SupplierDocument> {
  const payment = { ...fields, id, isUsedInSettlement: 1, settlementId };
  await supplierOperation('supplier-add-payment', { settlementId, payment }, options);
  return payment;
}

export const moveSupplierCreditNote = (
  sourceSettlementId: string,
  documentId: string,
  targetSettlementId: string,
  options: WriteOptions = {},
): Promise<unknown> =>
  supplierOperation('supplier-move-credit-note', { sourceSettlementId, documentId, targetSettlementId }, options);

/** One of the server computer's operations on suppliers, their orders and settlements. */
export async function supplierOperation<T>(
  operation: string,
  body: object,
  { idempotencyKey }: WriteOptions = {},
): Promise<T> {
  const answer = await apiRequest<T>(`/_operations/${operation}`, { method: 'POST', body, idempotencyKey });
  resetSuppliersCache();
  return answer;
}
