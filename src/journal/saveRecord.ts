import { recordPath } from '../kit/reads/reads';
import { apiRequest } from '../link/apiRequest';
import { platform } from '../link/platform';
import { type NewEntry, storeOnce } from './storeOnce';

export interface SavedRecord {
  collection: string;
  /** The stored record that changes; none for a new one. */
  id: string | undefined;
  /** What the sheet keeps of a new one. */
  entry: NewEntry;
  newId: () => string;
  /** Undefined ones are left out, so that the stored ones stay. */
  fields: object;
  /** What only a creation sets. */
  start?: object;
  /** All records of one save bear the same time. */
  now?: string;
}

/** Changes a stored record, or stores a new one at most once. Gives its id. */
export async function saveRecord(record: SavedRecord): Promise<string> {
  const { collection, id, entry, newId, fields, start, now = timeNow() } = record;
  const values = !id && entry.sends ? withNulls(fields) : fields;
  const storedId = id ?? (entry.isStored ? entry.id : undefined);
  if (storedId) {
    await apiRequest(recordPath(collection, storedId), { method: 'PATCH', body: { ...values, updatedAt: now } });
    return storedId;
  }
  await storeOnce(entry, newId, collection, { ...values, updatedAt: now }, { ...start, createdAt: now });
  entry.isStored = true;
  return entry.id!;
}

export const timeNow = (): string => new Date(platform.now()).toISOString();

/** An earlier send may have stored what was emptied since. */
const withNulls = (fields: object): object =>
  Object.fromEntries(Object.entries(fields).map(([field, value]) => [field, value ?? null]));
