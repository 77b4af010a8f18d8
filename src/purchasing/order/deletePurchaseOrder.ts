import { acquireLock, releaseLock } from '../../kit/locks/locks';
import type { Confirm } from '../../kit/sheets/ConfirmProvider';
import { apiRequest } from '../../link/apiRequest';
import type { PurchaseOrder } from '../purchaseOrder';

/** Asks first, and leaves an order alone that another station has open. True when it is gone. */
export async function deletePurchaseOrder({ id, number, status }: PurchaseOrder, confirm: Confirm): Promise<boolean> {
  const button = { confirmLabel: 'OK', hideCancel: true };
  if (status !== 'pending') {
    const message = 'Seules les commandes en attente peuvent être supprimées.';
    await confirm({ title: 'Suppression impossible', message, ...button });
    return false;
  }
  const isSure = await confirm({
    title: 'Supprimer cette commande ?',
    message: `Le bon de commande ${number || '—'} sera supprimé définitivement.`,
    detail: 'Le stock prévisionnel sera ajusté en conséquence.',
    confirmLabel: 'Supprimer',
    danger: true,
  });
  if (!isSure) return false;

  const lock = await acquireLock('purchaseOrder', id);
  // Only a holder with a name, or at least a record of his own, stops it: without a lock one may edit as well.
  if (lock.etat === 'occupe' && lock.lockedBy) {
    const { userName, stationName } = lock.lockedBy;
    await confirm({
      title: 'Document verrouillé',
      message: `Ce bon de commande est ouvert par ${userName || stationName || 'un autre poste'}.`,
      detail: 'Demandez à cette personne de fermer la fiche, puis réessayez.',
      ...button,
    });
    return false;
  }
  try {
    await apiRequest('/_operations/purchase-order-delete', { method: 'POST', body: { orderId: id } });
    return true;
  } finally {
    if (lock.etat === 'acquis') void releaseLock('purchaseOrder', id);
  }
}
