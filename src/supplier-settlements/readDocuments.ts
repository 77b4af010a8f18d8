import { toNumber } from '../kit/cents';
import { queryCollection } from '../kit/reads/reads';
import { readSupplierDocument, type SupplierDocument } from '../purchasing/supplierRecord';
import { singleLine } from './documents/documentEntry';
import { estFactureAnnulee } from './settlementRecord';

/** The live documents of a settlement, the latest first. Lines that cannot be read count as none. */
export async function readSettlementDocuments(settlementId: string): Promise<SupplierDocument[]> {
  const rows = await queryCollection('supplier_documents', { where: { settlementId } });
  const documents = rows.filter(({ deletedAt }) => !deletedAt).map(readSupplierDocument);
  const hasNoLines = ({ lines = [] }: SupplierDocument) => lines.length === 0;
  const withoutLines = documents.filter(hasNoLines);
  return documents
    .map((document) => (hasNoLines(document) ? withItsAmount(document, withoutLines) : document))
    .sort((a, b) => compareTexts(b.date, a.date));
}

/** Balances count lines. The invoice of an order without any is owed all the same, unless it is cancelled just so. */
function withItsAmount(document: SupplierDocument, withoutLines: readonly SupplierDocument[]): SupplierDocument {
  const { id, type, amount, transportFee } = document;
  const isOwed =
    type === 'invoice' && toNumber(amount) > toNumber(transportFee) && !estFactureAnnulee(id, withoutLines);
  return isOwed ? { ...document, lines: [singleLine(document, document)] } : document;
}

/** Dates are compared as they are written. */
function compareTexts(a: string | null | undefined, b: string | null | undefined): number {
  const [first, second] = [a ?? '', b ?? ''];
  return first < second ? -1 : first > second ? 1 : 0;
}
