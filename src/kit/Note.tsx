import type { ReactNode, Ref } from 'react';
import { Icone, type RoleIcone } from './icones';

const ICONES = { info: 'info', success: 'succes', warning: 'alerte', error: 'erreur' } satisfies Record<
  string,
  RoleIcone
>;

export interface NoteProps {
  /** None while something is being checked. */
  ton?: keyof typeof ICONES;
  /** In place of the tone's own. */
  icone?: RoleIcone;
  titre?: ReactNode;
  texte: ReactNode;
  /** Small buttons under the text. */
  children?: ReactNode;
  /** One small button at the end of the line, for a short text. */
  bouton?: ReactNode;
  className?: string;
  /** "alert" reads it out at once. */
  role?: 'status' | 'alert';
  ref?: Ref<HTMLDivElement>;
}

/** A message box, standing where the problem is. It is read out when it appears or changes, an error at once. */
export function Note({
  ton,
  icone = ton ? ICONES[ton] : 'info',
  titre,
  texte,
  children,
  bouton,
  className = '',
  role = ton === 'error' ? 'alert' : 'status',
  ref,
}: NoteProps) {
  return (
    <div ref={ref} className={`note${ton ? ` note--${ton}` : ''} ${className}`.trimEnd()} role={role}>
      <Icone role={icone} />
      <div className="note__text">
        {titre && <b>{titre}</b>}
        {texte}
        {children && <div className="note__actions">{children}</div>}
      </div>
      {bouton}
    </div>
  );
}

export const BoutonNote = ({ action, children }: { action: () => void; children: string }) => (
  <button type="button" className="small-button" onClick={action}>
    {children}
  </button>
);
