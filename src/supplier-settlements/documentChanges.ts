import { hasLeft, lireEcriture } from '../journal/marker';
import type { SupplierDocument } from '../purchasing/supplierRecord';
import { creditNoteMarker } from './documents/documentEntry';
import { CREDIT_NOTE, INVOICE } from './documents/documentWrite';
import { PAYMENT } from './payments/paymentWrite';

type Documents = readonly SupplierDocument[];

/**
 * Whether another station has changed the documents of a settlement between two reads. What this phone recorded without getting
 * the answer does not count: the sheet that sent it knows how to go on.
 */
export function changedByOthers(settlementId: string, before: Documents, after: Documents): boolean {
  const isOwn = ownDocuments(settlementId, before);
  const ofOthers = (documents: Documents) => JSON.stringify(documents.filter((document) => !isOwn(document)));
  return ofOthers(before) !== ofOthers(after);
}

/**
 * What a later read has brought, but for a payment that this phone recorded without getting the answer: the next press finds it.
 * Its credit notes count, as they lower what is due.
 */
export function withoutOwnPayment(settlementId: string, before: Documents, after: Documents): Documents {
  const isOwn = ownDocuments(settlementId, before);
  const isShown = ({ id }: SupplierDocument) => before.some((document) => document.id === id);
  return after.filter((document) => document.type !== 'payment' || !isOwn(document) || isShown(document));
}

/** The ids of documents are made from the id of their marker. */
function ownDocuments(settlementId: string, documents: Documents) {
  const sent = markersOf(settlementId, documents).map(({ id }) => id);
  return ({ id }: SupplierDocument) => sent.some((marker) => String(id).includes(marker));
}

/** Whether something of this phone may have come into the settlement that nobody has told its user of. */
export const isInDoubt = (settlementId: string, documents: Documents): boolean =>
  markersOf(settlementId, documents).some(hasLeft);

function markersOf(settlementId: string, documents: Documents) {
  const creditNotes = [undefined, ...documents].flatMap((invoice) =>
    (['product', 'packaging'] as const).map((mode) => creditNoteMarker({ id: settlementId }, { mode, invoice })),
  );
  return [
    lireEcriture(PAYMENT, settlementId),
    lireEcriture(INVOICE.type, settlementId),
    ...creditNotes.map((markerId) => lireEcriture(CREDIT_NOTE.type, markerId)),
  ].filter((marker) => marker !== null);
}
