import type { Tone } from '../kit/colors';
import type { IconName } from '../kit/icons';
import { nameOrder } from '../kit/lists/nameOrder';
import { isTrue, parseList } from '../kit/reads/recordValues';
import type { MobileUser } from '../link/session';

/** A place where the business holds money. Its balance and its state change only through the server's operations. */
export interface Treasury {
  id: string;
  name: string;
  /** A key of `TREASURY_TYPES`. */
  type?: string | null;
  /** "Ar" is printed where it is missing. */
  currency?: string | null;
  /** Who may use it on the phone: read it with `parseAssignedUserIds`. */
  assignedUserIds?: unknown;
  /** Without one it is used from every warehouse. */
  warehouseId?: string | null;
  balance: number;
  /** A cash-box session is open. Read it with `isTrue`. */
  isOpen?: unknown;
  /** Of the present or last session. */
  initialBalance?: number | null;
  openedAt?: string | null;
  openedByUserId?: string | null;
  openedByUserName?: string | null;
  /** Of the last closing. */
  closedAt?: string | null;
  finalBalance?: number | null;
  createdAt?: string;
  updatedAt?: string;
  createdByUserId?: string;
  createdByUserName?: string;
}

export interface TreasuryMovement {
  id: string;
  treasuryId: string;
  type: 'in' | 'out';
  /** Positive. */
  amount?: number | null;
  description?: string | null;
  date?: string | null;
  /** Stands in for a missing `date`. */
  createdAt?: string | null;
  /** "opening", "closing", "payment" or another kind of document. */
  documentType?: string | null;
  documentId?: string | null;
  documentNumber?: string | null;
  /** Of the treasury after it. */
  balance?: number | null;
  deletedAt?: string | null;
}

export interface TreasuryTransfer {
  id: string;
  /** "pending" while it waits for a decision. */
  status: string;
  fromTreasuryId: string;
  toTreasuryId: string;
  amount: number;
  description?: string | null;
  /** "closure": the money of a cash box that was closed. */
  transferType?: string | null;
  /** Of that closing. */
  receiptId?: string | null;
  createdByUserId?: string | null;
  createdByUserName?: string | null;
  createdAt?: string | null;
}

/** What the server computer writes when a cash box is closed. */
export interface TreasuryReceipt {
  id: string;
  treasuryId: string;
  closedAt: string;
  closedByUserName?: string | null;
  initialBalance: number;
  expectedBalance: number;
  actualBalance: number;
  difference: number;
  totalIn: number;
  totalOut: number;
  /** Those of the session. */
  movements?: readonly Pick<TreasuryMovement, 'date' | 'createdAt' | 'type' | 'amount' | 'description'>[] | null;
  /** Banknotes and coins, by value. */
  denominations?: Readonly<Record<string, number>> | null;
  denominationTotal?: number | null;
}

interface TreasuryType {
  label: string;
  icon: IconName;
  tone: Tone;
}

export const TREASURY_TYPES = {
  cash: { label: 'Espèces', icon: 'treasury', tone: 'success' },
  bank: { label: 'Banque', icon: 'bank', tone: 'info' },
  mobile_money: { label: 'Mobile Money', icon: 'mobile-money', tone: 'warning' },
} as const satisfies Record<string, TreasuryType>;

/** Treasuries of a type that this phone does not know are shown as cash boxes. */
export const treasuryType = ({ type }: Pick<Treasury, 'type'>): TreasuryType =>
  TREASURY_TYPES[type as keyof typeof TREASURY_TYPES] ?? TREASURY_TYPES.cash;

export const parseAssignedUserIds = (value: unknown): string[] => parseList<string>(value);

/** The treasuries that the user may use in this warehouse: open ones first, then by name. */
export function filterAccessibleTreasuries(
  treasuries: readonly Treasury[],
  user: Pick<MobileUser, 'id' | 'role'> | null,
  warehouseId: string | null,
): Treasury[] {
  const inWarehouse = (treasury: Treasury) =>
    !warehouseId || !treasury.warehouseId || treasury.warehouseId === warehouseId;
  return assignedTreasuries(treasuries, user)
    .filter((treasury) => user?.role === 'admin' || inWarehouse(treasury))
    .sort((a, b) => Number(isTrue(b.isOpen)) - Number(isTrue(a.isOpen)) || byName(a, b));
}

/** The user's treasuries in all warehouses; an administrator has every one. */
export function assignedTreasuries(
  treasuries: readonly Treasury[],
  user: Pick<MobileUser, 'id' | 'role'> | null,
): Treasury[] {
  if (user?.role === 'admin') return [...treasuries];
  if (!user?.id) return [];
  return treasuries.filter(({ assignedUserIds }) => parseAssignedUserIds(assignedUserIds).includes(user.id));
}

const byName = (a: Treasury, b: Treasury): number => nameOrder().compare(a.name ?? '', b.name ?? '');
