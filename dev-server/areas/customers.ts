import type { Client, DeliveryZone } from '../../src/client-records/clientRecord';
import type { Office } from '../area';
import { checkRight } from '../rights';
import { FAMILIES, NAMED_CUSTOMERS, SHOPS, ZONES } from '../samples/customers';

export function customers({ collection, call, random, size, time }: Office) {
  const zones = collection<DeliveryZone>('delivery_zones');
  ZONES.forEach((zone, index) => {
    zones.insert({ sortOrder: index + 1, flatFee: 5_000 * index, ...zone });
  });

  const clients = collection<Client>('clients');
  call('POST /clients', ({ body, user }) => {
    checkRight(user, 'clients:create');
    return clients.insert(body as unknown as Client);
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
