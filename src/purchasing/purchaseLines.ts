import { toNumber } from '../kit/cents';
import type { DocumentLine } from '../orders/orderRecord';

/* How the lines of purchase orders and supplier documents are read. Their names are data, and may be missing. */

/** The units in one package of a line; a line by the unit has packages of one. */
export const packageSize = ({ unitsPerPackage }: DocumentLine): number => toNumber(unitsPerPackage) || 1;

export const goodsName = ({ product, designation }: DocumentLine): string | undefined => product?.name || designation;

export const isCrate = ({ packagingType }: DocumentLine): boolean => packagingType === 'crate';

export const packagingName = (line: DocumentLine): string | undefined =>
  line.designation || (isCrate(line) ? line.crate : line.bottle)?.designation;

/** "−5%"; nothing for a surcharge, which the line's total holds. */
export const discountSign = ({ discount }: DocumentLine): string | undefined =>
  toNumber(discount) > 0 ? `−${discount}%` : undefined;
