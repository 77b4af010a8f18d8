import { NothingSent } from '../../journal/record';
import { saveRecord, timeNow } from '../../journal/saveRecord';
import type { NewEntry } from '../../journal/storeOnce';
import type { GoOn } from '../../journal/useRecordForm';
import { texteErreurLecture } from '../../kit/reads/erreurLecture';
import { queryCollection } from '../../kit/reads/reads';
import { nouvelIdPrefixe, type ProductWarehouse, type WarehouseStockRow } from '../productRecord';

export interface WarehouseSettings {
  minStock: number;
  maxStock: number;
  forPurchase: boolean;
  forSale: boolean;
}

/** What the sheet keeps of the rows that it may have to make. */
export interface SettingsSends {
  stock: NewEntry;
  switches: NewEntry;
}

/** Works on the rows as they are now: another phone may have made them since the page was read. */
export async function saveWarehouseSettings(
  { minStock, maxStock, forPurchase, forSale }: WarehouseSettings,
  { productId, warehouseId }: { productId: string; warehouseId: string },
  sends: SettingsSends,
  goOn: GoOn,
): Promise<void> {
  const now = timeNow();
  const item = { warehouseId, itemId: productId, itemType: 'product' };
  const place = { productId, warehouseId };
  const [[stockRow], switchRows] = await Promise.all([
    queryCollection<WarehouseStockRow>('warehouse_stock', { where: item }),
    queryCollection<ProductWarehouse>('product_warehouses', { where: place }),
  ]).catch((error) => {
    const reason = texteErreurLecture(error);
    throw new NothingSent(`Lecture de la configuration actuelle impossible : ${reason}. Rien n’a été enregistré.`);
  });
  await saveRecord({
    collection: 'warehouse_stock',
    id: stockRow?.id,
    entry: sends.stock,
    newId: () => nouvelIdPrefixe('WS'),
    fields: { minStock, maxStock },
    start: { ...item, quantity: 0 },
    now,
  });
  const live = switchRows.filter(({ deletedAt }) => !deletedAt);
  for (const id of live.length > 0 ? live.map((row) => row.id) : [undefined]) {
    goOn();
    await saveRecord({
      collection: 'product_warehouses',
      id,
      entry: sends.switches,
      newId: () => nouvelIdPrefixe('PW'),
      fields: { forPurchase, forSale },
      start: place,
      now,
    });
  }
}
