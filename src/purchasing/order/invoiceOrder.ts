import { sendVerified } from '../../journal/sendVerified';
import type { Press } from '../../journal/useGuardedSend';
import type { PurchaseOrder } from '../purchaseOrder';
import type { Supplier } from '../supplierRecord';
import { createSettlement, type InvoicedOrder } from './createSettlement';

/** The marker's kind. There is one for each order. */
export const INVOICING = 'facturer-bc-fournisseur';

const MSG_INVOICING_IN_DOUBT =
  'La réponse s’est perdue en route : le bon a peut-être été facturé. Appuyez de nouveau sur « Facturer » : le serveur reconnaît la même demande.';

/**
 * Invoices an order that was received, once: the server computer recognises the order, however old the key is. `shownTerms`: of
 * its supplier, for when he cannot be read.
 */
export async function invoiceOrder(
  press: Press,
  order: PurchaseOrder,
  shownTerms?: Supplier['paymentTerms'],
): Promise<InvoicedOrder> {
  let invoiced: InvoicedOrder | undefined;
  await sendVerified(press, INVOICING, order.id, {
    content: order.id,
    inDoubt: MSG_INVOICING_IN_DOUBT,
    send: async (idempotencyKey, { date }) => {
      invoiced = await createSettlement(order, { idempotencyKey, firstSentAt: Date.parse(date), shownTerms });
    },
  });
  return invoiced!;
}
