import { toNumber } from '../kit/cents';
import { AR, formatNombre } from '../kit/formats';

/** Stocks and prices of the catalogue keep up to three decimals: 0.1 + 0.2 is 0,3, and 9.5 units are not 10. */
export const formatQuantity = (quantity: number | null | undefined): string => formatNombre(quantity, 3);

export const formatPrice = (price: number | null | undefined): string => `${formatQuantity(price)}${AR}`;

/** "-5%", and "+5%" for a surcharge; nothing without either. */
export function discountText(discount: unknown): string {
  const percent = toNumber(discount);
  if (percent === 0) return '';
  return percent > 0 ? `-${formatQuantity(percent)}%` : `+${formatQuantity(-percent)}%`;
}
