import { toNumber } from '../../src/kit/cents';
import type { SupplierDocument, SupplierSettlement } from '../../src/purchasing/supplierRecord';
import { soldeDocuments } from '../../src/supplier-settlements/settlementBalances';
import type { Office } from '../area';
import { refuse } from '../refusal';
import type { Entry } from './cashBook';

/**
 * The suppliers' settlements and their documents. Phones take a 404 for a server computer that is too old: what is missing is
 * refused like anything else.
 */
export function supplierBook({ collection, stamp }: Office) {
  const settlements = collection<SupplierSettlement>('supplier_settlements');
  const documents = collection<SupplierDocument>('supplier_documents');

  const documentsOf = (settlementId: string) => documents.query({ where: { settlementId } });

  /** After each change of its documents. */
  const balance = (id: string): SupplierSettlement =>
    settlements.update(id, { amount: soldeDocuments(documentsOf(id)), updatedAt: stamp() });

  /** The settlement, when its documents may still change. */
  const findOpen = (id: string, refusal = 'Ce bordereau fournisseur n’est plus en attente.'): SupplierSettlement => {
    const settlement = settlements.get(id);
    return settlement?.status === 'pending' && !settlement.deletedAt ? settlement : refuse(409, refusal);
  };

  return {
    documentsOf,
    balance,
    findOpen,

    /** Stores a document before anything is judged: a resend must meet its first copy, whatever has changed since. */
    add(settlementId: string, document: SupplierDocument): SupplierDocument {
      const now = stamp();
      const added = documents.insert({ ...document, settlementId, createdAt: now, updatedAt: now });
      findOpen(settlementId);
      balance(settlementId);
      return added;
    },

    /** A document that stands on this open settlement. */
    find(settlementId: string, documentId: string, type: string): SupplierDocument {
      findOpen(settlementId);
      const document = documents.get(documentId);
      return document?.type === type && !document.deletedAt && document.settlementId === settlementId
        ? document
        : refuse(409, 'Ce document n’est plus dans ce bordereau.');
    },

    change({ id, settlementId }: SupplierDocument, changes: Partial<SupplierDocument>): void {
      documents.update(id, { ...changes, updatedAt: stamp() });
      for (const changed of new Set([settlementId, changes.settlementId])) if (changed) balance(changed);
    },
  };
}

/** Not as a "payment": those are the customers'. */
export const movementOf = ({ id, number, amount, treasuryId, supplierName }: SupplierDocument): Entry => ({
  treasuryId: treasuryId!,
  type: 'out',
  amount: toNumber(amount),
  description: `Paiement fournisseur ${supplierName}`,
  documentType: 'supplier_payment',
  documentId: id,
  documentNumber: number ?? undefined,
});
