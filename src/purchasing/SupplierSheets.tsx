import { ActionSheetItem } from '../kit/sheets/ActionSheetItem';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { usePermissions } from '../shell/rights';
import type { PurchaseOrder } from './purchaseOrder';
import { SupplierDocumentDetailsSheet } from './SupplierDocumentDetailsSheet';
import { SupplierFilterSheet } from './SupplierFilterSheet';
import { SupplierFormSheet } from './SupplierFormSheet';
import type { SupplierFilter, SupplierTab } from './supplierFilters';
import type { Supplier, SupplierDocument, SupplierSettlement } from './supplierRecord';
import type { useSupplierCommands } from './useSupplierCommands';

export type OpenSheet =
  | { name: 'actions' | 'filters' | 'supplier' }
  | { name: 'order'; order: PurchaseOrder }
  | { name: 'document'; document: SupplierDocument }
  | { name: 'merge'; settlements: readonly SupplierSettlement[] };

interface SupplierSheetsProps {
  sheet: OpenSheet | undefined;
  onSheet: (sheet: OpenSheet | undefined) => void;
  supplier: Supplier;
  tab: SupplierTab;
  filter: SupplierFilter;
  onFilter: (changes: Partial<SupplierFilter>) => void;
  onClearFilter: () => void;
  commands: ReturnType<typeof useSupplierCommands>;
  /** Reads the whole page again. */
  onRefresh: () => void;
}

/** The one sheet that is open on a supplier's page. */
export function SupplierSheets({ sheet, onSheet, supplier, commands, onRefresh, ...filters }: SupplierSheetsProps) {
  const close = () => onSheet(undefined);
  switch (sheet?.name) {
    case 'actions':
      return (
        <ActionsSheet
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
      return <SupplierFormSheet open supplier={supplier} onSaved={onRefresh} onClose={close} onDoubt={onRefresh} />;
    case 'document':
      return <SupplierDocumentDetailsSheet open doc={sheet.document} onClose={close} />;
    default:
      return null;
  }
}

interface ActionsSheetProps extends Pick<SupplierSheetsProps, 'supplier' | 'commands'> {
  onEdit: () => void;
  onClose: () => void;
}

function ActionsSheet({ supplier, commands, onEdit, onClose }: ActionsSheetProps) {
  const { can } = usePermissions();
  const isBusy = commands.busyId !== undefined;
  const closeAnd = (command: (supplier: Supplier) => Promise<void>) => () => {
    onClose();
    void command(supplier);
  };
  return (
    <BottomSheet open onClose={onClose} title="Actions" initialHeightPct={42}>
      <div>
        {can('suppliers:edit') && (
          <>
            <ActionSheetItem icon="edit" label="Modifier le fournisseur" onClick={onEdit} />
            <ActionSheetItem
              icon="archive"
              label="Archiver le fournisseur"
              disabled={isBusy}
              onClick={closeAnd(commands.archive)}
            />
          </>
        )}
        {can('suppliers:delete') && (
          <ActionSheetItem
            icon="delete"
            danger
            label="Supprimer définitivement"
            disabled={isBusy}
            onClick={closeAnd(commands.remove)}
          />
        )}
      </div>
    </BottomSheet>
  );
}
