import type { ReactNode } from 'react';
import { onTap } from '../gestures';
import { Icon, type IconName } from '../icons';

export interface ToggleFieldProps {
  icon?: IconName;
  label: ReactNode;
  /** One line of explanation, or what the present state means. */
  text?: ReactNode;
  value: boolean;
  onChange: (value: boolean) => void;
  disabled?: boolean;
}

/** Yes or no: a setting of a form, or one row of a list to tick. The whole row answers. */
export function ToggleField({ icon, label, text, value, onChange, disabled }: ToggleFieldProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a native box could not hold the row's other lines
    <button
      type="button"
      role="checkbox"
      aria-checked={value}
      className={value ? 'action tap is-checked' : 'action tap'}
      disabled={disabled}
      onClick={onTap(() => onChange(!value), 8)}
    >
      <span className="check">
        <Icon name="tick" size={16} />
      </span>
      {icon && <Icon name={icon} className="is-muted" />}
      <span className="action__text">
        <span className="action__label">{label}</span>
        {text && <span className="action__sub">{text}</span>}
      </span>
    </button>
  );
}
