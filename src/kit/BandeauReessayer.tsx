import { classerErreurLecture } from './erreurLecture';
import { Icone } from './icones';

export interface BandeauReessayerProps {
  erreur: unknown;
  onRetry?: () => void;
  /** Takes the place of the title that the failure itself gives. */
  titre?: string;
  className?: string;
}

/** A failed read above what was read before, which stays on the page. */
export function BandeauReessayer({ erreur, onRetry, titre, className = '' }: BandeauReessayerProps) {
  const classee = classerErreurLecture(erreur);
  return (
    <div className={`note note--error ${className}`} role="alert">
      <Icone role="erreur" />
      <p className="note__text">
        <strong>{titre ?? classee.titre}</strong> : {classee.message}
      </p>
      {onRetry && (
        <button type="button" className="small-button" onClick={onRetry}>
          Réessayer
        </button>
      )}
    </div>
  );
}
