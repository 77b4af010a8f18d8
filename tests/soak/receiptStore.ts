import './install';

import { restaurerCopieDurable } from '../../src/receipts/restoreReceipts';

// The running application, as far as it keeps receipts. Each start evaluates this file anew.
void restaurerCopieDurable();

export { attendreCopieDurable, waitForTakeOver } from '../../src/receipts/durableCopy';
export { keepReceipt } from '../../src/receipts/keepReceipt';
export { isOfflinePaymentIntact } from '../../src/receipts/offlinePayment';
export { readOfflinePayments } from '../../src/receipts/receiptList';
export { completeReconciliation, startReconciliation } from '../../src/receipts/reconciliations';
