import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import type { Calendar } from './calendar';
import {
  creditNote,
  goods,
  invoice,
  invoiceOf,
  openingBalance,
  payment,
  type SettlementWithDocuments,
  settlement,
} from './purchases';

/** Each settlement of the brewery shows another state; the importer has one for all his orders. */
export function sampleSettlements(
  { day, dayKey }: Calendar,
  orders: readonly PurchaseOrder[],
): SettlementWithDocuments[] {
  const orderOf = (orderId: string) => orders.find(({ id }) => id === orderId)!;
  const ofImporter = orders.filter(({ settlementId }) => settlementId === 'SS11');
  const brewery = { supplierId: 'SUP1' };
  const merged = { ...brewery, status: 'merged', mergedIntoId: 'SS9' } as const;

  return [
    settlement(
      { id: 'SS1', number: 'BDR-F000001', ...brewery, date: day(9, 16), dueDate: dayKey(-36), orderId: 'PO7' },
      [
        invoiceOf(orderOf('PO7')),
        creditNote('product', 12_000, { date: day(8) }),
        payment('packaging', 100_000, { date: day(5) }),
      ],
    ),
    // Without a number; due at a time.
    settlement({ id: 'SS1767000000002', ...brewery, date: day(14), dueDate: day(-16) }, [invoice(60_000)]),
    settlement(
      {
        id: 'SS3',
        number: 'BDR-F000003',
        ...brewery,
        date: day(12, 16),
        dueDate: dayKey(-33),
        orderId: 'PO9',
        currency: 'EUR',
      },
      [invoiceOf(orderOf('PO9'))],
    ),
    // Nothing is left to pay, though nobody has archived it.
    settlement({ id: 'SS4', number: 'BDR-F000004', ...brewery, date: day(20), dueDate: dayKey(10) }, [
      invoice(15_000),
      creditNote('cancellation', 15_000, { date: day(19), cancelledInvoiceId: 'INV-SS4-1' }),
    ]),
    settlement({ id: 'SS5', number: 'BDR-F000005', ...brewery, date: day(50), dueDate: dayKey(5), status: 'paid' }, [
      invoice(80_000),
      payment('product', 80_000, { date: day(10) }),
    ]),
    settlement(
      {
        id: 'SS6',
        number: 'BDR-F000006',
        ...brewery,
        date: day(30),
        dueDate: dayKey(-15),
        status: 'cancelled',
        orderId: 'PO8',
      },
      [invoiceOf(orderOf('PO8'))],
    ),
    settlement({ id: 'SS7', number: 'BDR-F000007', ...merged, date: day(26), dueDate: dayKey(-19) }, []),
    settlement({ id: 'SS8', number: 'BDR-F000008', ...merged, date: day(25), dueDate: dayKey(-20) }, []),
    settlement(
      {
        id: 'SS9',
        number: 'BDR-FM000009',
        ...brewery,
        date: day(24),
        dueDate: dayKey(-19),
        orderId: '__merged__',
        mergedFrom: '["SS7","SS8"]',
        originalDocuments: JSON.stringify([
          { settlementId: 'SS7', documentIds: ['INV-SS9-1'] },
          { settlementId: 'SS8', documentIds: ['INV-SS9-2', 'CN-SS9-3'] },
        ]),
      },
      [
        invoice(40_000, { date: day(26) }),
        invoice(25_000, { date: day(25) }),
        // From before credit notes had a type.
        creditNote(undefined, [goods('P3', 2, 2_500, { vatRate: 0 })], { date: day(24, 8) }),
      ],
    ),
    settlement(
      {
        id: 'SS10',
        number: 'REPRISE-2025',
        ...brewery,
        date: day(300),
        dueDate: dayKey(270),
        status: 'litige',
        orderId: '__import__',
      },
      [openingBalance(112_450_000)],
    ),
    settlement(
      {
        id: 'SS11',
        number: 'BDR-F000011',
        supplierId: 'SUP2',
        date: day(10, 16),
        dueDate: dayKey(-20),
        orderId: 'PO101',
      },
      ofImporter.map(invoiceOf),
    ),
  ];
}
