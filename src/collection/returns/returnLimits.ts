import { toNumber } from '../../kit/cents';
import { nameOrder } from '../../kit/lists/nameOrder';
import { lignesDocument, type SettlementSlip, type SlipDocument, type SlipLine } from '../../slips/slipRecord';

/**
 * What a customer may still bring back on a slip. Everything is counted in single units (bottles, pieces), never in
 * packages, and no unit is credited twice.
 */

/** Stand on the lines of imported documents, which nobody can bring back. */
const IMPORT_PRODUCT_IDS: readonly string[] = ['__import__', '__import_pkg__'];

export interface Product {
  id: string;
  /** The bottle in which it is sold. */
  bottleId?: string | null;
  designation?: string | null;
  name?: string | null;
}

export interface Bottle {
  id: string;
  /** Only "consigned" ones carry a deposit. */
  packagingType?: string | null;
  designation?: string | null;
  /** The deposit. */
  unitPrice?: number | null;
}

type Products = ReadonlyMap<string, Product>;

/** What the slip and the product list lack, by id. An entry without value was read too: there is no such record. */
export interface ReturnLookups {
  invoiceLinesById: ReadonlyMap<string, readonly SlipLine[]>;
  packagingUppById: ReadonlyMap<string, number | undefined>;
  goneProducts: ReadonlyMap<string, Product | undefined>;
}

/** The units of one product on a slip. */
interface ReturnLimit {
  invoiced: number;
  returned: number;
  /** May still come back. */
  limit: number;
}

/** What is offered of one product in one kind of bottle. */
export interface ReturnLine extends Partial<Deposit> {
  key: string;
  productId: string;
  designation: string;
  /** Of one unit before tax, in whole Ariary. */
  unitPrice: number;
  vatRate: number;
  warehouseId?: string;
  invoiceQty: number;
  alreadyReturned: number;
  /** Shared by all lines of the product. */
  productLimit: number;
  maxReturnable: number;
  unitsPerPackage: 1;
  saleBottleId?: string;
}

interface Deposit {
  bottleId: string;
  bottleDesignation?: string;
  bottleUnitPrice?: number;
}

type Slip = Pick<SettlementSlip, 'documents'>;

// --- Lines of documents ---

function lineProductKey(line: SlipLine | null | undefined): string | undefined {
  const key = line?.productId || line?.product?.id || line?.id;
  return key ? String(key) : undefined;
}

function isReturnableProductLine(line: SlipLine | null | undefined): line is SlipLine {
  const key = lineProductKey(line);
  return key !== undefined && isGoods(line!) && !IMPORT_PRODUCT_IDS.includes(key);
}

const isGoods = ({ type }: SlipLine): boolean => !type || type === 'product';

type PackagingUpp = (packagingId: string) => number | undefined;

const lineUnitsPerPackage = (line: SlipLine, packagingUpp: PackagingUpp): number =>
  toNumber(line.unitsPerPackage) || (line.packagingId ? toNumber(packagingUpp(String(line.packagingId))) : 0) || 1;

/** Some slips leave the lines to the invoice's own record. */
function invoiceLinesOf(
  invoice: SlipDocument,
  { invoiceLinesById }: Pick<ReturnLookups, 'invoiceLinesById'>,
): readonly SlipLine[] {
  const own = lignesDocument(invoice);
  return own.length > 0 || !invoice.id ? own : (invoiceLinesById.get(String(invoice.id)) ?? []);
}

/** The product that the line holds knows its bottle of that time; the lists know today's. */
function saleBottleIdOf(
  line: SlipLine,
  productKey: string,
  products: Products,
  { goneProducts }: Pick<ReturnLookups, 'goneProducts'>,
): string | undefined {
  const product = line.product ?? products.get(productKey) ?? goneProducts.get(productKey);
  return product?.bottleId ? String(product.bottleId) : undefined;
}

function depositBottleOf(saleBottleId: string | undefined, bottles: ReadonlyMap<string, Bottle>): Deposit | undefined {
  const bottle = saleBottleId ? bottles.get(saleBottleId) : undefined;
  if (bottle?.packagingType !== 'consigned') return undefined;
  return {
    bottleId: bottle.id,
    bottleDesignation: bottle.designation ?? undefined,
    bottleUnitPrice: toNumber(bottle.unitPrice),
  };
}

// --- What may come back ---

/** By product. Cancelled invoices count on both sides: the credit note that cancels one returns all its units. */
function returnableLimits(
  documents: readonly SlipDocument[],
  invoiceLines: (invoice: SlipDocument) => readonly SlipLine[],
  packagingUpp: PackagingUpp,
): Map<string, ReturnLimit> {
  const unitsOf = (line: SlipLine) => toNumber(line.quantity) * lineUnitsPerPackage(line, packagingUpp);

  const returned = new Map<string, number>();
  for (const creditNote of documents.filter(({ type }) => type === 'creditNote')) {
    for (const line of lignesDocument(creditNote).filter(isGoods)) {
      const key = String(line.productId || line.id);
      returned.set(key, (returned.get(key) ?? 0) + unitsOf(line));
    }
  }

  const limits = new Map<string, ReturnLimit>();
  for (const invoice of documents.filter(({ type }) => type === 'invoice')) {
    for (const line of invoiceLines(invoice).filter(isSold)) {
      const key = lineProductKey(line)!;
      const invoiced = (limits.get(key)?.invoiced ?? 0) + unitsOf(line);
      const back = returned.get(key) ?? 0;
      limits.set(key, { invoiced, returned: back, limit: Math.max(0, invoiced - back) });
    }
  }
  return limits;
}

const isSold = (line: SlipLine): boolean => isReturnableProductLine(line) && toNumber(line.quantity) > 0;

/** The ids of the records without which the lines cannot be worked out. */
export interface MissingReturnData {
  invoiceIds: string[];
  packagingIds: string[];
  productIds: string[];
}

/** `includeProducts`: false while the product list cannot be read, or every product of the slip would be missing. */
export function missingReturnData(
  { documents }: Slip,
  products: Products,
  lookups: ReturnLookups,
  includeProducts = true,
): MissingReturnData {
  const invoiceIds = new Set<string>();
  const packagingIds = new Set<string>();
  const productIds = new Set<string>();
  for (const invoice of documents.filter(({ type }) => type === 'invoice')) {
    const id = String(invoice.id || '');
    if (id && lignesDocument(invoice).length === 0 && !lookups.invoiceLinesById.has(id)) invoiceIds.add(id);

    for (const line of invoiceLinesOf(invoice, lookups).filter(isReturnableProductLine)) {
      const packagingId = String(line.packagingId || '');
      if (packagingId && !toNumber(line.unitsPerPackage) && !lookups.packagingUppById.has(packagingId)) {
        packagingIds.add(packagingId);
      }
      const key = lineProductKey(line)!;
      if (includeProducts && !line.product && !products.has(key) && !lookups.goneProducts.has(key)) productIds.add(key);
    }
  }
  return { invoiceIds: [...invoiceIds], packagingIds: [...packagingIds], productIds: [...productIds] };
}

/** One line for each product and kind of bottle: first those of which something may come back, then by name. */
export function returnableLines(
  { documents }: Slip,
  products: Products,
  bottles: ReadonlyMap<string, Bottle>,
  lookups: ReturnLookups,
): ReturnLine[] {
  const packagingUpp: PackagingUpp = (id) => lookups.packagingUppById.get(id);
  const limits = returnableLimits(documents, (invoice) => invoiceLinesOf(invoice, lookups), packagingUpp);
  const cancelled = new Set(documents.filter(cancelsInvoice).map(({ relatedInvoiceId }) => String(relatedInvoiceId)));
  const lines = new Map<string, ReturnLine>();

  for (const invoice of documents) {
    if (invoice.type !== 'invoice' || (invoice.id && cancelled.has(String(invoice.id)))) continue;
    for (const line of invoiceLinesOf(invoice, lookups).filter(isSold)) {
      const productId = lineProductKey(line)!;
      const saleBottleId = saleBottleIdOf(line, productId, products, lookups);
      const key = `${productId}::${saleBottleId ?? '-'}`;
      const upp = lineUnitsPerPackage(line, packagingUpp);
      const unitPrice = Math.round(toNumber(line.unitPrice) / Math.max(1, upp));
      const { returned = 0, limit = 0 } = limits.get(productId) ?? {};
      const offered = lines.get(key) ?? {
        key,
        productId,
        designation: designationOf(line, products.get(productId) ?? lookups.goneProducts.get(productId)),
        unitPrice,
        vatRate: toNumber(line.vatRate),
        warehouseId: line.warehouseId || invoice.warehouseId || undefined,
        invoiceQty: 0,
        alreadyReturned: returned,
        productLimit: limit,
        maxReturnable: 0,
        unitsPerPackage: 1,
        saleBottleId,
        ...depositBottleOf(saleBottleId, bottles),
      };
      offered.invoiceQty += toNumber(line.quantity) * upp;
      offered.maxReturnable = Math.min(offered.invoiceQty, limit);
      if (unitPrice > 0) offered.unitPrice = unitPrice;
      lines.set(key, offered);
    }
  }
  return [...lines.values()].sort(
    (a, b) =>
      Number(b.maxReturnable > 0) - Number(a.maxReturnable > 0) || nameOrder().compare(a.designation, b.designation),
  );
}

/** A credit note that names an invoice without saying why cancels it. */
const cancelsInvoice = ({ type, relatedInvoiceId, creditNoteType }: SlipDocument): boolean =>
  type === 'creditNote' && !!relatedInvoiceId && (!creditNoteType || creditNoteType === 'cancellation');

const designationOf = ({ designation, product }: SlipLine, known: Product | undefined): string =>
  designation || product?.designation || product?.name || known?.designation || known?.name || 'Produit';
