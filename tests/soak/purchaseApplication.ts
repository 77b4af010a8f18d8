import './install';

import { sameJson } from '../../src/journal/marker';
import { createGuard } from '../../src/journal/useGuardedSend';
import { login } from '../../src/link/account';
import { mergeKey, mergeSettlements } from '../../src/purchasing/merge/mergeSettlements';
import { invoiceOrder } from '../../src/purchasing/order/invoiceOrder';
import { readForReception, receiveOrder } from '../../src/purchasing/order/receiveOrder';
import { createEditedOrder } from '../../src/purchasing/order-form/editedOrder';
import { createOrderSends } from '../../src/purchasing/order-form/orderSends';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import type { SupplierSettlement } from '../../src/purchasing/supplierRecord';
import { startPhone } from '../../src/startPhone';

// The running application, as far as a buyer uses it. Each start evaluates this file anew.
startPhone();

export const signIn = login;

/** A sheet whose button makes one write of the journal. */
function openSheet(id: string, hearAlert: (text: string) => void = () => {}) {
  let isOpen = true;
  const guard = createGuard(() => {
    isOpen = false;
    end();
  });
  const end = guard.open();
  let latestChoice: unknown;
  guard.subscribe(() => {
    const { alert } = guard.state();
    if (isOpen && alert) hearAlert(alert);
  });
  return {
    /** Whether it is the open sheet of this record. */
    isFor: (recordId: string) => isOpen && recordId === id,
    isOpen: () => isOpen,
    isBusy: () => guard.state().busy,
    close: () => void guard.close(),
    /** `write` gives false when it has changed nothing. Another choice, pressed since, waits for an outcome of its own. */
    press<T>(
      choice: unknown,
      write: (press: Parameters<Parameters<typeof guard.send>[0]>[0]) => Promise<T | false>,
      onSuccess: (answer: T) => void,
      timeoutMs?: null,
    ) {
      guard.send(
        async (press) => {
          latestChoice = choice;
          const answer = await write(press);
          if (answer === false || !sameJson(choice, latestChoice)) return;
          onSuccess(answer);
          press.close();
        },
        { timeoutMs },
      );
    },
  };
}

/** `warehouseId`: where the phone says that the goods lie; none when it only says that the order was received before. */
export type HearReceived = (warehouseId?: string) => void;

/** The sheet that receives an order. */
export function openReception({ id }: PurchaseOrder, hear: HearReceived) {
  const sheet = openSheet(id);
  let order: PurchaseOrder | undefined;
  let isUnreadable = false;
  let latestRead = 0;
  const read = async () => {
    const own = ++latestRead;
    order = undefined;
    isUnreadable = false;
    const stored = await readForReception(id).catch(() => undefined);
    if (own !== latestRead || !sheet.isOpen()) return null;
    isUnreadable = stored === undefined;
    if (stored?.status === 'received') hear();
    else order = stored ?? undefined;
    return stored ?? null;
  };
  void read();
  return {
    ...sheet,
    press(warehouseId: string): void {
      if (isUnreadable) void read();
      if (!order || sheet.isBusy()) return;
      const reception = { order, warehouseId, read };
      sheet.press(
        warehouseId,
        (press) => receiveOrder(press, reception),
        ({ dejaRecu }) => hear(dejaRecu ? undefined : warehouseId),
      );
    },
  };
}

/** Its form has been opened, its quantities changed, and "Enregistrer" pressed. */
export async function changeOrder(listed: PurchaseOrder): Promise<void> {
  const edited = createEditedOrder(listed, () => {});
  await edited.load();
  const { order, etat } = edited.read();
  if (etat !== 'ok') return;
  const lines = order.lines.map((line) => ({ ...line, quantity: line.quantity + 1 }));
  const sends = createOrderSends(order.supplierId!, edited);
  const press = { isOpen: () => true, isLatest: () => true };
  await sends.send({ ...order, lines }, '', press, order.updatedAt).catch(() => {});
}

/** The sheet of an order that was received. `hear` without an id: its invoice stands in a settlement already. */
export function openInvoicing(order: PurchaseOrder, hear: (settlementId?: string) => void) {
  const sheet = openSheet(order.id, (alert) => {
    if (/figure déjà dans le bordereau/.test(alert)) hear();
  });
  return {
    ...sheet,
    press: () =>
      sheet.press(
        order.id,
        (press) => invoiceOrder(press, order),
        ({ settlement }) => hear(settlement.id),
        null,
      ),
  };
}

/** The sheet that makes one settlement of several. */
export function openMerge(settlements: readonly SupplierSettlement[], hear: (settlementId: string) => void) {
  const key = mergeKey(settlements);
  const sheet = openSheet(key);
  return { ...sheet, press: () => sheet.press(key, (press) => mergeSettlements(press, settlements), hear) };
}
