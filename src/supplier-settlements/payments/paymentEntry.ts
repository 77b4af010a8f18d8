import type { MarqueEcriture } from '../../journal/marker';
import { exceeds } from '../../kit/cents';
import { formatAriary } from '../../kit/formats';
import type { IconName } from '../../kit/icons';
import { isTrue } from '../../kit/reads/recordValues';
import type { MobileUser } from '../../link/session';
import type { SupplierDocument, SupplierSettlement } from '../../purchasing/supplierRecord';
import { PART_LABELS, type PartSums, SLIP_PARTS, type SlipPart, sumOf } from '../../slips/slipParts';
import { PAYMENT_METHODS, type PaymentMethod } from '../../slips/slipRecord';
import { parseAssignedUserIds, type Treasury } from '../../treasury/treasuryRecord';
import { paymentId } from './recordedPayments';

/** What the business pays a supplier, as it is typed. */

export interface PaymentEntry {
  amounts: PartSums;
  method: PaymentMethod;
  treasury: Treasury | undefined;
  reference: string;
  /** "2027-01-04" */
  date: string;
}

// ---------- How, and whence ----------

interface SupplierMethod {
  /** Of the treasuries that pay in this way. */
  treasuryType: string;
  icon: IconName;
  /** What the field for it asks for. */
  reference?: string;
}

/** In the order in which they are offered. */
const METHODS: Readonly<Record<PaymentMethod, SupplierMethod>> = {
  cash: { treasuryType: 'cash', icon: 'cash' },
  check: { treasuryType: 'bank', icon: 'check', reference: 'N° chèque' },
  transfer: { treasuryType: 'bank', icon: 'bank-transfer', reference: 'N° virement' },
  mobile_money: { treasuryType: 'mobile_money', icon: 'mobile-money' },
};

export const METHOD_CHOICES = (Object.keys(METHODS) as PaymentMethod[]).map((value) => ({
  value,
  label: PAYMENT_METHODS[value].label,
  icon: METHODS[value].icon,
}));

export const referenceExample = (method: PaymentMethod): string | undefined => METHODS[method].reference;

/** Open, and opened by the user or assigned to him. An administrator pays from all that are open. */
export const usableTreasuries = (
  treasuries: readonly Treasury[],
  user: Pick<MobileUser, 'id' | 'role'> | null,
): Treasury[] =>
  treasuries.filter(({ isOpen, openedByUserId, assignedUserIds }) => {
    if (!user || !isTrue(isOpen)) return false;
    const isHis = String(openedByUserId ?? '') === user.id || parseAssignedUserIds(assignedUserIds).includes(user.id);
    return user.role === 'admin' || isHis;
  });

export const treasuriesFor = (method: PaymentMethod, usable: readonly Treasury[]): Treasury[] =>
  usable.filter(({ type }) => (type || 'cash') === METHODS[method].treasuryType);

export const covers = ({ balance }: Treasury, total: number): boolean => !exceeds(total, balance ?? 0);

// ---------- The payments ----------

/** Why nothing can leave. */
export function refusalOfPayment({ amounts, treasury, date }: PaymentEntry): string | undefined {
  const total = sumOf(amounts);
  if (!(total > 0)) return 'Au moins un montant doit être supérieur à 0';
  if (!treasury) return 'Sélectionnez une caisse';
  if (!covers(treasury, total)) return `Solde insuffisant (${formatAriary(treasury.balance)} disponible)`;
  return date ? undefined : 'Date requise';
}

export const partsOf = (amounts: PartSums): SlipPart[] => SLIP_PARTS.filter((part) => Number(amounts[part]) > 0);

export const paymentWords = (amounts: PartSums): string =>
  partsOf(amounts)
    .map((part) => `${PART_LABELS[part].short} ${formatAriary(amounts[part])}`)
    .join(' + ');

/** One part of the entry, as it is sent. */
export function paymentFields(
  { amounts, method, treasury, reference, date }: PaymentEntry,
  part: SlipPart,
  { supplierId, supplierName }: SupplierSettlement,
  marker: Pick<MarqueEcriture, 'id' | 'date'>,
): SupplierDocument {
  const place = partsOf(amounts).indexOf(part);
  return {
    id: paymentId(marker.id, part),
    type: 'payment',
    number: `PAY${String(Date.parse(marker.date)).slice(-6)}${place > 0 ? `-${place}` : ''}`,
    date: `${date}T00:00:00.000Z`,
    supplierId,
    supplierName,
    amount: amounts[part],
    method,
    paymentType: part,
    reference: reference.trim() || undefined,
    treasuryId: treasury?.id,
  };
}
