import type { ReactNode } from 'react';
import { Num } from '../kit/Num';
import { discountText } from './amounts';

/** One of the facts of a row: "-5%", nothing without a discount. */
export function discountFact(discount: unknown): ReactNode {
  const text = discountText(discount);
  return text && <Num>{text}</Num>;
}
