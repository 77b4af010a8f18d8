import { randomUUID } from 'node:crypto';
import { toNumber } from '../../src/kit/cents';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import type { SupplierDocument, SupplierSettlement } from '../../src/purchasing/supplierRecord';
import type { Office } from '../area';
import { refuse } from '../refusal';
import { checkAnyRight, checkRight } from '../rights';
import { supplierBook } from './supplierBook';

/** What the business owes its suppliers. */
export function supplierSettlements(office: Office) {
  const { collection, call, stamp } = office;
  const orders = collection<PurchaseOrder>('purchase_orders');
  const settlements = collection<SupplierSettlement>('supplier_settlements');
  const documents = collection<SupplierDocument>('supplier_documents');
  const book = supplierBook(office);

  const nextNumber = () => {
    const numbers = settlements.rows({ includeDeleted: true }).map(({ number }) => toNumber(number?.slice(5)));
    return `BDR-F${String(Math.max(0, ...numbers) + 1).padStart(6, '0')}`;
  };

  call<{ purchaseOrderIds: readonly string[]; dueDate: string }>(
    'POST /_operations/supplier-invoice-orders',
    ({ body: { purchaseOrderIds, dueDate }, user }) => {
      checkRight(user, 'suppliers:create_settlement');
      // Phones take any 404 for an older server computer, and invoice the order themselves.
      const order = orders.get(purchaseOrderIds[0] ?? '');
      if (!order || order.deletedAt) refuse(409, 'Ce bon de commande a été supprimé.');
      if (order.settlementId) return { settlementId: order.settlementId, dejaFait: true };
      if (order.status !== 'received') refuse(409, 'Ce bon de commande n’est pas encore reçu.');

      const now = stamp();
      const { id: orderId, supplierId, supplierName, currency, number, warehouseId } = order;
      const made = { supplierId, supplierName, date: now, createdAt: now, updatedAt: now };
      const settlement = settlements.insert({
        id: `SS-${randomUUID()}`,
        number: nextNumber(),
        ...made,
        dueDate,
        orderId,
        currency,
        status: 'pending',
      });
      documents.insert({
        id: `INV-${randomUUID()}`,
        type: 'invoice',
        number,
        ...made,
        amount: order.total,
        vatAmount: order.vatAmount,
        transportFee: order.transportFee,
        lines: order.lines,
        orderId,
        warehouseId,
        isUsedInSettlement: 1,
        settlementId: settlement.id,
      });
      orders.update(orderId, { settlementId: settlement.id, updatedAt: now });
      book.balance(settlement.id);
      return { settlementId: settlement.id };
    },
  );

  call<{ mergedSettlement: SupplierSettlement; originalSettlementIds: readonly string[] }>(
    'POST /_operations/supplier-settlement-merge',
    ({ body: { mergedSettlement, originalSettlementIds }, user }) => {
      // Stored before it is judged: a resend must meet its first copy.
      const { id: settlementId, supplierId, currency } = settlements.insert(mergedSettlement);
      checkAnyRight(user, 'supplier_settlements:merge', 'suppliers:create_settlement');
      const originals = originalSettlementIds.map((id) => book.findOpen(id, 'Un bordereau n’est plus en attente.'));
      const fits = (other: SupplierSettlement) =>
        other.supplierId === supplierId && (other.currency || 'MGA') === (currency || 'MGA');
      if (originals.length < 2 || !originals.every(fits)) refuse(409, 'Ces bordereaux ne vont pas ensemble.');

      const updatedAt = stamp();
      const move = { settlementId, updatedAt };
      const originalDocuments = originals.map(({ id }) => {
        const documentIds = book.documentsOf(id).map((document) => documents.update(document.id, move).id);
        for (const order of orders.query({ where: { settlementId: id } })) orders.update(order.id, move);
        settlements.update(id, { status: 'merged', mergedIntoId: settlementId });
        book.balance(id);
        return { settlementId: id, documentIds };
      });
      settlements.update(settlementId, { mergedFrom: originalSettlementIds, originalDocuments });
      return { ok: true, settlement: book.balance(settlementId) };
    },
  );
}
