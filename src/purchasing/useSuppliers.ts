import { useRead } from '../kit/reads/useRead';
import { useConfirm } from '../kit/sheets/ConfirmProvider';
import { createSettlement } from './order/createSettlement';
import type { Supplier, SupplierSettlement } from './supplierRecord';
import {
  addPaymentToSettlement,
  addSupplier,
  deleteSupplier,
  moveSupplierCreditNote,
  readSupplierLists,
  receivePurchaseOrder,
  supplierLists,
  updateSupplier,
} from './supplierWrites';

const NO_SUPPLIERS: readonly Supplier[] = [];
const NO_SETTLEMENTS: readonly SupplierSettlement[] = [];

/**
 * The suppliers and their settlements for a page: those known at once, then as they are now. A sheet that only writes calls
 * the plain functions of `supplierWrites`, and its page reads again.
 */
export function useSuppliers() {
  const { data, reading, error, cause, refresh } = useRead({
    of: 'suppliers',
    known: supplierLists.read(),
    read: () => supplierLists.keep(readSupplierLists()),
    failure: 'Erreur de chargement',
  });
  const hasFailed = error !== null && !reading;
  /** Reads both lists after the write, which does not wait for them. */
  const reread =
    <Given extends unknown[], Result>(write: (...given: Given) => Promise<Result>) =>
    async (...given: Given) => {
      const result = await write(...given);
      void refresh();
      return result;
    };

  const confirm = useConfirm();
  const invoice = reread(createSettlement);

  return {
    suppliers: data?.suppliers ?? NO_SUPPLIERS,
    settlements: data?.settlements ?? NO_SETTLEMENTS,
    /** Nothing is known yet. */
    loading: data === undefined && reading,
    /** Why the last read failed: the lists are those of an earlier one. */
    error: hasFailed ? error : null,
    erreurLecture: hasFailed ? cause : null,
    rafraichissement: reading,
    refresh,
    addSupplier: reread(addSupplier),
    updateSupplier: reread(updateSupplier),
    deleteSupplier: reread(deleteSupplier),
    receivePurchaseOrder: reread(receivePurchaseOrder),
    async createSettlement(...order: Parameters<typeof createSettlement>) {
      const { settlement, notice } = await invoice(...order);
      if (notice) await confirm(notice);
      return settlement;
    },
    addPaymentToSettlement: reread(addPaymentToSettlement),
    moveSupplierCreditNote: reread(moveSupplierCreditNote),
  };
}
