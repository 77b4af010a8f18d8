import { useRef, useState } from 'react';
import { useConfirm } from '../kit/ConfirmProvider';
import { recordPath } from '../kit/reads';
import { apiRequest } from '../link/apiRequest';
import { type ErreurApi, messageOf } from '../link/errors';
import { type CatalogueItem, type Kind, nameOf } from './catalogueKinds';
import { deleteItem } from './deleteItem';

interface ItemCommandsOptions {
  onArchived?: (kind: Kind, item: CatalogueItem, isArchived: 0 | 1) => void;
  onDeleted: (kind: Kind, item: CatalogueItem) => void;
  /** Nobody knows what became of the last change: the page reads its records again. */
  onDoubt?: (kind: Kind) => void;
  /** Another sentence for a product that cannot go. */
  linkedProduct?: (links: string) => string;
}

/** Archives, restores and deletes records of the catalogue. */
export function useItemCommands({ onArchived, onDeleted, onDoubt, linkedProduct }: ItemCommandsOptions) {
  const confirm = useConfirm();
  const isDeleting = useRef(false);
  const [deletingId, setDeletingId] = useState<string>();

  const tellFailure = async (kind: Kind, error: unknown, text: string) => {
    if ((error as ErreurApi).peutEtreEnregistre) onDoubt?.(kind);
    await confirm({ title: 'Erreur', message: messageOf(error) || text, confirmLabel: 'OK', hideCancel: true });
  };
  const setArchived = async (kind: Kind, item: CatalogueItem, isArchived: 0 | 1, failure: string) => {
    try {
      await apiRequest(recordPath(kind, item.id), { method: 'PATCH', body: { isArchived } });
      onArchived?.(kind, item, isArchived);
    } catch (error) {
      await tellFailure(kind, error, failure);
    }
  };

  return {
    /** One deletion at a time for the whole page. */
    deletingId,

    async archive(kind: Kind, item: CatalogueItem): Promise<void> {
      const isSure = await confirm({
        title: 'Archiver ?',
        message: `${nameOf(item) || item.id} sera masqué de la liste active mais conservé. Réversible via "Voir archivés".`,
        confirmLabel: 'Archiver',
      });
      if (isSure) await setArchived(kind, item, 1, 'Archivage impossible');
    },

    restore: (kind: Kind, item: CatalogueItem): Promise<void> => setArchived(kind, item, 0, 'Restauration impossible'),

    async remove(kind: Kind, item: CatalogueItem): Promise<void> {
      if (isDeleting.current) return;
      isDeleting.current = true;
      setDeletingId(item.id);
      try {
        const isGone = await deleteItem(kind, item, confirm, kind === 'products' ? linkedProduct : undefined);
        if (isGone) onDeleted(kind, item);
      } catch (error) {
        await tellFailure(kind, error, 'Suppression impossible');
      } finally {
        isDeleting.current = false;
        setDeletingId(undefined);
      }
    },
  };
}
