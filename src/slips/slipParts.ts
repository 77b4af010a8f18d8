import { roundTo } from '../kit/formats';

/** A slip is paid in two parts: the goods and the deposits on their packaging. */
export type SlipPart = 'product' | 'packaging';
export type Parts<T> = Readonly<Record<SlipPart, T>>;
/** The amounts of those parts that have one. */
export type PartSums = Partial<Record<SlipPart, number>>;

export const SLIP_PARTS = ['product', 'packaging'] as const;

export const PART_LABELS: Parts<{ short: string; full: string }> = {
  product: { short: 'NU', full: 'NU (Marchandise)' },
  packaging: { short: 'Emballage', full: 'Emballage (Consigne)' },
};

export const eachPart = <T>(make: (part: SlipPart) => T): Parts<T> => ({
  product: make('product'),
  packaging: make('packaging'),
});

export const sumOf = ({ product = 0, packaging = 0 }: PartSums): number => roundTo(product + packaging);
