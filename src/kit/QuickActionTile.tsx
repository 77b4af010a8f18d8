import type { ReactNode } from 'react';
import type { Tone } from './colors';
import { onTap, tapFeedback } from './gestures';
import { Icon, type IconName } from './icons';

export interface QuickActionTileProps {
  icon: IconName;
  label: ReactNode;
  /** A second line. */
  text?: ReactNode;
  tone?: Tone;
  disabled?: boolean;
  onClick?: () => unknown;
  /** In place of `onClick`: another application of the phone ("tel:…", "mailto:…", "geo:…"). */
  href?: string;
}

/**
 * A large button among its like. They stand in `.quick-actions`, which gives all of them one line, or in
 * `.quick-actions .quick-actions--pairs`, two to a line, where they have a text.
 */
export function QuickActionTile({ icon, label, text, tone, disabled = false, onClick, href }: QuickActionTileProps) {
  const content = (
    <>
      <span className={tone && !disabled ? `tile tile--${tone}` : 'tile'}>
        <Icon name={icon} />
      </span>
      <span className="quick-action__text">
        <b>{label}</b>
        {text && <span className="action__sub">{text}</span>}
      </span>
    </>
  );
  if (href !== undefined && !disabled) {
    return (
      <a className="card quick-action tap" href={href} onClick={(e) => tapFeedback(e)}>
        {content}
      </a>
    );
  }
  return (
    <button type="button" className="card quick-action tap" disabled={disabled} onClick={onTap(() => onClick?.(), 15)}>
      {content}
    </button>
  );
}
