import type { Office } from '../area';
import { checkRight } from '../rights';
import { calendarOf } from '../samples/calendar';
import { manySlips } from '../samples/large';
import { asOlderServer, sampleSlips } from '../samples/slips';
import type { AnyRow } from '../table';
import type { Customer } from './customers';
import { type Slip, slipBook } from './slipBook';

/** The right behind each field by which the phone changes a slip directly. */
const RIGHTS = {
  archivedAt: 'settlements:archive',
  litigeReason: 'settlements:litige',
  rescheduledRecoveryDate: 'settlements:reschedule',
};

/** The customers' settlement slips: read as one list, and changed in their status and days. */
export function slips(office: Office) {
  const { clock, collection, call, random, size } = office;
  const slips = collection<Slip>('settlement_slips');
  const book = slipBook(office);

  const calendar = calendarOf(clock.now());
  const samples = sampleSlips(calendar);
  if (size === 'large') {
    samples.push(...manySlips(collection<Customer>('clients').rows(), random, calendar, samples.length));
  }
  for (const slip of samples) {
    const { updatedAt = slip.createdAt } = slip;
    for (const document of slip.documents) {
      if (document.type === 'invoice') collection('invoices').insert(document as unknown as AnyRow);
      if (document.type === 'creditNote') collection('credit_notes').insert(document as unknown as AnyRow);
      if (document.treasuryId) collection('payments').insert(document as unknown as AnyRow);
    }
    slips.insert(slip);
    slips.update(slip.id, { ...asOlderServer(book.write(slip, slip.documents)), updatedAt });
  }

  call('GET /settlementSlips/list', () => slips.rows());

  call('PATCH /settlement_slips/:id', ({ id, body, user }) => {
    for (const [field, right] of Object.entries(RIGHTS)) if (field in body) checkRight(user, right);
    return slips.update(id, body);
  });
}
