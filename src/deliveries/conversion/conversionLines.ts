import { toNumber } from '../../kit/cents';
import { type DocumentLine, goodsOf, type Order } from '../../orders/orderRecord';

/** One line of goods under conversion. Its quantity is counted in packages where a package holds more than one unit. */
export interface ConversionLine extends DocumentLine {
  id: string;
}

/** The warehouse that each line leaves from, by the line's id. */
export type LineWarehouses = Readonly<Record<string, string>>;

/** The goods of an order, to be changed. Lines from the office may lack an id, and old ones hold numbers as text. */
export const conversionLines = (order: Order): ConversionLine[] =>
  goodsOf(order).map((line, index) => ({
    ...line,
    id: String(line.id || `${order.id}_${index + 1}`),
    quantity: toNumber(line.quantity),
    unitPrice: toNumber(line.unitPrice),
    totalPrice: toNumber(line.totalPrice),
    ...(line.unitsPerPackage && { unitsPerPackage: toNumber(line.unitsPerPackage) }),
  }));

export const productIdOf = ({ productId, product }: DocumentLine): string => String(productId || product?.id || '');

/** How many units one of a line's quantity holds. */
export const packageSize = ({ unitsPerPackage }: DocumentLine): number => toNumber(unitsPerPackage) || 1;

export const withQuantity = <Line extends DocumentLine>(line: Line, quantity: number): Line => ({
  ...line,
  quantity,
  totalPrice: quantity * line.unitPrice,
});

export const totalOf = (lines: readonly Pick<DocumentLine, 'totalPrice'>[]): number =>
  lines.reduce((sum, { totalPrice }) => sum + toNumber(totalPrice), 0);
