import { queryCollection } from '../kit/reads/reads';
import { readSupplierDocument, type SupplierDocument } from '../purchasing/supplierRecord';

/** The live documents of a settlement, the latest first. */
export async function readSettlementDocuments(settlementId: string): Promise<SupplierDocument[]> {
  const rows = await queryCollection('supplier_documents', { where: { settlementId } });
  const documents = rows.map(readSupplierDocument).filter(({ deletedAt }) => !deletedAt);
  return documents.sort((a, b) => compareTexts(b.date, a.date));
}

/** Dates are compared as they are written. */
function compareTexts(a: string | null | undefined, b: string | null | undefined): number {
  const [first, second] = [a ?? '', b ?? ''];
  return first < second ? -1 : first > second ? 1 : 0;
}
