import { classerErreurLecture } from './erreurLecture';
import { BoutonNote, Note } from './Note';

export interface BandeauReessayerProps {
  erreur: unknown;
  onRetry?: () => void;
  /** Takes the place of the title that the failure itself gives. */
  titre?: string;
  className?: string;
}

/** A failed read above what was read before, which stays on the page. */
export function BandeauReessayer({ erreur, onRetry, titre, className }: BandeauReessayerProps) {
  const classee = classerErreurLecture(erreur);
  return (
    <Note
      ton="error"
      className={className}
      texte={
        <>
          <strong>{titre ?? classee.titre}</strong> : {classee.message}
        </>
      }
      bouton={onRetry && <BoutonNote action={onRetry}>Réessayer</BoutonNote>}
    />
  );
}
