/** One order for one cart, however often it is sent and whatever becomes of the answers. */
import type { Press } from '../../journal/useGuardedSend';
import { sameAmount, toNumber } from '../../kit/cents';
import { recordPath } from '../../kit/reads/reads';
import { apiRequest } from '../../link/apiRequest';
import { isDuplicateId, isMissing } from '../../link/errors';
import { mayStillArrive } from '../../link/markerStorage';
import { type Order, orderNumber } from '../orderRecord';
import {
  type BonEnAttente,
  idBonEnAttente,
  lierEmpreinte,
  oublierBonEnAttente,
  type PendingOrderStorage,
  readPendingOrder,
} from './pendingOrder';

/** An order that was found, and the id that the next one takes. */
interface Found {
  id: string;
  numero: string;
  clientName: string;
  total: number;
  nouvelId: string;
}

interface Where {
  /** The order with this id, or null when there is none. Fails when nobody can tell. */
  lireBon: (id: string) => Promise<Order | null>;
  storage: PendingOrderStorage;
}

export async function lireBon(id: string): Promise<Order | null> {
  try {
    return await apiRequest<Order | null>(recordPath('orders', id));
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

// ---------- What became of an earlier send ----------

export type CheckedOrder =
  /** Nothing was sent, or the answer is no longer wanted. */
  | { etat: 'aucun' }
  | { etat: 'illisible'; id: string }
  | { etat: 'absent'; id: string }
  | { etat: 'supprime'; id: string; nouvelId: string }
  | ({ etat: 'enregistre' } & Found);

/** `isWanted` is asked once the server computer has answered: before that, nothing changes. */
export async function verifierBonEnAttente({
  lireBon,
  storage,
  isWanted,
}: Where & { isWanted: () => boolean }): Promise<CheckedOrder> {
  const sent = readPendingOrder(storage);
  if (!sent?.empreinte) return { etat: 'aucun' };
  const { id, empreinte } = sent;
  // As of the question: its answer may travel longer than the order that it knows nothing about.
  const mayArrive = isUnderWay(sent);
  let order: Order | null;
  try {
    order = await lireBon(id);
  } catch {
    return { etat: 'illisible', id };
  }
  const now = readPendingOrder(storage);
  if (now?.id !== id || now.empreinte !== empreinte || !isWanted()) return { etat: 'aucun' };
  if (order?.id !== id) return { etat: mayArrive ? 'illisible' : 'absent', id };
  if (order.deletedAt) return { etat: 'supprime', id, nouvelId: idAfter(id, storage) };
  return { etat: 'enregistre', ...found(order, storage) };
}

const found = ({ id, number, clientName, total }: Order, storage: PendingOrderStorage): Found => ({
  id,
  numero: number || orderNumber(id),
  clientName: clientName ?? '',
  total: toNumber(total),
  nouvelId: idAfter(id, storage),
});

/** The sends of this run of the application that are not answered yet, by the id of their order. */
const unanswered = new Map<string, number>();
const countUnanswered = (id: string, change: 1 | -1) => void unanswered.set(id, (unanswered.get(id) ?? 0) + change);

/** "There is no such order" then proves nothing. Of an earlier run of the application only the clock can tell. */
function isUnderWay({ id, creeLe = 0 }: BonEnAttente): boolean {
  const sends = unanswered.get(id);
  return sends === undefined ? mayStillArrive(creeLe) : sends > 0;
}

// ---------- The send ----------

export type OrderOutcome =
  | { etat: 'enregistre'; id: string }
  /** An earlier send had recorded it, and nothing was recorded now. `memeBon`: from the very same cart, at the same prices. */
  | ({ etat: 'deja-enregistre'; memeBon: boolean } & Found)
  | { etat: 'supprime' | 'numero-pris'; nouvelId: string }
  | { etat: 'verification-impossible' | 'doublon-non-verifie' }
  /** Another press has taken over, or the sheet was closed: whoever asks next is told. Nothing was recorded now. */
  | { etat: 'abandonne' };

export interface OrderToSend extends Where {
  empreinte: string;
  clientId: string;
  /** What it comes to now: a deposit may have been changed at the office since an earlier send of this cart. */
  total: number;
  /** The id that the entry holds for its next send. */
  courant: string;
  /** The cart may be the one that an earlier entry has sent: ask first, also when nothing was changed. */
  verifierMemeBon: boolean;
  /** Sends the order under this id. */
  enregistrer: (id: string) => Promise<unknown>;
  press: Pick<Press, 'isLatest' | 'isOpen'>;
}

const isWanted = ({ press }: Pick<OrderToSend, 'press'>) => press.isLatest() && press.isOpen();

/** What became of the order that was sent before this one; nothing when it has not arrived, or there is none. */
export async function findEarlierOrder(bon: Omit<OrderToSend, 'enregistrer'>) {
  const { empreinte, total, lireBon, storage } = bon;
  const stored = readPendingOrder(storage);
  const earlier = await verifierBonEnAttente({ lireBon, storage, isWanted: () => isWanted(bon) });
  if (!isWanted(bon)) return { etat: 'abandonne' } as const;
  switch (earlier.etat) {
    case 'illisible':
      return { etat: 'verification-impossible' } as const;
    case 'supprime':
      return earlier;
    case 'enregistre': {
      const memeBon = stored?.empreinte === empreinte && sameAmount(earlier.total, total);
      return { ...earlier, etat: 'deja-enregistre', memeBon } as const;
    }
  }
}

/** Refusals other than that of an id that exists pass through; the pending order then stays bound to the cart. */
export async function enregistrerBonIdempotent(bon: OrderToSend): Promise<OrderOutcome> {
  const { empreinte, clientId, total, verifierMemeBon, lireBon, storage, enregistrer } = bon;
  let { courant } = bon;
  const stored = readPendingOrder(storage);
  if (stored?.empreinte && (stored.empreinte !== empreinte || stored.id !== courant || verifierMemeBon)) {
    const earlier = await findEarlierOrder(bon);
    if (earlier?.etat === 'supprime') courant = earlier.nouvelId;
    else if (earlier) return earlier;
  }

  const id = lierEmpreinte(empreinte, courant, storage);
  countUnanswered(id, 1);
  try {
    await enregistrer(id);
  } catch (error) {
    if (!estCollisionIdBon(error)) throw error;
    const order = await lireBon(id).catch(() => null);
    if (order?.id !== id) return { etat: 'doublon-non-verifie' };
    if (order.clientId !== clientId) return { etat: 'numero-pris', nouvelId: idAfter(id, storage) };
    if (order.deletedAt) return { etat: 'supprime', nouvelId: idAfter(id, storage) };
    if (!sameAmount(toNumber(order.total), total)) {
      return isWanted(bon)
        ? { etat: 'deja-enregistre', memeBon: false, ...found(order, storage) }
        : { etat: 'abandonne' };
    }
  } finally {
    countUnanswered(id, -1);
  }
  // The pending order stays as long as its user has not been told.
  return { etat: 'enregistre', id };
}

/** Whether the server computer refused an order because it has one with the same id. */
export const estCollisionIdBon = (failure: unknown): boolean => isDuplicateId(failure, 'orders');

/** The order with this id is settled: the next one has an id of its own. */
function idAfter(id: string, storage: PendingOrderStorage): string {
  if (readPendingOrder(storage)?.id === id) oublierBonEnAttente(storage);
  return idBonEnAttente(storage);
}
