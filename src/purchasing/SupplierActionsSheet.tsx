import { Name } from '../kit/Num';
import { ActionSheetItem } from '../kit/sheets/ActionSheetItem';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { usePermissions } from '../shell/rights';
import type { Supplier } from './supplierRecord';

interface SupplierActionsSheetProps {
  supplier: Supplier;
  /** His archiving or deletion runs. */
  isBusy: boolean;
  onOrder: () => void;
  onEdit: () => void;
  onArchive: () => void;
  onDelete: () => void;
  onClose: () => void;
}

/** What can be done with a supplier of the list. */
export function SupplierActionsSheet({ supplier, isBusy, onClose, ...commands }: SupplierActionsSheetProps) {
  const { can } = usePermissions();
  return (
    <BottomSheet
      open
      onClose={onClose}
      title={supplier.name ? <Name>{supplier.name}</Name> : 'Actions'}
      initialHeightPct={48}
    >
      <div>
        {can('suppliers:create_po') && (
          <ActionSheetItem
            icon="purchase-order"
            label="Nouveau bon de commande"
            sub="Saisie manuelle des produits"
            onClick={commands.onOrder}
          />
        )}
        {can('suppliers:edit') && (
          <>
            <ActionSheetItem icon="edit" label="Modifier le fournisseur" onClick={commands.onEdit} />
            <ActionSheetItem
              icon="archive"
              label="Archiver le fournisseur"
              sub="Caché des listes actives"
              disabled={isBusy}
              onClick={commands.onArchive}
            />
          </>
        )}
        {can('suppliers:delete') && (
          <ActionSheetItem
            icon="delete"
            danger
            label="Supprimer définitivement"
            sub="Vérifie d'abord les données liées"
            disabled={isBusy}
            onClick={commands.onDelete}
          />
        )}
      </div>
    </BottomSheet>
  );
}
