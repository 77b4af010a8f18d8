import { type ReactNode, useId } from 'react';
import { vibrate } from '../gestures';

interface RadioRowsProps<Value extends string> {
  /** Read out for the group. */
  label: string;
  options: readonly { value: Value; label: ReactNode; help?: ReactNode; disabled?: boolean }[];
  /** The empty text for none. */
  value: Value | '';
  onChange: (value: Value) => void;
}

/** One of a few, each with room for a line that explains it. */
export function RadioRows<Value extends string>({ label, options, value, onChange }: RadioRowsProps<Value>) {
  const name = useId();
  return (
    <div role="radiogroup" aria-label={label}>
      {options.map((option) => (
        <label key={option.value} className="radio-row">
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            disabled={option.disabled}
            onChange={() => {
              vibrate(8);
              onChange(option.value);
            }}
          />
          <span className="action__text">
            {option.label}
            {option.help && <span className="action__sub">{option.help}</span>}
          </span>
        </label>
      ))}
    </div>
  );
}
