import { randomBytes } from '../link/keys';
import { platform } from '../link/platform';
import type { SupplierDocument, SupplierSettlement } from '../purchasing/supplierRecord';

/** What can be told of a settlement and its documents by looking at them. */

/** It can only be looked at; one that is "paid" can be taken out of the archive. */
export const isClosed = ({ status }: Pick<SupplierSettlement, 'status'>): boolean =>
  status === 'paid' || status === 'cancelled' || status === 'merged';

/** Old ones are of type "credit_note": they can cancel an invoice, but stand in no section and no balance of the page. */
export const isCreditNote = ({ type }: Pick<SupplierDocument, 'type'>): boolean =>
  type === 'creditNote' || type === 'credit_note';

/** The balance that a supplier had before the system, brought in as an invoice. */
export const isImportBalance = ({ orderId }: Pick<SupplierDocument, 'orderId'>): boolean => trimmed(orderId) === IMPORT;

/** Whether a credit note cancels the invoice. One that was entered on its row to lower it names it too, and does not. */
export const estFactureAnnulee = (invoiceId: unknown, documents: readonly SupplierDocument[]): boolean =>
  trimmed(invoiceId) !== '' &&
  documents.some(
    (document) =>
      isCreditNote(document) &&
      !document.deletedAt &&
      String(document.cancelledInvoiceId) === String(invoiceId) &&
      (document.creditNoteType || 'cancellation') === 'cancellation',
  );

/** The id of the purchase order for which the settlement was made; empty where there is none. */
export function bonDeBaseDuBordereau({ orderId }: Pick<SupplierSettlement, 'orderId'>): string {
  const id = trimmed(orderId);
  return id === MERGED || id === IMPORT ? '' : id;
}

const MERGED = '__merged__';
const IMPORT = '__import__';

/** Fields of old records hold numbers, blanks or nothing. */
export const trimmed = (value: unknown): string => String(value ?? '').trim();

// ---------- References ----------

type Referred = Pick<SupplierSettlement, 'id' | 'number'>;

/** The number; else the last six digits of the id, "#241030". */
export function refBordereau({ id, number }: Referred): string {
  const digits = trimmed(id).replace(/\D/g, '');
  return trimmed(number) || (digits.length >= 6 ? `#${digits.slice(-6)}` : idRef(id)) || '—';
}

/** The same with "#" before the number too. */
export const refBordereauDiese = (settlement: Referred): string =>
  trimmed(settlement.number) ? `#${trimmed(settlement.number)}` : refBordereau(settlement);

/** The number; else the last six characters of the id. Titles and heads of sheets name a settlement so. */
export const numberOrIdRef = ({ id, number }: Referred): string => trimmed(number) || idRef(id);

/** The number of a document, in a sentence. */
export const documentNumber = ({ number }: Pick<SupplierDocument, 'number'>): string => trimmed(number) || '—';

const idRef = (id: unknown): string => trimmed(id) && `#${trimmed(id).slice(-6)}`;

// ---------- Requests ----------

export interface IdStamp {
  /** In ms. */
  ts: number;
  /** Four digits. */
  salt: string;
}

/** For ids made on the phone: two phones can press in the same millisecond. */
export function tamponId(): IdStamp {
  const [high = 0, low = 0] = randomBytes(2);
  return { ts: platform.now(), salt: String((256 * high + low) % 10_000).padStart(4, '0') };
}

/** Whether the server computer is too old for an operation. That it is not connected may come with the same status. */
export function operationInconnueDuServeur(error: unknown): boolean {
  const { status = 0, brut, message } = (error ?? {}) as { status?: number; brut?: string; message?: string };
  return [404, 405, 501].includes(status) && !/room not found/i.test(brut || message || '');
}
