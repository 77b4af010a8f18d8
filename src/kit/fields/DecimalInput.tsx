import { type ComponentProps, useState } from 'react';
import { groupThousands } from '../formats';
import { MOST_DIGITS } from './amount';
import { formatTyped } from './formatTyped';
import { wholeText, wholeValue } from './wholeNumber';

export interface DecimalInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  /** The empty text for no value. */
  value: number | '';
  onChange: (value: number | '') => void;
  /** Digits after the point, at most. With 0 the number is a whole one, however its thousands are grouped. */
  decimals?: number;
  allowNegative?: boolean;
  /** Thousands stand apart, as in other amounts. */
  grouped?: boolean;
  /** Rewrites the raw typed text before anything else. */
  normaliser?: (text: string) => string;
}

/** A quantity or a price. The field keeps its own text, so that "2." can become "2.5". */
export function DecimalInput({
  value,
  onChange,
  decimals = 2,
  allowNegative = true,
  grouped = false,
  normaliser = (text) => text,
  onBlur,
  ...field
}: DecimalInputProps) {
  const isWhole = decimals === 0;
  const numberOf = (text: string) => (isWhole ? wholeValue : decimalValue)(text.replaceAll(' ', ''));
  const textOf = (raw: string) => (isWhole ? wholeText(raw, allowNegative) : decimalText(raw, decimals, allowNegative));
  const write = (text: string) => (grouped ? text.replace(/\d+/, (whole) => groupThousands(whole, ' ')) : text);
  const [text, setText] = useState(write(String(value)));
  // A value set from outside replaces the text, one that the text already says does not.
  const shown = numberOf(text) === value ? text : write(String(value));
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
        const typed = formatTyped(e.target, (raw) => write(textOf(normaliser(raw))));
        setText(typed);
        onChange(numberOf(typed));
      }}
      onBlur={(e) => {
        // Who typed 12.7 sees the 12 that counts before he sends it.
        if (isWhole) setText(write(String(value)));
        onBlur?.(e);
      }}
    />
  );
}

/** What remains of a typed text: digits, one point, at most one sign in front. */
export function decimalText(typed: string, decimals: number, allowNegative: boolean): string {
  const kept = typed.replace(',', '.').replace(allowNegative ? /[^\d.-]/g : /[^\d.]/g, '');
  const [digits = '', ...fraction] = kept.replace(/-/g, '').split('.');
  const whole = digits.slice(0, MOST_DIGITS);
  const sign = kept.startsWith('-') ? '-' : '';
  if (fraction.length === 0) return sign + whole;
  return `${sign}${whole}.${fraction.join('').slice(0, decimals)}`;
}

/** The number that a text says, the empty text while it says none yet. */
export function decimalValue(text: string): number | '' {
  return ['', '.', '-', '-.'].includes(text) ? '' : Number(text);
}
