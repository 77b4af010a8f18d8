import { roundToCent, toNumber } from '../../src/kit/cents';
import type { SupplierDocument, SupplierSettlement } from '../../src/purchasing/supplierRecord';
import type { Office } from '../area';
import { refuse } from '../refusal';
import type { Entry } from './cashBook';

/** The suppliers' settlements and their documents. The phone's own records stand beside them as it wrote them. */
export function supplierBook({ collection, stamp }: Office) {
  const settlements = collection<SupplierSettlement>('supplier_settlements');
  const documents = collection<SupplierDocument>('supplier_documents');

  const documentsOf = (settlementId: string) => documents.query({ where: { settlementId } });

  return {
    documentsOf,

    /** The settlement, when its documents may still change. Phones take any 404 for an older server computer. */
    findOpen(id: string, refusal = 'Ce bordereau fournisseur n’est plus en attente.'): SupplierSettlement {
      const settlement = settlements.get(id);
      return settlement?.status === 'pending' && !settlement.deletedAt ? settlement : refuse(409, refusal);
    },

    /** After each change of its documents. */
    balance(id: string): SupplierSettlement {
      return settlements.update(id, { amount: balanceOf(documentsOf(id)), updatedAt: stamp() });
    },
  };
}

export const balanceOf = (documents: readonly SupplierDocument[]): number =>
  roundToCent(documents.reduce((sum, { type, amount }) => sum + (type === 'invoice' ? 1 : -1) * toNumber(amount), 0));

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
