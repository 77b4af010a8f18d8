import type { Client } from '../client-records/clientRecord';
import { vibrate } from '../kit/gestures';
import { derniereLecture } from '../kit/reads/derniereLecture';
import { texteErreurLecture } from '../kit/reads/erreurLecture';
import { recordOf, recordPath } from '../kit/reads/reads';
import { createScreenState, type ScreenState } from '../kit/screenState';
import { apiRequest } from '../link/apiRequest';
import { platform, type Stop } from '../link/platform';
import type { Product, ProductPackaging } from '../products/productRecord';
import {
  addArticle,
  appliquerLigneModifiee,
  appliquerTarifClient,
  type Cart,
  cartForClient,
  type Pricing,
  setQuantity,
} from './cart';
import { colisPerime } from './colisDeVente';
import type { ChosenTariff } from './lines/lineTariffs';
import { createOrderCatalogue, type OrderCatalogue } from './orderCatalogue';
import { createLineIds, type LineIds } from './orderRecord';
import { type ClientEncours, lireEncoursClient } from './outstanding';
import type { References } from './references';

/** What is entered; it ends with the sheet. */
export interface Entered {
  client: Client | null;
  /** The goods, in the order in which they were added. */
  cart: Cart;
  encours: EncoursState;
  /** How many lines have lost their own tariff to another customer, in words. */
  tariffNotice: string | null;
}

/** What the chosen customer owes. */
type EncoursState = { etat: 'lecture' } | { etat: 'ok'; data: ClientEncours } | { etat: 'erreur'; erreur: string };

export interface OrderEntry extends ScreenState<Entered> {
  readonly catalogue: OrderCatalogue;
  readonly warehouseId: string | null;
  readonly newLineId: LineIds;
  /** Starts reading; the result ends it. */
  open(): Stop;
  /** Reads the catalogue again, and prices the cart with it. */
  reload(): void;
  pricing(): Pricing;
  choisirClient(client: Client): void;
  readEncours(): void;
  add(product: Product, quantity: number, packaging: ProductPackaging | null): void;
  /** 0 removes the line. */
  setQuantity(lineId: string | undefined, quantity: number): void;
  removeLine(lineId: string | undefined): void;
  dismissTariffNotice(): void;
  /** What the sheet of a line gives back: an absent package or tariff is unchanged, null is the single unit. */
  editLine(
    lineId: string | undefined,
    quantity: number,
    packaging: ProductPackaging | null | undefined,
    tariff: ChosenTariff | undefined,
  ): void;
  /** Before articles are chosen: packages that are missing or old, and prices that were refused, are read again. */
  refreshForSearch(): void;
  /** The same before a user who may choose the tariff of a line opens one. */
  refreshForLine(): void;
  /** The records that were read for a send take the place of those of the sheet. */
  take(fresh: { client: Client } & Partial<References>): void;
}

export interface EntryOptions {
  warehouseId: string | null;
  /** The customer on whose page the order is taken. */
  initialClientId?: string;
  /** Shows a text above the main button, or none. */
  say: (text?: string) => void;
}

/** One order being entered, from the opening of its sheet to its end. */
export function createOrderEntry({ warehouseId, initialClientId, say }: EntryOptions): OrderEntry {
  const state = createScreenState<Entered>({
    client: null,
    cart: [],
    tariffNotice: null,
    encours: { etat: 'lecture' },
  });
  const { read, change } = state;
  const catalogue = createOrderCatalogue(warehouseId, onCatalogue);
  const newLineId = createLineIds();
  const encoursReads = derniereLecture();
  const presetReads = derniereLecture();

  const pricing = (): Pricing => {
    const { prices, packagings, products } = catalogue.read();
    return { categoryId: read().client?.pricingCategoryId, prices, packagings, products };
  };

  function setClient(client: Client): void {
    const isOther = client.id !== read().client?.id;
    change({ client });
    if (isOther) void readEncours();
  }

  async function readEncours(): Promise<void> {
    const { client } = read();
    if (!client) return;
    const reading = encoursReads.demarrer();
    change({ encours: { etat: 'lecture' } });
    let encours: EncoursState;
    try {
      encours = { etat: 'ok', data: await lireEncoursClient(client.id) };
    } catch (error) {
      encours = { etat: 'erreur', erreur: texteErreurLecture(error) };
    }
    if (encoursReads.estLaDerniere(reading)) change({ encours });
  }

  /** The catalogue was read, or could not be. */
  function onCatalogue(): void {
    const { client, cart } = read();
    const { error, clients } = catalogue.read();
    if (!client) return void presetClient();
    if (error) return;
    setClient(clients.find(({ id }) => id === client.id) ?? client);
    const { categoryId, prices, packagings, products } = pricing();
    change({
      cart: cart.map((line) => appliquerTarifClient(line, categoryId, prices, packagings, products, 'garder')),
    });
  }

  async function presetClient(): Promise<void> {
    const { error, clients } = catalogue.read();
    if (!initialClientId || (clients.length === 0 && !error)) return;
    const known = clients.find(({ id }) => id === initialClientId);
    if (known) return setClient(known);
    const reading = presetReads.demarrer();
    const isWanted = () => presetReads.estLaDerniere(reading) && !read().client;
    try {
      const client = recordOf<Client>(await apiRequest(recordPath('clients', initialClientId)));
      if (isWanted()) setClient(client);
    } catch (error) {
      if (isWanted()) say(`Client illisible : ${texteErreurLecture(error)}. Choisissez-le dans la liste.`);
    }
  }

  const load = () => {
    presetReads.demarrer();
    void catalogue.chargerCatalogueBon();
  };

  /** Whether the sales packages are missing, or were read too long ago. */
  const isColisOld = () => {
    const { colis } = catalogue.read();
    return colis.etat === 'erreur' || (colis.etat === 'ok' && colisPerime(colis.luA, platform.now()));
  };

  return {
    ...state,
    catalogue,
    warehouseId,
    newLineId,
    pricing,
    open() {
      load();
      return () => {
        catalogue.close();
        encoursReads.demarrer();
        presetReads.demarrer();
      };
    },
    reload() {
      say();
      load();
    },
    readEncours: () => void readEncours(),

    choisirClient(client) {
      const isSame = client.id === read().client?.id;
      setClient(client);
      vibrate(8);
      const { cart, message } = cartForClient(read().cart, pricing(), isSame);
      change({ cart, tariffNotice: message });
    },
    add(product, quantity, packaging) {
      change({
        cart: addArticle(read().cart, { product, quantity, packaging, warehouseId }, pricing(), () => newLineId('L')),
      });
      vibrate(15);
    },
    setQuantity: (lineId, quantity) => change({ cart: setQuantity(read().cart, lineId, quantity) }),
    removeLine: (lineId) => change({ cart: setQuantity(read().cart, lineId, 0) }),
    dismissTariffNotice: () => change({ tariffNotice: null }),
    editLine(lineId, quantity, packaging, tariff) {
      const edited = appliquerLigneModifiee(read().cart, lineId, quantity, packaging, tariff, pricing());
      if (edited.message) say(edited.message);
      if (edited.isRepriced) vibrate(15);
      change({ cart: edited.cart });
    },

    refreshForSearch() {
      const { pricesStale } = catalogue.read();
      if (isColisOld()) void catalogue.relireColisEtPrix(false);
      else if (pricesStale) void catalogue.relireColisEtPrix(true);
    },
    refreshForLine() {
      const { tarifs, colis, pricesStale } = catalogue.read();
      if (tarifs.etat === 'erreur') void catalogue.chargerTarifsLigne();
      if (isColisOld() || (colis.etat === 'ok' && pricesStale)) void catalogue.relireColisEtPrix(pricesStale);
    },
    take({ client, ...references }) {
      catalogue.change({ references: { ...catalogue.read().references, ...references } });
      // Another one may have been chosen while the send was reading.
      if (client.id === read().client?.id) setClient(client);
    },
  };
}
