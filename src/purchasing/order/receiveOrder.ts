import { hasLeft, lireEcriture, type MarqueEcriture, oublierEcriture, sameJson } from '../../journal/marker';
import { entryOf, MSG_VERIFICATION_IMPOSSIBLE, NothingSent } from '../../journal/record';
import { timeNow } from '../../journal/saveRecord';
import { sendVerified, WriteInDoubt } from '../../journal/sendVerified';
import type { Press } from '../../journal/useGuardedSend';
import { recordPath } from '../../kit/reads/reads';
import { apiRequest } from '../../link/apiRequest';
import { mayStillArrive } from '../../link/markerStorage';
import { platform } from '../../link/platform';
import { safely } from '../../link/safely';
import type { PurchaseOrder } from '../purchaseOrder';
import { readStoredOrder } from '../storedOrder';
import { type ReceptionAnswer, receivePurchaseOrder } from '../supplierWrites';
import { receivedLines } from './reception';

/** The marker's kind. There is one for each order. */
export const RECEPTION = 'reception-bc-fournisseur';

/** The same of a change of the order that may still arrive: it keeps the version on which that was made. */
export const ORDER_CHANGE = 'modifier-bc-fournisseur';

/** The server computer knows a reception's key for 10 minutes, and the next request may travel for 95 s. */
const KEY_LIFE_MS = 500_000;

const MSG_RECEPTION_IN_DOUBT =
  'La réponse s’est perdue en route : le bon a peut-être été réceptionné. Appuyez de nouveau sur « Confirmer la réception » sans changer d’entrepôt : le poste reconnaît cette réception (10 minutes) ; le stock n’est jamais compté deux fois.';
const MSG_ORDER_CHANGED = 'Le bon a changé : rien n’a été reçu. Vérifiez les quantités, puis appuyez de nouveau.';
const MSG_PARTLY_RECEIVED = 'Le serveur n’a pas reçu tout le bon (serveur ancien) : vérifiez-le avant de le facturer.';

interface Reception {
  /** As the sheet shows it. */
  order: PurchaseOrder;
  warehouseId: string;
  /** Reads the order into the sheet. Gives nothing when there is none any more, or it cannot be read. */
  read: () => Promise<PurchaseOrder | null>;
}

/**
 * Brings an order into the stock, once. Gives the server computer's answer; false when this press was given up, or the order
 * could not be read: the sheet then shows why.
 */
export async function receiveOrder(
  press: Pick<Press, 'isLatest' | 'isOpen'>,
  { order, warehouseId, read }: Reception,
): Promise<ReceptionAnswer | false> {
  const lines = receivedLines(order);
  const content: Content = { warehouseId, lines };
  const earlier = lireEcriture(RECEPTION, order.id);
  const mayArrive = isReceptionUnderWay(order.id);
  const isRepeat = earlier !== null && isRecognised(earlier, content);

  const current = await read();
  if (!current || !press.isLatest() || !press.isOpen()) return false;
  if (current.status === 'received') {
    return { receivedAt: current.receivedAt, blNumber: current.blNumber, dejaRecu: true };
  }
  // A change that arrives once the goods have come in would make the order say something else than the stock.
  const change = lireEcriture(ORDER_CHANGE, order.id);
  if (change && mayStillArrive(change.creeLe) && entryOf(change) === (current.updatedAt ?? undefined)) {
    throw new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
  }
  // The sheet may have stood open for long, without a link and a lock: its user has to see what comes in.
  const isChanged = !sameJson(current.lines, order.lines);
  if (mayArrive && (isChanged || !isRepeat)) throw new WriteInDoubt(MSG_RECEPTION_IN_DOUBT);
  if (isChanged) throw new Error(MSG_ORDER_CHANGED);

  let answer: ReceptionAnswer = {};
  try {
    await sendVerified(press, RECEPTION, order.id, {
      content,
      maxAgeMs: KEY_LIFE_MS,
      inDoubt: MSG_RECEPTION_IN_DOUBT,
      send: async (idempotencyKey) => {
        answer = (await receivePurchaseOrder(order.id, lines, warehouseId, { idempotencyKey })) ?? {};
      },
    });
    if (answer.fullyReceived === false) throw new Error(MSG_PARTLY_RECEIVED);
  } catch (error) {
    // Another phone may have received it, or the office deleted it.
    if (!(error instanceof WriteInDoubt)) void read();
    throw error;
  }
  // Whoever has pressed for another warehouse meanwhile must not receive the goods there too.
  if (!press.isLatest()) void read();
  if (!answer.receivedAt && !answer.dejaRecu) noteReceptionDate(order.id);
  return answer;
}

/** What the marker keeps of a reception. */
interface Content {
  warehouseId: string;
  lines: ReturnType<typeof receivedLines>;
}

/** Whether the server computer would take this press for the reception in doubt, and not for another one. */
function isRecognised(earlier: MarqueEcriture, content: Content): boolean {
  // A clock that was set back since tells no age either.
  const age = Math.abs(platform.now() - Date.parse(earlier.date));
  return age <= KEY_LIFE_MS && sameJson(contentOf(earlier), content);
}

/** One may still arrive, with what the order said when it left. */
export function isReceptionUnderWay(orderId: string): boolean {
  const marker = lireEcriture(RECEPTION, orderId);
  return marker !== null && hasLeft(marker) && mayStillArrive(marker.creeLe);
}

/** Where the goods may lie after a reception without an answer: the sheet proposes this warehouse again. */
export function warehouseInDoubt(orderId: string): string | undefined {
  const marker = lireEcriture(RECEPTION, orderId);
  return marker && hasLeft(marker) ? contentOf(marker)?.warehouseId : undefined;
}

/** There stands what `sendVerified` was given as `content`; nothing after an update of the phone. */
const contentOf = ({ extra }: MarqueEcriture): Content | undefined =>
  safely(() => JSON.parse(String(extra?.empreinte)));

/** The order as it stands now. That it is received settles a reception in doubt. */
export async function readForReception(orderId: string): Promise<PurchaseOrder | null> {
  const order = await readStoredOrder(orderId);
  if (order?.status === 'received') oublierEcriture(RECEPTION, orderId);
  return order;
}

/** Older server computers leave it to the phone. Nobody waits for it, and the goods are in without it. */
function noteReceptionDate(orderId: string): void {
  const body = { receivedAt: timeNow() };
  apiRequest(recordPath('purchase_orders', orderId), { method: 'PATCH', body }).catch(() => {});
}
