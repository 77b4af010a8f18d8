import { confirmerSuppression, deleteRecord, type ResultatControle } from '../kit/controleSuppression';
import { queryCollection, recordPath } from '../kit/reads/reads';
import type { Confirm, ConfirmOptions } from '../kit/sheets/ConfirmProvider';
import { apiRequest } from '../link/apiRequest';
import { type CatalogueItem, type Kind, nameOf } from './catalogueKinds';
import { controlerBouteille, controlerCasier, controlerProduit } from './productReferences';

interface Deletion {
  check: (id: string) => Promise<ResultatControle>;
  /** Why it cannot go: the records that refer to it. */
  linked: (links: string) => string;
  question: (name: string) => Pick<ConfirmOptions, 'title' | 'message'>;
}

const DELETIONS: Record<Kind, Deletion> = {
  products: {
    check: controlerProduit,
    linked: (links) => `Ce produit est lié à : ${links}.`,
    question: (name) => ({ title: 'Supprimer ce produit ?', message: `${name} sera définitivement supprimé.` }),
  },
  crates: {
    check: controlerCasier,
    linked: (links) => `Ce casier est lié à : ${links}.`,
    question: (name) => ({ title: 'Supprimer ce casier ?', message: `${name} sera définitivement supprimé.` }),
  },
  bottles: {
    check: controlerBouteille,
    linked: (links) => `Cette bouteille est liée à : ${links}.`,
    question: (name) => ({ title: 'Supprimer cette bouteille ?', message: `${name} sera définitivement supprimée.` }),
  },
};

/** For a page that can also archive a product. */
export const archiveLinkedProduct = (links: string): string =>
  `Ce produit est lié à : ${links}. Désactivez-le ou archivez-le plutôt.`;

/** Deletes a record that nothing refers to, if the user means it. False when it stays. */
export async function deleteItem(
  kind: Kind,
  item: CatalogueItem,
  confirm: Confirm,
  linked = DELETIONS[kind].linked,
): Promise<boolean> {
  const { check, question } = DELETIONS[kind];
  const isPossible = await confirmerSuppression({
    controler: () => check(item.id),
    confirmer: confirm,
    texteLiens: (links) => linked(links.join(', ')),
  });
  const isSure = isPossible && (await confirm({ ...question(nameOf(item)), confirmLabel: 'Supprimer', danger: true }));
  if (!isSure) return false;
  await deleteRecord(kind, item.id);
  // Rows that stay behind do no harm.
  if (kind === 'products') await deleteStockRows(item.id).catch(() => {});
  return true;
}

async function deleteStockRows(productId: string): Promise<void> {
  const rows = await queryCollection<{ id: string }>('warehouse_stock', {
    where: { itemId: productId, itemType: 'product' },
  });
  await Promise.allSettled(rows.map(({ id }) => apiRequest(recordPath('warehouse_stock', id), { method: 'DELETE' })));
}
