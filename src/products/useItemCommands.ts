import { useOneAction } from '../journal/useOneAction';
import { recordPath } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';
import { type CatalogueItem, type Kind, nameOf } from './catalogueKinds';
import { deleteItem } from './deleteItem';

interface ItemCommandsOptions {
  onArchived?: (kind: Kind, item: CatalogueItem, isArchived: 0 | 1) => void;
  onDeleted: (kind: Kind, item: CatalogueItem) => void;
  /** Nobody knows what became of the last change: the page reads its records again. */
  onDoubt?: () => unknown;
  /** Another sentence for a product that cannot go. */
  linkedProduct?: (links: string) => string;
}

/** Archives, restores and deletes records of the catalogue. */
export function useItemCommands({ onArchived, onDeleted, onDoubt, linkedProduct }: ItemCommandsOptions) {
  const { busyId, run, confirm, tellFailure } = useOneAction(onDoubt);
  const setArchived = async (kind: Kind, item: CatalogueItem, isArchived: 0 | 1, failure: string) => {
    try {
      await apiRequest(recordPath(kind, item.id), { method: 'PATCH', body: { isArchived } });
      onArchived?.(kind, item, isArchived);
    } catch (error) {
      await tellFailure(item.id, error, failure);
    }
  };

  return {
    /** One deletion at a time. */
    deletingId: busyId,

    async archive(kind: Kind, item: CatalogueItem): Promise<void> {
      const isSure = await confirm({
        title: 'Archiver ?',
        message: `${nameOf(item) || item.id} sera masqué de la liste active mais conservé. Réversible via "Voir archivés".`,
        confirmLabel: 'Archiver',
      });
      if (isSure) await setArchived(kind, item, 1, 'Archivage impossible');
    },

    restore: (kind: Kind, item: CatalogueItem): Promise<void> => setArchived(kind, item, 0, 'Restauration impossible'),

    remove: (kind: Kind, item: CatalogueItem): Promise<void> =>
      run(item.id, async () => {
        const isGone = await deleteItem(kind, item, confirm, kind === 'products' ? linkedProduct : undefined);
        if (isGone) onDeleted(kind, item);
      }),
  };
}
