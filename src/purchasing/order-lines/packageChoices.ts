import type { PackageChoice } from '../../products/article-search/PackageChips';
import type { Product } from '../../products/productRecord';
import { type CatalogPackaging, linePriceOf, type SupplierCatalog } from './supplierCatalogue';

/** The packages of a supplier as they are offered, with what one of them costs now. */
export const packageChoices = (
  catalog: SupplierCatalog,
  product: Product,
  packagings: readonly CatalogPackaging[],
): PackageChoice[] =>
  packagings.map((packaging) => ({
    id: packaging.id,
    label: packaging.label,
    unitsPerPackage: packaging.unitsPerPackage,
    hasStar: packaging.isDefault,
    price: linePriceOf(catalog, product, packaging).unitPrice,
  }));
