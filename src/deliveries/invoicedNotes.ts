import { useAutomaticPages, useDatedPages } from '../kit/reads/useDatedPages';
import { inWarehouse } from './deliveryFilters';
import type { DeliveryNote } from './deliveryRecord';

const INVOICED = { status: 'invoiced' };
const PAGE_SIZE = 50;

/**
 * The invoiced notes of all warehouses, read page by page while their tab is shown. Further pages come by themselves until
 * one note of the warehouse is among them, or some 300 were read: then the user is asked.
 */
export function useInvoicedNotes(isShown: boolean, warehouseId: string | null) {
  const list = { of: 'invoiced', table: 'delivery_notes', where: INVOICED, size: PAGE_SIZE };
  const pages = useDatedPages<DeliveryNote>({ ...list, isShown });
  const lacksOwn = inWarehouse(pages.rows, warehouseId).length === 0;
  const restartCount = useAutomaticPages(`${isShown} ${warehouseId}`, pages, isShown && lacksOwn);
  return {
    ...pages,
    readFirst() {
      restartCount();
      return pages.readFirst();
    },
  };
}
