/** What the sheet of an order shows beside the cart, all of it worked out from the cart and the lists that were read. */
import type { Client } from '../client-records/clientRecord';
import { remembered } from '../kit/remembered';
import { type Cart, hasLostPackage } from './cart';
import { depassementsPlafonds, type ExceededCeilings } from './ceilingWarnings';
import { type FraisLivraison, fraisLivraison } from './deliveryFee';
import { lignesConsigne } from './deposits';
import type { Catalogue } from './orderCatalogue';
import { type DocumentLine, effectiveUnits, type OrderTotals, orderTotals } from './orderRecord';
import type { ClientEncours } from './outstanding';

export interface OrderFigures extends OrderTotals {
  deposits: DocumentLine[];
  /** Null when there is none to pay. */
  delivery: FraisLivraison | null;
  /** As they are counted on the lines: units and packages together. */
  quantity: number;
  /** All units, when there are more of them than that. */
  units: number | null;
  /** Lines whose package no longer exists. */
  lostPackages: number;
  warnings: ExceededCeilings | null;
}

export function orderFigures(
  { references, packagings, colis }: Pick<Catalogue, 'references' | 'packagings' | 'colis'>,
  { client, cart, encours }: { client: Client | null; cart: Cart; encours: ClientEncours | null },
): OrderFigures {
  const { bottles, crates, zones } = references;
  const isEmpty = cart.length === 0;
  const deposits = lignesConsigne(cart, bottles, crates);
  const delivery = client && !isEmpty ? fraisLivraison(client, zones, cart, crates) : null;
  const totals = orderTotals(cart, deposits, delivery?.fee ?? 0);
  const quantity = cart.reduce((sum, line) => sum + line.quantity, 0);
  const units = cart.reduce((sum, line) => sum + effectiveUnits(line), 0);
  const amounts = { nu: totals.subtotal + totals.deliveryFee, emballage: totals.packagingDeposit };
  return {
    ...totals,
    deposits,
    delivery,
    quantity,
    units: units === quantity ? null : units,
    lostPackages: colis.etat === 'ok' ? cart.filter((line) => hasLostPackage(line, packagings)).length : 0,
    warnings: client && encours && !isEmpty ? depassementsPlafonds(encours, client, amounts) : null,
  };
}

const unitsByProduct = remembered((cart: Cart) => {
  const units = new Map<string, number>();
  for (const line of cart) {
    if (line.productId) units.set(line.productId, (units.get(line.productId) ?? 0) + effectiveUnits(line));
  }
  return units;
});

/** The units of a product that are in the cart already. */
export const unitsInCart = (cart: Cart, productId: string): number => unitsByProduct(cart).get(productId) ?? 0;
