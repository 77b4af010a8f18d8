import { parseList } from '../kit/reads/recordValues';
import type { Warehouse } from '../kit/warehouses';
import type { MobileUser } from '../link/session';

/** A customer as the server computer keeps him. */
export interface Client {
  id: string;
  /** No two customers have the same, whatever its case. */
  name: string;
  email?: string | null;
  phone?: string | null;
  /** On one line or several. */
  address?: string | null;
  /** "active", "inactive", or a word of an older form. */
  status?: string | null;
  /** His tariff; none means the default prices. */
  pricingCategoryId?: string | null;
  /** Payment terms in days, of goods and of packaging. Old records hold them as text: read them with `toNumber`. */
  paymentDueDays?: unknown;
  packagingDueDays?: unknown;
  deliveryZoneId?: string | null;
  /** How the fees of his zone apply to his orders. */
  deliveryFeeMode?: DeliveryFeeMode | null;
  /** Written for other stations, never read here. */
  deliveryFeeEnabled?: unknown;
  /** The most he may owe of goods and of packaging; none means no limit, 0 is a limit. */
  merchandiseCeiling?: number | null;
  packagingCeiling?: number | null;
  /** How many of his settlement slips may be in progress at once. */
  outstandingDeliveryLimit?: number | null;
  /** Where he is served, in more than one form: read them with `clientWarehouseIds`. */
  warehouseIds?: unknown;
  /** His only warehouse, on records from before there were several. */
  warehouseId?: string | null;
  totalOrders?: number;
  createdAt?: string | null;
  updatedAt?: string | null;
  deletedAt?: string | null;
}

export type DeliveryFeeMode = 'none' | 'flat' | 'per_bottle' | 'per_package';

/** Fees in Ariary. */
export interface DeliveryZone {
  id: string;
  name?: string;
  description?: string | null;
  sortOrder?: number | null;
  /** For a delivery. */
  flatFee?: number | null;
  /** The same, where there is no flat fee. */
  deliveryFee?: number | null;
  perBottleFee?: number | null;
  perPackageFee?: number | null;
  deletedAt?: string | null;
}

/** The fee modes as they are chosen; the customer's page has words of its own. */
export const FEE_MODE_OPTIONS: readonly { value: DeliveryFeeMode; label: string; sign: string }[] = [
  { value: 'none', label: 'Aucun', sign: '—' },
  { value: 'flat', label: 'Forfait', sign: '📦' },
  { value: 'per_bottle', label: 'Par bout.', sign: '🍾' },
  { value: 'per_package', label: 'Par colis', sign: '📦' },
];

export const FEE_MODE_LABELS: Record<DeliveryFeeMode, string> = {
  none: 'Aucun',
  flat: 'Forfait',
  per_bottle: 'Par bouteille',
  per_package: 'Par colis',
};

/** "Gargote du lac" has the initials "GD". A name may be a number in the records: it must not take the page. */
export const initialsOf = (name: unknown): string =>
  String(name ?? '')
    .trim()
    .split(/\s+/)
    .slice(0, 2)
    .map((word) => /[\p{L}\p{N}]/u.exec(word)?.[0].toUpperCase())
    .join('') || '?';

type User = Pick<MobileUser, 'id' | 'role' | 'warehouseIds'>;

/** Whether the user sees the customers of every warehouse. Older server computers end a role with a blank. */
export function seesEveryWarehouse(user: Pick<User, 'role'>): boolean {
  const role = String(user.role ?? '').trim();
  return role === '' || role === 'admin' || role === 'manager';
}

/** Those of the warehouses whose customers the user sees, in the order of the list; none without a user. */
export function entrepotsVisibles<W extends Pick<Warehouse, 'id' | 'assignedUserIds'>>(
  warehouses: readonly W[],
  user: User | null,
): W[] {
  if (!user) return [];
  if (seesEveryWarehouse(user)) return [...warehouses];
  const own = new Set(parseList(user.warehouseIds).map(String));
  return warehouses.filter(
    ({ id, assignedUserIds }) =>
      own.has(String(id)) || (user.id && parseList(assignedUserIds).some((userId) => String(userId) === user.id)),
  );
}
