import type { ReactNode } from 'react';
import type { Tone } from './colors';
import { ripple } from './gestures';
import { Icon, type IconName } from './icons';

export interface EmptyStateProps {
  icon?: IconName;
  /** A colour of its own for the icon: "Aucun retard" is good news. */
  ton?: Tone;
  /** A few words; a whole sentence is a `message`. */
  title?: ReactNode;
  message?: ReactNode;
  /** A second, bolder line. */
  precision?: ReactNode;
  /** An error is announced at once. */
  variant?: 'empty' | 'error';
  action?: { label: string; onClick: () => void; enCours?: boolean };
}

/** In place of a list that is empty or could not be read. Its scrolling container takes `scroll--centre`. */
export function EmptyState({
  variant = 'empty',
  icon = variant === 'error' ? 'error' : 'empty',
  ton = variant === 'error' ? 'danger' : undefined,
  title,
  message,
  precision,
  action,
}: EmptyStateProps) {
  const error = variant === 'error';
  return (
    <div className={error ? 'empty empty--error' : 'empty'} role={error ? 'alert' : undefined}>
      <div className={ton ? `tile tile--${ton} empty__icon` : 'tile empty__icon'}>
        <Icon name={icon} size={32} className={ton ? undefined : 'is-muted'} />
      </div>
      {title && <h2 className="empty__title">{title}</h2>}
      {message && <p className="empty__text">{message}</p>}
      {precision && <p className="empty__detail">{precision}</p>}
      {action && (
        <button
          type="button"
          className="button button--accent tap"
          disabled={action.enCours}
          onClick={(e) => {
            ripple(e);
            action.onClick();
          }}
        >
          {action.enCours && <Icon name="waiting" />}
          <span>{action.label}</span>
        </button>
      )}
    </div>
  );
}
