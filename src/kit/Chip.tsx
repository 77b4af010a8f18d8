import type { ReactNode } from 'react';
import type { Tone } from './colors';
import { Icon, type IconName } from './icons';

export interface ChipProps {
  /** Grey without one: cancelled, closed, settled. */
  tone?: Tone;
  icon?: IconName;
  children: ReactNode;
}

/** A state in one or two words. It is never tapped: for that there is `SmallButton`. */
export function Chip({ tone, icon, children }: ChipProps) {
  return (
    <span className={tone ? `chip chip--${tone}` : 'chip'}>
      {icon && <Icon name={icon} size={14} />}
      {children}
    </span>
  );
}
