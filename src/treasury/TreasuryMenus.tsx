import type { ReactNode } from 'react';
import { Name } from '../kit/Num';
import { ActionSheetItem } from '../kit/sheets/ActionSheetItem';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { usePermissions } from '../shell/rights';
import type { TicketPaper } from './sessions/printSession';
import type { Treasury } from './treasuryRecord';

interface TreasuryMenuProps {
  onEdit: () => void;
  onDelete: () => void;
  /** A deletion is running. */
  isDeleting: boolean;
  onClose: () => void;
}

/** What can be done with a cash box of the list. */
export function TreasuryActionsSheet({ treasury, ...menu }: TreasuryMenuProps & { treasury: Treasury }) {
  const title = treasury.name ? <Name>{treasury.name}</Name> : 'Actions';
  return <TreasuryMenu {...menu} title={title} />;
}

/** The same on its own page, where there is room to explain. */
export const TreasuryConfigSheet = (menu: TreasuryMenuProps) => (
  <TreasuryMenu
    {...menu}
    title="Configuration de la caisse"
    edits="Nom, type, devise, utilisateurs"
    deletes="Vérifie d'abord les liens (mouvements, transferts, reçus)"
  />
);

interface MenuTexts {
  title: ReactNode;
  edits?: string;
  deletes?: string;
}

function TreasuryMenu({ title, edits, deletes, onEdit, onDelete, isDeleting, onClose }: TreasuryMenuProps & MenuTexts) {
  const { can } = usePermissions();
  return (
    <BottomSheet onClose={onClose} title={title} initialHeightPct={40}>
      <div>
        {can('treasury:edit') && (
          <ActionSheetItem icon="edit" label="Modifier la caisse" sub={edits} onClick={onEdit} />
        )}
        {can('treasury:delete') && (
          <ActionSheetItem
            icon="delete"
            danger
            label="Supprimer la caisse"
            sub={deletes}
            disabled={isDeleting}
            onClick={onDelete}
          />
        )}
      </div>
    </BottomSheet>
  );
}

interface TreasuryPrintSheetProps {
  title: string;
  /** What is printed. */
  text: string;
  onPrint: (paper: TicketPaper) => void;
  onClose: () => void;
}

export const TreasuryPrintSheet = ({ title, text, onPrint, onClose }: TreasuryPrintSheetProps) => (
  <BottomSheet onClose={onClose} title={title} initialHeightPct={42}>
    <p className="is-soft">{text}</p>
    <div>
      <ActionSheetItem
        icon="print"
        label="Ticket 88 mm"
        sub="Imprimante thermique standard"
        onClick={() => onPrint('88mm')}
      />
      <ActionSheetItem
        icon="print"
        label="Ticket 58 mm"
        sub="Imprimante thermique compacte"
        onClick={() => onPrint('58mm')}
      />
    </div>
  </BottomSheet>
);
