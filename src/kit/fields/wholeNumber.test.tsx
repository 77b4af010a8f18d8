// @vitest-environment happy-dom
import { act, type ReactNode, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { NumberField } from './NumberField';
import { QuantityStepper } from './QuantityStepper';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

type Field = { value: number | ''; onChange: (value: number | '') => void };
const FIELDS: Record<string, (field: Field) => ReactNode> = {
  'a quantity': (field) => <QuantityStepper {...field} />,
  'a whole amount': (field) => <NumberField ariaLabel="Prix" unit="Ar" decimals={0} {...field} />,
  'a whole number': (field) => <NumberField ariaLabel="Quantité" decimals={0} {...field} />,
};

const CASES = {
  '12.7': 12,
  '2,5': 2,
  '.5': '',
  '012': 12,
  '12 kg': 12,
  '0.500': 0,
  '1.000': 1_000,
  '1.000,50': 1_000,
  '1 234,567': 1_234_567,
  '1234567890123': 123_456_789_012,
};

let value: number | '';
function Form({ draw }: { draw: (field: Field) => ReactNode }) {
  const [typed, change] = useState<number | ''>('');
  value = typed;
  return draw({ value: typed, onChange: change });
}

test.each(Object.entries(FIELDS))(
  '%s is read in one way, key by key, and shown so once it is left',
  async (_, draw) => {
    const root = createRoot(document.body.appendChild(document.createElement('div')));
    const setText = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!;
    const type = async (text: string) => {
      const field = document.querySelector('input')!;
      for (const key of ['', ...text]) {
        await act(async () => {
          setText.call(field, key && field.value + key);
          field.dispatchEvent(new Event('input', { bubbles: true }));
        });
      }
      const typed = value;
      await act(async () => void field.dispatchEvent(new FocusEvent('focusout', { bubbles: true })));
      expect(field.value.replaceAll(' ', '')).toBe(String(typed));
      return typed;
    };
    await act(async () => root.render(<Form draw={draw} />));
    for (const [text, number] of Object.entries(CASES)) {
      expect([text, await type(text)]).toEqual([text, number]);
    }
    await act(async () => root.unmount());
  },
);
