import { Note, NoteButton } from '../kit/Note';

export interface ProductFamiliesNoticeProps {
  /** Why the families could not be read; null shows nothing. */
  error: string | null;
  /** An earlier list names them. */
  hasRows: boolean;
  onRetry: () => void;
}

/** Above products whose families may have old names. */
export function ProductFamiliesNotice({ error, hasRows, onRetry }: ProductFamiliesNoticeProps) {
  if (error === null) return null;
  return (
    <Note
      tone="warning"
      role="alert"
      text={
        hasRows
          ? `Relecture des familles de produits impossible (${error}) : libellés du dernier chargement affichés.`
          : `Familles de produits illisibles (${error}) : libellés de la liste d'origine affichés — une famille créée depuis peut apparaître sous sa valeur enregistrée.`
      }
      button={<NoteButton action={onRetry}>Réessayer</NoteButton>}
    />
  );
}
