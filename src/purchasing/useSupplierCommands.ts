import { useOneAction } from '../journal/useOneAction';
import { confirmerSuppression } from '../kit/controleSuppression';
import type { Confirm } from '../kit/sheets/ConfirmProvider';
import type { Supplier } from './supplierRecord';
import { controlerFournisseur } from './supplierReferences';
import { archiveSupplier, deleteSupplier } from './supplierWrites';

interface SupplierWords {
  archive: (name: string) => string;
  archiveFailed: string;
  remove: (name: string) => string;
  removeFailed: string;
}

/** The list says more than the supplier's own page, where one has just read who he is. */
export const LIST_WORDS: SupplierWords = {
  archive: (name) => `${name} sera archivé — il n'apparaîtra plus dans les listes actives.`,
  archiveFailed: 'Impossible de modifier le statut',
  remove: (name) => `${name} sera définitivement supprimé. Cette action est irréversible.`,
  removeFailed: 'Le fournisseur a des données liées qui empêchent sa suppression.',
};

export const PAGE_WORDS: SupplierWords = {
  archive: (name) => `${name} sera archivé.`,
  archiveFailed: 'Action impossible',
  remove: (name) => `${name} sera définitivement supprimé.`,
  removeFailed: 'Données liées présentes',
};

interface SupplierCommandsOptions {
  words: SupplierWords;
  onArchived: () => unknown;
  onDeleted: () => unknown;
  /** Nobody knows what became of the last change: the page reads again. */
  onDoubt: () => unknown;
}

/** Archives and deletes suppliers: one at a time for the whole page, which may `run` its other actions among them. */
export function useSupplierCommands({ words, onArchived, onDeleted, onDoubt }: SupplierCommandsOptions) {
  const { busyId, run, confirm } = useOneAction(onDoubt);
  return {
    /** Of the record on which an action runs. */
    busyId,
    run,
    confirm,

    archive: ({ id, name }: Supplier): Promise<void> =>
      run(
        id,
        async () => {
          const title = 'Archiver le fournisseur ?';
          if (!(await confirm({ title, message: words.archive(name), confirmLabel: 'Archiver' }))) return;
          await archiveSupplier(id);
          onArchived();
        },
        words.archiveFailed,
      ),

    remove: (supplier: Supplier): Promise<void> =>
      run(
        supplier.id,
        async () => {
          if (!(await isDeletionWanted(supplier, words, confirm))) return;
          await deleteSupplier(supplier.id);
          onDeleted();
        },
        words.removeFailed,
        'Suppression impossible',
      ),
  };
}

/** First whether it is possible, then whether it is meant. */
async function isDeletionWanted({ id, name }: Supplier, words: SupplierWords, confirm: Confirm): Promise<boolean> {
  const isPossible = await confirmerSuppression({
    controler: () => controlerFournisseur(id),
    confirmer: confirm,
    texteLiens: (references) => `Ce fournisseur est lié à : ${references.join(', ')}. Archivez-le plutôt.`,
  });
  return (
    isPossible &&
    confirm({
      title: 'Supprimer définitivement ?',
      message: words.remove(name),
      confirmLabel: 'Supprimer',
      danger: true,
    })
  );
}
