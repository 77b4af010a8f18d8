import type { ReactNode } from 'react';
import { tapFeedback } from './gestures';
import { Icon, type IconName } from './icons';

export interface ButtonProps {
  /**
   * "main": the one that a page or sheet is for, at its foot; "accent": the red one of a dialog or message; "outline": the
   * way out beside either; without it an ordinary grey one.
   */
  look?: 'main' | 'accent' | 'outline';
  /** Another fill than red: "success" takes money, "warning" pays it back, "danger" destroys. */
  tone?: 'success' | 'warning' | 'danger';
  icon?: IconName;
  /** What it started still runs: it waits, and keeps its place and size. */
  busy?: boolean;
  disabled?: boolean;
  onClick: () => unknown;
  /** Says what will happen, the amount included. */
  children: ReactNode;
  className?: string;
}

/** A full-width button. Inside `.buttons`, several share the line. */
export function Button({ look, tone, icon, busy = false, disabled, onClick, children, className }: ButtonProps) {
  const shown = busy ? 'waiting' : icon;
  const classes = ['button', look && `button--${look}`, tone && `button--${tone}`, 'tap', className];
  return (
    <button
      type="button"
      className={classes.filter(Boolean).join(' ')}
      disabled={disabled || busy}
      onClick={(e) => {
        tapFeedback(e);
        onClick();
      }}
    >
      {shown && <Icon name={shown} />}
      <span>{children}</span>
    </button>
  );
}

export interface IconButtonProps {
  icon: IconName;
  /** Read out in place of the icon. */
  label: string;
  disabled?: boolean;
  onClick: () => unknown;
  className?: string;
}

export function IconButton({ icon, label, disabled, onClick, className }: IconButtonProps) {
  return (
    <button
      type="button"
      className={className ? `icon-button tap ${className}` : 'icon-button tap'}
      aria-label={label}
      disabled={disabled}
      onClick={(e) => {
        tapFeedback(e);
        onClick();
      }}
    >
      <Icon name={icon} size={22} />
    </button>
  );
}
