import { toNumber } from '../../kit/cents';
import { isTrue, parseList } from '../../kit/reads/recordValues';
import type { MobileUser } from '../../link/session';

/** Goods or empties that one warehouse has sent to another. Amounts in Ariary. */
export interface StockTransfer {
  id: string;
  number: string;
  /** "empty_packaging" or "merchandise", which a missing one means too. */
  docType?: string | null;
  /** "validated": sent, and waiting to be received. */
  status: string;
  fromWarehouseName?: string | null;
  toWarehouseId: string;
  toWarehouseName?: string | null;
  validatedAt?: string | null;
  validatedByName?: string | null;
  totalAmount?: number;
  /** Of the goods, without their packaging. */
  totalNU?: number;
  notes?: string | null;
  deletedAt?: string | null;
  /** May arrive as JSON text: read them with `receivedLines`. */
  lines: readonly StockTransferLine[];
}

export interface StockTransferLine {
  id: string;
  /** "product", "crate", or another kind. */
  itemType: string;
  itemId?: string;
  itemName: string;
  /** In packages where a package holds more than one unit. */
  quantity: number;
  unitsPerPackage?: number | null;
  packagingLabel?: string | null;
  /** Worked out from the goods. Flags may arrive as 1 or "1": read them with `isTrue`. */
  isAutoPackaging?: unknown;
  /** For information: never shown, counted or received. */
  isInfoOnly?: unknown;
  totalPrice?: number;
}

export const receivedLines = ({ lines }: Pick<StockTransfer, 'lines'>): StockTransferLine[] =>
  parseList<StockTransferLine>(lines).filter(({ isInfoOnly }) => !isTrue(isInfoOnly));

export const carriesEmpties = ({ docType }: StockTransfer): boolean => docType === 'empty_packaging';

const unitsIn = ({ quantity, unitsPerPackage }: StockTransferLine): number =>
  toNumber(quantity) * Math.max(1, toNumber(unitsPerPackage));

/** The units that a line shows: those of a package without a name are not told. */
export const shownUnits = (line: StockTransferLine): number =>
  line.packagingLabel ? unitsIn(line) : toNumber(line.quantity);

/** What enters the stock. */
export const transferUnits = (transfer: Pick<StockTransfer, 'lines'>): number =>
  receivedLines(transfer).reduce((sum, line) => sum + unitsIn(line), 0);

/** What its reception changes in which stock, as JSON. */
export const whatEnters = (transfer: StockTransfer) => [
  transfer.toWarehouseId,
  ...receivedLines(transfer).map((line) => [line.itemName, unitsIn(line)]),
];

/** Every line is received in full. */
export function receptionBody(transfer: StockTransfer, user: MobileUser | null) {
  const userName = user?.fullName || user?.username;
  return {
    transferId: transfer.id,
    receivedLines: receivedLines(transfer).map(({ id, quantity }) => ({ lineId: id, receivedQuantity: quantity })),
    ...(user && { userId: user.id }),
    ...(userName && { userName }),
  };
}
