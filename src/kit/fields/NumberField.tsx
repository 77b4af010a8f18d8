import { useRef } from 'react';
import { useFocusOnOpen } from '../sheets/BottomSheet';
import { DecimalInput, type DecimalInputProps } from './DecimalInput';
import { FieldFrame, type FieldFrameProps, onEnterKey, selectAll } from './Field';

export interface NumberFieldProps
  extends FieldFrameProps,
    Pick<
      DecimalInputProps,
      'value' | 'onChange' | 'decimals' | 'allowNegative' | 'grouped' | 'normaliser' | 'placeholder'
    > {
  /** Once the sheet has come to rest. */
  autoFocus?: boolean;
  /** The keyboard's own "done". */
  onEnter?: () => unknown;
}

/** A number of a form: days, units, a percentage, a price. `decimals={0}` for whole ones. */
export function NumberField({ autoFocus = false, onEnter, grouped, ...field }: NumberFieldProps) {
  const { value, onChange, decimals, allowNegative, normaliser, placeholder, ...frame } = field;
  const input = useRef<HTMLInputElement>(null);
  useFocusOnOpen(input, autoFocus);
  return (
    <FieldFrame {...frame}>
      {(typed) => (
        <DecimalInput
          ref={input}
          inputMode={decimals === 0 && !allowNegative ? 'numeric' : 'decimal'}
          value={value}
          onChange={onChange}
          decimals={decimals}
          allowNegative={allowNegative}
          normaliser={normaliser}
          placeholder={placeholder}
          grouped={grouped ?? field.unit === 'Ar'}
          {...typed}
          onFocus={selectAll}
          onKeyDown={onEnterKey(onEnter)}
        />
      )}
    </FieldFrame>
  );
}
