import { toNumber } from '../../kit/cents';
import { nameOrder } from '../../kit/lists/nameOrder';
import { isTrue } from '../../kit/reads/recordValues';
import { remembered } from '../../kit/remembered';
import type { SupplierDocument, SupplierSettlement } from '../../purchasing/supplierRecord';
import { type BaseOrder, bordereauOrigine, chaineOrigines, type OriginData } from '../mergedOrigins';
import { soldeDocuments } from '../settlementBalances';
import {
  bonDeBaseDuBordereau,
  estFactureAnnulee,
  isCreditNote,
  isImportBalance,
  refBordereauDiese,
  trimmed,
} from '../settlementRecord';

/** Whether an invoice can leave its settlement: taken out of it, or moved to another one. */

export type RefusalReason =
  /** The balance that the supplier had before the system. */
  | 'soldeImport'
  | 'annulee'
  | 'derniereFacture'
  /** The settlement was made for its order. */
  | 'base'
  /** The same of a settlement that was merged into this one. */
  | 'baseOrigine'
  | 'ristourne'
  /** Some of its goods went back to the supplier, and no other invoice covers them. */
  | 'avoirRetour'
  | 'soldeNegatif'
  /** Something that decides has not been read yet. */
  | 'lecture'
  | 'aucuneCible';

export interface VerdictFacture {
  possible: boolean;
  raison?: RefusalReason;
  /** The merged settlement from which the invoice came; empty when it was entered here. */
  origine: string;
  /** What the settlement owes without it. */
  soldeApres?: number;
  /** With "baseOrigine": the settlement whose order it is. */
  origineBase?: string;
  origineBaseRef?: string;
  /** With "avoirRetour": the credit notes by which goods went back. */
  avoirs?: readonly string[];
  /** With "aucuneCible": one was left out for its currency. */
  autreDevise?: boolean;
}

interface Removal {
  settlement: SupplierSettlement;
  documents: readonly SupplierDocument[];
  invoice: SupplierDocument;
  origins: OriginData;
}

interface Move extends Removal {
  /** For which the settlement was made. */
  baseOrder: BaseOrder;
  /** Of the supplier, whatever their status. */
  settlements: readonly SupplierSettlement[] | 'unread';
}

export function verdictRetraitFacture(removal: Removal): VerdictFacture {
  const verdict = verdictDepart(removal);
  const { possible, soldeApres = 0 } = verdict;
  return possible && soldeApres < 0 ? { ...verdict, possible: false, raison: 'soldeNegatif' } : verdict;
}

export function verdictDeplacementFacture({ baseOrder, settlements, ...removal }: Move): VerdictFacture {
  const verdict = verdictDepart(removal, baseOrder);
  if (!verdict.possible) return verdict;
  if (settlements === 'unread') return { possible: false, raison: 'lecture', origine: verdict.origine };
  const refusals = settlements.map((target) => refusCibleDeplacement(removal.settlement, target));
  if (refusals.includes(undefined)) return verdict;
  return { ...verdict, possible: false, raison: 'aucuneCible', autreDevise: refusals.includes('autreDevise') };
}

/** What holds for both. `baseOrder`: the invoice is to be moved. */
function verdictDepart({ settlement, documents, invoice, origins }: Removal, baseOrder?: BaseOrder): VerdictFacture {
  const live = documents.filter(({ deletedAt }) => !deletedAt);
  const origine = bordereauOrigine(settlement, invoice.id);
  const refuse = (raison: RefusalReason, facts?: Partial<VerdictFacture>): VerdictFacture => ({
    possible: false,
    raison,
    origine,
    ...facts,
  });
  if (isImportBalance(invoice)) return refuse('soldeImport');
  if (estFactureAnnulee(invoice.id, live)) return refuse('annulee');
  if (live.filter(({ type }) => type === 'invoice').length < 2) return refuse('derniereFacture');

  const bases = basesOf(settlement, invoice, origins);
  const isBaseUnread = baseOrder === 'unread' && bonDeBaseDuBordereau(settlement) !== '';
  const isDecidedByOrders = trimmed(invoice.orderId) === '';
  if (bases === 'unread' || (isDecidedByOrders && (isBaseUnread || bases.some(({ order }) => order === 'unread')))) {
    return refuse('lecture');
  }
  if (baseOrder && estFactureDeBase(settlement, invoice, baseOrder)) return refuse('base');
  const base = bases.find(({ origin, order }) => estFactureDeBase(origin, invoice, order));
  if (base) {
    return refuse('baseOrigine', { origineBase: base.origin.id, origineBaseRef: refBordereauDiese(base.origin) });
  }
  if (isTrue(invoice.discountApplied)) return refuse('ristourne');
  const soldeApres = soldeDocuments(live.filter(({ id }) => String(id) !== String(invoice.id)));
  const avoirs = avoirsRetourNonCouverts(live, invoice);
  if (avoirs.length > 0) return refuse('avoirRetour', { soldeApres, avoirs });
  return { possible: true, origine, soldeApres };
}

/** The merged settlements through which the invoice came, with their orders. */
function basesOf(settlement: SupplierSettlement, invoice: SupplierDocument, origins: OriginData) {
  if (bordereauOrigine(settlement, invoice.id) === '' || origins === 'none') return [];
  if (origins === 'unread') return origins;
  const { lignes, bons } = origins;
  return chaineOrigines(settlement, invoice.id, (id) => lignes.get(id)).map((origin) => {
    const orderId = bonDeBaseDuBordereau(origin);
    return { origin, order: orderId ? (bons.get(orderId) ?? 'unread') : ('none' as const) };
  });
}

/** Whether the settlement was made for the order of this invoice. An invoice that names no order is compared with it. */
function estFactureDeBase(settlement: SupplierSettlement, invoice: SupplierDocument, order: BaseOrder): boolean {
  const baseId = bonDeBaseDuBordereau(settlement);
  if (!baseId || invoice.type !== 'invoice') return false;
  const orderId = trimmed(invoice.orderId);
  if (orderId) return orderId === baseId;
  if (typeof order === 'string' || trimmed(order.id) !== baseId) return false;
  const number = trimmed(order.number);
  const suppliers = new Set([order.supplierId, invoice.supplierId].map(trimmed).filter(Boolean));
  return (
    number !== '' &&
    trimmed(invoice.number) === number &&
    suppliers.size < 2 &&
    Math.abs(toNumber(invoice.amount) - toNumber(order.total)) <= 0.005
  );
}

// ---------- Goods that went back ----------

/** The credit notes by which goods of the invoice went back that the other invoices do not cover, by their numbers. */
function avoirsRetourNonCouverts(documents: readonly SupplierDocument[], invoice: SupplierDocument): string[] {
  const live = documents.filter(({ deletedAt }) => !deletedAt);
  const creditNotes = live.filter(isCreditNote);
  const others = live.filter(({ id, type }) => type === 'invoice' && String(id) !== String(invoice.id));
  const quantityOn = (list: readonly SupplierDocument[], product: string) =>
    list.reduce((sum, document) => sum + (quantitesProduits(document).get(product) ?? 0), 0);

  const references = new Set<string>();
  for (const product of quantitesProduits(invoice).keys()) {
    const returning = creditNotes.filter((creditNote) => quantitesProduits(creditNote).has(product));
    if (quantityOn(returning, product) - quantityOn(others, product) <= CRUMB) continue;
    for (const { number, id } of returning) references.add(trimmed(number) || String(id));
  }
  return [...references].sort(nameOrder().compare);
}

const CRUMB = 0.000000001;

/** In units, by product. What was brought in as a balance has none. */
const quantitesProduits = remembered(({ lines = [] }: SupplierDocument): ReadonlyMap<string, number> => {
  const quantities = new Map<string, number>();
  for (const { type, productId, product, id, quantity, unitsPerPackage } of lines) {
    const key = String(productId || product?.id || id || '');
    const units = toNumber(quantity) * (toNumber(unitsPerPackage) || 1);
    if ((type || 'product') !== 'product' || key === '' || IMPORTED.includes(key) || units <= 0) continue;
    quantities.set(key, (quantities.get(key) ?? 0) + units);
  }
  return quantities;
});

const IMPORTED = ['__import__', '__import_pkg__'];

// ---------- Where it can go ----------

export type TargetRefusal =
  'absente' | 'memeBordereau' | 'autreFournisseur' | 'fermee' | 'fusionnee' | 'archivee' | 'autreDevise';

/** Why the settlement cannot receive an invoice of the source; nothing when it can. */
export function refusCibleDeplacement(
  source: SupplierSettlement,
  target: SupplierSettlement | undefined,
): TargetRefusal | undefined {
  if (!target) return 'absente';
  if (String(target.id) === String(source.id)) return 'memeBordereau';
  if (trimmed(target.supplierId) !== trimmed(source.supplierId)) return 'autreFournisseur';
  if (trimmed(target.deletedAt)) return 'fermee';
  if (target.status === 'merged' || trimmed(target.mergedIntoId)) return 'fusionnee';
  if (target.status === 'paid') return 'archivee';
  if (target.status !== 'pending') return 'fermee';
  return currencyOf(target) === currencyOf(source) ? undefined : 'autreDevise';
}

const currencyOf = ({ currency }: SupplierSettlement) => trimmed(currency) || 'MGA';

// ---------- Just before it leaves ----------

/** Whether the invoice still stands among documents that were just read; "illisible" when they could not be. */
export function factureToujoursPresente(
  documents: readonly SupplierDocument[] | null,
  invoiceId: string,
  settlementId: string,
): { ok: true } | { ok: false; raison: 'illisible' | 'absente' } {
  if (!documents) return { ok: false, raison: 'illisible' };
  const isThere = documents.some(
    (document) =>
      String(document.id) === String(invoiceId) &&
      document.type === 'invoice' &&
      !document.deletedAt &&
      ['', String(settlementId)].includes(trimmed(document.settlementId)),
  );
  return isThere ? { ok: true } : { ok: false, raison: 'absente' };
}
