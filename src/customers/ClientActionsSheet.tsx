import type { Client } from '../client-records/clientRecord';
import { Name } from '../kit/Num';
import { ActionSheetItem } from '../kit/sheets/ActionSheetItem';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { usePermissions } from '../shell/rights';
import type { ClientSheetName } from './clientSheets';

interface ClientActionsSheetProps {
  client: Client;
  /** His status change or deletion runs. */
  isBusy: boolean;
  onSheet: (name: ClientSheetName) => void;
  onEdit: () => void;
  onSwitch: () => void;
  onDelete: () => void;
  onClose: () => void;
}

/** What can be done with a customer of the list. */
export function ClientActionsSheet({ client, isBusy, onClose, ...commands }: ClientActionsSheetProps) {
  const { can } = usePermissions();
  return (
    <BottomSheet onClose={onClose} title={client.name ? <Name>{client.name}</Name> : 'Actions'} initialHeightPct={45}>
      <div>
        <ActionSheetItem icon="reports" label="Voir les encours" onClick={() => commands.onSheet('outstanding')} />
        {can('settlements:payment') && (
          <ActionSheetItem
            icon="receipts"
            ton="success"
            label="Encaisser (hors ligne)"
            onClick={() => commands.onSheet('receipt')}
          />
        )}
        {can('clients:edit') && <ActionSheetItem icon="edit" label="Modifier" onClick={commands.onEdit} />}
        {can('clients:toggle_status') && (
          <ActionSheetItem
            icon="power"
            label={client.status === 'active' ? 'Désactiver' : 'Activer'}
            disabled={isBusy}
            onClick={commands.onSwitch}
          />
        )}
        {can('clients:delete') && (
          <ActionSheetItem icon="delete" danger label="Supprimer" disabled={isBusy} onClick={commands.onDelete} />
        )}
      </div>
    </BottomSheet>
  );
}
