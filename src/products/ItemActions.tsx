import { Name } from '../kit/Num';
import { isTrue } from '../kit/reads/recordValues';
import { ActionSheetItem } from '../kit/sheets/ActionSheetItem';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { can } from '../shell/rights';
import { type CatalogueItem, KINDS, type Kind, nameOf } from './catalogueKinds';

interface ItemActionsProps {
  kind: Kind;
  item: CatalogueItem;
  isDeleting: boolean;
  onEdit: () => void;
  onRestore: () => void;
  onArchive: () => void;
  onDelete: () => void;
  onClose: () => void;
}

/** What can be done with a record of the list. */
export function ItemActions({ kind, item, isDeleting, ...on }: ItemActionsProps) {
  const { edit, restore, archive, rights } = KINDS[kind];
  const name = nameOf(item);
  const isArchived = isTrue(item.isArchived);
  const mayEdit = can(rights.edit);
  return (
    <BottomSheet onClose={on.onClose} title={name ? <Name>{name}</Name> : 'Actions'} initialHeightPct={40}>
      <div>
        {mayEdit && !isArchived && (
          <>
            <ActionSheetItem icon="edit" label={edit} onClick={on.onEdit} />
            <ActionSheetItem icon="archive" label={archive} onClick={on.onArchive} />
          </>
        )}
        {mayEdit && isArchived && <ActionSheetItem icon="restore" label={restore} onClick={on.onRestore} />}
        {can(rights.delete) && (
          <ActionSheetItem
            icon="delete"
            danger
            label="Supprimer définitivement"
            disabled={isDeleting}
            onClick={on.onDelete}
          />
        )}
      </div>
    </BottomSheet>
  );
}
