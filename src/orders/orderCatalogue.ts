import type { Client, DeliveryZone } from '../client-records/clientRecord';
import { nameOrder } from '../kit/lists/nameOrder';
import { derniereLecture } from '../kit/reads/derniereLecture';
import { texteErreurLecture, UNREADABLE_ANSWER } from '../kit/reads/erreurLecture';
import { listOf, recordPath } from '../kit/reads/reads';
import { isTrue } from '../kit/reads/recordValues';
import { createScreenState, type ScreenState } from '../kit/screenState';
import type { Warehouse } from '../kit/warehouses';
import { apiRequest } from '../link/apiRequest';
import { isMissing } from '../link/errors';
import { platform } from '../link/platform';
import type {
  Bottle,
  Crate,
  PackagingCategoryPrice,
  Product,
  ProductCategoryPrice,
  WarehouseStockRow,
} from '../products/productRecord';
import { type ProductStocks, productStocks } from '../products/stockEntrepot';
import { type ColisByProduct, chargerColisDeVente } from './colisDeVente';
import { type EtatTarifs, readTariffs } from './lines/lineTariffs';
import type { ReferencesIllisibles } from './orderChecks';
import { NO_PRICES, type PrixParCategorie, pricesByCategory } from './prices';
import { CHEMINS_REFERENCES, type References, reasonOfFailure, referencesById, UNEXPECTED_ANSWER } from './references';

/** All that an order is entered from, as it was read last. */
export interface Catalogue {
  loading: boolean;
  /** Why the customers or the articles could not be read. */
  error: string | null;
  clients: readonly Client[];
  products: readonly Product[];
  references: References;
  unreadable: ReferencesIllisibles;
  prices: PrixParCategorie;
  /** The server computer has refused an order with these prices: they are read again where they are needed next. */
  pricesStale: boolean;
  pricesReading: boolean;
  packagings: ColisByProduct;
  colis: ColisState;
  tarifs: EtatTarifs;
  stocks: ProductStocks;
  stockError: string | null;
}

/** How far the sales packages are read. A list that was read stays in use when a later read fails. */
export type ColisState =
  | { etat: 'lecture' }
  | { etat: 'ok'; luA: number; erreurRelecture: string | null }
  | { etat: 'erreur'; erreur: string };

export interface OrderCatalogue extends ScreenState<Catalogue> {
  /** Reads everything; then `onLoaded` is called, also when it failed. */
  chargerCatalogueBon(): Promise<void>;
  /** Reads packages and prices again, and the articles when asked. What is in the cart keeps its price. */
  relireColisEtPrix(withProducts: boolean): Promise<void>;
  /** Reads the tariffs that single lines can have. */
  chargerTarifsLigne(): Promise<void>;
  /** An order was refused for its prices or tariffs. */
  distrustPrices(): void;
  /** Answers that come later are dropped. */
  close(): void;
}

const UNREAD: Catalogue = {
  loading: true,
  error: null,
  clients: [],
  products: [],
  references: { bottles: new Map(), crates: new Map(), zones: new Map() },
  unreadable: {},
  prices: NO_PRICES,
  pricesStale: false,
  pricesReading: false,
  packagings: new Map(),
  colis: { etat: 'lecture' },
  tarifs: { etat: 'repos' },
  stocks: new Map(),
  stockError: null,
};

export function createOrderCatalogue(warehouseId: string | null, onLoaded: () => void): OrderCatalogue {
  const state = createScreenState(UNREAD);
  const { read, change } = state;
  const loads = derniereLecture();
  const colisReads = derniereLecture();
  const tariffReads = derniereLecture();

  /** A package read that has failed leaves an earlier list in use. */
  const withoutColis = (erreur: string): Partial<Catalogue> => {
    const { colis } = read();
    return { colis: colis.etat === 'ok' ? { ...colis, erreurRelecture: erreur } : { etat: 'erreur', erreur } };
  };
  const withColis = (packagings: ColisByProduct): Partial<Catalogue> => ({
    packagings,
    colis: { etat: 'ok', luA: platform.now(), erreurRelecture: null },
  });
  const colisChanges = (packagings: Outcome<ColisByProduct>): Partial<Catalogue> =>
    'value' in packagings ? withColis(packagings.value) : withoutColis(texteErreurLecture(packagings.error));

  async function chargerCatalogueBon(): Promise<void> {
    const load = loads.demarrer();
    const colisRead = colisReads.demarrer();
    tariffReads.demarrer();
    const { colis } = read();
    change({
      loading: true,
      error: null,
      unreadable: {},
      pricesReading: false,
      tarifs: { etat: 'repos' },
      colis: colis.etat === 'ok' ? colis : { etat: 'lecture' },
    });
    const readingColis = outcome(chargerColisDeVente(apiRequest));
    // The search needs it, and a slow phone takes a while to make it.
    nameOrder();
    try {
      const lists = await readLists();
      const packagings = await readingColis;
      if (!loads.estLaDerniere(load)) return;
      if (colisReads.estLaDerniere(colisRead)) change(colisChanges(packagings));
      change({ ...lists, loading: false, pricesStale: read().pricesStale && Boolean(lists.unreadable.pricing) });
    } catch (error) {
      if (!loads.estLaDerniere(load)) return;
      const reason = texteErreurLecture(error);
      change({
        loading: false,
        error: `Catalogue illisible : ${reason}. Vérifiez le réseau, puis appuyez sur « Recharger ».`,
      });
      void readingColis.then((packagings) => {
        if (colisReads.estLaDerniere(colisRead)) change(colisChanges(packagings));
      });
    }
    onLoaded();
  }

  async function relireColisEtPrix(withProducts: boolean): Promise<void> {
    const colisRead = colisReads.demarrer();
    const { colis } = read();
    change({ pricesReading: true, ...(colis.etat === 'erreur' && { colis: { etat: 'lecture' } }) });
    const [packagings, prices, products] = await Promise.all([
      outcome(chargerColisDeVente(apiRequest)),
      outcome(readPrices()),
      withProducts ? outcome(readList<Product>('/products')) : undefined,
    ]);
    if (!colisReads.estLaDerniere(colisRead)) return;
    change({ pricesReading: false });
    if ('error' in packagings) return change(colisChanges(packagings));

    if (products && 'value' in products) change({ products: products.value.filter(isSold) });
    if ('value' in prices) {
      const isWhole = !products || 'value' in products;
      change({ prices: prices.value, ...(isWhole && { pricesStale: false }), ...withColis(packagings.value) });
      return;
    }
    const reason = reasonOfFailure(prices.error);
    if (read().colis.etat === 'ok') {
      change(withoutColis(`liste des prix par catégorie illisible : ${reason}`));
    } else {
      change({ ...withColis(packagings.value), unreadable: { ...read().unreadable, pricing: reason } });
    }
  }

  async function chargerTarifsLigne(): Promise<void> {
    const tariffRead = tariffReads.demarrer();
    change({ tarifs: { etat: 'lecture' } });
    let tarifs: EtatTarifs;
    try {
      const [categories, warehouse] = await Promise.all([
        apiRequest('/pricing_categories?includeDeleted=true'),
        warehouseId ? readWarehouse(warehouseId) : null,
      ]);
      tarifs = readTariffs(categories, warehouseId, warehouse);
    } catch (error) {
      tarifs = { etat: 'erreur', erreur: texteErreurLecture(error) };
    }
    if (tariffReads.estLaDerniere(tariffRead)) change({ tarifs });
  }

  return {
    ...state,
    chargerCatalogueBon,
    relireColisEtPrix,
    chargerTarifsLigne,
    distrustPrices() {
      tariffReads.demarrer();
      change({ pricesStale: true, tarifs: { etat: 'repos' } });
    },
    close() {
      for (const reads of [loads, colisReads, tariffReads]) reads.demarrer();
    },
  };
}

// ---------- Reads ----------

/** The lists of a load. Customers and articles have to be readable; of the others the reason is kept. */
async function readLists() {
  const unreadable: ReferencesIllisibles = {};
  const orNone = async <T>(name: keyof ReferencesIllisibles, reading: Promise<T>, none: T): Promise<T> => {
    try {
      return await reading;
    } catch (error) {
      unreadable[name] ??= reasonOfFailure(error);
      return none;
    }
  };
  const map = <Row extends { id: string }>(name: keyof References) =>
    orNone(name, apiRequest(CHEMINS_REFERENCES[name]).then(referencesById<Row>), new Map<string, Row>());
  const prices = <Row extends object>(path: string) => orNone('pricing', readList<Row>(path), []);

  let stockError: string | null = null;
  const stock = readList<WarehouseStockRow>('/warehouse_stock', UNREADABLE_ANSWER).catch((error) => {
    stockError = texteErreurLecture(error);
    return [];
  });
  const [clients, products, bottles, crates, zones, productPrices, packagingPrices, stockRows] = await Promise.all([
    readList<Client>('/clients', UNREADABLE_ANSWER),
    readList<Product>('/products', UNREADABLE_ANSWER),
    map<Bottle>('bottles'),
    map<Crate>('crates'),
    map<DeliveryZone>('zones'),
    prices<ProductCategoryPrice>('/product_category_prices'),
    prices<PackagingCategoryPrice>('/packaging_category_prices'),
    stock,
  ]);
  return {
    clients: clients.filter(({ deletedAt }) => !deletedAt),
    products: products.filter(isSold),
    references: { bottles, crates, zones },
    unreadable,
    prices: pricesByCategory(productPrices, packagingPrices),
    stocks: productStocks(stockRows),
    stockError,
  };
}

async function readPrices(): Promise<PrixParCategorie> {
  const [products, packagings] = await Promise.all([
    readList<ProductCategoryPrice>('/product_category_prices'),
    readList<PackagingCategoryPrice>('/packaging_category_prices'),
  ]);
  return pricesByCategory(products, packagings);
}

/** The rows of a collection. An answer that is no list fails with `reason`. */
const readList = async <Row extends object>(path: string, reason = UNEXPECTED_ANSWER): Promise<readonly Row[]> =>
  listOf<Row>(await apiRequest(path), reason);

/** Null when the server computer does not know it. */
async function readWarehouse(id: string): Promise<Warehouse | null> {
  try {
    return await apiRequest<Warehouse>(recordPath('warehouses', id));
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

/** One whose price cannot be read would be given away. */
const isSold = ({ deletedAt, isArchived, salePrice }: Product): boolean =>
  !deletedAt && !isTrue(isArchived) && Number(salePrice ?? 0) >= 0;

type Outcome<T> = { value: T } | { error: unknown };

const outcome = <T>(reading: Promise<T>): Promise<Outcome<T>> =>
  reading.then(
    (value) => ({ value }),
    (error) => ({ error }),
  );
