import { formatAriary } from '../kit/formats';
import { ActionSheetItem } from '../kit/sheets/ActionSheetItem';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import type { SupplierSettlement } from '../purchasing/supplierRecord';
import { usePermissions } from '../shell/rights';
import type { OpenSheet } from './openSheet';
import { SETTLED } from './settlementBalances';
import { isClosed } from './settlementRecord';
import type { SettlementCommands } from './useSettlementCommands';

interface SettlementActionsSheetProps {
  settlement: SupplierSettlement;
  /** He is not archived. */
  hasSupplier: boolean;
  balance: number;
  commands: SettlementCommands;
  onOpen: (sheet: OpenSheet) => void;
  onClose: () => void;
}

/** What can be entered on a settlement, and its way into the archive and back. */
export function SettlementActionsSheet(props: SettlementActionsSheetProps) {
  const { settlement, hasSupplier, balance, commands, onOpen, onClose } = props;
  const { can } = usePermissions();
  const isOpen = !isClosed(settlement);
  const closeAnd = (command: () => unknown) => () => {
    onClose();
    void command();
  };
  return (
    <BottomSheet open onClose={onClose} title="Actions" initialHeightPct={62}>
      <div>
        {isOpen && hasSupplier && can('suppliers:create_invoice') && (
          <ActionSheetItem
            icon="invoice"
            ton="info"
            label="Ajouter une facture"
            sub="Nouvelle facture fournisseur"
            onClick={() => onOpen({ name: 'invoice' })}
          />
        )}
        {isOpen && hasSupplier && can('suppliers:product_return') && (
          <ActionSheetItem
            icon="credit-note"
            ton="brand"
            label="Avoir comptable NU"
            sub="Réduction solde marchandise — sans impact stock"
            onClick={() => onOpen({ name: 'creditNote', mode: 'product' })}
          />
        )}
        {isOpen && hasSupplier && can('suppliers:empty_return') && (
          <ActionSheetItem
            icon="credit-note"
            ton="warning"
            label="Avoir comptable Emballage"
            sub="Réduction solde consigne — sans impact stock"
            onClick={() => onOpen({ name: 'creditNote', mode: 'packaging' })}
          />
        )}
        {isOpen && can('suppliers:payment') && (
          <ActionSheetItem
            icon="money-out"
            ton="success"
            label="Enregistrer un paiement"
            sub="Sortie de trésorerie vers le fournisseur"
            onClick={() => onOpen({ name: 'payment' })}
          />
        )}
        {settlement.status === 'paid' && can('suppliers:payment') && (
          <ActionSheetItem
            icon="restore"
            label="Désarchiver le bordereau"
            sub="Archivé : lecture seule, remis en attente"
            disabled={commands.isBusy}
            onClick={closeAnd(commands.unarchive)}
          />
        )}
        {isOpen && balance <= SETTLED && can('suppliers:payment') && (
          <ActionSheetItem
            icon="archive"
            label="Archiver le bordereau"
            sub={`Solde ${formatAriary(balance)} → marqué payé`}
            disabled={commands.isBusy}
            onClick={closeAnd(commands.archive)}
          />
        )}
      </div>
    </BottomSheet>
  );
}
