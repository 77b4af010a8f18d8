import { useEffect, useMemo, useState } from 'react';
import { useReloadOnReconnect } from '../kit/online';
import { useDatedPages } from '../kit/reads/useDatedPages';
import { platform } from '../link/platform';
import { type PurchaseOrder, readPurchaseOrder } from './purchaseOrder';
import {
  documentsWhere,
  filterDocuments,
  filterOrders,
  ordersWhere,
  type SupplierFilter,
  type SupplierTab,
} from './supplierFilters';
import { readSupplierDocument, type SupplierDocument } from './supplierRecord';

const SIZES = { size: 30, nextSize: 100 };

/**
 * The documents and the orders of a supplier, page by page. The server computer filters them, and the phone what it has read
 * already: a letter shows its effect at once.
 */
export function useSupplierPapers(supplierId: string, tab: SupplierTab, filter: SupplierFilter) {
  const typed = filter.search.trim();
  const search = useSettled(typed);
  const sent = { ...filter, search };
  const documents = useDatedPages<SupplierDocument>({
    of: supplierId,
    table: 'supplier_documents',
    where: documentsWhere(supplierId, sent),
    isShown: tab === 'documents',
    take: readSupplierDocument,
    ...SIZES,
  });
  const orders = useDatedPages<PurchaseOrder>({
    of: supplierId,
    table: 'purchase_orders',
    where: ordersWhere(supplierId, sent),
    isShown: tab === 'orders',
    take: readPurchaseOrder,
    ...SIZES,
  });

  const readDocuments = documents.readFirst;
  const readOrders = orders.readFirst;
  // Their tabs say how many there are before one opens them.
  useEffect(() => {
    void readDocuments();
    void readOrders();
  }, [readDocuments, readOrders]);

  useReloadOnReconnect(documents.failure !== undefined, documents.retry);
  useReloadOnReconnect(orders.failure !== undefined, orders.retry);

  return {
    documents: {
      ...documents,
      shown: useMemo(() => filterDocuments(documents.rows, filter), [documents.rows, filter]),
    },
    orders: { ...orders, shown: useMemo(() => filterOrders(orders.rows, filter), [orders.rows, filter]) },
    /** What is typed has not been asked for yet. */
    isTyping: search !== typed,
    refresh: () => Promise.all([readDocuments(), readOrders()]),
  };
}

const SETTLED_AFTER_MS = 350;

/** The text once nobody has changed it for a moment; an empty one at once. */
function useSettled(text: string): string {
  const [settled, setSettled] = useState(text);
  useEffect(() => {
    if (text) return platform.after(SETTLED_AFTER_MS, () => setSettled(text));
    setSettled('');
  }, [text]);
  return text && settled;
}
