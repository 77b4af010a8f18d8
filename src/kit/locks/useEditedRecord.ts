import { useCallback } from 'react';
import { apiRequest } from '../../link/apiRequest';
import { isOwnChange } from '../../link/ownChanges';
import { recordOf, recordPath } from '../reads/reads';
import { useRead } from '../reads/useRead';
import { useLatest } from '../useLatest';
import type { Reread } from './locks';

interface StoredRecord {
  id: string | number;
  updatedAt?: unknown;
}

export interface EditedRecord<T> {
  /** What the form fills its entries from; nothing for a new record, and while it is being read. */
  record: T | undefined;
  /** The form has to wait: what would be typed now could not be kept. */
  reading: boolean;
  /** For the `DocumentLockBlocker` around the form. */
  relire: Reread;
}

/**
 * The record of an edit form, read again when the form opens: a save sends every field, and the row that the page read
 * hours ago would bring the old prices back. The page's copy serves when that read fails.
 * Most forms stand in a `RecordEditor`, which also holds the record's lock.
 */
export function useEditedRecord<T extends StoredRecord>(collection: string, copy: T | undefined): EditedRecord<T> {
  const path = copy ? recordPath(collection, copy.id) : '';
  const { data, error, refresh } = useRead({ of: path, read: async () => recordOf<T>(await apiRequest(path)) });
  const record = data ?? (error === null ? undefined : copy);
  const shown = useLatest(record);
  return {
    record,
    reading: path !== '' && record === undefined,
    relire: useCallback(async () => {
      const before = shown.current;
      const after = await refresh();
      if (!after) throw new Error('The record could not be read again');
      const isSame = before === undefined || versionOf(before) === versionOf(after);
      return !isSame && !isOwnChange(path, after.updatedAt);
    }, [refresh, shown, path]),
  };
}

const versionOf = (record: StoredRecord): unknown => record.updatedAt ?? JSON.stringify(record);
