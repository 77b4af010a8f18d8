import { formatAriaryCentimes } from '../kit/formats';
import { OfflinePaymentFormSheet } from '../receipts/OfflinePaymentFormSheet';
import type { OfflinePayment } from '../receipts/offlinePayment';
import { printOfflineReceipt } from '../receipts/receiptTicket';
import type { ClientSheet } from './clientSheets';

/** Cash taken from one customer, with or without a link. */
export function ClientReceiptSheet({ client: { id, name }, close, confirm }: ClientSheet) {
  const onSaved = async (receipt: OfflinePayment) => {
    const prints = await confirm({
      title: 'Encaissement enregistré',
      message: `${formatAriaryCentimes(receipt.amount)} encaissé pour ${receipt.clientName}. Rapprochez-le d'un bordereau depuis la page Encaissements.`,
      confirmLabel: 'Imprimer le reçu',
      cancelLabel: 'Plus tard',
    });
    if (prints) printOfflineReceipt(receipt);
  };
  return <OfflinePaymentFormSheet presetClient={{ id, name }} onClose={close} onSaved={onSaved} />;
}
