import { randomBelow, randomText } from '../link/keys';
import { platform } from '../link/platform';

/**
 * The catalogue as the server computer keeps it. Amounts are in the record's currency. Flags arrive as true, 1, "1" or
 * "true": read them with `isTrue`.
 */
interface CatalogueRecord {
  id: string;
  isArchived?: unknown;
  deletedAt?: string | null;
  createdAt?: string | null;
  updatedAt?: string | null;
}

export interface Product extends CatalogueRecord {
  /** Copies of a product on older documents may have a `designation` instead. */
  name?: string;
  designation?: string;
  searchCode?: string | null;
  /** Its reference outside the phone. */
  code?: string | null;
  /** The key of its family. */
  category?: string | null;
  /** The name of the main supplier. */
  supplier?: string | null;
  currency?: string;
  /** Of one unit. */
  purchasePrice?: number;
  salePrice?: number;
  /** In percent. */
  vatRate?: number | null;
  /** The crate that its units are sold in. */
  saleCrateId?: string | null;
  /** The crate that it is bought in where a supplier's package names none. Set at the office. */
  purchaseCrateId?: string | null;
  /** The bottle that each unit is sold in. */
  bottleId?: string | null;
  baseUnit?: string;
  /** Over all warehouses. */
  actualStock?: number;
  forecastStock?: number;
  minStock?: number | null;
  maxStock?: number | null;
  barcode?: string | null;
}

/** What bottles and crates have in common. Only consigned ones carry a deposit. */
export interface Returnable extends CatalogueRecord {
  designation?: string;
  /** The deposit on one. */
  unitPrice?: number;
  /** In grams. */
  weight?: number;
  packagingType?: 'consigned' | 'disposable';
  currency?: string;
  description?: string | null;
  /** Over all warehouses. */
  stock?: number;
  emptyStock?: number | null;
}

export type Bottle = Returnable;

export interface Crate extends Returnable {
  abbreviation?: string | null;
  /** In bottles; missing on old crates. */
  capacity?: number;
  fullStock?: number | null;
}

/** One item in one warehouse. An item may have several rows there. */
export interface WarehouseStockRow {
  id: string;
  warehouseId: string;
  itemId: string;
  itemType: 'product' | 'crate' | 'bottle';
  quantity?: number;
  forecastQuantity?: number | null;
  /** Alert thresholds; 0 means none. */
  minStock?: number;
  maxStock?: number;
  deletedAt?: string | null;
  createdAt?: string | null;
  updatedAt?: string | null;
}

/** A package that a product is sold in, beside the single unit. */
export interface ProductPackaging {
  id: string;
  productId: string;
  label: string;
  unitsPerPackage: number;
  /** Of one package. Without one, it is priced like one unit. */
  salePrice?: number;
  /** In percent. */
  discount?: number;
  /** Proposed first on new documents. */
  isDefaultSale?: unknown;
  /** It stays on the documents that use it, but is no longer sold. */
  notForSale?: unknown;
  sortOrder?: number | null;
  deletedAt?: string | null;
  createdAt?: string | null;
  updatedAt?: string | null;
}

interface CategoryPrice {
  id: string;
  categoryId: string;
  /** 0: the price of the product or package itself. */
  salePrice?: number;
  /** In percent. */
  discount?: number;
  createdAt?: string | null;
  updatedAt?: string | null;
}

/** What one unit costs the customers of a tariff. */
export interface ProductCategoryPrice extends CategoryPrice {
  productId: string;
}

/** What one package costs the customers of a tariff. */
export interface PackagingCategoryPrice extends CategoryPrice {
  packagingId: string;
}

/** A tariff. */
export interface PricingCategory {
  id: string;
  name: string;
  description?: string | null;
  sortOrder?: number | null;
  deletedAt?: string | null;
}

/** From whom a product is bought. */
export interface ProductSupplier {
  id: string;
  productId: string;
  supplierId: string;
  /** Of one unit. */
  purchasePrice?: number;
  /** In percent; below 0 a surcharge. */
  discount?: number;
  /** The supplier's own reference of the product. */
  reference?: string | null;
  /** Proposed first. */
  isDefault?: unknown;
  /** The two are no longer linked. */
  deletedAt?: string | null;
  createdAt?: string | null;
  updatedAt?: string | null;
}

/** A package in which one supplier sells a product. */
export interface SupplierPackaging {
  id: string;
  /** The `ProductSupplier` that it belongs to. */
  productSupplierId: string;
  label: string;
  unitsPerPackage: number;
  /** Of one package. */
  purchasePrice: number;
  /** In percent; below 0 a surcharge. */
  discount?: number;
  /** The crate that it comes in. */
  purchaseCrateId?: string | null;
  /** Proposed first on purchase orders. */
  isDefault?: unknown;
  /** In packages; null for none. */
  minPurchaseQty?: number | null;
  deletedAt?: string | null;
  createdAt?: string | null;
  updatedAt?: string | null;
}

/** What may be done with a product in one warehouse. */
export interface ProductWarehouse {
  id: string;
  productId: string;
  warehouseId: string;
  forPurchase?: unknown;
  forSale?: unknown;
  deletedAt?: string | null;
  createdAt?: string | null;
  updatedAt?: string | null;
}

// Products and crates have ids of one length, whatever the phone's clock says.
export const newProductId = (): string => `P${timeText()}${randomText(3)}`;
export const newCrateId = (): string => `C${timeText()}${randomText(4)}`;
export const newBottleId = (): string => `B${platform.now()}${randomBelow(1_000)}`;

const timeText = (): string => String(platform.now()).padStart(13, '0');
