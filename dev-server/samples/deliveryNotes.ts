import type { DeliveryNote } from '../areas/deliveryNotes';
import type { Calendar } from './calendar';
import { invoice } from './documents';

/** Delivery notes of one customer: enough of them wait for their invoice that the phone offers a search. */
export const sampleDeliveryNotes = ({ day }: Calendar): DeliveryNote[] =>
  [24_000, 36_500, 12_800, 51_000, 18_000].map((goods, index) => {
    const { lines } = invoice({ goods, vat: 20, deposits: { K1: index + 1 } });
    const isInvoiced = index === 4;
    return {
      id: `BL${index + 1}`,
      number: `BL${String(index + 1).padStart(6, '0')}`,
      date: day(index + 1),
      clientId: 'C1',
      clientName: 'Épicerie Voahirana',
      warehouseId: '3',
      orderId: `DO-BL${index + 1}`,
      status: isInvoiced ? 'invoiced' : 'pending',
      invoiceId: isInvoiced ? 'FAC_S01_1' : null,
      deliveryFee: 0,
      totalAmount: goods * 1.2 + 8_000 * (index + 1),
      lines,
    };
  });
