import { type ReactNode, useId } from 'react';
import { onTap } from '../gestures';
import { Icon, type IconName } from '../icons';

interface ChoiceOption<Value> {
  value: Value;
  label: ReactNode;
  icon?: IconName;
  disabled?: boolean;
  /** It has a line of its own. */
  isWide?: boolean;
}

export interface ChoiceFieldProps<Value extends string> {
  label: ReactNode;
  /** All are seen at once. More than eight are a `PickerField`. */
  options: readonly ChoiceOption<Value>[];
  value: Value | undefined;
  onChange: (value: Value) => void;
  /** How many share a line; from three on, the icon stands above its label. */
  columns?: 2 | 3 | 4;
  disabled?: boolean;
  help?: ReactNode;
}

/** One of a few: a method of payment, a kind. */
export function ChoiceField<Value extends string>({
  label,
  options,
  value,
  onChange,
  columns = 2,
  disabled,
  help,
}: ChoiceFieldProps<Value>) {
  const labelId = useId();
  return (
    <fieldset className="field" aria-labelledby={labelId}>
      <span className="field__label" id={labelId}>
        {label}
      </span>
      <div className={columns === 2 ? 'choices' : `choices choices--${columns}`}>
        {options.map((option) => (
          <button
            key={option.value}
            type="button"
            aria-pressed={option.value === value}
            className={`choice tap${option.isWide ? ' choice--wide' : ''}${option.value === value ? ' is-selected' : ''}`}
            disabled={disabled || option.disabled}
            onClick={onTap(() => onChange(option.value), 6)}
          >
            {option.icon && <Icon name={option.icon} />}
            <span>{option.label}</span>
          </button>
        ))}
      </div>
      {help && <p className="field__help">{help}</p>}
    </fieldset>
  );
}
