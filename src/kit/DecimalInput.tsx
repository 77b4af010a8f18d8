import { type ComponentProps, useState } from 'react';
import { formatTyped } from './formatTyped';

export interface DecimalInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  /** The empty text for no value. */
  value: number | '';
  onChange: (value: number | '') => void;
  /** Digits after the point, at most. */
  decimals?: number;
  allowNegative?: boolean;
  /** Rewrites the raw typed text before anything else. */
  normaliser?: (text: string) => string;
}

/** A quantity or a price. The field keeps its own text, so that "2." can become "2.5". */
export function DecimalInput({
  value,
  onChange,
  decimals = 2,
  allowNegative = true,
  normaliser = (text) => text,
  ...field
}: DecimalInputProps) {
  const [text, setText] = useState(String(value));
  // A value set from outside replaces the text, one that the text already says does not.
  const shown = decimalValue(text) === value ? text : String(value);
  return (
    <input
      type="text"
      inputMode="decimal"
      className="field__input num"
      autoComplete="off"
      autoCorrect="off"
      autoCapitalize="none"
      spellCheck={false}
      {...field}
      value={shown}
      onChange={(e) => {
        const typed = formatTyped(e.target, (raw) => decimalText(normaliser(raw), decimals, allowNegative));
        setText(typed);
        onChange(decimalValue(typed));
      }}
    />
  );
}

/** What remains of a typed text: digits, one point, at most one sign in front. */
export function decimalText(typed: string, decimals: number, allowNegative: boolean): string {
  const kept = typed.replace(',', '.').replace(allowNegative ? /[^\d.-]/g : /[^\d.]/g, '');
  const [whole = '', ...fraction] = kept.replace(/-/g, '').split('.');
  const sign = kept.startsWith('-') ? '-' : '';
  if (fraction.length === 0) return sign + whole;
  return `${sign}${whole}.${fraction.join('').slice(0, decimals)}`;
}

/** The number that a text says, the empty text while it says none yet. */
export function decimalValue(text: string): number | '' {
  return ['', '.', '-', '-.'].includes(text) ? '' : Number(text);
}
