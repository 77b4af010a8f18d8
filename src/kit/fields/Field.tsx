import { type ReactNode, useId, useRef } from 'react';
import { SmallButton } from '../Button';
import { Icon, type IconName } from '../icons';
import { useFocusOnOpen } from '../sheets/BottomSheet';

/** What every field of a form has around the place where one types. */
export interface FieldFrameProps {
  label?: ReactNode;
  /** Read out in place of the label, or where there is none. */
  ariaLabel?: string;
  /** Marks the label with a red "*". The page tests the value. */
  required?: boolean;
  disabled?: boolean;
  /** In the box, before what is typed. */
  icon?: IconName;
  /** In the box, behind it: "Ar", "unités". */
  unit?: ReactNode;
  /** A small button under the box that fills it: "Vider la caisse : 12 000 Ar". */
  action?: { label: ReactNode; onClick: () => unknown };
  /** Under the box; never in the placeholder. */
  help?: ReactNode;
  /** What to do about a wrong value. `true` marks the box alone, where the reason stands elsewhere. */
  error?: ReactNode;
}

/** What the frame gives to the element that is typed in. */
interface Typed {
  id: string;
  'aria-label'?: string;
  'aria-describedby'?: string;
  'aria-invalid'?: true;
  'aria-required'?: true;
  disabled?: boolean;
}

interface FrameProps extends FieldFrameProps {
  /** An amount: a higher box, larger figures. */
  large?: boolean;
  children: (typed: Typed) => ReactNode;
}

/** For a field that the kit does not have. `Field`, `NumberField` and `AmountInput` stand in it already. */
export function FieldFrame({ label, ariaLabel, required, disabled, large, children, ...parts }: FrameProps) {
  const id = useId();
  const { icon, unit, action, help, error } = parts;
  const isWrong = Boolean(error);
  const said = isWrong && error !== true ? error : undefined;
  let box = 'field__box';
  if (large) box += ' field__box--amount';
  if (isWrong) box += ' is-error';
  if (disabled) box += ' is-disabled';
  return (
    <div className="field">
      {label && (
        <label className="field__label" htmlFor={id}>
          {label}
          {required && (
            <span className="is-brand" aria-hidden="true">
              *
            </span>
          )}
        </label>
      )}
      <div className={box}>
        {icon && <Icon name={icon} />}
        {children({
          id,
          disabled,
          'aria-label': ariaLabel,
          'aria-describedby': help || said ? `${id}-under` : undefined,
          'aria-invalid': isWrong || undefined,
          'aria-required': required || undefined,
        })}
        {unit && <span className="field__unit">{unit}</span>}
      </div>
      {action && (
        <div className="field__under">
          <SmallButton disabled={disabled} onClick={action.onClick}>
            {action.label}
          </SmallButton>
        </div>
      )}
      {(help || said) && (
        <div id={`${id}-under`}>
          {said && (
            <p className="field__help field__help--error" role="alert">
              {said}
            </p>
          )}
          {help && <p className="field__help">{help}</p>}
        </div>
      )}
    </div>
  );
}

/** The keyboard that suits what is typed, and what it must leave alone. */
const KINDS = {
  text: { type: 'text' },
  /** A number that a document or a transaction bears: nothing is corrected, nor read from right to left. */
  code: { type: 'text', dir: 'auto', autoCapitalize: 'none', autoCorrect: 'off', spellCheck: false },
  /** A short name in capitals, such as a currency. */
  capitals: { type: 'text', autoCapitalize: 'characters', autoCorrect: 'off', spellCheck: false },
  phone: { type: 'tel' },
  email: { type: 'text', inputMode: 'email', autoCapitalize: 'none', autoCorrect: 'off', spellCheck: false },
  /** "2027-01-04" */
  date: { type: 'date' },
  /** "2027-01" */
  month: { type: 'month' },
  /** "2027-01-04T14:05", in the phone's time. */
  datetime: { type: 'datetime-local' },
} as const;

export interface FieldProps extends FieldFrameProps {
  kind?: keyof typeof KINDS;
  /** Several lines of text: how many are seen. */
  lines?: number;
  value: string;
  onChange: (value: string) => void;
  placeholder?: string;
  maxLength?: number;
  /** The first and the last date. */
  min?: string;
  max?: string;
  /** Once the sheet has come to rest. */
  autoFocus?: boolean;
  /** The keyboard's own "done". */
  onEnter?: () => unknown;
}

/** A text of a form, a date included. Numbers have `NumberField`, amounts `AmountInput`. */
export function Field({
  kind = 'text',
  lines,
  value,
  onChange,
  placeholder,
  maxLength,
  min,
  max,
  autoFocus = false,
  onEnter,
  ...frame
}: FieldProps) {
  const field = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  useFocusOnOpen(field, autoFocus);
  const typing = { placeholder, maxLength, value, autoComplete: 'off' };
  return (
    <FieldFrame {...frame}>
      {(typed) =>
        lines ? (
          <textarea
            ref={field}
            className="field__input field__input--lines"
            rows={lines}
            {...typing}
            {...typed}
            onChange={(e) => onChange(e.target.value)}
          />
        ) : (
          <input
            ref={field}
            className="field__input"
            min={min}
            max={max}
            {...KINDS[kind]}
            {...typing}
            {...typed}
            onChange={(e) => onChange(e.target.value)}
            onKeyDown={onEnterKey(onEnter)}
          />
        )
      }
    </FieldFrame>
  );
}

/** Calls back when the keyboard's "done" is pressed in a field. */
export const onEnterKey = (onEnter?: () => unknown) => (event: { key: string; preventDefault: () => void }) => {
  if (event.key !== 'Enter' || !onEnter) return;
  event.preventDefault();
  onEnter();
};

/** For a field whose whole content is replaced more often than mended. */
export const selectAll = (event: { target: HTMLInputElement }): void => event.target.select();
