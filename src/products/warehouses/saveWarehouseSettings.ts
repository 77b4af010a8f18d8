import { NothingSent } from '../../journal/record';
import { timeNow } from '../../journal/saveRecord';
import type { GoOn } from '../../journal/useRecordForm';
import { texteErreurLecture } from '../../kit/reads/erreurLecture';
import { queryCollection } from '../../kit/reads/reads';
import { nouvelIdPrefixe } from '../../link/keys';
import type { ProductWarehouse, WarehouseStockRow } from '../productRecord';
import { type EditedEntry, saveChanges } from '../saveChanges';

export interface WarehouseSettings {
  minStock: number;
  maxStock: number;
  forPurchase: boolean;
  forSale: boolean;
}

/** What the sheet keeps of the rows that it changes, or may have to make. */
export interface SettingsSends {
  stock: EditedEntry;
  switches: EditedEntry;
}

const thresholds = ({ minStock, maxStock }: WarehouseSettings) => ({ minStock, maxStock });
const switches = ({ forPurchase, forSale }: WarehouseSettings) => ({ forPurchase, forSale });

/**
 * Works on the rows as they are now: another phone may have made them since the page was read. `opening`: what the sheet was
 * filled with.
 */
export async function saveWarehouseSettings(
  settings: WarehouseSettings,
  opening: WarehouseSettings,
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
  await saveChanges({
    collection: 'warehouse_stock',
    id: stockRow?.id,
    entry: sends.stock,
    newId: () => nouvelIdPrefixe('WS'),
    fields: thresholds(settings),
    opening: thresholds(opening),
    start: { ...item, quantity: 0 },
    now,
  });
  const live = switchRows.filter(({ deletedAt }) => !deletedAt);
  for (const id of live.length > 0 ? live.map((row) => row.id) : [undefined]) {
    goOn();
    await saveChanges({
      collection: 'product_warehouses',
      id,
      entry: sends.switches,
      newId: () => nouvelIdPrefixe('PW'),
      fields: switches(settings),
      opening: switches(opening),
      start: place,
      now,
    });
  }
}
