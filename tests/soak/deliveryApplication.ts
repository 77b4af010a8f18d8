import './install';

import type { ConversionResult } from '../../src/deliveries/conversion/confirmDelivery';
import { createConversion } from '../../src/deliveries/conversion/conversion';
import { receiveTransfer } from '../../src/deliveries/transfers/receiveTransfer';
import type { StockTransfer } from '../../src/deliveries/transfers/stockTransfer';
import { createGuard } from '../../src/journal/useGuardedSend';
import { login } from '../../src/link/account';
import { etatLiaison } from '../../src/link/wifi/etatWifi';
import type { Order } from '../../src/orders/orderRecord';
import { startPhone } from '../../src/startPhone';

// The running application, as far as a warehouse keeper uses it. Each start evaluates this file anew.
startPhone();

export const signIn = login;

/** What the user hears about an order. */
export interface DeliveryNews {
  /** Told by the sheet that opens, not after a press. */
  atOpening?: boolean;
  result?: ConversionResult;
}

/** The sheet that turns an order into its delivery note. `hear` without a result: the order does not wait any more. */
export function openConversion(order: Order, hear: (news: DeliveryNews) => void) {
  let isOpen = true;
  const guard = createGuard(() => end());
  const tell = (result?: ConversionResult) => {
    const atOpening = !guard.state().busy;
    end();
    hear({ atOpening, result });
  };
  const conversion = createConversion(order, { onFait: tell, onHorsAttente: tell });
  const release = guard.open();
  const end = () => {
    if (!isOpen) return;
    isOpen = false;
    release();
    conversion.end();
  };
  void conversion.open();

  return {
    isOpen: () => isOpen,
    close: () => void guard.close(),
    /** Delivers so many units of the first article. False while the button is disabled. */
    press(quantity: number): boolean {
      const { phase } = conversion.state.read();
      if (phase.name === 'refus') void conversion.open();
      if (phase.name !== 'pret' || guard.state().busy) return false;
      const [line] = phase.lignes;
      if (line && line.quantity !== quantity) conversion.setQuantity(line.id, quantity);
      const { enLigne } = etatLiaison();
      const ready = conversion.state.read().phase;
      if (ready.name !== 'pret') return false;
      const view = conversion.view(ready, { enLigne, envoiEnCours: false });
      if (!view.confirmer.actif) {
        void conversion.reread(view);
        return false;
      }
      guard.send(() => conversion.confirm(view, enLigne), { timeoutMs: null });
      return true;
    },
  };
}

/** The sheet that receives a transfer. */
export function openReception(transfer: StockTransfer, onReceived: () => void) {
  let isOpen = true;
  const guard = createGuard(() => {
    isOpen = false;
    end();
  });
  const end = guard.open();
  return {
    isOpen: () => isOpen,
    close: () => void guard.close(),
    press(): void {
      guard.send(async (press) => {
        if (!(await receiveTransfer(press, transfer, () => {}))) return;
        onReceived();
        press.close();
      });
    },
  };
}
