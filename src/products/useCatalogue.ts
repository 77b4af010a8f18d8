import { nameOrder, sortByName } from '../kit/lists/nameOrder';
import { queryCollection } from '../kit/reads/reads';
import { type Read, useRead } from '../kit/reads/useRead';
import { platform } from '../link/platform';
import { type CatalogueItem, type Kind, nameOf } from './catalogueKinds';
import type { WarehouseStockRow } from './productRecord';
import { readList } from './readList';
import { withSaved } from './savedList';
import { type StocksParArticle, stocksEntrepotParArticle } from './stockEntrepot';

/** The whole catalogue, archived records included, and what of it lies in one warehouse. */
export function useCatalogue(warehouseId: string | null) {
  const lists: Record<Kind, Read<CatalogueItem[]>> = {
    products: useItems('products'),
    crates: useItems('crates'),
    bottles: useItems('bottles'),
  };
  const stocks = useRead({ of: warehouseId ?? 'all', read: () => readStocks(warehouseId) });
  const refresh = () => Promise.all([...Object.values(lists), stocks].map((read) => read.refresh()));

  return {
    lists,
    stocks,
    refresh,
    save: (kind: Kind, item: CatalogueItem) => lists[kind].change((rows) => sorted(withSaved(rows, item))),
    setArchived: (kind: Kind, { id }: CatalogueItem, isArchived: 0 | 1) =>
      lists[kind].change((rows) => rows.map((row) => (row.id === id ? { ...row, isArchived } : row))),
    remove: (kind: Kind, { id }: CatalogueItem) => lists[kind].change((rows) => rows.filter((row) => row.id !== id)),
  };
}

const useItems = (kind: Kind): Read<CatalogueItem[]> =>
  useRead({
    of: kind,
    async read() {
      const rows = readList<CatalogueItem>(`/${kind}`);
      platform.after(0, nameOrder);
      return sorted(await rows);
    },
  });

const sorted = (rows: readonly CatalogueItem[]): CatalogueItem[] => sortByName(rows, nameOf);

async function readStocks(warehouseId: string | null): Promise<StocksParArticle> {
  const rows = warehouseId
    ? await queryCollection<WarehouseStockRow>('warehouse_stock', { where: { warehouseId } })
    : await readList<WarehouseStockRow>('/warehouse_stock');
  return stocksEntrepotParArticle(rows, warehouseId);
}
