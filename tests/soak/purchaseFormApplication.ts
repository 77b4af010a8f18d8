import './install';

import { createGuard } from '../../src/journal/useGuardedSend';
import { login } from '../../src/link/account';
import { createPurchaseEntry } from '../../src/purchasing/order-form/purchaseEntry';
import { createPurchasePress, MSG_DELAI } from '../../src/purchasing/order-form/purchasePress';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import { startPhone } from '../../src/startPhone';

// The running application, as far as somebody who orders from a supplier uses it. Each start evaluates this file anew.
startPhone();

export const signIn = login;

/** The form of an order without its fields; a new one without `order`. `hear` gets what the phone calls recorded. */
export function openPurchase(order: PurchaseOrder | undefined, hear: (order: PurchaseOrder) => void) {
  let isOpen = true;
  const guard = createGuard(() => {
    isOpen = false;
    for (const stop of stops.splice(0)) stop();
  });
  const supplier = { id: 'SUP1', name: 'Brasserie Lalandrano' };
  const user = { warehouses: [], allowedIds: null, activeId: '3' };
  const entry = createPurchaseEntry({ supplier, order }, user);
  const press = createPurchasePress(entry, hear);
  const stops = [guard.open(), entry.open()];
  const canChange = () => {
    const { stored } = entry.view.read();
    return !guard.state().busy && press.sends.read().underWay === 0 && (!stored || stored.etat === 'ok');
  };

  return {
    isOpen: () => isOpen,
    quantity: () => entry.read().lines[0]?.quantity ?? 0,
    /** Asks first when something would be lost. Undefined: nothing happens while the button is busy. */
    close(): 'asked' | 'silent' | undefined {
      if (guard.state().busy) return undefined;
      const isAsked = press.loss(false) !== null;
      guard.close();
      return isAsked ? 'asked' : 'silent';
    },
    /** Orders so many units; none removes the line. Nothing happens while the fields are locked. */
    enter(quantity: number): void {
      const product = entry.references.read().products.get('P3');
      if (!product || !canChange()) return;
      const [line] = entry.read().lines;
      if (line) entry.changeQuantity(line.id!, quantity);
      else if (quantity > 0) entry.add(product, quantity, null);
      entry.setExpectedDate('2027-01-11');
    },
    press(): void {
      if (!guard.state().busy && !press.refusal()) guard.send(press.save, { timeoutText: MSG_DELAI });
    },
  };
}
