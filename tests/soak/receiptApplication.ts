import './install';

import { createGuard, type Press, type SendOptions } from '../../src/journal/useGuardedSend';
import { login } from '../../src/link/account';
import { getSendingReconciliation } from '../../src/receipts/offlinePayment';
import { getOfflinePayment } from '../../src/receipts/receiptChanges';
import { openReceiptsPage } from '../../src/receipts/receiptsPass';
import { reconciliationForm } from '../../src/receipts/reconciliation/reconciliationForm';
import { openReconciliation } from '../../src/receipts/reconciliation/reconciliationSession';
import { restaurerCopieDurable } from '../../src/receipts/restoreReceipts';
import { roundingTerms } from '../../src/slips/roundingTerms';
import { startPhone } from '../../src/startPhone';

// The running application, as far as a collector uses it for receipts. Each start evaluates this file anew.
startPhone();
void restaurerCopieDurable();

export { keepReceipt } from '../../src/receipts/keepReceipt';
export { offlinePaymentsOfUser } from '../../src/receipts/receiptChanges';
export { getOfflinePayment, login };

/** Opens the receipts page, which finishes what it can. */
export function lookAtReceipts(): void {
  const page = openReceiptsPage();
  page.start();
  void page.runPass();
}

const CASH_BOX = { id: 'T1', type: 'cash', isOpen: true, openedByUserId: 'U-recouvre', currency: 'MGA' };
const TREASURIES = [CASH_BOX] as never[];
const TERMS = roundingTerms({ roundingEnabled: 1 }, { soldeArrondi: 3 });

/** Opens the sheet that settles a receipt. */
export function openSheet(receiptId: string) {
  const stored = () => getOfflinePayment(receiptId)!;
  const session = openReconciliation(stored(), () => {});
  let isOpen = true;
  const guard = createGuard(() => {
    isOpen = false;
    end();
  });
  const end = guard.open();
  const send = (run: (turn: Parameters<typeof session.abandon>[0]) => Promise<void>, options: SendOptions) =>
    guard.send(({ isLatest, isOpen: shows, startLimit }: Press) => {
      return run({ isCurrent: () => isLatest() && shows(), startLimit });
    }, options);

  /** A third of the receipt goes on the packaging of a slip that owes enough. */
  const formNow = () => {
    const { choice } = session.read();
    const shown = { hasOtherSlip: false, treasury: CASH_BOX, terms: TERMS, online: true, busy: false };
    return reconciliationForm({ receipt: stored(), ...choice!, ...shown });
  };
  const reconcile = async (turn: Parameters<typeof session.abandon>[0]) => {
    const { amount } = stored();
    const slips = (await session.readSlips()) ?? [];
    const slip =
      slips.find(({ nuBalance = 0, embBalance = 0 }) => Math.min(nuBalance, embBalance) > amount) ?? slips[0];
    if (!slip) return;
    session.choose(slip);
    session.enter('packaging', amount / 3, formNow());
    if (formNow().button.enabled) await session.reconcile(formNow(), 'T1', turn);
  };

  return {
    /** It goes with its receipt. */
    shows: () => isOpen && getOfflinePayment(receiptId) !== null,
    close: () => void guard.close(),
    /** The main button. */
    press(): void {
      if (session.read().result) return void guard.close();
      const treasuries = { chosenId: 'T1', accessible: TREASURIES, refresh: async () => TREASURIES };
      if (getSendingReconciliation(stored())) send((turn) => session.resume(treasuries, turn), { timeoutMs: 90_000 });
      else send(reconcile, { timeoutMs: 90_000, startsLimit: true });
    },
    abandon(): void {
      if (getSendingReconciliation(stored())) send(session.abandon, { timeoutMs: null });
    },
  };
}
