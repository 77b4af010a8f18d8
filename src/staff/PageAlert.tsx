import type { ReactNode } from 'react';
import { Note, NoteButton } from '../kit/Note';

/** What went wrong on a page, until its user has read it. */
export const PageAlert = ({ text, onClose }: { text: ReactNode; onClose: () => void }) =>
  text && (
    <Note tone="error" className="staff__alert" text={text} button={<NoteButton action={onClose}>Fermer</NoteButton>} />
  );
