/** The lists from which a purchase order is entered, each as it was read last, or the reason why it could not be. */
import { derniereLecture } from '../../kit/reads/derniereLecture';
import { texteErreurLecture } from '../../kit/reads/erreurLecture';
import { listOf, readHealth } from '../../kit/reads/reads';
import { isTrue } from '../../kit/reads/recordValues';
import { createScreenState, type ScreenState } from '../../kit/screenState';
import type { Warehouse } from '../../kit/warehouses';
import { apiRequest } from '../../link/apiRequest';
import { reasonOfFailure, UNEXPECTED_ANSWER } from '../../orders/references';
import { type EtatRepriseAchats, etatRepriseAchats } from '../../products/colisAchatParDefaut';
import type {
  Bottle,
  Crate,
  Product,
  ProductSupplier,
  ProductWarehouse,
  SupplierPackaging,
  WarehouseStockRow,
} from '../../products/productRecord';
import { msgCasesIllisibles } from '../../products/purchaseTexts';
import type { ById } from './orderLines';
import type { UnreadableLists } from './purchaseChecks';
import type { DepositReferences } from './purchaseDeposits';
import { buildSupplierCatalog, type SupplierCatalog } from './supplierCatalogue';

export interface PurchaseReferences extends DepositReferences {
  /** The catalogue, or what deposits are worked out from, is being read. */
  loading: boolean;
  /** They were read, or failed to be, at least once. */
  isLoaded: boolean;
  unreadable: UnreadableLists;
  /** Those that can be ordered; `products` also has the others, which old lines name. */
  activeProducts: readonly Product[];
  /** What is opened for purchase in which warehouse; null while unknown. */
  switches: readonly ProductWarehouse[] | null;
  switchesError: string | null;
  /** The rules that the server computer applies. */
  rules: EtatRepriseAchats;
  /** Null while unknown. */
  warehouses: readonly Warehouse[] | null;
  warehousesError: string | null;
  stockRows: readonly WarehouseStockRow[] | null;
  stockError: string | null;
}

export interface ReferenceReads extends ScreenState<PurchaseReferences> {
  load(): void;
  /** Reads what the supplier sells again, and gives the catalogue that is shown from then on. */
  rereadCatalog(): Promise<SupplierCatalog>;
  /** The lists that were read for a save take the place of those on the screen. */
  take(fresh: FreshLists): void;
  /** Answers that come later are dropped. */
  close(): void;
}

/** Null where a list could not be read. */
export interface FreshLists {
  productList: readonly Product[];
  bottleList: readonly Bottle[] | null;
  crateList: readonly Crate[] | null;
}

/** `warehouses`: as the application knows them already. */
export function createPurchaseReferences(supplierId: string, warehouses: readonly Warehouse[]): ReferenceReads {
  const state = createScreenState<PurchaseReferences>({
    loading: true,
    isLoaded: false,
    unreadable: {},
    catalog: new Map(),
    products: new Map(),
    activeProducts: [],
    bottles: new Map(),
    crates: new Map(),
    switches: null,
    switchesError: null,
    rules: null,
    warehouses: warehouses.length > 0 ? warehouses : null,
    warehousesError: null,
    stockRows: null,
    stockError: null,
  });
  const { read, change } = state;
  const loads = derniereLecture();

  function load(): void {
    const load = loads.demarrer();
    const accept = (changes: Partial<PurchaseReferences>) => {
      if (loads.estLaDerniere(load)) change(changes);
    };
    const orReason = <T>(reading: Promise<T>, found: (value: T) => void, failed: (error: unknown) => void) =>
      void reading.then(found, failed);

    change({ loading: true, switchesError: null });
    orReason(
      readRows<ProductWarehouse>('/product_warehouses'),
      (switches) => accept({ switches }),
      (error) => accept({ switches: null, switchesError: msgCasesIllisibles(reasonOfFailure(error)) }),
    );
    orReason(
      readRows<Warehouse>('/warehouses'),
      (warehouses) => accept({ warehouses, warehousesError: null }),
      (error) => accept({ warehousesError: texteErreurLecture(error) }),
    );
    orReason(
      readRows<WarehouseStockRow>('/warehouse_stock'),
      (stockRows) => accept({ stockRows, stockError: null }),
      (error) => accept({ stockRows: null, stockError: texteErreurLecture(error) }),
    );
    void readHealth().then((health) => health && accept({ rules: etatRepriseAchats(health) }));
    void readCatalogue(supplierId).then((lists) => accept({ ...lists, loading: false, isLoaded: true }));
  }

  return {
    ...state,
    load,
    async rereadCatalog() {
      const [links, packagings] = await Promise.all([
        readList<ProductSupplier>('/product_suppliers'),
        readList<SupplierPackaging>('/supplier_packagings'),
      ]);
      const catalog = buildSupplierCatalog(supplierId, links, packagings);
      change({ catalog });
      return catalog;
    },
    take({ productList, bottleList, crateList }) {
      change({
        ...productsOf(productList),
        bottles: bottleList ? byId(bottleList) : read().bottles,
        crates: crateList ? byId(crateList) : read().crates,
      });
    },
    close: () => void loads.demarrer(),
  };
}

async function readCatalogue(supplierId: string) {
  const unreadable: UnreadableLists = {};
  const orNone = async <Row extends object>(name: keyof UnreadableLists, path: string): Promise<readonly Row[]> => {
    try {
      return await readList<Row>(path);
    } catch (error) {
      unreadable[name] ??= reasonOfFailure(error);
      return [];
    }
  };
  const [products, bottles, crates, links, packagings] = await Promise.all([
    orNone<Product>('products', '/products'),
    orNone<Bottle>('bottles', '/bottles'),
    orNone<Crate>('crates', '/crates'),
    orNone<ProductSupplier>('catalog', '/product_suppliers'),
    orNone<SupplierPackaging>('catalog', '/supplier_packagings'),
  ]);
  return {
    unreadable,
    ...productsOf(products),
    bottles: byId(bottles),
    crates: byId(crates),
    catalog: buildSupplierCatalog(supplierId, links, packagings),
  };
}

/** An answer that is no list fails. */
export const readList = async <Row extends object>(path: string): Promise<readonly Row[]> =>
  listOf<Row>(await apiRequest(path), UNEXPECTED_ANSWER);

/** The same, where no answer stands for no rows. */
export const readRows = async <Row extends object>(path: string): Promise<readonly Row[]> =>
  listOf<Row>((await apiRequest(path)) || [], UNEXPECTED_ANSWER);

export const byId = <Row extends { id: string }>(rows: readonly Row[]): ById<Row> =>
  new Map(rows.map((row) => [row.id, row]));

const productsOf = (products: readonly Product[]) => ({
  products: byId(products),
  activeProducts: products.filter(isOrderable),
});

export const isOrderable = ({ isArchived, deletedAt }: Product): boolean => !isTrue(isArchived) && !deletedAt;
