import type { Treasury } from '../../dev-server/areas/cashBook';
import type { Slip } from '../../dev-server/areas/slipBook';
import type { Business } from '../../dev-server/core';
import type { Entry, FormName } from './forms';
import { monthOf } from './payrollForms';

/** What the business knows of an entry. */
export interface Kind {
  /** How many records the server computer has for each request of the entry. */
  records(business: Business, entry: Entry): number[];
  /** Makes what the entry is about. */
  begin?(business: Business, entry: Entry): void;
  /** Since when the way is barred for the next entry, and what the office does about that. */
  barred?: { since(business: Business): string | null | undefined | false; undo: [operation: string, body: object] };
  /** Its record does not tell which of several entries it stems from: with a late request ("late"), or ever ("always"). */
  isAlike?: 'late' | 'always';
  /** No phone can hold back a change that arrives after the next one, nor knows its entries again once it was ended. */
  isNeverLate?: true;
}

const count = ({ collection }: Business, table: string, where: Record<string, unknown>) =>
  collection(table).count(where);
const slip = ({ collection }: Business) => collection<Slip>('settlement_slips').get('S23')!;
const box = ({ collection }: Business, id: string) => collection<Treasury>('treasuries').get(id)!;
const notedOnSlip: Kind['records'] = (business, { number }) => [
  slip(business).recoveryDateHistory?.filter(({ note }) => note === `Motif ${number}`).length ?? 0,
];
const returned =
  (end: string): Kind['records'] =>
  (business, { number }) => [
    slip(business).documents.filter(
      ({ id, lines }) => id.startsWith('CN_') && id.endsWith(end) && lines?.[0]?.designation === String(number),
    ).length,
  ];

export const KINDS: Record<FormName, Kind> = {
  cash: { records: (business, { number }) => [count(business, 'treasury_movements', { reference: String(number) })] },
  transfer: {
    records: (business, { number }) => [
      count(business, 'treasury_transfers', { fromTreasuryId: 'T5', toTreasuryId: 'T8', amount: 100 + number }),
    ],
  },
  invoice: { records: (business, { number }) => [count(business, 'supplier_documents', { number })] },
  goods: { records: returned('_prod') },
  empties: { records: returned('_pkg') },
  advance: {
    records: (business, { number }) => [
      count(business, 'salary_advances', { reason: String(number) }),
      count(business, 'treasury_movements', { description: { $like: `%Soa Lova — ${number}` } }),
    ],
  },
  payslip: {
    records: (business, { number }) => [
      count(business, 'salary_payments', { notes: String(number) }),
      count(business, 'treasury_movements', { description: `Salaire ${monthOf(number)}: Soa Lova` }),
    ],
    begin: ({ collection }) => void collection('employees').update('E10', { baseSalary: 20_000 }),
  },
  payment: {
    records: (business, { number }) =>
      ['product', 'packaging'].map((paymentType) =>
        count(business, 'payments', { reference: String(number), paymentType }),
      ),
  },
  'supplier payment': {
    records: (business, { number }) =>
      ['product', 'packaging'].map((paymentType) =>
        count(business, 'supplier_documents', { reference: String(number), paymentType }),
      ),
  },
  opening: {
    records: (business, { number, amount }) => [
      count(business, 'treasury_movements', {
        treasuryId: 'T4',
        documentType: 'opening',
        amount: amount + number / 100,
      }),
    ],
    barred: {
      since: (business) => box(business, 'T4').isOpen && box(business, 'T4').openedAt,
      undo: ['treasury-close', { treasuryId: 'T4', actualBalance: 0 }],
    },
    isAlike: 'always',
  },
  closing: {
    records: (business, { number }) => [
      count(business, 'treasury_receipts', { treasuryId: 'T10', actualBalance: 1_000 + number }),
    ],
    barred: {
      since: (business) => !box(business, 'T10').isOpen && box(business, 'T10').closedAt,
      undo: ['treasury-open', { treasuryId: 'T10', initialBalance: 0 }],
    },
    isAlike: 'always',
  },
  decision: {
    records: (business, { number }) => [count(business, 'treasury_movements', { documentId: `TRX${number}` })],
    begin({ collection }, { number }) {
      const [sample] = collection('treasury_transfers').query({ where: { status: 'pending' } });
      collection('treasury_transfers').insert({ ...sample, id: `TRX${number}`, toTreasuryId: 'T5' });
    },
  },
  'delivery note': {
    records: (business, { number }) => [slip(business).documents.filter(({ id }) => id === `FAC_BLX${number}`).length],
    begin({ collection }, { number }) {
      const notes = collection('delivery_notes');
      notes.insert({ ...notes.get('BL1')!, id: `BLX${number}`, number: `BLX${number}` });
    },
  },
  dispute: { records: notedOnSlip, isNeverLate: true },
  day: { records: notedOnSlip, isNeverLate: true },
  breakage: {
    records: (business, { number }) => [count(business, 'breakage_lines', { sheetId: 'FC12', quantity: 100 + number })],
    isNeverLate: true,
  },
  count: {
    records({ collection }, { number }) {
      const [line] = collection('inventory_lines').query({
        where: { sheetId: 'FI42', itemType: 'bottle', itemId: 'B1' },
      });
      const entries = line!.entries as { value: string }[];
      // The same count twice is the same stock.
      return [entries.some(({ value }) => value === String(number)) ? 1 : 0];
    },
  },
};

export const FORMS = Object.keys(KINDS) as FormName[];
