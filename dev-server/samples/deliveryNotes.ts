import type { DocumentLine } from '../../src/orders/orderRecord';
import type { DeliveryNote } from '../areas/deliveryNotes';
import type { Calendar } from './calendar';
import { NAMED_CUSTOMERS } from './customers';
import { invoice } from './documents';

/**
 * Delivery notes of one customer: enough of them wait for their invoice that the phone offers a search. Then what the
 * page of a note has to show, and the invoiced notes of another warehouse, newer than all of this one.
 */
export const sampleDeliveryNotes = (calendar: Calendar): DeliveryNote[] => {
  const { day } = calendar;
  const own = [24_000, 36_500, 12_800, 51_000, 18_000].map((goods, index) => {
    const isInvoiced = index === 4;
    return note(
      `BL${index + 1}`,
      'C1',
      day(index + 1),
      { goods, vat: 20, deposits: { K1: index + 1 } },
      { status: isInvoiced ? 'invoiced' : 'pending', invoiceId: isInvoiced ? 'FAC_S01_1' : null },
    );
  });
  return [
    ...own,
    // Its invoice was cancelled.
    note('BL6', 'C5', day(12), { goods: 30_000, deposits: { B2: 12 } }, { invoiceId: 'FAC_S14_1' }),
    note('BL7', 'C4', day(2, 14), { goods: 8_500 }, { warehouseId: null, orderId: 'DO1767000000103' }),
    withAll(day),
    // Its slip was merged since.
    note(
      'BL9',
      'C5',
      day(8),
      { goods: 25_000, productId: 'P2', deposits: { B2: 8 } },
      { status: 'invoiced', invoiceId: 'FAC_S18_2' },
    ),
    note('BL10', 'C4', day(3), { goods: 9_900 }, { deletedAt: day(2) }),
    ...invoicedNotes(calendar, 70, '4'),
  ];
};

/** For measuring: the search goes over all of them. */
export const manyInvoicedNotes = (calendar: Calendar): DeliveryNote[] => invoicedNotes(calendar, 400, '3');

const invoicedNotes = ({ today }: Calendar, count: number, warehouseId: string): DeliveryNote[] =>
  Array.from({ length: count }, (_, n) =>
    note(
      `BL${warehouseId}${String(n).padStart(3, '0')}`,
      n % 2 ? 'C4' : 'C10',
      today(1 - n / 1_000),
      { goods: 10_000 + 500 * n },
      { warehouseId, status: 'invoiced', invoiceId: `FAC_${warehouseId}_${n}` },
    ),
  );

/** Driver, vehicle, returns and a discount. */
const withAll = (day: Calendar['day']): DeliveryNote => {
  const whole = note(
    'BL8',
    'C7',
    day(4),
    { goods: 112_450_000, vat: 20, productId: 'P6', deposits: { B1: 24, K1: 2 } },
    {
      // It must not count against the ceiling that his order reaches.
      status: 'invoiced',
      invoiceId: 'FAC_BL8',
      driverName: 'Rivo Andriantsoa',
      vehiclePlate: '4512 TBA',
      deliveryDate: day(4, 16),
      notes: 'Livré au gardien.\nDeux casiers repris sur place.',
      discount: 250_000,
      returnsTotal: 8_000,
      updatedAt: day(3),
    },
  );
  const [goods, ...deposits] = whole.lines;
  const returned = { ...deposits[1]!, quantity: 1, totalPrice: 8_000 };
  const totalAmount = whole.totalAmount - whole.discount! - whole.returnsTotal!;
  return { ...whole, totalAmount, lines: [{ ...goods!, discount: 5 }, ...deposits], returns: [returned] };
};

function note(
  id: string,
  clientId: string,
  date: string,
  content: Parameters<typeof invoice>[0],
  fields: Partial<DeliveryNote> = {},
): DeliveryNote {
  const { lines = [], amount = 0 } = invoice(content);
  const { goods = 0, vat = 0 } = content;
  return {
    id,
    number: `BL${id.slice(2).padStart(6, '0')}`,
    date,
    createdAt: date,
    updatedAt: date,
    clientId,
    clientName: NAMED_CUSTOMERS.find((customer) => customer.id === clientId)!.name,
    warehouseId: '3',
    orderId: `DO-${id}`,
    status: 'pending',
    invoiceId: null,
    deliveryFee: 0,
    subtotal: goods,
    vatAmount: (goods * vat) / 100,
    packagingDeposit: amount - goods * (1 + vat / 100),
    totalAmount: amount,
    lines: lines as DocumentLine[],
    returns: [],
    ...fields,
  };
}
