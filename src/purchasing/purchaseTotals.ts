/** What the lines of a purchase order come to, in amounts and in words. */
import { toNumber } from '../kit/cents';
import { formatNombre, roundTo } from '../kit/formats';
import type { DocumentLine } from '../orders/orderRecord';

type Lines = readonly DocumentLine[];

export interface LineAmounts {
  net: number;
  discountAmt: number;
  vat: number;
  total: number;
}

/** Discount and tax are whole, halves going up also below 0; the gross is not rounded. */
export function lineAmounts(unitPrice: number, quantity: number, discount: number, vatRate: number): LineAmounts {
  const gross = unitPrice * quantity;
  const discountAmt = Math.round((gross * discount) / 100);
  const net = gross - discountAmt;
  const vat = Math.round((net * vatRate) / 100);
  return { net, discountAmt, vat, total: net + vat };
}

const amountsOf = ({ unitPrice, quantity, discount, vatRate }: DocumentLine): LineAmounts =>
  lineAmounts(toNumber(unitPrice), toNumber(quantity), toNumber(discount), toNumber(vatRate));

/** At the price, discount and tax that the line has. */
export function lineWithQuantity(line: DocumentLine, quantity: number): DocumentLine {
  const changed = { ...line, quantity };
  return { ...changed, totalPrice: amountsOf(changed).total };
}

export interface PurchaseOrderTotals {
  productSubtotal: number;
  packagingSubtotal: number;
  /** Goods and deposits before tax. */
  subtotal: number;
  vatAmount: number;
  totalDiscount: number;
  transportFee: number;
  total: number;
}

export function computeOrderTotals(goods: Lines, deposits: Lines, transport: number): PurchaseOrderTotals {
  const amounts = goods.map(amountsOf);
  const sum = (field: keyof LineAmounts) => amounts.reduce((total, line) => total + line[field], 0);
  const productSubtotal = sum('net');
  const vat = sum('vat');
  const packagingSubtotal = roundTo(deposits.reduce((total, line) => total + line.unitPrice * line.quantity, 0));
  const transportFee = transport || 0;
  return {
    productSubtotal,
    packagingSubtotal,
    subtotal: roundTo(productSubtotal + packagingSubtotal),
    vatAmount: roundTo(vat),
    totalDiscount: sum('discountAmt'),
    transportFee,
    total: roundTo(productSubtotal + packagingSubtotal + vat + transportFee),
  };
}

/** Packages of one unit where the line has none. */
export const unitsPerPackageOf = ({ unitsPerPackage }: Pick<DocumentLine, 'unitsPerPackage'>): number => {
  const units = toNumber(unitsPerPackage);
  return units > 0 ? units : 1;
};

export const lineUnits = (line: DocumentLine): number => line.quantity * unitsPerPackageOf(line);

export const unitsOf = (lines: Lines): number => lines.reduce((sum, line) => sum + lineUnits(line), 0);

// ---------- In words ----------

/** "8 colis · 175 unités", without packages "5 unités". */
function quantitiesText(packages: number, units: number): string {
  const [shownPackages, shownUnits] = [formatNombre(packages, 2), formatNombre(units, 2)];
  if (packages > 0) {
    return units > 1 ? `${shownPackages} colis · ${shownUnits} unités` : `${shownPackages} colis · ${shownUnits} unité`;
  }
  return units > 1 ? `${shownUnits} unités` : `${shownUnits} unité`;
}

export const orderQuantitiesText = (goods: Lines): string =>
  quantitiesText(
    goods.reduce((sum, line) => sum + (line.supplierPackagingId ? line.quantity : 0), 0),
    unitsOf(goods),
  );

/** The line once another one has been joined to it. */
export const lineAfterAddText = (line: DocumentLine): string =>
  `Ligne après l’ajout : ${quantitiesText(line.supplierPackagingId ? line.quantity : 0, lineUnits(line))}`;

/** "−5" for a discount, "+5" for a surcharge, which is stored below 0. */
export function discountSign(discount: number): string {
  if (discount === 0) return '0';
  return `${discount > 0 ? '−' : '+'}${formatNombre(Math.abs(discount), 2)}`;
}

export const discountText = (discount: number): string => `${discountSign(discount)} %`;

/** On a chip. */
export const compactDiscount = (discount: number): string => `${discountSign(discount)}%`;

export const packageChangedText = (unitsToday: number, lineUnits: number): string =>
  `Colis changé chez le fournisseur : ×${unitsToday} aujourd’hui, la ligne garde ×${lineUnits}.`;
