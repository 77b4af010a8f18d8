import { EmptyState } from '../kit/EmptyState';
import { useReloadOnReconnect } from '../kit/online';
import { texteErreurLecture } from '../kit/reads/erreurLecture';
import type { Read } from '../kit/reads/useRead';

/** Takes the place of a list that could not be read: nothing is entered on one that may be old. */
export function ReadFailure({ read }: { read: Pick<Read<unknown>, 'cause' | 'reading' | 'refresh'> }) {
  const { cause, reading, refresh } = read;
  useReloadOnReconnect(!reading, refresh);
  return (
    <EmptyState
      variant="error"
      title="Lecture impossible"
      message={texteErreurLecture(cause)}
      action={{ label: 'Réessayer', onClick: refresh, enCours: reading }}
    />
  );
}
