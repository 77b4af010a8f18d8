import type { Client } from '../../src/client-records/clientRecord';
import type { SlipDocument } from '../../src/slips/slipRecord';
import type { Office } from '../area';
import { cashBook, type Entry, type Movement, type Receipt, receiptLine, type Treasury } from '../areas/cashBook';
import { type Slip, slipBook } from '../areas/slipBook';
import { movementOf, type Payment } from '../areas/slipPayments';
import type { Transfer } from '../areas/transfers';
import type { Row } from '../table';
import { calendarOf } from './calendar';
import { manyMovements, manySlips, manyTreasuries } from './large';
import { asOlderServer, sampleSlips } from './slips';
import { sampleMovements, sampleReceipts, sampleTransfers, sampleTreasuries } from './treasuries';

/** Where each kind of document has a record of its own. */
const RECORDS = { invoice: 'invoices', creditNote: 'credit_notes', payment: 'payments' };

export function fillSlips(office: Office): void {
  const { clock, collection, random, size } = office;
  const calendar = calendarOf(clock.now());
  const slips = collection<Slip>('settlement_slips');
  const book = slipBook(office);

  const samples = sampleSlips(calendar);
  if (size === 'large') {
    samples.push(...manySlips(collection<Client>('clients').rows(), random, calendar, samples.length));
  }
  for (const slip of samples) {
    for (const document of slip.documents) {
      // A rounding moved no money.
      if (document.type === 'payment' && !document.treasuryId) continue;
      collection<SlipDocument & Row>(RECORDS[document.type]).insert(document);
    }
    const balanced = book.write(slips.insert(slip), slip.documents);
    slips.update(slip.id, { ...asOlderServer(balanced), updatedAt: slip.createdAt });
  }
}

/** The treasuries, and all movements that made their balances: the customers' payments among them. */
export function fillTreasuries(office: Office): void {
  const { clock, collection, size } = office;
  const calendar = calendarOf(clock.now());
  const treasuries = collection<Treasury>('treasuries');
  const movements = collection<Movement>('treasury_movements');
  const book = cashBook(office);

  for (const treasury of sampleTreasuries(calendar)) treasuries.insert(treasury);
  const payments = collection<Payment>('payments').rows();
  const own = payments.filter(({ treasuryId }) => treasuries.get(treasuryId!));
  // Payments first: where a day has hardly begun, all its movements have one time, and T1 needs the money.
  const entries = own.map((payment): Entry => {
    const part = payment.paymentType === 'product' ? 'Nu' : 'Emballage';
    const description = `${payment.isRefund ? 'Remboursement' : 'Paiement'} client ${payment.clientName} (${part})`;
    return { ...movementOf(payment, description), createdAt: payment.date! };
  });
  [...entries, ...sampleMovements(calendar)].sort(byTime).forEach((entry, index) => {
    book.record({ id: `M${index + 1}`, ...entry });
  });

  for (const transfer of sampleTransfers(calendar)) collection<Transfer>('treasury_transfers').insert(transfer);
  for (const receipt of sampleReceipts(calendar)) {
    const { treasuryId, closedAt } = receipt;
    const { openedAt } = book.find(treasuryId);
    const session = movements.query({ where: { treasuryId, createdAt: { $gte: openedAt, $lt: closedAt } } });
    collection<Receipt>('treasury_receipts').insert({ ...receipt, movements: session.map(receiptLine) });
  }

  if (size === 'large') {
    const others = payments.filter((payment) => !own.includes(payment));
    for (const treasury of manyTreasuries(others)) treasuries.insert(treasury);
    movements.insertLater(() => manyMovements(others));
  }
}

const byTime = (a: Entry, b: Entry) => (a.createdAt! < b.createdAt! ? -1 : Number(a.createdAt! > b.createdAt!));
