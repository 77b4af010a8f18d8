import { timeNow } from '../../journal/saveRecord';
import { confirmerSuppression } from '../../kit/controleSuppression';
import { recordPath } from '../../kit/reads/reads';
import type { Confirm } from '../../kit/sheets/ConfirmProvider';
import { apiRequest } from '../../link/apiRequest';
import type { ProductSupplier } from '../productRecord';
import { controlerLienFournisseurProduit } from '../productReferences';

/** Takes a supplier off a product that was never ordered from him, if the user means it. False when he stays. */
export async function unlinkSupplier(
  { id, supplierId, productId }: ProductSupplier,
  supplier: string,
  confirm: Confirm,
): Promise<boolean> {
  const isPossible = await confirmerSuppression({
    controler: () => controlerLienFournisseurProduit(supplierId, productId),
    confirmer: confirm,
    texteLiens: () => 'Ce fournisseur est lié à des bons de commande pour ce produit.',
  });
  const isSure =
    isPossible &&
    (await confirm({
      title: 'Supprimer ce fournisseur ?',
      message: `${supplier} sera dissocié de ce produit.`,
      confirmLabel: 'Supprimer',
      danger: true,
    }));
  if (!isSure) return false;
  await apiRequest(recordPath('product_suppliers', id), { method: 'PATCH', body: { deletedAt: timeNow() } });
  return true;
}
