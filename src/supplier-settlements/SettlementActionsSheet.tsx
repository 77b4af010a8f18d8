import type { Tone } from '../kit/colors';
import { formatAriary } from '../kit/formats';
import type { IconName } from '../kit/icons';
import { ActionSheetItem } from '../kit/sheets/ActionSheetItem';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import type { SupplierSettlement } from '../purchasing/supplierRecord';
import { can } from '../shell/rights';
import type { OpenSheet } from './openSheet';
import { SETTLED } from './settlementBalances';
import { isClosed } from './settlementRecord';
import type { SettlementCommands } from './useSettlementCommands';

interface SettlementState {
  settlement: SupplierSettlement;
  /** He is not archived. */
  hasSupplier: boolean;
  balance: number;
}

interface Action {
  icon: IconName;
  ton?: Tone;
  label: string;
  sub: string;
  /** A sheet, or a command that asks first. */
  does: OpenSheet | 'archive' | 'unarchive';
}

/** What the user can enter on a settlement now, and its way into the archive and back. */
export function settlementActions({ settlement, hasSupplier, balance }: SettlementState): Action[] {
  const isOpen = !isClosed(settlement);
  const takesDocuments = isOpen && hasSupplier;
  const mayPay = can('suppliers:payment');
  const actions: [isOffered: boolean, action: Action][] = [
    [
      takesDocuments && can('suppliers:create_invoice'),
      {
        icon: 'invoice',
        ton: 'info',
        label: 'Ajouter une facture',
        sub: 'Nouvelle facture fournisseur',
        does: { name: 'invoice' },
      },
    ],
    [
      takesDocuments && can('suppliers:product_return'),
      {
        icon: 'credit-note',
        ton: 'brand',
        label: 'Avoir comptable NU',
        sub: 'Réduction solde marchandise — sans impact stock',
        does: { name: 'creditNote', mode: 'product' },
      },
    ],
    [
      takesDocuments && can('suppliers:empty_return'),
      {
        icon: 'credit-note',
        ton: 'warning',
        label: 'Avoir comptable Emballage',
        sub: 'Réduction solde consigne — sans impact stock',
        does: { name: 'creditNote', mode: 'packaging' },
      },
    ],
    [
      isOpen && mayPay,
      {
        icon: 'money-out',
        ton: 'success',
        label: 'Enregistrer un paiement',
        sub: 'Sortie de trésorerie vers le fournisseur',
        does: { name: 'payment' },
      },
    ],
    [
      settlement.status === 'paid' && mayPay,
      {
        icon: 'restore',
        label: 'Désarchiver le bordereau',
        sub: 'Archivé : lecture seule, remis en attente',
        does: 'unarchive',
      },
    ],
    [
      isOpen && balance <= SETTLED && mayPay,
      {
        icon: 'archive',
        label: 'Archiver le bordereau',
        sub: `Solde ${formatAriary(balance)} → marqué payé`,
        does: 'archive',
      },
    ],
  ];
  return actions.flatMap(([isOffered, action]) => (isOffered ? [action] : []));
}

interface SettlementActionsSheetProps extends SettlementState {
  commands: SettlementCommands;
  onOpen: (sheet: OpenSheet) => void;
  onClose: () => void;
}

export function SettlementActionsSheet({ commands, onOpen, onClose, ...state }: SettlementActionsSheetProps) {
  const run = (does: Action['does']) => {
    if (typeof does === 'object') return onOpen(does);
    onClose();
    void commands[does]();
  };
  return (
    <BottomSheet onClose={onClose} title="Actions" initialHeightPct={62}>
      <div>
        {settlementActions(state).map(({ does, ...action }) => (
          <ActionSheetItem
            key={action.label}
            {...action}
            disabled={typeof does === 'string' && commands.isBusy}
            onClick={() => run(does)}
          />
        ))}
      </div>
    </BottomSheet>
  );
}
