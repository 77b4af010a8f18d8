import { lireEcriture, majEcriture, newMarker, ONE, oublierEcriture, setAside } from '../../journal/marker';
import { entryOf, MSG_ETAT_SERVEUR_ILLISIBLE, MSG_VERIFICATION_IMPOSSIBLE, NothingSent } from '../../journal/record';
import { texteReponseTardive } from '../../journal/sentences';
import type { Press } from '../../journal/useGuardedSend';
import { createScreenState, type ScreenState } from '../../kit/screenState';
import { apiRequest } from '../../link/apiRequest';
import { ErreurApi, isDuplicateId } from '../../link/errors';
import { randomBelow } from '../../link/keys';
import { mayStillArrive } from '../../link/markerStorage';
import { platform } from '../../link/platform';
import { REGLE_ACHAT } from '../../products/colisAchatParDefaut';
import { isReceptionUnderWay, ORDER_CHANGE } from '../order/receiveOrder';
import { storedOrderFingerprint } from '../order-lines/orderLines';
import type { PurchaseOrder } from '../purchaseOrder';
import { readStoredOrder } from '../storedOrder';
import type { EditedOrderReads } from './editedOrder';

interface Sends {
  /** Outcomes still to come. They speak of the entry as it stands: nobody may change it meanwhile. */
  underWay: number;
  /** The entries that left without a clear answer, as fingerprints: one of them may be stored. */
  inDoubt: readonly { entry: string }[];
  /** The server computer has refused a second copy. */
  isDuplicate: boolean;
}

export interface OrderSends extends ScreenState<Sends> {
  /** Of a new order, however often it is sent: the server computer keeps one copy at most. */
  readonly newId: string;
  /** An order may be stored of which the user was not told, be it of this form or of an earlier one. */
  isInDoubt(): boolean;
  /**
   * Before a new order is sent: gives the one that an earlier form has sent to this supplier, if its user has to be told now that
   * it is recorded. Fails while nobody can tell. `isWanted` is asked once the server computer has answered.
   */
  takeEarlier(isWanted: () => boolean): Promise<PurchaseOrder | undefined>;
  /**
   * Gives the order as it was recorded. Where the user of `press` does not see it any more, the next form tells him.
   * `expectedUpdatedAt`: the version that an edit was made on.
   */
  send(
    order: PurchaseOrder,
    entry: string,
    press: Pick<Press, 'isOpen' | 'isLatest'>,
    expectedUpdatedAt?: string | null,
  ): Promise<PurchaseOrder>;
}

/** The marker's kind. There is one for each supplier: it keeps the id of a new order until its user knows the outcome. */
const NEW_ORDER = 'creer-bc-fournisseur';

const MSG_ALREADY_STORED =
  'Ce bon de commande est déjà enregistré (un envoi précédent, parti pendant la coupure, est arrivé au serveur) : rien n’a été enregistré en double. Fermez cette fenêtre et vérifiez la liste des bons de commande.';
const MSG_PERHAPS_RECEIVED = 'Ce bon est peut-être déjà reçu : rien n’a été enregistré. Fermez-le, puis rouvrez-le.';
const MSG_CHANGED_SINCE =
  'Ce bon a été modifié depuis son ouverture : rien n’a été enregistré. Fermez-le, puis rouvrez-le.';

/** The sends of one opening of the form. */
export function createOrderSends(supplierId: string, edited: EditedOrderReads | undefined): OrderSends {
  const isNew = edited === undefined;
  if (isNew) setAside(NEW_ORDER, supplierId);
  const newId = drawId();
  const state = createScreenState<Sends>({ underWay: 0, inDoubt: [], isDuplicate: false });
  const { read, change } = state;

  const earlierMarker = () => {
    const marker = isNew ? lireEcriture(NEW_ORDER, supplierId) : null;
    return entryOf(marker) === newId ? null : marker;
  };
  /** A form that was opened since may have gone on to another order. */
  const forget = (id: string) => {
    if (entryOf(lireEcriture(NEW_ORDER, supplierId)) === id) oublierEcriture(NEW_ORDER, supplierId);
  };

  async function takeEarlier(isWanted: () => boolean): Promise<PurchaseOrder | undefined> {
    const marker = earlierMarker();
    if (!marker) return undefined;
    const id = entryOf<string>(marker)!;
    // As of the question: its answer may travel longer than the order that it knows nothing about.
    const mayArrive = mayStillArrive(marker.creeLe);
    const order = await readStoredOrder(id).catch(() => undefined);
    if (!isWanted()) return undefined;
    if (order === undefined || (order === null && mayArrive)) throw new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
    forget(id);
    return order ?? undefined;
  }

  const send: OrderSends['send'] = async (order, entry, { isOpen, isLatest }, expectedUpdatedAt) => {
    const sent = { entry };
    const earlierMayArrive = mayStillArrive(lireEcriture(ORDER_CHANGE, order.id)?.creeLe ?? 0);
    change({ underWay: read().underWay + 1, inDoubt: [...read().inDoubt, sent] });
    try {
      if (isNew) keep(NEW_ORDER, supplierId, newId);
      // Otherwise other quantities would come into the stock than the order says.
      else if (isReceptionUnderWay(order.id)) throw new NothingSent(MSG_PERHAPS_RECEIVED);
      else if (!expectedUpdatedAt) await refuseChanged(edited);
      if (!isNew) keep(ORDER_CHANGE, order.id, expectedUpdatedAt);
      const body = { order, isNew, regleAchat: REGLE_ACHAT, ...(expectedUpdatedAt && { expectedUpdatedAt }) };
      const path = '/_operations/purchase-order-save';
      const answer = await apiRequest<{ number?: unknown } | null>(path, { method: 'POST', body });
      change({ inDoubt: [] });
      return { ...order, number: String(answer?.number ?? '') || order.number };
    } catch (error) {
      const { status = 0, peutEtreEnregistre } = error as Partial<ErreurApi>;
      // A 5xx does not tell what became of the order.
      if (!peutEtreEnregistre && status < 500) change({ inDoubt: read().inDoubt.filter((other) => other !== sent) });
      if (isNew && isDuplicateId(error, 'purchase_orders')) {
        change({ isDuplicate: true });
        // A later press hides what this one tells.
        if (isOpen() && isLatest()) forget(newId);
        throw new Error(MSG_ALREADY_STORED);
      }
      if (!isNew && status === 409 && read().inDoubt.length > 0) return await findEdit(order.id, entry, error);
      throw error;
    } finally {
      change({ underWay: read().underWay - 1 });
      if (isNew && isOpen() && read().inDoubt.length === 0) forget(newId);
      // What an earlier form has sent may still arrive.
      if (!isNew && !earlierMayArrive && read().inDoubt.length === 0) oublierEcriture(ORDER_CHANGE, order.id);
    }
  };

  /** The order has changed since it was opened: by an earlier send whose answer was lost, or elsewhere. */
  async function findEdit(id: string, entry: string, refusal: unknown): Promise<PurchaseOrder> {
    const stored = await readStoredOrder(id).catch(() => {
      throw new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
    });
    const held = stored && storedOrderFingerprint(stored);
    if (held === entry) {
      change({ inDoubt: [] });
      return stored!;
    }
    throw read().inDoubt.some((sent) => sent.entry === held) ? new Error(texteReponseTardive()) : refusal;
  }
  const isInDoubt = () => read().inDoubt.length > 0 || earlierMarker() !== null;
  return { ...state, newId, isInDoubt, takeEarlier, send };
}

/** Not known to be recorded, and it may yet arrive: such a marker outlives the application. */
function keep(type: string, id: string, contenu: unknown): void {
  const requests = { [ONE]: { state: 'absent' } } as const;
  majEcriture(type, id, { ...newMarker(), requests, extra: { contenu } });
}

/** Without a version the server computer refuses nothing: what was received since would be ordered again. */
async function refuseChanged(edited: EditedOrderReads): Promise<void> {
  const hasChanged = await edited.hasChanged().catch(() => {
    throw new NothingSent(MSG_ETAT_SERVEUR_ILLISIBLE);
  });
  if (hasChanged) throw new ErreurApi(409, MSG_CHANGED_SINCE);
}

const drawId = (): string => `PO${platform.now()}${randomBelow(1_000)}`;
