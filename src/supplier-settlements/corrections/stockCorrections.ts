import { toNumber } from '../../kit/cents';
import type { DocumentLine } from '../../orders/orderRecord';
import type { SupplierDocument } from '../../purchasing/supplierRecord';
import { trimmed } from '../settlementRecord';

/** What leaves the stock when an invoice is cancelled, and comes back when a credit note is deleted. */

interface StockAdjustment {
  itemId: string;
  itemType: 'product' | 'crate' | 'bottle';
  /** In units; below 0 they leave. */
  delta: number;
  /** None where nobody knows it. */
  warehouseId: string | undefined;
}

export interface StockReversal extends StockAdjustment {
  /** For the history of the stock. */
  reason: string;
}

/** `warehouseId`: of lines that name none. Bottles stay where they are. */
export const cancellationAdjustments = (
  { lines = [] }: SupplierDocument,
  warehouseId: string | undefined,
): StockAdjustment[] =>
  lines.flatMap((line): StockAdjustment[] => {
    const place = line.warehouseId || warehouseId;
    const isGoods = (line.type || 'product') === 'product';
    const productId = productOf(line);
    if (isGoods && productId) {
      return [{ itemId: productId, itemType: 'product', delta: -unitsOf(line), warehouseId: place }];
    }
    if (line.type !== 'packaging' || !line.crateId) return [];
    return [{ itemId: line.crateId, itemType: 'crate', delta: -toNumber(line.quantity), warehouseId: place }];
  });

/** Bottles come back only for a credit note that gave packaging back. */
export const deletionReversals = (
  { lines = [], number, creditNoteType }: SupplierDocument,
  warehouseId: string | undefined,
): StockReversal[] =>
  lines.flatMap((line): StockReversal[] => {
    const place = line.warehouseId || warehouseId;
    const quantity = toNumber(line.quantity);
    const { bottleId, crateId, packagingType } = line;
    const back: StockReversal[] = [];
    if (line.type === 'packaging' || packagingType) {
      const isBottle = Boolean(bottleId) || packagingType === 'bottle';
      const itemId = bottleId || crateId;
      if (isBottle && creditNoteType === 'packaging' && itemId) {
        const reason = `Suppression avoir fournisseur ${trimmed(number)}: bouteille x${quantity}`;
        back.push({ itemId, itemType: 'bottle', delta: quantity, warehouseId: place, reason });
      }
      if (crateId && packagingType !== 'bottle') {
        const reason = `Suppression avoir fournisseur ${trimmed(number)}: casier x${quantity}`;
        back.push({ itemId: crateId, itemType: 'crate', delta: quantity, warehouseId: place, reason });
      }
      return back;
    }
    const productId = productOf(line);
    if (!productId) return back;
    const units = unitsOf(line);
    const reason = `Suppression avoir fournisseur ${trimmed(number)}: ${line.designation || 'Produit'} x${units}`;
    return [{ itemId: productId, itemType: 'product', delta: units, warehouseId: place, reason }];
  });

const productOf = ({ productId, product }: DocumentLine) => productId || product?.id || '';

const unitsOf = ({ quantity, unitsPerPackage }: DocumentLine) => toNumber(quantity) * (toNumber(unitsPerPackage) || 1);

// ---------- Who may delete a credit note ----------

type CreditNoteKind = NonNullable<SupplierDocument['creditNoteType']>;
type RightKey = 'suppliers:cancel_invoice' | 'suppliers:product_return' | 'suppliers:empty_return';

/** Any of these rights lets its user delete the credit note. */
export function droitsSuppressionAvoir(creditNote: SupplierDocument): readonly RightKey[] {
  const { lines = [], creditNoteType } = creditNote;
  const kind = kindOf(creditNote);
  if (kind === 'cancellation') {
    return ['suppliers:cancel_invoice', 'suppliers:product_return', 'suppliers:empty_return'];
  }
  if (lines.some(isGoodsLine)) return ['suppliers:product_return'];
  // Nothing tells what it lowered.
  if (kind === 'product' && lines.length === 0 && !creditNoteType) {
    return ['suppliers:product_return', 'suppliers:empty_return'];
  }
  return kind === 'packaging' ? ['suppliers:empty_return'] : ['suppliers:product_return'];
}

/** Old credit notes do not say it. */
function kindOf({ creditNoteType, cancelledInvoiceId, number, lines = [] }: SupplierDocument): CreditNoteKind {
  if (creditNoteType && ['cancellation', 'packaging', 'product'].includes(creditNoteType)) return creditNoteType;
  if (cancelledInvoiceId || /^AN\d{6}$/.test(trimmed(number))) return 'cancellation';
  return lines.length > 0 && lines.every(isPackagingLine) ? 'packaging' : 'product';
}

const isPackagingLine = ({ type, packagingType }: DocumentLine) =>
  type === 'packaging' || (Boolean(packagingType) && type !== 'product');

const isGoodsLine = (line: DocumentLine) => line.type === 'product' || (!line.type && productOf(line) !== '');
