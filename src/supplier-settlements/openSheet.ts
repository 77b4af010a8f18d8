import type { SupplierDocument } from '../purchasing/supplierRecord';
import type { CreditNoteMode } from './documents/documentEntry';

type OfDocument = { document: SupplierDocument };

/** The sheets of a settlement's page, with what each is about. */
export type SheetSubjects = {
  actions: object;
  invoice: object;
  /** `invoice`: the one that it lowers. */
  creditNote: { mode: CreditNoteMode; invoice?: SupplierDocument };
  payment: object;
  moveInvoice: OfDocument;
  moveCreditNote: OfDocument;
  deletePayment: OfDocument;
  document: OfDocument;
  statement: object;
  packaging: object;
};

/** The one that is shown. */
export type OpenSheet = { [Name in keyof SheetSubjects]: { name: Name } & SheetSubjects[Name] }[keyof SheetSubjects];
