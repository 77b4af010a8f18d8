import { parseList } from '../../src/kit/reads/recordValues';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import type { OriginalDocuments, SupplierDocument, SupplierSettlement } from '../../src/purchasing/supplierRecord';
import { bordereauOrigine } from '../../src/supplier-settlements/mergedOrigins';
import { estFactureAnnulee } from '../../src/supplier-settlements/settlementRecord';
import type { Office } from '../area';
import { refuse } from '../refusal';
import { checkAnyRight, checkRight } from '../rights';
import { supplierBook } from './supplierBook';

interface Move {
  sourceSettlementId: string;
  documentId: string;
  targetSettlementId: string;
}

/** Documents leave a supplier's settlement, or go over to another; a settlement comes back from the archive. */
export function supplierMoves(office: Office) {
  const { collection, call, stamp } = office;
  const settlements = collection<SupplierSettlement>('supplier_settlements');
  const orders = collection<PurchaseOrder>('purchase_orders');
  const book = supplierBook(office);
  /** What each request for an invoice's move was answered. */
  const answered = new Map<string, object>();

  const findTarget = (source: SupplierSettlement, id: string): SupplierSettlement => {
    const target = book.findOpen(id);
    if (id === source.id || target.supplierId !== source.supplierId) refuse(409, 'Ce bordereau ne convient pas.');
    return target;
  };

  /** An invoice that may leave: the last one stays, and so does a cancelled one with its credit note. */
  const findLeaving = (settlementId: string, documentId: string): SupplierDocument => {
    const invoice = book.find(settlementId, documentId, 'invoice');
    const documents = book.documentsOf(settlementId);
    if (documents.filter(({ type }) => type === 'invoice').length < 2)
      refuse(409, 'Un bordereau garde au moins une facture.');
    if (estFactureAnnulee(documentId, documents)) refuse(409, 'Cette facture est annulée : elle reste.');
    return invoice;
  };

  /** It no longer counts as one that came with a merged settlement. */
  const forgetOrigin = (settlementId: string, documentId: string) => {
    const settlement = settlements.get(settlementId)!;
    if (!bordereauOrigine(settlement, documentId)) return;
    const originalDocuments = parseList<OriginalDocuments>(settlement.originalDocuments).map((origin) => ({
      ...origin,
      documentIds: origin.documentIds.filter((id) => id !== documentId),
    }));
    settlements.update(settlementId, { originalDocuments });
  };

  const remove = (isAlone: boolean) =>
    call<{ settlementId: string; documentId: string }>(
      `POST /_operations/supplier-remove-invoice${isAlone ? '-alone' : ''}`,
      ({ body: { settlementId, documentId }, user }) => {
        checkRight(user, 'suppliers:create_settlement');
        const invoice = findLeaving(settlementId, documentId);
        const isMerged = bordereauOrigine(settlements.get(settlementId)!, documentId) !== '';
        if (isMerged !== isAlone) refuse(409, 'Cette facture ne se retire pas ainsi de ce bordereau.');
        book.change(invoice, { deletedAt: stamp() });
        forgetOrigin(settlementId, documentId);
        const order = orders.get(invoice.orderId ?? '');
        if (order?.settlementId === settlementId) {
          orders.update(order.id, { settlementId: null, updatedAt: stamp() });
        }
        return { ok: true };
      },
    );
  remove(false);
  remove(true);

  call<Move & { requestId: string }>('POST /_operations/supplier-move-invoice', ({ body, user }) => {
    checkRight(user, 'suppliers:create_settlement');
    const { sourceSettlementId, documentId, targetSettlementId, requestId } = body;
    const known = answered.get(requestId);
    if (known) return known;
    const invoice = findLeaving(sourceSettlementId, documentId);
    const source = settlements.get(sourceSettlementId)!;
    const target = findTarget(source, targetSettlementId);
    if ((source.currency || 'MGA') !== (target.currency || 'MGA')) refuse(409, 'Une facture ne change pas de devise.');

    book.change(invoice, { settlementId: targetSettlementId });
    forgetOrigin(sourceSettlementId, documentId);
    const order = orders.get(invoice.orderId ?? '');
    const suit = order?.settlementId === sourceSettlementId;
    if (order && suit) orders.update(order.id, { settlementId: targetSettlementId, updatedAt: stamp() });
    const answer = { ok: true, ...(order && { bon: { suit } }) };
    answered.set(requestId, answer);
    return answer;
  });

  call<Move>('POST /_operations/supplier-move-credit-note', ({ body, user }) => {
    checkAnyRight(user, 'suppliers:empty_return', 'suppliers:product_return');
    const { sourceSettlementId, documentId, targetSettlementId } = body;
    const creditNote = book.find(sourceSettlementId, documentId, 'creditNote');
    findTarget(settlements.get(sourceSettlementId)!, targetSettlementId);
    book.change(creditNote, { settlementId: targetSettlementId });
    forgetOrigin(sourceSettlementId, documentId);
    return { ok: true };
  });

  call('PATCH /supplier_settlements/:id', ({ id, body, user }) => {
    if ('status' in body) checkRight(user, 'suppliers:payment');
    return settlements.update(id, body);
  });

  call<{ settlementId: string }>(
    'POST /_operations/supplier-settlement-unarchive',
    ({ body: { settlementId }, user }) => {
      checkRight(user, 'suppliers:payment');
      const { status } = settlements.get(settlementId) ?? {};
      if (status === 'pending') return { ok: true };
      if (status !== 'paid') refuse(409, 'Ce bordereau fournisseur n’est pas archivé.');
      settlements.update(settlementId, { status: 'pending' });
      return { ok: true, settlement: book.balance(settlementId) };
    },
  );
}
