import { DocumentLockBlocker } from '../kit/locks/DocumentLockBlocker';
import type { Confirm } from '../kit/sheets/ConfirmProvider';
import type { DocumentLine } from '../orders/orderRecord';
import { usePermissions } from '../shell/rights';
import { SettlementMergeSheet } from './merge/SettlementMergeSheet';
import { PurchaseOrderDetailSheet } from './order/PurchaseOrderDetailSheet';
import { PurchaseOrderFormSheet } from './order-form/PurchaseOrderFormSheet';
import { orderLockTitle } from './orderState';
import type { PurchaseOrder } from './purchaseOrder';
import { AutoReplenishSheet } from './replenishment/AutoReplenishSheet';
import { SupplierActionsSheet } from './SupplierActionsSheet';
import { SupplierDocumentDetailsSheet } from './SupplierDocumentDetailsSheet';
import { SupplierFilterSheet } from './SupplierFilterSheet';
import { SupplierFormSheet } from './SupplierFormSheet';
import type { SupplierFilter, SupplierTab } from './supplierFilters';
import type { Supplier, SupplierDocument, SupplierSettlement } from './supplierRecord';
import type { useSupplierCommands } from './useSupplierCommands';

export type OpenSheet =
  | { name: 'actions' | 'filters' | 'supplier' | 'replenish' }
  | { name: 'order'; order: PurchaseOrder }
  /** A new order, with what it begins with, or the one to change. */
  | { name: 'orderForm'; order?: PurchaseOrder; lines?: readonly DocumentLine[]; warehouseId?: string }
  | { name: 'document'; document: SupplierDocument }
  | { name: 'merge'; settlements: readonly SupplierSettlement[] };

interface SupplierSheetsProps {
  sheet: OpenSheet | undefined;
  onSheet: (sheet: OpenSheet | undefined) => void;
  supplier: Supplier;
  /** As they were last read: an open one may have been received since. */
  orders: readonly PurchaseOrder[];
  tab: SupplierTab;
  filter: SupplierFilter;
  onFilter: (changes: Partial<SupplierFilter>) => void;
  onClearFilter: () => void;
  commands: ReturnType<typeof useSupplierCommands>;
  /** Reads the whole page again. */
  onRefresh: () => void;
  /** Leads on to a settlement. */
  onSettlement: (id: string) => void;
  onDeleteOrder: (order: PurchaseOrder) => void;
  onOrderSaved: (order: PurchaseOrder) => void;
  onMerged: () => void;
}

/** The one sheet that is open on a supplier's page. */
export function SupplierSheets({
  sheet,
  onSheet,
  supplier,
  orders,
  commands,
  onRefresh,
  onSettlement,
  onDeleteOrder,
  onOrderSaved,
  onMerged,
  ...filters
}: SupplierSheetsProps) {
  const close = () => onSheet(undefined);
  switch (sheet?.name) {
    case 'actions':
      return (
        <SupplierActionsSheet
          supplier={supplier}
          commands={commands}
          onEdit={() => onSheet({ name: 'supplier' })}
          onClose={close}
        />
      );
    case 'filters':
      return (
        <SupplierFilterSheet
          tab={filters.tab}
          filter={filters.filter}
          onChange={filters.onFilter}
          onClear={filters.onClearFilter}
          onClose={close}
        />
      );
    case 'supplier':
      return <SupplierFormSheet supplier={supplier} onSaved={onRefresh} onClose={close} onDoubt={onRefresh} />;
    case 'document':
      return <SupplierDocumentDetailsSheet doc={sheet.document} onClose={close} />;
    case 'order': {
      const order = orders.find(({ id }) => id === sheet.order.id) ?? sheet.order;
      return (
        <OrderSheet
          order={order}
          paymentTerms={supplier.paymentTerms}
          confirm={commands.confirm}
          onEdit={() => onSheet({ name: 'orderForm', order })}
          onDelete={() => {
            close();
            onDeleteOrder(order);
          }}
          onSettlement={onSettlement}
          onRefresh={onRefresh}
          onClose={close}
        />
      );
    }
    case 'orderForm':
      return (
        <PurchaseOrderFormSheet
          supplier={supplier}
          initialOrder={sheet.order}
          initialLines={sheet.lines}
          initialWarehouseId={sheet.warehouseId}
          onSuccess={(order) => {
            onOrderSaved(order);
            onRefresh();
          }}
          onClose={(mayHaveChanged) => {
            close();
            if (mayHaveChanged) onRefresh();
          }}
        />
      );
    case 'replenish':
      return (
        <AutoReplenishSheet
          supplier={supplier}
          onClose={close}
          onConfirm={(lines, warehouseId) => onSheet({ name: 'orderForm', lines, warehouseId })}
        />
      );
    case 'merge':
      return (
        <SettlementMergeSheet
          settlements={sheet.settlements}
          onSuccess={() => {
            onMerged();
            onRefresh();
          }}
          onClose={(mergedId) => {
            close();
            if (mergedId) onSettlement(mergedId);
          }}
          onDoubt={onRefresh}
        />
      );
    default:
      return null;
  }
}

interface OrderSheetProps extends Pick<SupplierSheetsProps, 'onRefresh' | 'onSettlement'> {
  order: PurchaseOrder;
  paymentTerms: Supplier['paymentTerms'];
  /** Of the page: the sheet may be closed before there is something to tell. */
  confirm: Confirm;
  onEdit: () => void;
  onDelete: () => void;
  onClose: () => void;
}

function OrderSheet({ order, confirm, onRefresh, onSettlement, ...sheet }: OrderSheetProps) {
  const { can } = usePermissions();
  return (
    <DocumentLockBlocker
      docType="purchaseOrder"
      docId={order.id}
      title={orderLockTitle(order)}
      onBlocked={sheet.onClose}
    >
      <PurchaseOrderDetailSheet
        order={order}
        {...sheet}
        onReceived={(notice) => {
          void confirm(notice);
          onRefresh();
        }}
        onDoubt={onRefresh}
        onSettlementCreated={(id) => {
          sheet.onClose();
          onSettlement(id);
        }}
        canEdit={can('suppliers:create_po')}
        canReceive={can('suppliers:receive_po')}
        canCreateSettlement={can('suppliers:create_settlement')}
        canDelete={can('suppliers:delete_po') || can('suppliers:create_po')}
      />
    </DocumentLockBlocker>
  );
}
