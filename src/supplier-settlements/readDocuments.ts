import { sameAmount, toNumber } from '../kit/cents';
import { queryCollection } from '../kit/reads/reads';
import { isList } from '../kit/reads/recordValues';
import { readSupplierDocument, type SupplierDocument } from '../purchasing/supplierRecord';

/** The live documents of a settlement, the latest first. Fails where its balance cannot be worked out from them. */
export async function readSettlementDocuments(settlementId: string): Promise<SupplierDocument[]> {
  const rows = await queryCollection('supplier_documents', { where: { settlementId } });
  const live = rows.filter(({ deletedAt }) => !deletedAt);
  const documents = live.map(readSupplierDocument);
  if (!live.every(({ lines }) => isList(lines)) || documents.some(lacksLines)) {
    throw new Error('lignes de facture introuvables');
  }
  return documents.sort((a, b) => compareTexts(b.date, a.date));
}

/** Its amount would count as nothing owed. */
const lacksLines = ({ type, amount, transportFee, lines = [] }: SupplierDocument): boolean =>
  type === 'invoice' && lines.length === 0 && !sameAmount(toNumber(amount), toNumber(transportFee));

/** Dates are compared as they are written. */
function compareTexts(a: string | null | undefined, b: string | null | undefined): number {
  const [first, second] = [a ?? '', b ?? ''];
  return first < second ? -1 : first > second ? 1 : 0;
}
