/**
 * The writes on suppliers and their settlements as plain requests. Who calls one guards it and reads the lists again.
 */
import { saveRecord, timeNow } from '../journal/saveRecord';
import type { NewEntry } from '../journal/storeOnce';
import { deleteRecord } from '../kit/controleSuppression';
import { sortByName } from '../kit/lists/nameOrder';
import { type PageCache, pageCache } from '../kit/reads/caches';
import { listOf, recordPath } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';
import { type ErreurApi, isMissing } from '../link/errors';
import { nouvelIdPrefixe } from '../link/keys';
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

/** Suppliers by name, without the archived ones; all settlements, the latest first. */
export async function readSupplierLists(): Promise<SupplierLists> {
  const [suppliers, settlements] = await Promise.all([apiRequest('/suppliers'), apiRequest('/supplier_settlements')]);
  const isLive = ({ deletedAt }: Supplier | SupplierSettlement) => !deletedAt;
  return {
    suppliers: sortByName(listOf<Supplier>(suppliers).filter(isLive), ({ name }) => name),
    settlements: latestFirst(listOf<SupplierSettlement>(settlements).filter(isLive)),
  };
}

/** By their dates as text. */
const latestFirst = <Row extends { date?: string | null }>(rows: Row[]): Row[] =>
  rows.sort(({ date: a }, { date: b }) => ((b || '') > (a || '') ? 1 : (b || '') < (a || '') ? -1 : 0));

export type SupplierFields = Omit<Supplier, 'id' | 'createdAt' | 'updatedAt' | 'deletedAt'>;

/** `entry`: what a form keeps of a new supplier, so that he is stored once. Gives him as he was sent. */
export async function addSupplier(fields: SupplierFields, entry: NewEntry = {}): Promise<Supplier> {
  const now = timeNow();
  const newId = () => nouvelIdPrefixe('SUP', 3);
  const id = await saveRecord({ collection: 'suppliers', id: undefined, entry, newId, fields, now });
  resetSuppliersCache();
  return { ...fields, id, createdAt: now, updatedAt: now };
}

/** Gives him as he was read back. */
export async function updateSupplier(id: string, fields: Partial<SupplierFields>): Promise<Supplier> {
  const former = supplierLists.read()?.suppliers.find((supplier) => supplier.id === id);
  const path = recordPath('suppliers', id);
  const changes = { ...fields, updatedAt: timeNow() };
  await apiRequest(path, { method: 'PATCH', body: changes });
  resetSuppliersCache();
  const stored = await apiRequest<Supplier | null>(path).catch((error: ErreurApi) => {
    if (isMissing(error)) return null;
    if (error.status > 0 && error.status < 500) throw error;
    // He is changed, whether or not that can be read now.
    return { name: '', ...former, ...changes, id };
  });
  if (!stored) throw new Error('Supplier not found after update');
  return stored;
}

export async function archiveSupplier(id: string): Promise<void> {
  await apiRequest(recordPath('suppliers', id), { method: 'PATCH', body: { deletedAt: timeNow() } });
  resetSuppliersCache();
}

export async function deleteSupplier(id: string): Promise<void> {
  await deleteRecord('suppliers', id);
  resetSuppliersCache();
}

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
