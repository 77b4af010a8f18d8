import type { ReactNode } from 'react';
import { DocumentLockBlocker } from './DocumentLockBlocker';
import { useEditedRecord } from './useEditedRecord';

interface RecordEditorProps<T> {
  collection: string;
  /** The kind of record, as its lock names it. */
  docType: string;
  /** The page's copy; none for a new record. */
  copy: T | undefined;
  /** Locks a new record, where two stations must not make the same one. The write has to find out what they made before. */
  newLockId?: string;
  /** Names the record to a user who has to wait for another station. */
  title: ReactNode;
  onClose: () => unknown;
  /** Draws the form. `reading`: what would be typed now could not be kept. */
  children: (record: T | undefined, reading: boolean) => ReactNode;
}

/** Around the form of one record: it is filled as the record is stored now, while no other station changes that. */
export function RecordEditor<T extends { id: string | number }>({
  collection,
  docType,
  copy,
  newLockId,
  title,
  onClose,
  children,
}: RecordEditorProps<T>) {
  const { record = copy, reading, relire } = useEditedRecord(collection, copy);
  return (
    <DocumentLockBlocker
      docType={docType}
      docId={copy ? String(copy.id) : newLockId}
      title={title}
      onBlocked={onClose}
      relire={copy && relire}
    >
      {children(record, reading)}
    </DocumentLockBlocker>
  );
}
