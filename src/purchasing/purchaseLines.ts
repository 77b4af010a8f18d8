import { toNumber } from '../kit/cents';
import type { DocumentLine } from '../orders/orderRecord';
import { compactDiscount } from './purchaseTotals';

/* How the lines of purchase orders and supplier documents are shown. Their names are data, and may be missing. */

export const goodsName = ({ product, designation }: DocumentLine): string | undefined => product?.name || designation;

/** Old lines do not say what their deposit is for. */
export const isCrate = ({ packagingType, crateId }: DocumentLine): boolean =>
  packagingType ? packagingType === 'crate' : Boolean(crateId);

export const packagingName = (line: DocumentLine): string | undefined =>
  line.designation || (isCrate(line) ? line.crate : line.bottle)?.designation;

/** "−5%"; nothing for a surcharge, which the line's total holds. */
export const lineDiscount = ({ discount }: DocumentLine): string | undefined =>
  toNumber(discount) > 0 ? compactDiscount(toNumber(discount)) : undefined;
