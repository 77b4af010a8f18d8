import { sameJson } from '../journal/marker';
import { type SavedRecord, saveRecord } from '../journal/saveRecord';
import type { NewEntry } from '../journal/storeOnce';

/** What a sheet keeps of a record that it makes or corrects. */
export interface EditedEntry extends NewEntry {
  /** The fields that were changed. Each press sends them: an earlier one may have stored what was typed back since. */
  changed?: readonly string[];
}

interface EditedRecord extends SavedRecord {
  entry: EditedEntry;
  fields: Record<string, unknown>;
  /** The same as the sheet was filled with them. */
  opening: Record<string, unknown> | undefined;
}

/** As `saveRecord`, but nothing else of a stored record is written: a buyer may have set his price since it was read. */
export async function saveChanges({ opening, ...record }: EditedRecord): Promise<string> {
  const { id, entry, fields } = record;
  if (!id) {
    // The next press may find the record that this one has made, and must write over it what was typed back since.
    entry.changed = Object.keys(fields);
    return saveRecord(record);
  }
  const isChanged = (name: string) => entry.changed?.includes(name) || !sameJson(fields[name], opening?.[name]);
  entry.changed = Object.keys(fields).filter(isChanged);
  if (entry.changed.length === 0) return id;
  return saveRecord({ ...record, fields: Object.fromEntries(entry.changed.map((name) => [name, fields[name]])) });
}
