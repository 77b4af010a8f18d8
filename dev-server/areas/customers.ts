import type { Office } from '../area';
import { checkRight } from '../rights';
import { FAMILIES, NAMED_CUSTOMERS, SHOPS, ZONES } from '../samples/customers';
import type { Row } from '../table';

export interface Customer extends Row {
  name: string;
  email?: string;
  phone: string;
  address: string;
  /** "active", "inactive", or a word of an older form. */
  status: string;
  pricingCategoryId: string | null;
  paymentDueDays: number | null;
  packagingDueDays: number | null;
  deliveryZoneId: string | null;
  deliveryFeeMode: 'none' | 'flat' | 'per_bottle' | 'per_package';
  deliveryFeeEnabled: boolean;
  merchandiseCeiling: number | null;
  packagingCeiling: number | null;
  outstandingDeliveryLimit: number | null;
  /** Older rows hold a text with commas. */
  warehouseIds: readonly string[] | string;
  totalOrders: number;
  createdAt: string;
  updatedAt: string;
}

export interface DeliveryZone extends Row {
  name: string;
  sortOrder: number;
  flatFee: number;
  /** Charged where there is no flat fee. */
  deliveryFee?: number;
  perBottleFee?: number;
  perPackageFee?: number;
}

export function customers({ collection, call, random, size, time }: Office) {
  const zones = collection<DeliveryZone>('delivery_zones');
  ZONES.forEach((zone, index) => {
    zones.insert({ sortOrder: index + 1, flatFee: 5_000 * index, ...zone });
  });

  const clients = collection<Customer>('clients');
  call('POST /clients', ({ body, user }) => {
    checkRight(user, 'clients:create');
    return clients.insert(body as unknown as Customer);
  });
  call('PATCH /clients/:id', ({ id, body, user }) => {
    const isSwitch = Object.keys(body).every((field) => field === 'status' || field === 'updatedAt');
    checkRight(user, isSwitch ? 'clients:toggle_status' : 'clients:edit');
    return clients.update(id, body);
  });
  call('DELETE /clients/:id', ({ id, user }) => {
    checkRight(user, 'clients:delete');
    clients.remove(id);
  });

  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)]!;
  const count = size === 'large' ? 3_000 : 40;
  for (let n = 1; n <= count; n++) {
    const createdAt = time(Math.floor(random() * 900));
    const zone = ZONES[n % 9]!;
    const named = NAMED_CUSTOMERS[n - 1];
    clients.insert({
      id: `C${n}`,
      name: `${pick(SHOPS)} ${pick(FAMILIES)}${count > 100 ? ` ${n}` : ''}`,
      phone: `+261 34 ${10 + (n % 90)} ${100 + (n % 900)} ${String(n % 100).padStart(2, '0')}`,
      address: `Lot ${pick(['II', 'III', 'IV'])} ${pick(['A', 'F', 'K'])} ${n}, ${zone.name}`,
      status: n % 17 === 0 ? 'inactive' : 'active',
      pricingCategoryId: null,
      paymentDueDays: pick([null, 7, 15, 30]),
      packagingDueDays: pick([null, 15, 30]),
      deliveryZoneId: n % 10 === 0 ? null : zone.id,
      deliveryFeeMode: 'none',
      merchandiseCeiling: pick([null, 500_000, 2_000_000]),
      packagingCeiling: pick([null, 300_000]),
      outstandingDeliveryLimit: null,
      warehouseIds: n % 7 === 0 ? '3, 5' : ['3'],
      totalOrders: Math.floor(random() * 60),
      createdAt,
      updatedAt: createdAt,
      deliveryFeeEnabled: (named?.deliveryFeeMode ?? 'none') !== 'none',
      ...named,
    });
  }
}
