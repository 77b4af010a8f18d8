/** What one supplier sells, in which packages, and what a new line of an order costs. */
import { toNumber } from '../../kit/cents';
import { formatAriary } from '../../kit/formats';
import { achatMinimum, colisDefautEnTete, estColisDefaut } from '../../products/colisAchatParDefaut';
import type { Product, ProductSupplier, SupplierPackaging } from '../../products/productRecord';

/** By product id. */
export type SupplierCatalog = ReadonlyMap<string, SupplierCatalogEntry>;

interface SupplierCatalogEntry {
  productSupplierId: string;
  /** Of one unit; 0 when he has none. */
  purchasePrice: number;
  /** In percent, for lines by the unit; below 0 a surcharge. */
  discount: number;
  reference?: string | null;
  /** The one that is proposed first stands first. */
  packagings: readonly CatalogPackaging[];
}

export interface CatalogPackaging {
  id: string;
  label: string;
  unitsPerPackage: number;
  /** Of one package; 0 when it has none. */
  purchasePrice: number;
  discount: number;
  purchaseCrateId?: string | null;
  isDefault: boolean;
  /** In packages. */
  minPurchaseQty: number | null;
}

export function buildSupplierCatalog(
  supplierId: string,
  links: readonly ProductSupplier[],
  packagings: readonly SupplierPackaging[],
): SupplierCatalog {
  const live = links.filter((link) => link.supplierId === supplierId && !link.deletedAt);
  // Of two links to one product the later one counts, with its own packages only.
  const linkOf = new Map(live.map((link) => [link.productId, link]));
  const packagesOf = new Map([...linkOf.values()].map(({ id }) => [id, [] as CatalogPackaging[]]));
  for (const row of packagings) if (!row.deletedAt) packagesOf.get(row.productSupplierId)?.push(catalogPackaging(row));
  return new Map(
    [...linkOf].map(([productId, { id, purchasePrice, discount, reference }]) => [
      productId,
      {
        productSupplierId: id,
        purchasePrice: toNumber(purchasePrice),
        discount: toNumber(discount),
        reference,
        packagings: colisDefautEnTete(packagesOf.get(id)),
      },
    ]),
  );
}

function catalogPackaging(row: SupplierPackaging): CatalogPackaging {
  const unitsPerPackage = toNumber(row.unitsPerPackage) || 1;
  return {
    id: row.id,
    label: row.label || `Pack ${unitsPerPackage}`,
    unitsPerPackage,
    purchasePrice: toNumber(row.purchasePrice),
    discount: toNumber(row.discount),
    purchaseCrateId: row.purchaseCrateId,
    isDefault: estColisDefaut(row),
    minPurchaseQty: achatMinimum(row),
  };
}

export const findPackaging = (
  catalog: SupplierCatalog,
  productId: string | null | undefined,
  packagingId: string | null | undefined,
): CatalogPackaging | null =>
  (packagingId && catalog.get(productId ?? '')?.packagings.find(({ id }) => id === packagingId)) || null;

/** The catalogue once a price was recorded: of one package, or without one of the unit. */
export function withRecordedPrice(
  catalog: SupplierCatalog,
  { productId, packagingId }: { productId: string; packagingId: string | null },
  recorded: { purchasePrice: number; discount: number },
): SupplierCatalog {
  const entry = catalog.get(productId);
  if (!entry) return catalog;
  const packagings = entry.packagings.map((one) => (one.id === packagingId ? { ...one, ...recorded } : one));
  return new Map(catalog).set(productId, packagingId ? { ...entry, packagings } : { ...entry, ...recorded });
}

// ---------- The price of a new line ----------

/** Of one package, or without one of one unit. */
export interface LinePrice {
  unitPrice: number;
  discount: number;
  vatRate: number;
}

export function linePriceOf(
  catalog: SupplierCatalog,
  product: Pick<Product, 'id' | 'purchasePrice' | 'vatRate'>,
  packaging: CatalogPackaging | null,
): LinePrice {
  const entry = catalog.get(product.id);
  return {
    unitPrice: purchasePriceFor(packaging, entry?.purchasePrice, product.purchasePrice),
    discount: (packaging ?? entry)?.discount ?? 0,
    vatRate: toNumber(product.vatRate),
  };
}

/** `supplierPrice` and `productPrice` are those of one unit. */
export function purchasePriceFor(
  packaging: CatalogPackaging | null,
  supplierPrice: number | undefined,
  productPrice: number | undefined,
): number {
  if (packaging && packaging.purchasePrice > 0) return packaging.purchasePrice;
  const price = unitPriceOf(supplierPrice, productPrice);
  return packaging ? packagePriceFromUnit(price, packaging.unitsPerPackage) : price;
}

/** Whole, unless the package is a single unit. */
export const packagePriceFromUnit = (unitPrice: number, units: number): number =>
  units > 1 ? Math.round(unitPrice * units) : unitPrice;

export const unitPriceOf = (supplierPrice: unknown, productPrice: unknown): number =>
  toNumber(supplierPrice) > 0 ? toNumber(supplierPrice) : toNumber(productPrice);

/** Where the price of a new line comes from: the supplier ("fournisseur") or the record of the product ("fiche"). */
export type PriceSource =
  | { genre: 'colis' | 'aucun' }
  | { genre: 'unite'; depuis: 'fournisseur' | 'fiche' }
  | { genre: 'colis-sans-prix'; depuis: 'fournisseur' | 'fiche'; unitaire: number; unites: number };

export function priceSourceOf(
  packaging: CatalogPackaging | null,
  supplierPrice: number | undefined,
  productPrice: number | undefined,
): PriceSource {
  if (packaging && packaging.purchasePrice > 0) return { genre: 'colis' };
  const unitaire = unitPriceOf(supplierPrice, productPrice);
  if (!(unitaire > 0)) return { genre: 'aucun' };
  const depuis = toNumber(supplierPrice) > 0 ? 'fournisseur' : 'fiche';
  if (!packaging) return { genre: 'unite', depuis };
  return { genre: 'colis-sans-prix', depuis, unitaire, unites: Math.max(1, packaging.unitsPerPackage) };
}

export function priceSourceText(source: PriceSource): string {
  switch (source.genre) {
    case 'colis':
      return 'Source : prix du colis chez le fournisseur.';
    case 'aucun':
      return 'Aucun prix d’achat connu pour cet article (ni chez ce fournisseur, ni sur la fiche produit) : la ligne sera à 0.';
    case 'unite':
      return source.depuis === 'fournisseur'
        ? 'Source : prix du fournisseur à l’unité.'
        : 'Source : prix d’achat de la fiche produit (aucun prix chez ce fournisseur).';
    case 'colis-sans-prix': {
      const { depuis, unites } = source;
      const price = formatAriary(source.unitaire);
      if (depuis === 'fournisseur') {
        return unites > 1
          ? `Source : colis sans prix, donc prix du fournisseur à l’unité (${price}) × ${unites} unités.`
          : `Source : colis sans prix, donc prix du fournisseur à l’unité (${price}) × ${unites} unité.`;
      }
      return unites > 1
        ? `Source : colis sans prix, donc prix d’achat de la fiche produit (${price}) × ${unites} unités.`
        : `Source : colis sans prix, donc prix d’achat de la fiche produit (${price}) × ${unites} unité.`;
    }
  }
}
