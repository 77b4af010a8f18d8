import type { Office } from '../area';
import type { Row } from '../table';

export interface Customer extends Row {
  name: string;
  phone: string;
  address: string;
  status: 'active' | 'inactive';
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
}

export function customers({ collection, random, size, time }: Office) {
  const zones = collection<DeliveryZone>('delivery_zones');
  ZONES.forEach((name, index) => {
    zones.insert({ id: `Z${index + 1}`, name, sortOrder: index + 1, flatFee: 5_000 * index });
  });

  const clients = collection<Customer>('clients');
  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)]!;
  const count = size === 'large' ? 3_000 : 40;
  for (let n = 1; n <= count; n++) {
    const createdAt = time(Math.floor(random() * 900));
    clients.insert({
      id: `C${String(n).padStart(4, '0')}`,
      name: LONG_NAMES[n] ?? `${pick(SHOPS)} ${pick(FAMILIES)}${count > 100 ? ` ${n}` : ''}`,
      phone: `+261 34 ${10 + (n % 90)} ${100 + (n % 900)} ${String(n % 100).padStart(2, '0')}`,
      address: `Lot ${pick(['II', 'III', 'IV'])} ${pick(['A', 'F', 'K'])} ${n}, ${pick(ZONES)}`,
      status: n % 17 === 0 ? 'inactive' : 'active',
      pricingCategoryId: null,
      paymentDueDays: pick([null, 7, 15, 30]),
      packagingDueDays: pick([null, 15, 30]),
      deliveryZoneId: n % 9 === 0 ? null : `Z${1 + (n % ZONES.length)}`,
      deliveryFeeMode: 'none',
      deliveryFeeEnabled: false,
      merchandiseCeiling: pick([null, 500_000, 2_000_000]),
      packagingCeiling: pick([null, 300_000]),
      outstandingDeliveryLimit: null,
      warehouseIds: n % 7 === 0 ? '3, 5' : ['3'],
      totalOrders: Math.floor(random() * 60),
      createdAt,
      updatedAt: createdAt,
    });
  }
}

const ZONES = ['Analakely', 'Anosizato', 'Itaosy', 'Ivato', 'Ambohimanarina', 'Tanjombato'];
const SHOPS = ['Épicerie', 'Bar', 'Gargote', 'Hôtel', 'Grossiste', 'Chez', 'Snack', 'Kiosque'];
const FAMILIES = [
  'Rakoto',
  'Rasoa',
  'Andry',
  'Lalao',
  'Ravaka',
  'Tojo',
  'Mirana',
  'Haja',
  'Nirina',
  'Faly',
  'Noro',
  'Hery',
];

/** Names that screens must bear, by the number of their customer. */
const LONG_NAMES: Record<number, string> = {
  3: 'Société Andriamampianina & Fils, Boissons et Épicerie du Lac',
  5: 'O’Brien <Import> "Tana"',
};
