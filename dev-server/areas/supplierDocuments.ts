import { toNumber } from '../../src/kit/cents';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import type { SupplierDocument } from '../../src/purchasing/supplierRecord';
import { estFactureAnnulee } from '../../src/supplier-settlements/settlementRecord';
import type { Office } from '../area';
import { refuse } from '../refusal';
import { checkAnyRight, checkRight } from '../rights';
import { cashBook, type Treasury } from './cashBook';
import type { Warehouse } from './company';
import { type ItemType, itemBook } from './stock';
import { movementOf, supplierBook } from './supplierBook';

/** Pieces that leave the stock with a cancelled invoice (below 0), or come back with a deleted credit note. */
interface StockChange {
  itemType: ItemType;
  itemId: string;
  delta: number;
  warehouseId?: string | null;
  reason?: string;
}

interface OnSettlement {
  settlementId: string;
  documentId: string;
}

/** What is entered on a supplier's settlement, and what takes it back. */
export function supplierDocuments(office: Office) {
  const { collection, call, stamp } = office;
  const documents = collection<SupplierDocument>('supplier_documents');
  const orders = collection<PurchaseOrder>('purchase_orders');
  const treasuries = collection<Treasury>('treasuries');
  const book = supplierBook(office);
  const cash = cashBook(office);
  const addItems = itemBook(office);

  const controls = {
    /** Off: a server computer that knows a cancellation by the id of its credit note alone. */
    checksStatus: true,
  };

  const moveStock = (changes: readonly StockChange[], { number, id }: SupplierDocument, userName: string) => {
    const [usual] = collection<Warehouse>('warehouses').query({ where: { isDefault: true } });
    for (const { itemType, itemId, delta, warehouseId, reason: description } of changes) {
      const by = { documentType: 'supplier_document', documentId: number || id, userName, description };
      addItems(itemType, itemId, delta, warehouseId || usual!.id, by);
    }
  };

  call<{
    settlementId: string;
    document: SupplierDocument;
    purchaseOrderId?: string;
    purchaseOrderUpdate?: Pick<PurchaseOrder, 'settlementId' | 'updatedAt'>;
  }>('POST /_operations/supplier-add-invoice', ({ body, user }) => {
    const { settlementId, document, purchaseOrderId, purchaseOrderUpdate } = body;
    const added = book.add(settlementId, document);
    checkRight(user, 'suppliers:create_invoice');
    if (purchaseOrderId) {
      const order = orders.get(purchaseOrderId);
      if (!order || order.deletedAt) refuse(409, 'Ce bon de commande a été supprimé.');
      if (order.settlementId) refuse(409, 'Ce bon est déjà facturé.');
      orders.update(purchaseOrderId, { ...purchaseOrderUpdate, settlementId });
    }
    return { ok: true, document: added };
  });

  call<{ settlementId: string; creditNote: SupplierDocument }>(
    'POST /_operations/supplier-add-credit-note',
    ({ body: { settlementId, creditNote }, user }) => {
      const added = book.add(settlementId, creditNote);
      checkRight(user, `suppliers:${creditNote.creditNoteType === 'packaging' ? 'empty' : 'product'}_return`);
      return { ok: true, document: added };
    },
  );

  call<{ settlementId: string; payment: SupplierDocument }>(
    'POST /_operations/supplier-add-payment',
    ({ body: { settlementId, payment }, user }) => {
      const added = book.add(settlementId, payment);
      checkRight(user, 'suppliers:payment');
      if (!treasuries.get(payment.treasuryId ?? '')?.isOpen)
        refuse(409, 'La caisse est fermée : rien n’a été enregistré.');
      cash.record(movementOf(added));
      return { ok: true, document: added };
    },
  );

  call<OnSettlement & { creditNote: SupplierDocument; stockAdjustments: readonly StockChange[] }>(
    'POST /_operations/supplier-cancel-invoice',
    ({ body: { settlementId, documentId, creditNote, stockAdjustments }, user }) => {
      const others = documents.rows();
      const added = book.add(settlementId, creditNote);
      checkRight(user, 'suppliers:cancel_invoice');
      book.find(settlementId, documentId, 'invoice');
      // Also by a credit note that was moved to another settlement.
      if (controls.checksStatus && estFactureAnnulee(documentId, others))
        refuse(409, 'Cette facture est déjà annulée.');
      moveStock(stockAdjustments, added, user.fullName);
      return { ok: true, document: added };
    },
  );

  call<OnSettlement & { stockReversals: readonly StockChange[] }>(
    'POST /_operations/supplier-delete-credit-note',
    ({ body: { settlementId, documentId, stockReversals }, user }) => {
      checkAnyRight(user, 'suppliers:cancel_invoice', 'suppliers:product_return', 'suppliers:empty_return');
      const creditNote = book.find(settlementId, documentId, 'creditNote');
      book.change(creditNote, { deletedAt: stamp() });
      moveStock(stockReversals, creditNote, user.fullName);
      return { ok: true };
    },
  );

  call<OnSettlement & { motif: string }>(
    'POST /_operations/supplier-delete-payment',
    ({ body: { settlementId, documentId, motif }, user }) => {
      checkRight(user, 'supplier_settlements:delete_payment');
      if (String(motif ?? '').trim().length < 3) refuse(400, 'Motif de la suppression obligatoire.');
      const payment = book.find(settlementId, documentId, 'payment');
      book.change(payment, { deletedAt: stamp() });
      if (payment.treasuryId) {
        const description = `Suppression du paiement ${payment.number} : ${motif}`;
        cash.record({ ...movementOf(payment), type: 'in', description });
        return { ok: true };
      }
      // A rebate: the invoices that it counts are free again.
      for (const invoice of book.documentsOf(settlementId)) {
        if (invoice.discountApplied) documents.update(invoice.id, { discountApplied: 0 });
      }
      return { ok: true, rebateNote: `Ristourne de ${toNumber(payment.amount)} Ar supprimée.` };
    },
  );

  return controls;
}
