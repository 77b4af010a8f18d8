/** What a replenishment is worked out from. */
import { listIn } from '../../kit/reads/reads';
import { apiRequest } from '../../link/apiRequest';
import { reasonOfFailure } from '../../orders/references';
import type { Product, ProductSupplier, ProductWarehouse, SupplierPackaging } from '../../products/productRecord';
import { msgCasesIllisibles } from '../../products/purchaseTexts';
import type { ById } from '../order-lines/orderLines';
import { byId, isOrderable, readRows } from '../order-lines/purchaseReferences';
import { buildSupplierCatalog, type SupplierCatalog } from '../order-lines/supplierCatalogue';
import type { ProjectedStockItem } from './replenishment';

export interface SupplierGoods {
  /** Those that can be ordered, of all suppliers. */
  products: ById<Product>;
  /** What this one sells. */
  catalog: SupplierCatalog;
}

/** Its failure names the list that could not be read. */
export async function loadSupplierCatalog(supplierId: string): Promise<SupplierGoods> {
  const [products, links, packagings] = await Promise.all([
    readOrSay<Product>('/products', (reason) => `articles : ${reason}`),
    readOrSay<ProductSupplier>('/product_suppliers', (reason) => `articles liés au fournisseur : ${reason}`),
    readOrSay<SupplierPackaging>('/supplier_packagings', (reason) => `colis d'achat : ${reason}`),
  ]);
  return { products: byId(products.filter(isOrderable)), catalog: buildSupplierCatalog(supplierId, links, packagings) };
}

/** What may be bought for which warehouse. */
export const readPurchaseSwitches = () => readOrSay<ProductWarehouse>('/product_warehouses', msgCasesIllisibles);

export async function readProjectedStock(warehouseId: string): Promise<ProjectedStockItem[]> {
  const body = { warehouseIds: [warehouseId] };
  return listIn(await apiRequest('/_operations/projected-stock', { method: 'POST', body }), 'items');
}

async function readOrSay<Row extends object>(path: string, say: (reason: string) => string): Promise<readonly Row[]> {
  try {
    return await readRows<Row>(path);
  } catch (error) {
    throw new Error(say(reasonOfFailure(error)));
  }
}
