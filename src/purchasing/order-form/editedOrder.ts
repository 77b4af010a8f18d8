/** The order that a form edits, and whether it can still be changed. */
import { derniereLecture } from '../../kit/reads/derniereLecture';
import { nettoyerMessage } from '../../kit/reads/erreurLecture';
import { createScreenState, type ScreenState } from '../../kit/screenState';
import { messageOf } from '../../link/errors';
import { alreadyReceivedText } from '../orderState';
import { orderDisplayNumber, type PurchaseOrder } from '../purchaseOrder';
import { readStoredOrder } from '../storedOrder';

export interface EditedOrder {
  /** As it was read last; until then as the page had it. */
  order: PurchaseOrder;
  /** Only an order that is "ok" can be changed and saved. */
  etat: 'lecture' | 'ok' | 'supprime' | 'annule' | 'recu' | 'facture' | 'illisible';
  /** Why it could not be read; may be empty. */
  erreur: string;
}

export interface EditedOrderReads extends ScreenState<EditedOrder> {
  load(): Promise<void>;
  /** Whether another station has changed the order since it filled the form. */
  hasChanged(): Promise<boolean>;
  close(): void;
}

export function createEditedOrder(listed: PurchaseOrder, onRead: (order: PurchaseOrder) => void): EditedOrderReads {
  const state = createScreenState<EditedOrder>({ order: listed, etat: 'lecture', erreur: '' });
  const { read, change } = state;
  const reads = derniereLecture();

  async function load(): Promise<void> {
    const reading = reads.demarrer();
    change({ etat: 'lecture', erreur: '' });
    try {
      const order = await readStoredOrder(listed.id);
      if (!reads.estLaDerniere(reading)) return;
      // The form is filled first: it must not open with what the page had.
      if (order) onRead(order);
      change(order ? { order, etat: stateOf(order) } : { etat: 'supprime' });
    } catch (error) {
      if (reads.estLaDerniere(reading)) change({ etat: 'illisible', erreur: nettoyerMessage(messageOf(error)) });
    }
  }

  return {
    ...state,
    load,
    async hasChanged() {
      const now = await readStoredOrder(listed.id);
      return !now || versionOf(now) !== versionOf(read().order);
    },
    close: () => void reads.demarrer(),
  };
}

/** What was received must not come back as an order that is still to be received, and what was cancelled never comes. */
function stateOf({ settlementId, status }: PurchaseOrder): EditedOrder['etat'] {
  if (status === 'cancelled') return 'annule';
  if (status === 'received') return 'recu';
  return settlementId ? 'facture' : 'ok';
}

/** Orders from elsewhere may lack the time of their last change. */
const versionOf = ({ updatedAt, status, lines }: PurchaseOrder): string =>
  updatedAt ? String(updatedAt) : JSON.stringify([status, lines]);

/** Above the form, as long as the order cannot be changed. */
export function editedOrderNotice({ etat, order, erreur }: EditedOrder): string | null {
  switch (etat) {
    case 'supprime':
      return 'Ce bon est supprimé. Rien ne peut être enregistré.';
    case 'annule':
      return 'Ce bon de commande est annulé.';
    case 'recu':
      return alreadyReceivedText(order);
    case 'facture':
      return `Le bon ${orderDisplayNumber(order)} était déjà facturé : rien de plus n’a été écrit.`;
    case 'illisible':
      return unreadable(erreur);
    default:
      return null;
  }
}

/** At a press. */
export function editedOrderRefusal(stored: EditedOrder): string | null {
  switch (stored.etat) {
    case 'lecture':
      return 'Relecture du bon en cours : réessayez dans un instant. Rien n’a été enregistré.';
    case 'supprime':
      return `Le bon ${orderDisplayNumber(stored.order)} est supprimé. Rien n’a été enregistré.`;
    default:
      return editedOrderNotice(stored);
  }
}

const unreadable = (reason: string): string =>
  reason
    ? `Le bon n’a pas pu être relu (${reason}). Rien n’a été enregistré.`
    : 'Le bon n’a pas pu être relu. Rien n’a été enregistré.';
