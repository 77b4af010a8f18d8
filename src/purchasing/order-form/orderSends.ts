import { lireEcriture, majEcriture, newMarker, ONE, oublierEcriture, setAside } from '../../journal/marker';
import { entryOf, MSG_ETAT_SERVEUR_ILLISIBLE, MSG_VERIFICATION_IMPOSSIBLE, NothingSent } from '../../journal/record';
import { texteReponseTardive } from '../../journal/sentences';
import { createScreenState, type ScreenState } from '../../kit/screenState';
import { apiRequest } from '../../link/apiRequest';
import { ErreurApi, isDuplicateId } from '../../link/errors';
import { mayStillArrive } from '../../link/markers';
import { platform } from '../../link/platform';
import { REGLE_ACHAT } from '../../products/colisAchatParDefaut';
import { randomBelow } from '../../products/productRecord';
import { isReceptionUnderWay } from '../order/receiveOrder';
import { storedOrderFingerprint } from '../order-lines/orderLines';
import type { PurchaseOrder } from '../purchaseOrder';
import { readStoredOrder } from '../storedOrder';
import type { EditedOrderReads } from './editedOrder';

interface Sends {
  /** Outcomes still to come. They speak of the entry as it stands: nobody may change it meanwhile. */
  underWay: number;
  /** The entries that left without a clear answer, as fingerprints: one of them may be stored. */
  inDoubt: readonly { entry?: string }[];
  /** The server computer has refused a second copy. */
  isDuplicate: boolean;
}

export interface OrderSends extends ScreenState<Sends> {
  /** Of a new order. */
  newId(): string;
  /**
   * An order that an earlier form has sent to this supplier, and whose user was never told that it is recorded. He has to be
   * told now: the next one gets an id of its own. `isWanted` is asked once the server computer has answered.
   */
  takeEarlier(isWanted: () => boolean): Promise<PurchaseOrder | undefined>;
  /** Gives the order as it was recorded. `expectedUpdatedAt`: the version that an edit was made on. */
  send(order: PurchaseOrder, entry: string, expectedUpdatedAt?: string | null): Promise<PurchaseOrder>;
}

/** The marker's kind. There is one for each supplier: it keeps the id of a new order until its user knows the outcome. */
const NEW_ORDER = 'creer-bc-fournisseur';

const MSG_ALREADY_STORED =
  'Ce bon de commande est déjà enregistré (un envoi précédent, parti pendant la coupure, est arrivé au serveur) : rien n’a été enregistré en double. Fermez cette fenêtre et vérifiez la liste des bons de commande.';
const MSG_PERHAPS_RECEIVED = 'Ce bon est peut-être déjà reçu : rien n’a été enregistré. Fermez-le, puis rouvrez-le.';
const MSG_CHANGED_SINCE =
  'Ce bon a été modifié depuis son ouverture : rien n’a été enregistré. Fermez-le, puis rouvrez-le.';

/**
 * The sends of one opening of the form. All of a new order carry one id, so that the server computer keeps one copy at most,
 * also where the phone has ended the application before the answer and the order is entered anew.
 */
export function createOrderSends(supplierId: string, edited: EditedOrderReads | undefined): OrderSends {
  const isNew = edited === undefined;
  if (isNew) setAside(NEW_ORDER, supplierId);
  let earlier = isNew ? lireEcriture(NEW_ORDER, supplierId) : null;
  let newId = entryOf<string>(earlier) ?? drawId();
  const state = createScreenState<Sends>({ underWay: 0, inDoubt: earlier ? [{}] : [], isDuplicate: false });
  const { read, change } = state;

  const keepId = (entry: string) => {
    // Under one id the server computer keeps only one of two orders.
    if (earlier && mayStillArrive(earlier.creeLe) && earlier.extra?.saisie !== entry)
      throw new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
    earlier = null;
    // Not known to be recorded, and it may yet arrive: such a marker outlives the application.
    majEcriture(NEW_ORDER, supplierId, {
      ...newMarker(),
      requests: { [ONE]: { state: 'absent' } },
      extra: { contenu: newId, saisie: entry },
    });
  };
  /** A form that was opened since may have gone on to another id. */
  const forgetId = (id: string) => {
    if (entryOf(lireEcriture(NEW_ORDER, supplierId)) === id) oublierEcriture(NEW_ORDER, supplierId);
  };

  async function takeEarlier(isWanted: () => boolean): Promise<PurchaseOrder | undefined> {
    const asked = earlier;
    if (!asked) return undefined;
    // The form that has sent it may have told of it since.
    const isTold = entryOf(lireEcriture(NEW_ORDER, supplierId)) !== newId;
    // As of the question: its answer may travel longer than the order that it knows nothing about.
    const mayArrive = mayStillArrive(asked.creeLe);
    const order = isTold ? null : await readStoredOrder(newId).catch(() => undefined);
    const isSettled = isTold || order || (order === null && !mayArrive);
    if (!isSettled || earlier !== asked || !isWanted()) return undefined;
    earlier = null;
    forgetId(newId);
    newId = drawId();
    change({ inDoubt: [] });
    return order ?? undefined;
  }

  async function send(order: PurchaseOrder, entry: string, expectedUpdatedAt?: string | null): Promise<PurchaseOrder> {
    const sent = { entry };
    const wasInDoubt = read().inDoubt.length > 0;
    change({ underWay: read().underWay + 1, inDoubt: [...read().inDoubt, sent] });
    try {
      if (isNew) keepId(entry);
      // Otherwise other quantities would come into the stock than the order says.
      else if (isReceptionUnderWay(order.id)) throw new NothingSent(MSG_PERHAPS_RECEIVED);
      else if (!expectedUpdatedAt) await refuseChanged(edited);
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
        const kept = lireEcriture(NEW_ORDER, supplierId);
        const isOfEarlierForm = read().inDoubt.some((other) => other.entry === undefined);
        const stored = kept && isOfEarlierForm && (await readStoredOrder(order.id).catch(() => null));
        if (kept && isOfEarlierForm && !(stored && storedOrderFingerprint(stored) === entry)) {
          // That form has sent another order: the next press tells of it, and takes an id of its own. It has arrived by now.
          earlier = { ...kept, creeLe: 0 };
          throw new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
        }
        change({ isDuplicate: true });
        throw new Error(MSG_ALREADY_STORED);
      }
      if (wasInDoubt && !isNew && status === 409) return await findEdit(order.id, entry, error);
      throw error;
    } finally {
      change({ underWay: read().underWay - 1 });
      if (isNew && (read().inDoubt.length === 0 || read().isDuplicate)) forgetId(order.id);
    }
  }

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
  return { ...state, newId: () => newId, takeEarlier, send };
}

/** Without a version the server computer refuses nothing: what was received since would be ordered again. */
async function refuseChanged(edited: EditedOrderReads): Promise<void> {
  const hasChanged = await edited.hasChanged().catch(() => {
    throw new NothingSent(MSG_ETAT_SERVEUR_ILLISIBLE);
  });
  if (hasChanged) throw new ErreurApi(409, MSG_CHANGED_SINCE);
}

const drawId = (): string => `PO${platform.now()}${randomBelow(1_000)}`;
