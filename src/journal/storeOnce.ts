import { recordPath } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';
import type { ErreurApi } from '../link/errors';
import { MSG_VERIFICATION_IMPOSSIBLE, NothingSent } from './record';
import { isTurnedAway } from './sendRequest';

/** What a sheet keeps of an entry: the id under which it was sent, until the server computer has clearly refused it. */
export interface NewEntry {
  id?: string;
  /** How often it was sent under this id. */
  sends?: number;
  /** The server computer has it: from then on it is changed, not made. */
  isStored?: boolean;
}

/**
 * Stores a new record at most once, however often its button is pressed, in a collection that takes no repeat key. `start`
 * holds what only a creation sets.
 */
export async function storeOnce(
  entry: NewEntry,
  newId: () => string,
  collection: string,
  fields: object,
  start: object = {},
): Promise<void> {
  entry.id ??= newId();
  const { id } = entry;
  entry.sends = (entry.sends ?? 0) + 1;
  const send = entry.sends;
  const isLatest = () => entry.id === id && entry.sends === send;
  try {
    await apiRequest(`/${collection}`, { method: 'POST', body: { ...fields, ...start, id } }).catch((error) => {
      // An earlier send has stored it. Only the latest knows its values.
      if (!error.dejaEnregistre || send === 1 || !isLatest()) throw error;
      return apiRequest(recordPath(collection, id), { method: 'PATCH', body: fields });
    });
  } catch (error) {
    const failure = error as Partial<ErreurApi>;
    const { status = 0, peutEtreEnregistre } = failure;
    if (send > 1 && isTurnedAway(failure)) throw new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
    // The only send was refused, or never left: the next attempt is a new record. A 5xx does not tell what became of it.
    if (send === 1 && isLatest() && !peutEtreEnregistre && status < 500)
      Object.assign(entry, { id: undefined, sends: 0 });
    throw error;
  }
}
