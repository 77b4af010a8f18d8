import type { Client, DeliveryZone } from '../../src/client-records/clientRecord';

export const ZONES: readonly DeliveryZone[] = [
  { id: 'Z1', name: 'Ambatofisaka-Nord', flatFee: 0, deliveryFee: 3_000, perBottleFee: 25, perPackageFee: 500 },
  { id: 'Z2', name: 'Antsirabolo', flatFee: 2_000 },
  { id: 'Z3', name: 'Tsarafandry' },
  { id: 'Z4', name: 'Ankadivola-Bas' },
  { id: 'Z5', name: 'Beravinaty' },
  { id: 'Z6', name: 'Fiadamanga' },
  { id: 'Z7', name: 'Mahasoalina' },
  { id: 'Z8', name: 'Tanambolisoa' },
  { id: 'Z9', name: 'Vohitsarana' },
  { id: 'Z10', name: 'Ancienne route', flatFee: 1_500, deletedAt: '2024-05-02T08:00:00.000Z' },
];

/** The customers that own the sample slips; then names that every screen must bear. */
export const NAMED_CUSTOMERS: readonly Client[] = [
  terms('C1', 'Épicerie Voahirana', 7, 15, 'Z1', {
    phone: '034 00 000 01',
    pricingCategoryId: 'TG',
    deliveryFeeMode: 'per_package',
    merchandiseCeiling: 475_000,
    packagingCeiling: 200_000,
    outstandingDeliveryLimit: 7,
  }),
  terms('C2', 'Gargote Tsilavina', 0, 0, 'Z2', {
    phone: '',
    email: 'tsilavina@gargote.example',
    deliveryFeeMode: 'flat',
    warehouseIds: '3, 4',
  }),
  terms('C3', 'Bar Manjakalanitra', 30, 30, null, { deliveryFeeMode: 'per_bottle', packagingCeiling: 50_000 }),
  terms('C4', 'Kiosque Rindrasoa', 15, 30, 'Z3', { pricingCategoryId: 'TD', outstandingDeliveryLimit: 35 }),
  // Stored as text by an older form.
  terms('C5', 'Boissons Lalaosoa', '15', 0, 'Z1', {
    deliveryFeeMode: 'flat',
    merchandiseCeiling: 0,
  }),
  terms('C6', 'Hôtel Mahatazana', 30, 30, 'Z2', { status: 'inactive', pricingCategoryId: 'TX' }),
  {
    id: 'C7',
    name: 'Société Andriamampianina & Fils, Boissons et Épicerie du Lac',
    address: 'Lot II K 48 ter, derrière le grand marché\nAntsirabolo',
    merchandiseCeiling: 112_450_000,
    warehouseIds: ['3', '4', '5', '6', '7', '9'],
  },
  terms('C8', 'O’Brien <Import> "Tana"', null, null, null, { phone: '', address: '' }),
  { id: 'C9', name: 'Snack Fanantenana', status: 'suspendu', warehouseIds: [] },
  terms('C10', 'Grossiste Volatsara & Fils — dépôt annexe du marché couvert', 2, 30, 'Z4'),
];

function terms(
  id: string,
  name: string,
  paymentDueDays: unknown,
  packagingDueDays: unknown,
  deliveryZoneId: string | null,
  others: Partial<Client> = {},
): Client {
  return {
    id,
    name,
    paymentDueDays,
    packagingDueDays,
    deliveryZoneId,
    status: 'active',
    merchandiseCeiling: null,
    packagingCeiling: null,
    warehouseIds: ['3'],
    ...others,
  };
}

export const SHOPS = ['Épicerie', 'Bar', 'Gargote', 'Hôtel', 'Grossiste', 'Chez', 'Snack', 'Kiosque'];

export const FAMILIES = [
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
