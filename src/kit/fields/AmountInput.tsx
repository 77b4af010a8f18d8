import { useRef, useState } from 'react';
import { useFocusOnOpen } from '../sheets/BottomSheet';
import { formatMontant, parseMontant, saisieMontant } from './amount';
import { FieldFrame, type FieldFrameProps, onEnterKey, selectAll } from './Field';
import { formatTyped } from './formatTyped';

export interface AmountInputProps extends FieldFrameProps {
  /** To the cent, never below 0; the empty text for an empty field. */
  value: number | '';
  /** A page that keeps another amount than the typed one (the most that is due) sees it appear in the field. */
  onChange: (value: number | '') => void;
  placeholder?: string;
  /** Once the sheet has come to rest. */
  autoFocus?: boolean;
  /** The keyboard's own "done". */
  onEnter?: () => unknown;
}

/** Money, grouped while it is typed. */
export function AmountInput({
  value,
  onChange,
  placeholder = '0',
  unit = 'Ar',
  autoFocus = false,
  onEnter,
  ...frame
}: AmountInputProps) {
  const input = useRef<HTMLInputElement>(null);
  useFocusOnOpen(input, autoFocus);
  const [text, setText] = useState('');
  // The field keeps what was typed, "12," for instance, as long as it says the amount.
  const shown = amountOf(text) === value ? text : textOf(value);
  return (
    <FieldFrame large unit={unit} {...frame}>
      {(typed) => (
        <input
          ref={input}
          className="field__input"
          inputMode="decimal"
          autoComplete="off"
          placeholder={placeholder}
          {...typed}
          value={shown}
          onFocus={selectAll}
          onKeyDown={onEnterKey(onEnter)}
          onChange={(e) => {
            const entered = formatTyped(e.target, saisieMontant);
            setText(entered);
            onChange(amountOf(entered));
          }}
        />
      )}
    </FieldFrame>
  );
}

const amountOf = (text: string): number | '' => (text.trim() === '' ? '' : parseMontant(text));
const textOf = (amount: number | ''): string => (amount === '' ? '' : formatMontant(amount));
