/** The lines of a purchase order: what they are, which ones belong together, and whether an entry has changed them. */
import { toNumber } from '../../kit/cents';
import type { DocumentLine } from '../../orders/orderRecord';
import { nouvelIdLigne } from '../../products/colisAchatParDefaut';
import type { Product } from '../../products/productRecord';
import type { PurchaseOrder } from '../purchaseOrder';
import { unitsPerPackageOf } from '../purchaseTotals';
import { type CatalogPackaging, findPackaging, type SupplierCatalog } from './supplierCatalogue';
import { currentTransportFee, type TransportFee, transportOf } from './transportFee';

export type Lines = readonly DocumentLine[];

/** Deposits from elsewhere may lack one of the two marks: taken for goods, they would be ordered twice. */
export const isDeposit = ({ packagingType, type }: DocumentLine): boolean =>
  Boolean(packagingType) || type === 'packaging';

export const depositsOf = ({ lines }: Pick<PurchaseOrder, 'lines'>): Lines => lines.filter(isDeposit);

/** As they are entered: lines from the office may have no id, by which a command would find them. */
export const enteredLines = (lines: Lines): Lines =>
  lines.filter((line) => !isDeposit(line)).map((line) => (line.id ? line : { ...line, id: nouvelIdLigne() }));

export type ById<Row> = ReadonlyMap<string, Row>;

export const productIdOf = ({ productId, product }: DocumentLine): string => productId || product?.id || '';

/** As the product was read last, archived ones included; else as it was when the line was made. */
export function lineProductOf(line: DocumentLine, products: ById<Product>): Product | undefined {
  const copy = line.product ?? undefined;
  const listed = products.get(productIdOf(line));
  // An old order keeps the deposit of a product that has lost its bottle since.
  return listed && !listed.bottleId && copy?.bottleId ? copy : (listed ?? copy);
}

/** The crate that the line comes in: that of its package as it is sold today, else the product's own. */
export const lineCrateOf = (
  line: DocumentLine,
  catalog: SupplierCatalog,
  product: Product | undefined,
): string | undefined =>
  findPackaging(catalog, productIdOf(line), line.supplierPackagingId)?.purchaseCrateId ||
  product?.purchaseCrateId ||
  undefined;

const productPackagingKey = (productId: string, packagingId: string | null | undefined): string =>
  packagingId ? `${productId}__${packagingId}` : productId;

const keyOf = (line: DocumentLine): string => productPackagingKey(productIdOf(line), line.supplierPackagingId);

export const lineForPackaging = (
  lines: Lines,
  productId: string,
  packagingId: string | null | undefined,
): DocumentLine | undefined => linesForPackaging(lines, productId, packagingId)[0];

export const linesForPackaging = (lines: Lines, productId: string, packagingId: string | null | undefined): Lines =>
  lines.filter((line) => keyOf(line) === productPackagingKey(productId, packagingId));

/** The different discounts of these lines, to the cent. */
export const lineDiscountsOf = (lines: Lines): number[] =>
  [...new Set(lines.map(({ discount }) => Math.round(toNumber(discount) * 100) / 100))].sort((a, b) => a - b);

export const receivedQuantityOf = ({ receivedQuantity }: DocumentLine): number =>
  Math.max(0, toNumber(receivedQuantity));

export const isBelowReceived = (line: DocumentLine, quantity: number): boolean => quantity < receivedQuantityOf(line);

// ---------- The package of a line, which stays as it was bought ----------

export interface ShownPackage {
  label: string;
  unitsPerPackage: number;
}

/** `packaging`: as the supplier sells it today. `autresUnites`: what it holds now, where that differs. */
export function frozenPackagingView(
  line: DocumentLine,
  packaging: CatalogPackaging | null,
): { colis: ShownPackage | null; autresUnites: number | null } {
  if (!line.supplierPackagingId && !packaging) return { colis: null, autresUnites: null };
  const units = toNumber(line.unitsPerPackage);
  if (packaging && (!(units > 0) || units === packaging.unitsPerPackage))
    return { colis: packaging, autresUnites: null };
  const label = String(line.supplierPackagingLabel ?? '').replace(/\s*\([×x]\s*\d+\s*\)\s*$/i, '');
  return {
    colis: { label: label || packaging?.label || '', unitsPerPackage: unitsPerPackageOf(line) },
    autresUnites: packaging?.unitsPerPackage ?? null,
  };
}

// ---------- Whether something was changed ----------

export interface EntryContent {
  lines: Lines;
  /** A day, or the empty text. */
  expectedDate: string;
  warehouseId: string | null;
  transport: TransportFee;
}

export const entryFingerprint = ({ lines, expectedDate, warehouseId, transport }: EntryContent): string =>
  JSON.stringify([
    lines.map((line) => [
      productIdOf(line),
      line.quantity,
      line.unitPrice || 0,
      line.discount || 0,
      line.supplierPackagingId || '',
    ]),
    expectedDate || '',
    warehouseId || '',
    transport.mode,
    transport.total || 0,
  ]);

export const storedOrderFingerprint = (order: PurchaseOrder): string => entryFingerprint(contentOf(order));

/** What a form opens with for this order. */
export function contentOf(order: PurchaseOrder): EntryContent {
  const lines = enteredLines(order.lines);
  return {
    lines,
    expectedDate: String(order.expectedDate ?? '').slice(0, 10),
    warehouseId: order.warehouseId || null,
    transport: currentTransportFee(transportOf(order), lines),
  };
}
