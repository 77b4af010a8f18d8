import type { ReactNode } from 'react';
import { EmptyState } from './EmptyState';
import { messageErreurAvecConseil, nettoyerMessage } from './erreurLecture';
import { formatHeure } from './formats';
import { Icon } from './icons';
import { ListSkeleton } from './ListSkeleton';
import { Note, NoteButton } from './Note';
import { useReloadOnReconnect } from './online';
import type { Read } from './useRead';

export interface ReadViewProps<T> {
  read: Read<T>;
  /** The title of the message when there is nothing to show: "Clients non chargés". */
  failed: string;
  /** In place of the grey cards while the first read runs. */
  waiting?: ReactNode;
  /** Draws what was read. */
  children: (data: T) => ReactNode;
}

/**
 * A read as the user sees it: waiting, failed, or its data, with a word above them when they are old. It is read again by
 * itself when the link comes back.
 */
export function ReadView<T>({ read, failed, waiting = <ListSkeleton />, children }: ReadViewProps<T>) {
  const { data, loading, reading, error, readAt, refresh } = read;
  useReloadOnReconnect(error !== null && !reading, refresh);
  if (data === undefined && error !== null) {
    return (
      <EmptyState
        variant="error"
        title={failed}
        message={messageErreurAvecConseil(error, 'Vérifiez la connexion.')}
        action={{ label: 'Réessayer', onClick: refresh, enCours: reading }}
      />
    );
  }
  if (loading || data === undefined) return waiting;
  return (
    <>
      {error !== null && <OldData error={error} readAt={readAt} reading={reading} onRetry={refresh} />}
      {children(data)}
    </>
  );
}

interface OldDataProps {
  error: string;
  readAt: number | null;
  reading: boolean;
  onRetry: () => unknown;
}

/** Above data that could not be read again. */
export function OldData({ error, readAt, reading, onRetry }: OldDataProps) {
  const time = readAt === null ? '—' : formatHeure(new Date(readAt).toISOString());
  return (
    <Note
      tone="warning"
      role="alert"
      text={`Mise à jour impossible (${nettoyerMessage(error)}) — données de ${time}`}
      button={reading ? <Icon name="waiting" /> : <NoteButton action={onRetry}>Réessayer</NoteButton>}
    />
  );
}
