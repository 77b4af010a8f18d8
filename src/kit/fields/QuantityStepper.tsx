import { type ReactNode, useId, useRef } from 'react';
import { SmallButton } from '../Button';
import { formatNombre } from '../formats';
import { onTap } from '../gestures';
import { Icon } from '../icons';
import { useFocusOnOpen } from '../sheets/BottomSheet';
import { DecimalInput } from './DecimalInput';
import { onEnterKey, selectAll } from './Field';
import { augmenterQuantite, diminuerQuantite, normaliserQuantite } from './quantity';

export interface QuantityStepperProps {
  /** Above the row. Without it the row stands alone, as in a list. */
  label?: ReactNode;
  /** Read out for the field. */
  ariaLabel?: string;
  /** The same for its buttons. */
  stepLabels?: readonly [less: string, more: string];
  value: number | '';
  onChange: (quantity: number | '') => void;
  /** The buttons go no lower: 1 for a line that is ordered (an empty field then becomes 1), 0 for what is counted. */
  lowest?: 0 | 1;
  /** The buttons go no higher; more can be typed. */
  highest?: number;
  /** Adds −10 and +10. */
  large?: boolean;
  /** Adds "Tout", which enters this quantity. */
  all?: number;
  /** Quantities to choose with one tap. */
  shortcuts?: readonly number[];
  /** The units in that many packages, when they are known. */
  units?: number;
  disabled?: boolean;
  /** The typed quantity is refused; the reason stands elsewhere. */
  error?: boolean;
  /** Once the sheet has come to rest. */
  autoFocus?: boolean;
  onEnter?: () => unknown;
  /** Another field than the one for whole numbers, where wrong text must stay to be mended. */
  children?: ReactNode;
}

/** A quantity that is stepped or typed. It reads from left to right in every language. */
export function QuantityStepper({
  label,
  ariaLabel = 'Quantité',
  stepLabels = ['Moins 1', 'Plus 1'],
  value,
  onChange,
  lowest = 0,
  highest = Number.POSITIVE_INFINITY,
  large = false,
  all,
  shortcuts = [],
  units,
  disabled,
  error,
  autoFocus = false,
  onEnter,
  children,
}: QuantityStepperProps) {
  const id = useId();
  const field = useRef<HTMLInputElement>(null);
  useFocusOnOpen(field, autoFocus);
  const less = (step: number) => ({
    disabled: disabled || Number(value) === lowest,
    onClick: () => onChange(diminuerQuantite(value, step, lowest)),
  });
  const more = (step: number) => ({
    disabled: disabled || Number(value) >= highest,
    onClick: () => onChange(Math.min(highest, augmenterQuantite(value, step))),
  });
  const leave = () => {
    const settled = lowest === 1 ? normaliserQuantite(value) : value;
    if (settled !== value) onChange(settled);
  };
  return (
    <div className="field">
      {label && (
        <label className="field__label" htmlFor={id}>
          {label}
        </label>
      )}
      <div className="stepper">
        {large && (
          <Step name="Moins 10" {...less(10)}>
            −10
          </Step>
        )}
        <Step name={stepLabels[0]} {...less(1)}>
          <Icon name="minus" />
        </Step>
        {children ?? (
          <DecimalInput
            ref={field}
            id={id}
            className={error ? 'stepper__field is-error' : 'stepper__field'}
            inputMode="numeric"
            aria-label={ariaLabel}
            aria-invalid={error}
            placeholder={lowest === 0 ? '0' : undefined}
            decimals={0}
            allowNegative={false}
            disabled={disabled}
            value={value}
            onChange={onChange}
            onFocus={selectAll}
            onBlur={leave}
            onKeyDown={onEnterKey(onEnter)}
          />
        )}
        <Step name={stepLabels[1]} {...more(1)}>
          <Icon name="add" />
        </Step>
        {large && (
          <Step name="Plus 10" {...more(10)}>
            +10
          </Step>
        )}
        {all !== undefined && (
          <Step disabled={disabled} vibrationMs={8} onClick={() => onChange(all)}>
            Tout
          </Step>
        )}
      </div>
      {shortcuts.length > 0 && (
        <div className="field__under chips">
          {shortcuts.map((quantity) => (
            <SmallButton
              key={quantity}
              pressed={quantity === value}
              disabled={disabled}
              onClick={() => onChange(quantity)}
            >
              {quantity}
            </SmallButton>
          ))}
        </div>
      )}
      {units !== undefined && (
        <p className="field__help">
          {units > 1 ? `= ${formatNombre(units)} unités effectives` : `= ${formatNombre(units)} unité effective`}
        </p>
      )}
    </div>
  );
}

interface StepProps {
  /** Read out in place of the sign. */
  name?: string;
  disabled?: boolean;
  vibrationMs?: number;
  onClick: () => void;
  children: ReactNode;
}

const Step = ({ name, disabled, vibrationMs = 4, onClick, children }: StepProps) => (
  <button type="button" className="tap" aria-label={name} disabled={disabled} onClick={onTap(onClick, vibrationMs)}>
    {children}
  </button>
);
