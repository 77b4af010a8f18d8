import type { DocumentLine } from '../../src/orders/orderRecord';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import type { Calendar } from './calendar';
import { deposits, goods, purchaseOrder } from './purchases';

const cartons = (quantity: number) => goods('P1', quantity, 15_000, { discount: 5, package: ['SP1', 'Carton 24', 24] });

const SMALL_DELIVERY = [cartons(5), ...deposits({ B1: 120, K2: 5 })];

/** Each order of the brewery shows another state; those of the importer fill more than one page. */
export function samplePurchaseOrders(calendar: Calendar): PurchaseOrder[] {
  const order = (
    id: string,
    daysAgo: number,
    lines: readonly DocumentLine[],
    fields: Partial<PurchaseOrder> = {},
  ): PurchaseOrder => purchaseOrder(calendar, id, 'SUP1', daysAgo, lines, fields);

  return [
    // A part has come in, in packages that the supplier has changed since. The transport has a price and no mode.
    order(
      'PO1',
      4,
      [
        goods('P1', 10, 7_600, { package: ['SP1', 'Carton 24', 12], receivedQuantity: 4 }),
        goods('P2', 2, 11_990, { package: ['SP6', 'Pack 15', 15], discount: 2.5 }),
        goods('P2', 6, 820),
        goods('P6', 1, 93_708_333),
        ...received(deposits({ B1: 120, B2: 36, K2: 7 }), { B1: 48, K2: 2 }),
      ],
      { transportFee: 5_000 },
    ),
    inOlderForm(
      order('PO2', 3, [cartons(12), ...deposits({ B1: 288, K2: 12 })], { status: 'draft', warehouseId: null }),
    ),
    // Its warehouse is no longer used.
    order('PO3', 2, SMALL_DELIVERY, { warehouseId: '9' }),
    // Its warehouse takes only empties.
    order('PO4', 1, [{ designation: 'Palettes consignées, selon accord', quantity: 1, unitPrice: 0, totalPrice: 0 }], {
      warehouseId: '5',
    }),
    order('PO5', 1, [cartons(10), ...deposits({ B1: 240, K2: 10 })], {
      warehouseId: '4',
      transportFee: 12_000,
      transportFeeMode: 'flat',
      transportFeeUnitCost: 12_000,
      transportFeeUnitCount: 1,
    }),
    order('PO6', 6, SMALL_DELIVERY, { status: 'received' }),
    order('PO7', 9, [cartons(4), goods('P1', 7, 640), ...deposits({ B1: 103, K2: 5 })], {
      status: 'received',
      settlementId: 'SS1',
    }),
    order('PO8', 30, [goods('P3', 10, 2_500)], { status: 'cancelled', settlementId: 'SS6' }),
    order('PO9', 12, [goods('P3', 50, 25, { vatRate: 0, currency: 'EUR' })], {
      status: 'received',
      currency: 'EUR',
      settlementId: 'SS3',
    }),
    order('PO10', 40, [goods('P2', 12, 820)], { status: 'archived' }),
    ...Array.from({ length: 35 }, (_, n) =>
      purchaseOrder(
        calendar,
        `PO${101 + n}`,
        'SUP2',
        // Some share a day, also across the end of a page.
        10 + Math.floor(n / 4),
        [goods('P1', 24 * (1 + (n % 3)), 655, { discount: -5 }), ...deposits({ B1: 24 * (1 + (n % 3)) })],
        { status: 'received', settlementId: 'SS11' },
      ),
    ),
  ];
}

const received = (lines: readonly DocumentLine[], pieces: Readonly<Record<string, number>>): DocumentLine[] =>
  lines.map((line) => ({ ...line, receivedQuantity: pieces[line.bottleId ?? line.crateId ?? ''] ?? 0 }));

/** Older stations stored the lines as one text, and did not say what a deposit is for. */
const inOlderForm = (order: PurchaseOrder): PurchaseOrder => ({
  ...order,
  lines: JSON.stringify(order.lines.map(({ packagingType, ...line }) => line)) as unknown as DocumentLine[],
});
