import type { Movement } from '../../dev-server/areas/cashBook';
import type { Business } from '../../dev-server/core';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import type { SupplierDocument, SupplierSettlement } from '../../src/purchasing/supplierRecord';

/** Where the suppliers' settlements, their documents, orders and payments contradict one another. */
export function supplierContradictions({ collection }: Business): string[] {
  const documents = collection<SupplierDocument>('supplier_documents').rows({ includeDeleted: true });
  const live = documents.filter(({ deletedAt }) => !deletedAt);
  const invoices = live.filter(({ type }) => type === 'invoice');
  const movements = collection<Movement>('treasury_movements').rows();
  const wrong: string[] = [];
  const check = (what: string, found: unknown, expected: unknown) => {
    if (found !== expected) wrong.push(`${what}: ${found} instead of ${expected}`);
  };

  for (const { id, amount = 0 } of collection<SupplierSettlement>('supplier_settlements').rows()) {
    const own = live.filter(({ settlementId }) => settlementId === id);
    const owed = own.reduce((sum, document) => sum + (document.type === 'invoice' ? 1 : -1) * document.amount!, 0);
    // One that is still without its invoice was made for an amount all the same.
    if (own.length > 0) check(`amount of ${id}`, Math.round(amount * 100), Math.round(owed * 100));
  }

  for (const { id, number, supplierId } of collection<PurchaseOrder>('purchase_orders').rows()) {
    const own = invoices.filter((invoice) =>
      invoice.orderId ? invoice.orderId === id : invoice.number === number && invoice.supplierId === supplierId,
    );
    if (own.length > 1) wrong.push(`${id} is invoiced ${own.length} times`);
  }

  for (const { id } of invoices) {
    const cancellations = live.filter(
      ({ cancelledInvoiceId, creditNoteType }) =>
        cancelledInvoiceId === id && (creditNoteType || 'cancellation') === 'cancellation',
    );
    if (cancellations.length > 1) wrong.push(`${id} is cancelled ${cancellations.length} times`);
  }

  for (const { id, type, treasuryId, deletedAt, amount } of documents) {
    if (type !== 'payment' || !treasuryId) continue;
    const own = movements.filter(({ documentId }) => documentId === id);
    const moved = own.map((movement) => `${movement.type} ${movement.amount}`).join(', ');
    check(`movements of ${id}`, moved, deletedAt ? `out ${amount}, in ${amount}` : `out ${amount}`);
  }
  return wrong;
}
