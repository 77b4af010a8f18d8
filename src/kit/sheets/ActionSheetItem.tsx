import type { ReactNode } from 'react';
import type { Tone } from '../colors';
import { ripple } from '../gestures';
import { Icon, type IconName } from '../icons';

export interface ActionSheetItemProps {
  /** `waiting` while the action runs. */
  icon: IconName;
  label: ReactNode;
  /** One line of explanation. */
  sub?: ReactNode;
  onClick: () => void;
  /** Colour of the icon's tile. */
  ton?: Tone;
  /** A destructive action: always the last row. */
  danger?: boolean;
  disabled?: boolean;
}

export function ActionSheetItem({ icon, label, sub, onClick, ton, danger = false, disabled }: ActionSheetItemProps) {
  return (
    <button
      type="button"
      className={danger ? 'action action--danger tap' : 'action tap'}
      disabled={disabled}
      onClick={(e) => {
        ripple(e);
        onClick();
      }}
    >
      <span className={ton && !danger ? `tile tile--${ton}` : 'tile'}>
        <Icon name={icon} />
      </span>
      <span className="action__text">
        <span className="action__label">{label}</span>
        {sub && <span className="action__sub">{sub}</span>}
      </span>
    </button>
  );
}
