import { Name } from '../kit/Num';
import { ActionSheetItem } from '../kit/sheets/ActionSheetItem';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { usePermissions } from '../shell/rights';
import type { Supplier } from './supplierRecord';
import type { useSupplierCommands } from './useSupplierCommands';

/** With which the supplier's page opens, in its address. */
type SupplierAction = 'new-order' | 'auto-replenish';

interface SupplierActionsSheetProps {
  supplier: Supplier;
  commands: ReturnType<typeof useSupplierCommands>;
  /** Of the list, which also says who he is and what each action means. His own page has a button for orders. */
  onOrder?: (action: SupplierAction) => void;
  onEdit: () => void;
  onClose: () => void;
}

/** What can be done with a supplier. */
export function SupplierActionsSheet({ supplier, commands, onOrder, onEdit, onClose }: SupplierActionsSheetProps) {
  const { can } = usePermissions();
  const isInList = onOrder !== undefined;
  const isBusy = commands.busyId !== undefined;
  const closeAnd = (command: (supplier: Supplier) => Promise<void>) => () => {
    onClose();
    void command(supplier);
  };
  return (
    <BottomSheet
      onClose={onClose}
      title={isInList && supplier.name ? <Name>{supplier.name}</Name> : 'Actions'}
      initialHeightPct={isInList ? 48 : 42}
    >
      <div>
        {onOrder && can('suppliers:create_po') && (
          <>
            <ActionSheetItem
              icon="purchase-order"
              label="Nouveau bon de commande"
              sub="Saisie manuelle des produits"
              onClick={() => onOrder('new-order')}
            />
            <ActionSheetItem
              icon="replenishment"
              label="Réapprovisionnement automatique"
              sub="Calcul des produits à recommander"
              onClick={() => onOrder('auto-replenish')}
            />
          </>
        )}
        {can('suppliers:edit') && (
          <>
            <ActionSheetItem icon="edit" label="Modifier le fournisseur" onClick={onEdit} />
            <ActionSheetItem
              icon="archive"
              label="Archiver le fournisseur"
              sub={isInList && 'Caché des listes actives'}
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
            sub={isInList && "Vérifie d'abord les données liées"}
            disabled={isBusy}
            onClick={closeAnd(commands.remove)}
          />
        )}
      </div>
    </BottomSheet>
  );
}
