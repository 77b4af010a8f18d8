/** "Créer le BC", from the press to what its user is told. */
import type { Client } from '../../client-records/clientRecord';
import type { Press } from '../../journal/useGuardedSend';
import { vibrate } from '../../kit/gestures';
import { apiRequest } from '../../link/apiRequest';
import type { ErreurApi } from '../../link/errors';
import type { Stop } from '../../link/platform';
import { signInNumber } from '../../link/session';
import { COLIS_SUPPRIME } from '../../products/sale-packages/salePackageStates';
import type { Cart } from '../cart';
import { controleReferences, recalculerConsigneEtFrais, relireAvantEnregistrement } from '../orderChecks';
import type { OrderEntry } from '../orderEntry';
import { orderFigures } from '../orderFigures';
import { buildOrder, orderNumber } from '../orderRecord';
import { SEND_TEXTS, sayFailure, sayFound, texteDejaEnregistre } from './orderSaveTexts';
import {
  empreinteBon,
  idBonEnAttente,
  oublierBonEnAttente,
  readPendingOrder,
  stockageBonEnAttente,
} from './pendingOrder';
import {
  enregistrerBonIdempotent,
  findEarlierOrder,
  lireBon,
  type OrderOutcome,
  verifierBonEnAttente,
} from './sendOrderOnce';

export interface OrderSave {
  /** Takes up the pending order of the user, and asks what became of it; the result ends the entry. */
  open(): Stop;
  /** Why nothing can be sent yet, or null. */
  refusal(): string | null;
  /** One press, for the guard of the sheet. */
  save(press: Press): Promise<void>;
  /** The order that a text names, if it can be opened. */
  orderIn(text: string | undefined): string | undefined;
}

interface SaveOptions {
  say: (text: string) => void;
  /** Called once for an order. */
  onSuccess: (orderId: string, clientName: string) => void;
}

/** The entries that are open, on whichever page. */
let openEntries = 0;
/** The recorded orders of which the user, or the page, was told. */
const told = new Set<string>();

export function createOrderSave(entry: OrderEntry, { say, onSuccess }: SaveOptions): OrderSave {
  const storage = stockageBonEnAttente();
  const signIn = signInNumber();
  /** The id for the next send. */
  let courant = '';
  /** An earlier entry has sent something under it: even an unchanged cart is asked after first. */
  let verifierMemeBon = false;
  let isSaveStarted = false;
  /** The last text that names an order. */
  let named: { text: string; orderId: string } | undefined;

  const naming = (text: string, orderId: string): string => {
    told.add(orderId);
    named = { text, orderId };
    return text;
  };

  function open(): Stop {
    let isOpen = true;
    openEntries++;
    courant = idBonEnAttente(storage);
    verifierMemeBon = readPendingOrder(storage)?.empreinte != null;
    if (verifierMemeBon) void checkEarlier(() => isOpen && !isSaveStarted);
    return () => {
      isOpen = false;
      openEntries--;
    };
  }

  async function checkEarlier(isWanted: () => boolean): Promise<void> {
    const earlier = await verifierBonEnAttente({ lireBon, storage, isWanted });
    if (earlier.etat === 'aucun' || earlier.etat === 'illisible') return;
    verifierMemeBon = false;
    if (earlier.etat === 'absent') return;
    courant = earlier.nouvelId;
    if (earlier.etat === 'enregistre') say(naming(sayFound(earlier), earlier.id));
  }

  function refusal(): string | null {
    const { client, cart } = entry.read();
    if (!client) return 'Veuillez sélectionner un client';
    if (cart.length === 0) return 'Ajoutez au moins un produit';
    return entry.catalogue.read().loading ? 'Chargement du catalogue en cours — patientez puis réessayez' : null;
  }

  async function save(press: Press): Promise<void> {
    isSaveStarted = true;
    try {
      await send(press);
    } catch (error) {
      if (press.isLatest() && press.isOpen()) vibrate(80);
      throw error;
    }
  }

  const figures = () => orderFigures(entry.catalogue.read(), { ...entry.read(), encours: null });

  /** Why the order would not land as its user sees it, if so. `fresh`: the records that the sheet has to show first. */
  async function findObstacle(client: Client, cart: Cart) {
    const { references, unreadable } = entry.catalogue.read();
    const { deposits, deliveryFee } = figures();
    const refusal = controleReferences(unreadable, cart, client);
    if (refusal) return { reason: refusal };
    try {
      const fresh = await relireAvantEnregistrement(client, cart);
      const shown = { client, cart, packagingLines: deposits, deliveryFee, ...references };
      const { message } = recalculerConsigneEtFrais({ ...shown, ...fresh });
      return message ? { reason: message, fresh } : undefined;
    } catch (error) {
      return { reason: (error as Error).message };
    }
  }

  async function send(press: Press): Promise<void> {
    const { client, cart } = entry.read();
    if (!client) return;
    const { deposits, deliveryFee, total } = figures();
    const empreinte = empreinteBon(client.id, cart);

    const obstacle = await findObstacle(client, cart);
    // Another press has taken over, or the sheet was closed: nothing may leave behind the user's back.
    if (!press.isLatest() || !press.isOpen()) return;
    const bon = { empreinte, clientId: client.id, total, courant, verifierMemeBon, lireBon, storage, press };
    // That nothing was recorded would be believed of an earlier send, too: it is asked about first.
    const earlier = obstacle && (await findEarlierOrder(bon));
    if (obstacle && !earlier) {
      if (obstacle.fresh) entry.take(obstacle.fresh);
      throw new Error(obstacle.reason);
    }

    const { warehouseId, newLineId } = entry;
    const enregistrer = (id: string) => {
      verifierMemeBon = false;
      courant = id;
      const order = buildOrder({ id, client, cart, deposits, deliveryFee, warehouseId, newLineId });
      return apiRequest('/_operations/delivery-order-save', { method: 'POST', body: { order, isNew: true } });
    };
    let outcome: OrderOutcome;
    try {
      outcome = earlier || (await enregistrerBonIdempotent({ ...bon, enregistrer }));
    } catch (error) {
      const failure = error as Partial<ErreurApi>;
      if (press.isOpen()) reactTo(failure);
      throw new Error(sayFailure(failure));
    }
    if (outcome.etat === 'enregistre') succeed(outcome.id, { client, empreinte, total }, press);
    else if (press.isLatest() && press.isOpen()) explain(outcome);
  }

  /** The server computer knows packages or prices that the sheet does not. */
  function reactTo({ code, status }: Partial<ErreurApi>): void {
    if (code === COLIS_SUPPRIME) void entry.catalogue.relireColisEtPrix(false);
    if (status === 403) entry.catalogue.distrustPrices();
  }

  /** The order is recorded, perhaps long after the time limit of its press. */
  function succeed(id: string, sent: { client: Client; empreinte: string; total: number }, press: Press): void {
    const { client, cart } = entry.read();
    const isOther = !client || empreinteBon(client.id, cart) !== sent.empreinte;
    // Somebody else finds it: the later press, for another cart or at other prices, or the entry that is open now.
    const isOvertaken = !press.isLatest() && (isOther || figures().total !== sent.total);
    if (press.isOpen() ? isOvertaken : openEntries > 0 || signInNumber() !== signIn) return;
    // For a sheet that was closed the pending order stays: the next entry tells its user.
    if (press.isOpen()) oublierBonEnAttente(storage);
    if (told.has(id)) return;
    if (press.isOpen() && isOther) {
      courant = idBonEnAttente(storage);
      const order = { numero: orderNumber(id), clientName: sent.client.name };
      throw new Error(naming(texteDejaEnregistre(order, false), id));
    }
    told.add(id);
    vibrate(50);
    onSuccess(id, sent.client.name);
  }

  function explain(outcome: Exclude<OrderOutcome, { etat: 'enregistre' }>): void {
    if (outcome.etat === 'abandonne') return;
    if ('nouvelId' in outcome) courant = outcome.nouvelId;
    if (outcome.etat !== 'deja-enregistre') throw new Error(SEND_TEXTS[outcome.etat]);
    verifierMemeBon = false;
    throw new Error(naming(texteDejaEnregistre(outcome, outcome.memeBon), outcome.id));
  }

  return { open, refusal, save, orderIn: (text) => (named?.text === text ? named?.orderId : undefined) };
}
