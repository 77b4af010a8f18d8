import type { ReactNode } from 'react';
import type { Tone } from './colors';
import { onTap } from './gestures';
import { Icon, type IconName } from './icons';

interface Press {
  disabled?: boolean;
  /** What it started still runs: it waits, and keeps its place and size. */
  busy?: boolean;
  onClick: () => unknown;
}

export interface ButtonProps extends Press {
  /**
   * "main": the one that a page or sheet is for, at its foot; "accent": the red one of a dialog or message; "outline": the
   * way out beside either; without it an ordinary grey one.
   */
  look?: 'main' | 'accent' | 'outline';
  /** Another fill than red: "success" takes money, "warning" pays it back, "info" moves it, "danger" destroys. */
  tone?: Exclude<Tone, 'brand'>;
  icon?: IconName;
  /** Says what will happen, the amount included; while `busy`, what is happening ("Enregistrement…"). */
  children: ReactNode;
  className?: string;
}

/** A full-width button. Inside `.buttons`, several share the line. */
export function Button({ look, tone, icon, busy = false, disabled, onClick, children, className }: ButtonProps) {
  const classes = ['button', look && `button--${look}`, tone && `button--${tone}`, 'tap', className];
  return (
    <button type="button" className={join(classes)} disabled={disabled || busy} onClick={onTap(onClick)}>
      <ButtonIcon icon={icon} busy={busy} />
      <span>{children}</span>
    </button>
  );
}

export interface SmallButtonProps extends Press {
  tone?: 'success' | 'info' | 'danger';
  icon?: IconName;
  /** A choice that is on or off. Without it an ordinary button. */
  pressed?: boolean;
  /** Read out in place of the text, where that does not say what it acts on. */
  label?: string;
  children: ReactNode;
}

/** Beside or under what it acts on: in a card, under a field. A message has its `NoteButton`. */
export function SmallButton({
  tone,
  icon,
  pressed,
  label,
  busy = false,
  disabled,
  onClick,
  children,
}: SmallButtonProps) {
  const classes = ['small-button', tone && `small-button--${tone}`, 'tap', pressed && 'is-active'];
  return (
    <button
      type="button"
      className={join(classes)}
      aria-label={label}
      aria-pressed={pressed}
      disabled={disabled || busy}
      onClick={onTap(onClick)}
    >
      <ButtonIcon icon={icon} busy={busy} size={16} />
      <span>{children}</span>
    </button>
  );
}

export interface IconButtonProps extends Press {
  icon: IconName;
  /** Read out in place of the icon. */
  label: string;
  /** In the corner: how many filters are set. */
  badge?: number;
  className?: string;
}

/** At the end of a page header, a field or a row. */
export function IconButton({ icon, label, badge, busy = false, disabled, onClick, className }: IconButtonProps) {
  return (
    <button
      type="button"
      className={join(['icon-button tap', className])}
      aria-label={label}
      disabled={disabled || busy}
      onClick={onTap(onClick)}
    >
      <Icon name={busy ? 'waiting' : icon} size={22} />
      {badge !== undefined && <span className="badge">{badge}</span>}
    </button>
  );
}

export interface RoundButtonProps {
  icon?: IconName;
  label: string;
  /** The label stands beside the icon: for a button that opens several actions. One that adds is "+" alone. */
  showsLabel?: boolean;
  /** A smaller one over the page's first. The scrolling part then takes the class `scroll--actions`. */
  isSecond?: boolean;
  /** What it does, where the label does not say it. */
  hint?: string;
  onClick: () => unknown;
}

/** Floats over the end of a page, whose scrolling part takes the class `scroll--action`. */
export function RoundButton({
  icon = 'add',
  label,
  showsLabel = false,
  isSecond = false,
  hint,
  onClick,
}: RoundButtonProps) {
  return (
    <button
      type="button"
      className={isSecond ? 'fab fab--second tap' : 'fab tap'}
      aria-label={showsLabel ? undefined : label}
      title={hint}
      onClick={onTap(onClick)}
    >
      <Icon name={icon} size={22} />
      {showsLabel && <span>{label}</span>}
    </button>
  );
}

function ButtonIcon({ icon, busy, size }: { icon?: IconName; busy: boolean; size?: 16 }) {
  const shown = busy ? 'waiting' : icon;
  return shown && <Icon name={shown} size={size} />;
}

const join = (classes: unknown[]): string => classes.filter(Boolean).join(' ');
