import type { ReactNode, Ref } from 'react';
import { Icon, type IconName } from './icons';

const ICONS = { info: 'info', success: 'success', warning: 'warning', error: 'error' } satisfies Record<
  string,
  IconName
>;

export interface NoteProps {
  /** None while something is being checked. */
  tone?: keyof typeof ICONS;
  /** In place of the tone's own. */
  icon?: IconName;
  title?: ReactNode;
  text: ReactNode;
  /** Small buttons under the text. */
  children?: ReactNode;
  /** One small button at the end of the line, for a short text. */
  button?: ReactNode;
  className?: string;
  /** "alert" reads it out at once. */
  role?: 'status' | 'alert';
  ref?: Ref<HTMLDivElement>;
}

/** A message box, standing where the problem is. It is read out when it appears or changes, an error at once. */
export function Note({
  tone,
  icon = tone ? ICONS[tone] : 'info',
  title,
  text,
  children,
  button,
  className = '',
  role = tone === 'error' ? 'alert' : 'status',
  ref,
}: NoteProps) {
  return (
    <div ref={ref} className={`note${tone ? ` note--${tone}` : ''} ${className}`.trimEnd()} role={role}>
      <Icon name={icon} />
      <div className="note__text">
        {title && <b>{title}</b>}
        {text}
        {children && <div className="note__actions">{children}</div>}
      </div>
      {button}
    </div>
  );
}

export const NoteButton = ({ action, children }: { action: () => void; children: string }) => (
  <button type="button" className="small-button" onClick={action}>
    {children}
  </button>
);
