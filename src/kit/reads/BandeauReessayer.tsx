import { Note, NoteButton } from '../Note';
import { classerErreurLecture } from './erreurLecture';

export interface BandeauReessayerProps {
  erreur: unknown;
  onRetry?: () => void;
  /** Takes the place of the title that the failure itself gives. */
  titre?: string;
  className?: string;
}

/** A failed read above what was read before, which stays on the page. */
export function BandeauReessayer({ erreur, onRetry, titre, className }: BandeauReessayerProps) {
  const classified = classerErreurLecture(erreur);
  return (
    <Note
      tone="error"
      className={className}
      text={
        <>
          <strong>{titre ?? classified.titre}</strong> : {classified.message}
        </>
      }
      button={onRetry && <NoteButton action={onRetry}>Réessayer</NoteButton>}
    />
  );
}
