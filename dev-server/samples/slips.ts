import type { SettlementSlip, SlipLine } from '../../src/slips/slipRecord';
import type { Slip } from '../areas/slipBook';
import type { StockLine } from '../areas/stock';
import type { Calendar } from './calendar';
import { NAMED_CUSTOMERS } from './customers';
import { creditNote, type Draft, depositLine, invoice, payment, refund, slip } from './documents';

/**
 * One slip for each state that the phone has to show. The balances in the comments are goods / packaging; the customers'
 * terms are in `customers.ts`. Money of today went through T1, in the order of `treasuries.ts`.
 */
export function sampleSlips({ day, dayKey, today }: Calendar): Slip[] {
  const of = (
    id: string,
    clientId: string,
    age: number | null,
    drafts: readonly Draft[],
    fields: Partial<SettlementSlip> = {},
  ) => {
    const date = age === null ? undefined : day(age);
    return slip({ id, clientId, clientName: nameOf(clientId), date, createdAt: date, ...fields }, drafts);
  };
  const compared = (paidAt: string, refunded: Draft) => [
    invoice({ goods: 100_000, vat: 20, deposits: { K1: 3 } }, { deliveryFee: 5_000 }),
    creditNote('packaging', { deposits: { K2: 3 } }),
    payment(50_000, 'product', 'T5', paidAt),
    refunded,
  ];

  return [
    // 83,000 / 42,000: due today.
    of('S01', 'C1', 15, [
      invoice({ goods: 150_000, vat: 20, deposits: { B1: 60 } }, { deliveryFee: 3_000 }),
      payment(100_000, 'product', 'T1', today(0.2)),
    ]),
    // 60,000 / 0: three days late.
    of('S02', 'C1', 18, [
      invoice({ goods: 60_000, deposits: { K1: 3 } }),
      payment(24_000, 'packaging', 'T1', today(0.3)),
    ]),
    // 0 / 18,000. Of the small bottles that came back, the stock holds too few to undo the credit note.
    of('S03', 'C2', 12, [
      invoice({ goods: 45_000, deposits: { B2: 60 } }),
      payment(45_000, 'product', 'T5', day(11)),
      creditNote('packaging', { deposits: { B2: 24 } }, { date: day(10) }),
    ]),
    // 280,000 / 90,000: long overdue, by the old split rule. The office gave it its day.
    of(
      'S04',
      'C3',
      75,
      [
        invoice({ goods: 400_000, vat: 20, deposits: { K2: 9 } }),
        payment(200_000, 'product', 'T5', day(70), { method: 'transfer', reference: 'VIR 20411' }),
      ],
      { recoveryDate: day(45, 0) },
    ),
    // 12,345.67 / 0.
    of('S05', 'C5', 10, [invoice({ goods: 10_288.06, vat: 20 })]),
    // 92,000 / 18,000: put off twice.
    of('S06', 'C4', 40, [invoice({ goods: 75_000, vat: 20, deposits: { B2: 36 } }, { deliveryFee: 2_000 })], {
      rescheduledRecoveryDate: dayKey(-2),
      recoveryDateHistory: [
        {
          date: dayKey(4),
          changedAt: day(10),
          reason: 'report',
          previousDate: dayKey(10),
          note: 'Client en voyage',
        },
        { date: dayKey(-2), changedAt: day(4), reason: 'report', previousDate: dayKey(4), note: null },
      ],
    }),
    // 80.40 / 0: a small remainder.
    of('S07', 'C1', 14, [
      invoice({ goods: 50_000 }),
      payment(49_919.6, 'product', 'T5', day(13), { method: 'check', reference: 'CHQ 0007731' }),
    ]),
    // 0.30 / 0 and 5,000 / −5,000: all is paid, and the next list read archives them.
    of('S08', 'C2', 1, [invoice({ goods: 20_000.3 }), payment(20_000, 'product', 'T2', day(1, 11))]),
    of('S09', 'C3', 2, [
      invoice({ goods: 30_000, deposits: { K2: 1 } }),
      payment(25_000, 'product', 'T3', day(1, 10)),
      payment(15_000, 'packaging', 'T3', day(1, 10)),
    ]),
    // −8,000 / 0: to be refunded.
    of('S10', 'C5', 20, [
      invoice({ goods: 40_000 }),
      payment(48_000, 'product', 'T6', day(19), { method: 'mobile_money', reference: 'MM 55120' }),
    ]),
    // The same documents under both split rules: 75,000 / 0, and 69,000 / 6,000.
    of('S11', 'C3', 20, compared(day(18), refund(6_000, 'packaging', 'T1', today(0.4)))),
    of('S12', 'C3', 80, compared(day(78), refund(6_000, 'packaging', 'T5', day(75)))),
    // 90,000 / 12,000 and 32,000 / 0: disputes, one of which only the office sets.
    of('S13', 'C1', 9, [invoice({ goods: 90_000, deposits: { B2: 24 } })], {
      status: 'litige',
      litigeReason: '2 casiers contestés',
      recoveryDateHistory: [
        {
          date: dayKey(5),
          changedAt: day(5),
          reason: 'litige',
          previousStatus: 'validated',
          note: '2 casiers contestés',
        },
      ],
    }),
    of('S14', 'C5', 7, [invoice({ goods: 32_000, productId: 'P4' })], { status: 'pending_dispute' }),
    // Closed in three ways.
    of(
      'S15',
      'C1',
      50,
      [
        invoice({ goods: 70_000, deposits: { B1: 20 } }),
        payment(70_000, 'product', 'T5', day(45)),
        payment(14_000, 'packaging', 'T5', day(45)),
      ],
      { status: 'archived', archivedAt: day(45, 16) },
    ),
    of(
      'S16',
      'C2',
      33,
      [invoice({ goods: 15_000 }), creditNote('cancellation', { goods: 15_000 }, { relatedInvoiceId: 'FAC_S16_1' })],
      { status: 'cancelled' },
    ),
    of('S17', 'C5', 8, [], { status: 'merged', mergedIntoId: 'S18' }),
    // 80,000 / 10,000: one product in two kinds of bottle.
    of(
      'S18',
      'C5',
      5,
      [
        sold('P2', 'B1', invoice({ goods: 55_000, productId: 'P2', deposits: { B2: 12 } })),
        sold(
          'P2',
          'B2',
          invoice({ goods: 25_000, productId: 'P2', deposits: { B2: 8 } }, { date: day(8), settlementSlipId: 'S17' }),
        ),
      ],
      { mergedFrom: ['S17'] },
    ),
    // −6,000 / 0 each: sold at the till, where only an administrator may archive; nor refund what was never paid.
    of('S19', 'C2', 4, [
      invoice({ goods: 35_000 }, { orderId: 'DO-S19' }),
      payment(35_000, 'product', 'T4', day(4, 10)),
      creditNote('product', { goods: 6_000 }, { date: day(3) }),
    ]),
    of('S20', 'C2', 4, [
      invoice({ goods: 20_000 }, { orderId: 'DO-S20' }),
      creditNote('product', { goods: 26_000 }, { date: day(3) }),
    ]),
    // 12,000 / 0: without a day to collect it.
    of('S21', 'C3', null, [invoice({ goods: 12_000 }, { date: day(6) })], { createdAt: day(6) }),
    // 0 / 15,000: the payment was rounded, and takes its rounding along when it is removed.
    of('S22', 'C1', 8, [
      invoice({ goods: 100_040, deposits: { B2: 30 } }),
      payment(100_000, 'product', 'T5', day(6)),
      {
        id: 'PAY_S22_round_nu',
        type: 'payment',
        number: 'ARR',
        date: day(6),
        amount: 40,
        paymentType: 'product',
        isRounding: true,
      },
    ]),
    // 22,800 / 13,300: of 24 bottles in two crates 5 came back.
    of('S23', 'C1', 6, [
      {
        type: 'invoice',
        amount: 45_600,
        lines: [inCrates(2), depositLine('B1', 24)],
      },
      {
        type: 'creditNote',
        creditNoteType: 'product',
        date: day(4),
        amount: 8_500,
        lines: [goodsLine(5, 1, 1_000), inGoods(depositLine('B1', 5))],
      },
    ]),
    // 9,000 / 0: nobody knows the customer, and only the invoice names a warehouse.
    of('S24', 'C900', 3, [invoice({ goods: 9_000 }, { warehouseId: '4' })], { warehouseId: null }),
    // 11,000 / 0, 14,000 / 2,800 and 22,000 / 0: records in other forms, see `asOlderServer`.
    of('S25', 'C5', 2, [invoice({ goods: 11_000 })]),
    of('S26', 'C3', 70, [invoice({ goods: 14_000, deposits: { B1: 4 } })]),
    of('S27', 'C3', 1, [invoice({ goods: 22_000 })]),
    // 18,000 / 0: taken over from elsewhere.
    of('S28', 'C5', 1, [invoice({ goods: 18_000, productId: '__import__' }, { isImport: true })]),
    // 108,000,000 / 4,450,000, put off until tomorrow. Its second invoice was cancelled by a credit note of no kind.
    of(
      'S29',
      'C10',
      3,
      [
        {
          type: 'invoice',
          amount: 112_450_000,
          warehouseId: '3',
          lines: [inCrates(7_500), depositLine('K2', 445)],
        },
        { type: 'invoice', amount: 28_800, warehouseId: '4', lines: [inCrates(2)] },
        { type: 'creditNote', amount: 24_000, relatedInvoiceId: 'FAC_S29_2', date: day(2), lines: [inCrates(2)] },
      ],
      { rescheduledRecoveryDate: dayKey(-1) },
    ),
    // 10,000 to 13,400 / 0: more than one page of one customer.
    ...Array.from({ length: 35 }, (_, n) => of(`S${30 + n}`, 'C4', 1, [invoice({ goods: 10_000 + 100 * n })])),
  ];
}

/**
 * What older server computers left in a slip: no cached balance, lines as JSON text, or lines that only the invoice's
 * own record holds.
 */
export function asOlderServer(slip: Slip): Slip {
  const [document] = slip.documents;
  if (slip.id === 'S25') return { ...slip, nuBalance: undefined };
  if (slip.id === 'S26')
    return { ...slip, documents: [{ ...document!, lines: JSON.stringify(document!.lines) as never }] };
  if (slip.id === 'S27') return { ...slip, documents: [{ ...document!, lines: [] }] };
  return slip;
}

const nameOf = (clientId: string) => NAMED_CUSTOMERS.find(({ id }) => id === clientId)?.name ?? 'Buvette de passage';

const goodsLine = (quantity: number, unitsPerPackage: number, unitPrice: number) => ({
  type: 'product' as const,
  productId: 'P1',
  designation: 'Limonade Ranomamy',
  quantity,
  unitsPerPackage,
  unitPrice,
  totalPrice: quantity * unitPrice,
  vatRate: 20,
});

/** Sold by the package: "Casier de 12". */
const inCrates = (quantity: number) => ({
  ...goodsLine(quantity, 12, 12_000),
  packagingId: 'PP1',
  packagingLabel: 'Casier de 12',
});

/** The bottles come back with the goods that are still in them. */
const inGoods = (line: SlipLine): StockLine => ({ ...line, skipStockAdjust: true });

/** The invoice remembers in which bottle its product was sold. */
const sold = (productId: string, bottleId: string, draft: Draft): Draft => ({
  ...draft,
  lines: draft.lines?.map((line) =>
    line.type === 'product' ? { ...line, product: { id: productId, bottleId } } : line,
  ),
});
