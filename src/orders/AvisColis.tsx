import { Note, NoteButton } from '../kit/Note';

export interface AvisColisProps {
  message: string;
  onReessayer: () => void;
}

/** The sales packages could not be read: nothing can be added. */
export const AvisColis = ({ message, onReessayer }: AvisColisProps) => (
  <Note tone="error" text={message}>
    <NoteButton action={onReessayer}>Réessayer</NoteButton>
  </Note>
);
