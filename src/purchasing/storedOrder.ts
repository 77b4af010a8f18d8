/** The order that a form edits, as the server computer has it now. */
import { derniereLecture } from '../kit/reads/derniereLecture';
import { recordPath } from '../kit/reads/reads';
import { createScreenState, type ScreenState } from '../kit/screenState';
import { apiRequest } from '../link/apiRequest';
import { isMissing, messageOf } from '../link/errors';
import { orderDisplayNumber, type PurchaseOrder, readPurchaseOrder } from './purchaseOrder';

export interface StoredOrder {
  /** As it was read last; until then as the page had it. */
  order: PurchaseOrder;
  /** Only an order that is "ok" can be changed and saved. */
  etat: 'lecture' | 'ok' | 'supprime' | 'recu' | 'facture' | 'illisible';
  /** Why it could not be read; may be empty. */
  erreur: string;
}

export interface StoredOrderReads extends ScreenState<StoredOrder> {
  /** `onRead` gets an order that can be changed. */
  load(): Promise<void>;
  /** Whether another station has changed the order since it filled the form. */
  hasChanged(): Promise<boolean>;
  close(): void;
}

export function createStoredOrder(listed: PurchaseOrder, onRead: (order: PurchaseOrder) => void): StoredOrderReads {
  const state = createScreenState<StoredOrder>({ order: listed, etat: 'lecture', erreur: '' });
  const { read, change } = state;
  const reads = derniereLecture();

  async function load(): Promise<void> {
    const reading = reads.demarrer();
    change({ etat: 'lecture', erreur: '' });
    const found = await readStored(listed.id);
    if (!reads.estLaDerniere(reading)) return;
    // The form is filled first: it must not open with what the page had.
    if (found.etat === 'ok' && found.order) onRead(found.order);
    change(found);
  }

  return {
    ...state,
    load,
    async hasChanged() {
      const { order } = read();
      const { order: now, etat } = await readStored(listed.id);
      if (etat === 'illisible') throw new Error('The order could not be read again');
      return !now || versionOf(now) !== versionOf(order);
    },
    close: () => void reads.demarrer(),
  };
}

async function readStored(id: string): Promise<Partial<StoredOrder> & Pick<StoredOrder, 'etat'>> {
  try {
    const answer = await apiRequest<unknown>(recordPath('purchase_orders', id));
    if (!answer) return { etat: 'supprime' };
    const order = readPurchaseOrder(answer);
    return { order, etat: stateOf(order) };
  } catch (error) {
    return isMissing(error) ? { etat: 'supprime' } : { etat: 'illisible', erreur: messageOf(error) };
  }
}

/** What was received must not come back as an order that is still to be received. */
function stateOf({ deletedAt, settlementId, status }: PurchaseOrder): StoredOrder['etat'] {
  if (deletedAt) return 'supprime';
  if (status === 'received') return 'recu';
  return settlementId ? 'facture' : 'ok';
}

const versionOf = ({ updatedAt }: PurchaseOrder): string => String(updatedAt ?? '');

/** Above the form, as long as the order cannot be changed. */
export function storedOrderNotice({ etat, order, erreur }: StoredOrder): string | null {
  switch (etat) {
    case 'supprime':
      return 'Ce bon est supprimé. Rien ne peut être enregistré.';
    case 'recu':
      return `Ce bon a déjà été reçu (${order.blNumber}) : rien de plus n’entre en stock.`;
    case 'facture':
      return `Le bon ${orderDisplayNumber(order)} était déjà facturé : rien de plus n’a été écrit.`;
    case 'illisible':
      return unreadable(erreur);
    default:
      return null;
  }
}

/** At a press. */
export function storedOrderRefusal(stored: StoredOrder): string | null {
  switch (stored.etat) {
    case 'lecture':
      return 'Relecture du bon en cours : réessayez dans un instant. Rien n’a été enregistré.';
    case 'supprime':
      return `Le bon ${orderDisplayNumber(stored.order)} est supprimé. Rien n’a été enregistré.`;
    default:
      return storedOrderNotice(stored);
  }
}

const unreadable = (reason: string): string =>
  reason
    ? `Le bon n’a pas pu être relu (${reason}). Rien n’a été enregistré.`
    : 'Le bon n’a pas pu être relu. Rien n’a été enregistré.';
