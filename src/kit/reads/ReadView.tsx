import type { ReactNode } from 'react';
import { isMissing } from '../../link/errors';
import { EmptyState } from '../EmptyState';
import { formatHeure } from '../formats';
import { Icon } from '../icons';
import { ListSkeleton } from '../lists/ListSkeleton';
import { Note, NoteButton } from '../Note';
import { useReloadOnReconnect } from '../online';
import { classerErreurLecture, messageErreurAvecConseil, nettoyerMessage } from './erreurLecture';
import type { Read } from './useRead';

export interface ReadViewProps<T> {
  read: Read<T>;
  /** The title when nothing could be read: "Clients non chargés". Without it, "Connexion impossible". */
  failed?: string;
  /** The title when the server computer does not know the record: "Client introuvable". Trying again makes no sense then. */
  missing?: string;
  /** In place of the grey cards while there is nothing to show yet. */
  waiting?: ReactNode;
  /** Draws what was read. */
  children: (data: T) => ReactNode;
}

/**
 * A read as the user sees it: waiting, failed, or its data, with a word above them when they are old. It is read again by
 * itself when the link comes back.
 */
export function ReadView<T>({ read, failed, missing, waiting = <ListSkeleton />, children }: ReadViewProps<T>) {
  const { data, reading, error, cause, readAt, refresh } = read;
  const isGone = missing !== undefined && isMissing(cause);
  useReloadOnReconnect(error !== null && !reading && !isGone, refresh);
  if (isGone || (data === undefined && error !== null && !reading)) {
    const { titre, message, reessayer } = classerErreurLecture(cause, { titreIntrouvable: missing });
    const ownWords = failed !== undefined && !isGone;
    return (
      <EmptyState
        variant="error"
        title={ownWords ? failed : titre}
        message={ownWords ? messageErreurAvecConseil(error, 'Vérifiez la connexion.') : message}
        action={reessayer ? { label: 'Réessayer', onClick: refresh } : undefined}
      />
    );
  }
  if (data === undefined) return waiting;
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
