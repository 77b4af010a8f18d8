import { isFalse, isTrue } from '../../kit/reads/recordValues';
import type { ConfirmOptions } from '../../kit/sheets/ConfirmProvider';
import type { Warehouse } from '../../kit/warehouses';
import type { DocumentLine } from '../../orders/orderRecord';
import { isForEmpties, warehouseLabel } from '../order-lines/destinationWarehouse';
import { receivedQuantityOf } from '../order-lines/orderLines';
import { orderDisplayNumber, type PurchaseOrder } from '../purchaseOrder';
import type { ReceptionAnswer } from '../supplierWrites';

/* Into which warehouse an order is received, and what its user is told. */

interface Destinations {
  /** Where full goods may go. */
  offered: Warehouse[];
  /** Chosen for the user until he chooses himself. */
  proposed: Warehouse | undefined;
  /** Why warehouses that he may look for are not offered. */
  notices: string[];
}

export function destinationsOf({ warehouseId }: PurchaseOrder, warehouses: readonly Warehouse[]): Destinations {
  const all = warehouses.filter(({ deletedAt }) => !deletedAt);
  const offered = all.filter((warehouse) => !isForEmpties(warehouse));
  const own = all.find(({ id }) => String(id) === String(warehouseId));
  const proposed =
    offered.find((warehouse) => warehouse === own) ??
    offered.find(({ isPrimaryMerchandise }) => isTrue(isPrimaryMerchandise)) ??
    offered.find(({ isDefault }) => isTrue(isDefault)) ??
    offered[0];

  const notices: string[] = [];
  if (own && isForEmpties(own)) {
    notices.push(
      proposed
        ? `L’entrepôt du bon (« ${warehouseLabel(own)} ») est réservé aux emballages vides : un entrepôt de marchandise est proposé à la place.`
        : `L’entrepôt du bon (« ${warehouseLabel(own)} ») est réservé aux emballages vides : aucun entrepôt de marchandise n’existe pour recevoir la marchandise pleine.`,
    );
  }
  const others = all.filter(
    (warehouse) => isForEmpties(warehouse) && warehouse !== own && !isFalse(warehouse.isActive),
  );
  if (proposed && others.length > 0) {
    const labels = others.map((warehouse) => warehouseLabel(warehouse)).join(', ');
    notices.push(`Non proposés (emballages vides uniquement — la marchandise pleine n’y entre pas) : ${labels}.`);
  }
  return { offered, proposed, notices };
}

/** The whole order comes in, in the packages in which it was ordered; bottles and crates too. */
export const receivedLines = ({ lines }: Pick<PurchaseOrder, 'lines'>): { id: string; receivedQuantity: number }[] =>
  lines.flatMap(({ id, quantity }) => (id ? [{ id, receivedQuantity: quantity }] : []));

/** What the user finds on the lorry: the office may have received a part before. */
export const linesToCome = ({ lines }: Pick<PurchaseOrder, 'lines'>): DocumentLine[] =>
  lines
    .map((line) => ({ ...line, quantity: line.quantity - receivedQuantityOf(line) }))
    .filter(({ quantity }) => quantity > 0);

/** What the user is told once the order is received. */
export function receptionNotice({ number }: PurchaseOrder, { blNumber, dejaRecu }: ReceptionAnswer): ConfirmOptions {
  const shown = orderDisplayNumber({ number, blNumber });
  const button = { confirmLabel: 'OK', hideCancel: true };
  if (dejaRecu) {
    const message = `Le bon ${shown} était déjà reçu : rien de plus n’est entré en stock.`;
    return { title: 'Bon déjà reçu', message, ...button };
  }
  const message =
    blNumber && number
      ? `${shown} (bon ${number}) : reçu, stock entré. C’est maintenant un BL à facturer.`
      : `${shown} : reçu, stock entré. C’est maintenant un BL à facturer.`;
  return { title: 'BL reçu', message, ...button };
}
