import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import type { Calendar } from './calendar';
import {
  creditNote,
  deposits,
  goods,
  invoice,
  invoiceOf,
  openingBalance,
  payment,
  purchaseOrder,
  type SettlementWithDocuments,
  settlement,
} from './purchases';

/**
 * The orders and settlements of the lemonade maker, and three of others. Each settlement has something to refuse, to move or to
 * show; the first holds every kind of document.
 */
export function manjavoloOrders(calendar: Calendar): PurchaseOrder[] {
  const received = (
    id: string,
    daysAgo: number,
    [total, fee = 0]: readonly number[],
    fields: Partial<PurchaseOrder> = {},
  ) => {
    const lines = [goods('P3', 10, (total! - fee) / 10, { vatRate: 0 })];
    const others = { status: 'received', transportFee: fee, ...fields };
    return purchaseOrder(calendar, id, 'SUP5', daysAgo, lines, others);
  };
  return [
    purchaseOrder(
      calendar,
      'PO11',
      'SUP5',
      30,
      [goods('P1', 30, 9_500, { package: ['SP1', 'Casier', 12] }), ...deposits({ B1: 360, K1: 30 })],
      { status: 'received', transportFee: 15_000, settlementId: 'BF01' },
    ),
    purchaseOrder(calendar, 'PO21', 'SUP5', 25, [goods('P1', 500, 600), ...deposits({ K1: 12 })], {
      status: 'received',
      transportFee: 12_000,
      settlementId: 'BF02',
    }),
    ...Object.entries({ PO51: 90_000, PO71: 55_000, PO81: 25_000 }).map(([id, total], index) =>
      received(id, 44 - 2 * index, [total], { settlementId: 'BF04' }),
    ),
    // To be invoiced.
    received('PO31', 9, [105_000, 5_000], { lines: [] }),
    received('PO32', 8, [48_000]),
    received('PO33', 7, [62_500]),
    received('PO34', 6, [112_450_000]),
    received('PO35', 5, [17_000, 2_000]),
    received('PO36', 4, [840.5], { currency: 'EUR' }),
  ];
}

export function manjavoloSettlements(
  { day, dayKey }: Calendar,
  orders: readonly PurchaseOrder[],
): SettlementWithDocuments[] {
  const invoiceFor = (orderId: string, number: string, date: string) => {
    return { ...invoiceOf(orders.find(({ id }) => id === orderId)!), number, date };
  };
  const of = (id: string, daysAgo: number, fields: object = {}) => ({
    id,
    number: id,
    supplierId: 'SUP5',
    date: day(daysAgo, 8),
    dueDate: dayKey(daysAgo - 30),
    ...fields,
  });
  const merged = (mergedIntoId: string, orderId?: string) => ({ status: 'merged', mergedIntoId, orderId });
  const from = (settlementId: string, ...documentIds: string[]) => ({ settlementId, documentIds });
  const second = [
    goods('P2', 10, 12_000, { package: ['SP6', 'Casier', 24], discount: 5 }),
    ...deposits({ B2: 240, K2: 10 }),
  ];

  return [
    settlement(of('BF01', 32, { orderId: 'PO11' }), [
      { ...openingBalance(180_000, 64_000), number: 'REPRISE', date: day(32) },
      { ...invoiceFor('PO11', 'FA-101', day(30)), id: 'FA-101' },
      invoice(second, { id: 'FA-102', number: 'FA-102', date: day(28), transportFee: 5_000, warehouseId: '3' }),
      payment('product', 250_000, { date: day(26), number: 'PAY104000' }),
      payment('packaging', 100_000, { date: day(26), number: 'PAY104000-1' }),
      creditNote('product', 12_000, { date: day(24), number: 'AV105000', cancelledInvoiceId: 'FA-101' }),
      creditNote('packaging', deposits({ K1: 20, B1: 100 }), { date: day(22), number: 'AV106000', warehouseId: '3' }),
      // The transport is not among its lines, and leaves with the invoice all the same.
      creditNote('cancellation', second, {
        date: day(20),
        number: 'AN107000',
        cancelledInvoiceId: 'FA-102',
        amount: 361_800,
      }),
      payment('product', 6_000, { date: day(18), id: 'SRIST108000', number: 'RIST-1', treasuryId: null, method: null }),
    ]),
    settlement(of('BF02', 27, { orderId: 'PO21' }), [
      { ...invoiceFor('PO21', 'FA-201', day(25)), id: 'FA-201' },
      invoice(120_000, { id: 'FA-202', number: 'FA-202', date: day(23), discountApplied: 1 }),
      invoice(45_000, { id: 'FA-203', number: 'FA-203', date: day(21) }),
      payment('product', 200_000, { date: day(19) }),
    ]),
    settlement(of('BF03', 16), [invoice(64_000, { id: 'FA-301', number: 'FA-301' })]),
    settlement(
      of('BF04', 36, {
        orderId: '__merged__',
        mergedFrom: '["BF05","BF06"]',
        originalDocuments: JSON.stringify([from('BF05', 'FA-501'), from('BF06', 'FA-701', 'FA-801', 'FA-601')]),
      }),
      [
        { ...invoiceFor('PO51', 'FA-501', day(44)), id: 'FA-501' },
        { ...invoiceFor('PO71', 'FA-701', day(42)), id: 'FA-701' },
        { ...invoiceFor('PO81', 'FA-801', day(40)), id: 'FA-801' },
        invoice(30_000, { id: 'FA-601', number: 'FA-601', date: day(38) }),
      ],
    ),
    settlement(of('BF05', 44, merged('BF04', 'PO51')), []),
    settlement(
      of('BF06', 39, {
        ...merged('BF04', '__merged__'),
        mergedFrom: ['BF07', 'BF08'],
        originalDocuments: [from('BF07', 'FA-701'), from('BF08', 'FA-801')],
      }),
      [],
    ),
    settlement(of('BF07', 42, merged('BF06', 'PO71')), []),
    settlement(of('BF08', 40, merged('BF06', 'PO81')), []),
    // All that came with the first invoice went back; the second covers a part of it.
    settlement(of('BF09', 15), [
      invoice([goods('P3', 10, 10_000, { vatRate: 0 })], { id: 'FA-901', number: 'FA-901' }),
      invoice([goods('P3', 6, 10_000, { vatRate: 0 })], { id: 'FA-902', number: 'FA-902', date: day(14) }),
      creditNote('product', [goods('P3', 10, 10_000, { vatRate: 0 })], { date: day(13), number: 'AV903000' }),
    ]),
    settlement(of('BF10', 60, { status: 'paid' }), [invoice(35_000), payment('product', 35_000, { date: day(31) })]),
    settlement(of('BF11', 58, { status: 'cancelled' }), [invoice(22_000)]),
    settlement(of('BF12', 12, { currency: 'EUR' }), [invoice(1_250.5)]),
    // BF13 has no number.
    settlement(of('SS1767000000013', 11, { number: null, supplierId: 'SUP6' }), []),
    settlement(of('BF14', 10, { supplierId: 'SUP6' }), [
      inOlderForm(
        invoice([goods('P6', 1, 98_450_000, { vatRate: 0 }), ...deposits({ K1: 1_640 })], { transportFee: 880_000 }),
      ),
      payment('product', 0.5, { date: day(9) }),
    ]),
    settlement(of('BF15', 8), [
      invoice([goods('P3', 20, 2_600, { vatRate: 0 }), ...deposits({ K1: 3 })]),
      payment('product', 60_000, { date: day(7) }),
      payment('packaging', 4_000, { date: day(7) }),
    ]),
    settlement(of('BF16', 200, { supplierId: 'SUP4' }), [invoice(18_000)]),
  ];
}

/** Older stations stored the lines as one text. */
const inOlderForm = (draft: ReturnType<typeof invoice>) => ({
  ...draft,
  lines: JSON.stringify(draft.lines) as unknown as [],
});
