import type { Customer, DeliveryZone } from '../areas/customers';

export const ZONES: readonly Pick<DeliveryZone, 'id' | 'name' | 'deletedAt'>[] = [
  { id: 'Z1', name: 'Ambatofisaka-Nord' },
  { id: 'Z2', name: 'Antsirabolo' },
  { id: 'Z3', name: 'Tsarafandry' },
  { id: 'Z4', name: 'Ankadivola-Bas' },
  { id: 'Z5', name: 'Beravinaty' },
  { id: 'Z6', name: 'Fiadamanga' },
  { id: 'Z7', name: 'Mahasoalina' },
  { id: 'Z8', name: 'Tanambolisoa' },
  { id: 'Z9', name: 'Vohitsarana' },
  { id: 'Z10', name: 'Ancienne route', deletedAt: '2024-05-02T08:00:00.000Z' },
];

type Named = Pick<Customer, 'id' | 'name'> & Partial<Customer>;

/** The customers that own the sample slips; then names that every screen must bear. */
export const NAMED_CUSTOMERS: readonly Named[] = [
  terms('C1', 'Épicerie Voahirana', 7, 15, 'Z1', { phone: '034 00 000 01' }),
  terms('C2', 'Gargote Tsilavina', 0, 0, 'Z2', { phone: '', warehouseIds: '3, 4' }),
  terms('C3', 'Bar Manjakalanitra', 30, 30, null),
  terms('C4', 'Kiosque Rindrasoa', 15, 30, 'Z3'),
  // Stored as text by an older form.
  terms('C5', 'Boissons Lalaosoa', '15' as unknown as number, 0, 'Z1'),
  terms('C6', 'Hôtel Mahatazana', 30, 30, 'Z2', { status: 'inactive' }),
  { id: 'C7', name: 'Société Andriamampianina & Fils, Boissons et Épicerie du Lac' },
  { id: 'C8', name: 'O’Brien <Import> "Tana"' },
];

function terms(
  id: string,
  name: string,
  paymentDueDays: number,
  packagingDueDays: number,
  deliveryZoneId: string | null,
  others: Partial<Customer> = {},
): Named {
  return {
    id,
    name,
    paymentDueDays,
    packagingDueDays,
    deliveryZoneId,
    status: 'active',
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
