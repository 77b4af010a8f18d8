import { recordPath } from '../kit/reads';
import { apiRequest } from '../link/apiRequest';
import type { ErreurApi } from '../link/errors';

/** What a sheet keeps of an entry: the id under which it was sent, until the server computer has clearly refused it. */
export interface NewEntry {
  id?: string;
  /** How often it was sent under this id. */
  sends?: number;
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
    await apiRequest(`/${collection}`, { method: 'POST', body: { ...fields, ...start, id } });
  } catch (error) {
    const { status = 0, dejaEnregistre, peutEtreEnregistre } = error as Partial<ErreurApi>;
    // An earlier send has stored it. Only the latest knows its values.
    if (dejaEnregistre && send > 1 && isLatest()) {
      await apiRequest(recordPath(collection, id), { method: 'PATCH', body: fields });
      return;
    }
    // The only send was refused, or never left: the next attempt is a new record. A 5xx does not tell what became of it.
    if (send === 1 && isLatest() && !peutEtreEnregistre && status < 500)
      Object.assign(entry, { id: undefined, sends: 0 });
    throw error;
  }
}
