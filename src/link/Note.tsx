import type { ReactNode } from 'react';
import { Icone, type RoleIcone } from '../kit/icones';

interface NoteProps {
  ton?: 'success' | 'warning';
  icone: RoleIcone;
  titre?: string;
  texte: string;
  /** Small buttons. */
  children?: ReactNode;
}

/** A message box about a write, read out when it appears or changes. */
export function Note({ ton, icone, titre, texte, children }: NoteProps) {
  return (
    <div className={ton ? `note note--${ton}` : 'note'} role="status">
      <Icone role={icone} />
      <div className="note__text">
        {titre && <b>{titre}</b>}
        {texte}
        {children && <div className="note__actions">{children}</div>}
      </div>
    </div>
  );
}

export const BoutonNote = ({ action, children }: { action: () => void; children: string }) => (
  <button type="button" className="small-button" onClick={action}>
    {children}
  </button>
);
