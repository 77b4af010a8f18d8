/** How much of a product lies in one warehouse, against its thresholds, and what may be done with it there. */
import { toNumber } from '../../kit/cents';
import { isYes } from '../../kit/reads/recordValues';
import type { Warehouse } from '../../kit/warehouses';
import type { ProductWarehouse, WarehouseStockRow } from '../productRecord';

type StockLevel = 'out' | 'low' | 'high' | 'ok';

export interface WarehouseStock {
  quantity: number;
  minimum: number;
  /** 0: none. */
  maximum: number;
  level: StockLevel;
}

export function warehouseStock(row: WarehouseStockRow | undefined): WarehouseStock {
  const [quantity, minimum, maximum] = [row?.quantity, row?.minStock, row?.maxStock].map(toNumber) as [
    number,
    number,
    number,
  ];
  return { quantity, minimum, maximum, level: levelOf(quantity, minimum, maximum) };
}

function levelOf(quantity: number, minimum: number, maximum: number): StockLevel {
  if (quantity <= 0) return 'out';
  if (quantity <= minimum) return 'low';
  return maximum > 0 && quantity >= maximum ? 'high' : 'ok';
}

/** Whether a line has to say that the product cannot be bought here. An older server computer closes nothing. */
export const isPurchaseClosed = (forPurchase: boolean, warehouse: Warehouse, isOldServer: boolean): boolean =>
  !forPurchase && !isYes(warehouse.isEmptyPackagingOnly) && !isOldServer;

export function warehouseTags(
  switches: ProductWarehouse | undefined,
  warehouse: Warehouse,
  isOldServer: boolean,
): string[] {
  const forPurchase = isYes(switches?.forPurchase);
  const tags = [];
  if (forPurchase) tags.push('Achat');
  if (isPurchaseClosed(forPurchase, warehouse, isOldServer)) tags.push('Achat fermé');
  if (isYes(switches?.forSale)) tags.push('Vente');
  return tags;
}

/** What is wrong with the two thresholds, if anything. */
export function checkThresholds(minimum: number, maximum: number): string | null {
  if (minimum < 0 || maximum < 0) return 'Les seuils ne peuvent pas être négatifs';
  return maximum > 0 && maximum < minimum ? 'Le maximum doit être ≥ au minimum' : null;
}
