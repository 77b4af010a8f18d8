import './install';

import { createGuard } from '../../src/journal/useGuardedSend';
import { login } from '../../src/link/account';
import { createOrderEntry } from '../../src/orders/orderEntry';
import { createOrderSave } from '../../src/orders/sending/orderSave';
import { MSG_REPONSE_PERDUE } from '../../src/orders/sending/orderSaveTexts';
import { startPhone } from '../../src/startPhone';

// The running application, as far as somebody who takes orders uses it. Each start evaluates this file anew.
startPhone();

export const signIn = login;

/** Hears which order the phone calls recorded. */
type Hear = (orderId: string) => void;

/** The sheet of an order without its fields. */
export function openOrder(clientId: string, hear: Hear) {
  let isOpen = true;
  const guard = createGuard(() => close());
  const entry = createOrderEntry({ warehouseId: '3', initialClientId: clientId, say: guard.showAlert });
  const saving = createOrderSave(entry, {
    say: guard.showAlert,
    onSuccess(orderId) {
      hear(orderId);
      close();
    },
  });
  const stops = [guard.open(), entry.open(), saving.open()];
  const close = () => {
    isOpen = false;
    for (const stop of stops.splice(0)) stop();
  };
  guard.subscribe(() => {
    const orderId = saving.orderIn(guard.state().alert);
    if (isOpen && orderId) hear(orderId);
  });

  return {
    isOpen: () => isOpen,
    /** Nothing happens while the button is busy. */
    close: () => void guard.close(),
    /** Puts so many units into the cart. False as long as the lists are being read. */
    enter(quantity: number): boolean {
      const { cart, client } = entry.read();
      const product = entry.catalogue.read().products.find(({ id }) => id === 'P1');
      if (!client || !product) return false;
      if (cart[0]) entry.setQuantity(cart[0].id, quantity);
      else entry.add(product, quantity, null);
      return true;
    },
    /** For lists that could not be read. */
    reload: entry.reload,
    /** False while the button is disabled. */
    press(): boolean {
      if (guard.state().busy || saving.refusal()) return false;
      guard.send(saving.save, { timeoutText: MSG_REPONSE_PERDUE });
      return true;
    },
  };
}
