import { lireEcriture, majEcriture, ONE, oublierEcriture } from '../../journal/marker';
import { entryOf, NothingSent } from '../../journal/record';
import { timeNow } from '../../journal/saveRecord';
import { queryCollection, recordPath } from '../../kit/reads/reads';
import { apiRequest } from '../../link/apiRequest';
import type { ErreurApi } from '../../link/errors';
import { readSupplierDocument, type SupplierDocument, type SupplierSettlement } from '../../purchasing/supplierRecord';
import { resetSuppliersCache, supplierOperation } from '../../purchasing/supplierWrites';
import { bordereauOrigine, readBaseOrder } from '../mergedOrigins';
import { lireDocumentFournisseur } from '../payments/recordedPayments';
import {
  bonDeBaseDuBordereau,
  estFactureAnnulee,
  type IdStamp,
  operationInconnueDuServeur,
  tamponId,
  trimmed,
} from '../settlementRecord';
import { cancellationAdjustments, deletionReversals } from './stockCorrections';

/**
 * What takes documents of a settlement back. The server computer would take these requests twice: each asks first how things
 * stand. They give what their user has to know besides their success, and fail with the sentence to show.
 */

export interface News {
  title: string;
  message?: string;
}

/** A failure, so that it denies nothing of an earlier attempt in doubt. */
export const unreadable = () =>
  new NothingSent(
    'Les documents du bordereau n’ont pas pu être relus. Rien n’a été envoyé : vérifiez la connexion et réessayez.',
  );

const GONE: News = {
  title: 'Document introuvable',
  message: 'Ce document n’existe plus : il a peut-être été supprimé.',
};

const ALREADY_CANCELLED: News = { title: 'Annulation déjà enregistrée' };

/** By an earlier attempt, or by one whose answer was lost. */
const CANCELLED_BEFORE: News = {
  ...ALREADY_CANCELLED,
  message: "L'avoir d'annulation est déjà enregistré (la réponse s'est perdue en route). Rien n'a été refait.",
};

// ---------- Invoices ----------

/**
 * Of the write marker, which keeps the ids of a cancellation until its outcome is known. Every attempt makes the same credit
 * note, also after its user has left the page, and the server computer takes that one once.
 */
const CANCELLATION = 'annuler-facture-fournisseur';

/** Makes a credit note of the whole invoice and takes its goods out of the stock again. */
export async function cancelInvoice(
  settlement: SupplierSettlement,
  { id }: SupplierDocument,
): Promise<News | undefined> {
  const stamp = keepStamp(id);
  const known = await findDocuments({ cancelledInvoiceId: id });
  if (!known) throw unreadable();
  if (estFactureAnnulee(id, known)) {
    oublierEcriture(CANCELLATION, id);
    return known.some((other) => other.id === cancellationId(stamp)) ? CANCELLED_BEFORE : ALREADY_CANCELLED;
  }
  const { document: invoice, missing } = await readStoredDocument(id);
  if (!invoice) return missing;
  const orderId = trimmed(invoice.orderId) || bonDeBaseDuBordereau(settlement);
  const warehouseId = invoice.warehouseId || (await warehouseOfOrder(orderId));
  const stockAdjustments = cancellationAdjustments(invoice, warehouseId ?? undefined);
  if (warehouseId === null && stockAdjustments.some(lacksWarehouse)) throw unreadable();
  const creditNote = cancellationOf(settlement, invoice, stamp);
  try {
    const body = { settlementId: settlement.id, documentId: id, creditNote, stockAdjustments };
    await supplierOperation('supplier-cancel-invoice', body);
  } catch (error) {
    const found = await findDocuments({ id: creditNote.id });
    const isRecorded = found?.some(({ deletedAt }) => !deletedAt);
    // Deleted at the office since: its id stays taken, and the next attempt needs another.
    const isTaken = found !== undefined && (error as Partial<ErreurApi>).dejaEnregistre;
    if (isRecorded || isTaken) oublierEcriture(CANCELLATION, id);
    if (!isRecorded) throw error;
    return CANCELLED_BEFORE;
  }
  oublierEcriture(CANCELLATION, id);
  return undefined;
}

function keepStamp(invoiceId: string): IdStamp {
  const stamp = entryOf<IdStamp>(lireEcriture(CANCELLATION, invoiceId)) ?? tamponId();
  // Not known to be recorded, and it may yet arrive: such a marker outlives the application.
  majEcriture(CANCELLATION, invoiceId, { requests: { [ONE]: { state: 'absent' } }, extra: { contenu: stamp } });
  return stamp;
}

const cancellationId = ({ ts, salt }: IdStamp) => `SCN${ts}${salt}`;

function cancellationOf(
  { id: settlementId }: SupplierSettlement,
  { id, supplierId, supplierName, amount, lines = [] }: SupplierDocument,
  stamp: IdStamp,
): SupplierDocument {
  const { ts, salt } = stamp;
  const now = timeNow();
  return {
    id: cancellationId(stamp),
    type: 'creditNote',
    number: `AN${String(ts).slice(-6)}`,
    date: now,
    supplierId,
    supplierName,
    amount,
    isUsedInSettlement: true,
    settlementId,
    creditNoteType: 'cancellation',
    cancelledInvoiceId: id,
    lines: lines.map((line, index) => ({ ...line, id: `L${ts}${index}${salt}` })),
    createdAt: now,
    updatedAt: now,
  };
}

/** Nothing when they could not be read. */
const findDocuments = (where: Record<string, unknown>): Promise<SupplierDocument[] | undefined> =>
  queryCollection<SupplierDocument>('supplier_documents', { where }).catch(() => undefined);

export async function removeInvoice(settlement: SupplierSettlement, { id }: SupplierDocument): Promise<void> {
  const isMerged = bordereauOrigine(settlement, id) !== '';
  const operation = isMerged ? 'supplier-remove-invoice-alone' : 'supplier-remove-invoice';
  await supplierOperation(operation, { settlementId: trimmed(settlement.id), documentId: trimmed(id) }).catch(
    sayIfOld(
      "Retrait impossible : le serveur de ZUVI est trop ancien pour ce retrait. Mettez d'abord ZUVI à jour sur l'ordinateur serveur, puis recommencez. Rien n'a été retiré.",
    ),
  );
}

export interface InvoiceMove {
  sourceSettlementId: string;
  documentId: string;
  targetSettlementId: string;
  /** The server computer makes the same request once. */
  requestId: string;
  stationId: string;
}

/** Tells whether the invoice's purchase order followed it. */
export async function moveInvoice(move: InvoiceMove): Promise<boolean> {
  const answer = await supplierOperation<{ bon?: { suit?: unknown } | null } | null>(
    'supplier-move-invoice',
    move,
  ).catch(
    sayIfOld(
      "Déplacement impossible : le serveur de ZUVI est trop ancien pour déplacer une facture. Mettez d'abord ZUVI à jour sur l'ordinateur serveur, puis recommencez. Rien n'a été déplacé.",
    ),
  );
  return !answer?.bon || answer.bon.suit === true;
}

const sayIfOld = (sentence: string) => (error: unknown) => {
  throw operationInconnueDuServeur(error) ? new Error(sentence) : error;
};

// ---------- Credit notes and payments ----------

/** What it took out of the stock comes back. */
export async function deleteCreditNote(
  settlement: SupplierSettlement,
  { id }: SupplierDocument,
): Promise<News | undefined> {
  const { document: creditNote, missing } = await readStoredDocument(id);
  if (!creditNote) return missing;
  const warehouseId = await warehouseOfCreditNote(settlement, creditNote);
  const stockReversals = deletionReversals(creditNote, warehouseId ?? undefined);
  if (warehouseId === null && stockReversals.some(lacksWarehouse)) throw unreadable();
  const body = { settlementId: settlement.id, documentId: id, stockReversals };
  await supplierOperation('supplier-delete-credit-note', body);
  return undefined;
}

/** `motif`: why, of 3 characters at least. */
export async function deletePayment(
  settlement: SupplierSettlement,
  { id }: SupplierDocument,
  motif: string,
): Promise<News | undefined> {
  const { missing } = await readStoredDocument(id);
  if (missing) return missing;
  const body = { settlementId: settlement.id, documentId: id, motif: motif.trim() };
  const answer = await supplierOperation<{ rebateNote?: unknown } | null>('supplier-delete-payment', body);
  return answer?.rebateNote ? { title: 'Ristourne supprimée', message: String(answer.rebateNote) } : undefined;
}

/** The office may have corrected it since the page was read; an earlier deletion whose answer was lost has taken it away. */
async function readStoredDocument(id: string): Promise<{ document?: SupplierDocument; missing?: News }> {
  const { etat, doc } = await lireDocumentFournisseur(id);
  if (etat === 'present') return { document: readSupplierDocument(doc) };
  if (etat === 'inconnu') throw unreadable();
  return { missing: GONE };
}

// ---------- Warehouses ----------

/** None when no record names it: the server computer then takes its own. Null when nobody can tell. */
type FoundWarehouse = string | undefined | null;

const lacksWarehouse = ({ warehouseId }: { warehouseId: string | undefined }) => !warehouseId;

async function warehouseOfCreditNote(
  settlement: SupplierSettlement,
  { warehouseId, cancelledInvoiceId }: SupplierDocument,
): Promise<FoundWarehouse> {
  if (warehouseId) return warehouseId;
  const { etat, doc: invoice } = cancelledInvoiceId
    ? await lireDocumentFournisseur(cancelledInvoiceId)
    : { etat: 'absent' };
  if (etat === 'inconnu') return null;
  const ofInvoice = trimmed(invoice?.warehouseId) || (await warehouseOfOrder(trimmed(invoice?.orderId)));
  return ofInvoice === undefined ? warehouseOfOrder(bonDeBaseDuBordereau(settlement)) : ofInvoice;
}

async function warehouseOfOrder(id: string): Promise<FoundWarehouse> {
  const order = id ? await readBaseOrder(id) : 'none';
  if (order === 'unread') return null;
  return order === 'none' ? undefined : order.warehouseId || undefined;
}

// ---------- The archive ----------

export async function archiveSettlement({ id }: SupplierSettlement): Promise<void> {
  const body = { status: 'paid', updatedAt: timeNow() };
  await apiRequest(recordPath('supplier_settlements', id), { method: 'PATCH', body });
  resetSuppliersCache();
}

export const unarchiveSettlement = ({ id }: SupplierSettlement): Promise<unknown> =>
  supplierOperation('supplier-settlement-unarchive', { settlementId: id });
