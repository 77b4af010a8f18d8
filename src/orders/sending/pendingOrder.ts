/**
 * The pending order: an order keeps one id from its first entry to the server computer's answer, so that a second send
 * meets the first one there instead of making a second order. A fingerprint tells which cart left under the id.
 */
import {
  DUREE_MARQUE_ECRITURE,
  effacerMarqueEcriture,
  lireMarqueEcriture,
  PENDING_ORDER_PREFIX,
  poserMarqueEcriture,
} from '../../link/markerStorage';
import { platform } from '../../link/platform';
import { currentUser } from '../../link/session';
import type { DocumentLine } from '../orderRecord';

export interface BonEnAttente {
  id: string;
  /** Null as long as nothing was sent under the id. */
  empreinte: string | null;
  /** When it was made or last sent, in ms. */
  creeLe?: number;
}

/** Where the pending order of one user is kept. It never fails. */
export interface PendingOrderStorage {
  read(): string | null;
  /** `lasts`: the text outlives the application, as phones end it in the background. */
  write(text: string, lasts: boolean): void;
  remove(): void;
}

/** The storage of the write markers, which also serves while the phone refuses its own. */
export function stockageBonEnAttente(): PendingOrderStorage {
  const userId = currentUser()?.id;
  const key = userId ? `${PENDING_ORDER_PREFIX}.${userId}` : PENDING_ORDER_PREFIX;
  return {
    read: () => lireMarqueEcriture(key),
    write: (text, lasts) => poserMarqueEcriture(key, text, lasts),
    remove: () => effacerMarqueEcriture(key),
  };
}

/** What a cart orders, whoever typed it in what order. Prices and deposits are not part of it. */
export function empreinteBon(clientId: string, cart: readonly DocumentLine[]): string {
  const items = cart
    .filter(({ type }) => type !== 'packaging')
    .map((line) => {
      const { productId, packagingId, quantity, linePricingCategoryId: tariff } = line;
      return `${productId ?? ''}|${packagingId ?? ''}|${quantity}${tariff ? `|T:${tariff}` : ''}`;
    });
  return `${clientId}#${items.sort().join(';')}`;
}

export function readPendingOrder(storage: PendingOrderStorage): BonEnAttente | null {
  try {
    const stored: Partial<Record<keyof BonEnAttente, unknown>> | null = JSON.parse(storage.read() ?? 'null');
    if (typeof stored?.id !== 'string' || !stored.id) return null;
    const creeLe = typeof stored.creeLe === 'number' ? stored.creeLe : undefined;
    const isOfEarlierRun = !known.has(stored.id);
    if (isOfEarlierRun && creeLe && platform.now() - creeLe > DUREE_MARQUE_ECRITURE) return null;
    known.add(stored.id);
    return { id: stored.id, empreinte: typeof stored.empreinte === 'string' ? stored.empreinte : null, creeLe };
  } catch {
    return null;
  }
}

/** The id of the pending order; a new one when there is none. */
export const idBonEnAttente = (storage: PendingOrderStorage): string =>
  readPendingOrder(storage)?.id ?? keep(storage, newId(), null);

/** Binds the cart to the id under which it is sent now, and gives that id: a new one for a cart that was changed. */
export function lierEmpreinte(fingerprint: string, currentId: string, storage: PendingOrderStorage): string {
  const stored = readPendingOrder(storage);
  const isFree = stored
    ? stored.id === currentId && (stored.empreinte === null || stored.empreinte === fingerprint)
    : currentId !== '';
  return keep(storage, isFree ? currentId : newId(), fingerprint);
}

export const oublierBonEnAttente = (storage: PendingOrderStorage): void => storage.remove();

function keep(storage: PendingOrderStorage, id: string, empreinte: string | null): string {
  const pending: BonEnAttente = { id, empreinte, creeLe: platform.now() };
  storage.write(JSON.stringify(pending), empreinte !== null);
  return id;
}

/** The ids that this run of the application has met. */
const known = new Set<string>();

/** The time in ms; later where an id has it already, or two carts would share that id. */
function newId(): string {
  let time = platform.now();
  while (known.has(`DO${time}`)) time++;
  known.add(`DO${time}`);
  return `DO${time}`;
}
