import { expect, test } from 'vitest';
import { createPhone } from '../../../tests/support/phone';
import { installPlatform } from '../../link/platform';
import type { PurchaseOrder } from '../purchaseOrder';
import { createSettlementFallback } from './createSettlementFallback';

type Rows = Record<string, Record<string, unknown>[]>;

const order: PurchaseOrder = {
  id: 'PO1',
  number: 'BC1',
  supplierId: 'SUP1',
  supplierName: 'Lalandrano',
  date: '2027-01-02',
  currency: 'MGA',
  total: 100_000,
  vatAmount: 0,
  lines: [{ id: 'L1', quantity: 1, unitPrice: 100_000, totalPrice: 100_000 }],
};

const settlement = (id: string, fields: object = {}) => ({
  id,
  orderId: 'PO1',
  supplierId: 'SUP1',
  status: 'pending',
  amount: 100_000,
  createdAt: `2027-01-02T0${id.length}:00`,
  ...fields,
});
const invoice = (settlementId: string, fields: object = {}) => ({
  id: `INV-${settlementId}`,
  type: 'invoice',
  number: 'BC1',
  supplierId: 'SUP1',
  settlementId,
  ...fields,
});

const CREATED = ['settlement', 'invoice', 'link SS1798880400000'];

test.each<[string, Rows, string | string[], string[]]>([
  ['there was none', {}, ['created', 'SS1798880400000'], CREATED],
  [
    'an order points to one',
    { supplier_settlements: [settlement('A')], purchase_orders: [{ id: 'PO1', settlementId: 'A' }] },
    ['alreadyLinked', 'A'],
    [],
  ],
  [
    'two were begun, and the younger has the invoice',
    { supplier_settlements: [settlement('A'), settlement('BB')], supplier_documents: [invoice('BB')] },
    ['resumed', 'BB', 'A'],
    ['link BB'],
  ],
  [
    'two were begun without invoice',
    { supplier_settlements: [settlement('BB', { mergedFrom: '[]' }), settlement('A', { amount: '100000.004' })] },
    ['resumed', 'A', 'BB'],
    ['invoice', 'link A'],
  ],
  [
    'the invoice was paid on already',
    {
      supplier_settlements: [settlement('A'), settlement('BB')],
      supplier_documents: [invoice('BB'), { id: 'SPAY1', type: 'payment', settlementId: 'BB' }],
    },
    'Dans BB',
    [],
  ],
  [
    'what stands there is another debt, or none',
    {
      supplier_settlements: [
        settlement('A', { amount: 99_999 }),
        settlement('B', { status: 'paid' }),
        settlement('C', { status: 'cancelled' }),
        settlement('D', { deletedAt: '2027-01-02' }),
        settlement('E'),
      ],
      supplier_documents: [invoice('C'), invoice('D')],
      purchase_orders: [{ id: 'PO2', settlementId: 'E' }],
    },
    ['created', 'SS1798880400000'],
    CREATED,
  ],
  [
    'it was merged with others, and the invoice with it',
    { supplier_settlements: [settlement('A', { status: 'merged' })], supplier_documents: [invoice('SSM1')] },
    'Dans SSM1',
    [],
  ],
  [
    'it was merged, and the invoice taken off since',
    {
      supplier_settlements: [settlement('A', { mergedIntoId: 'SSM1' })],
      supplier_documents: [invoice('SSM1', { deletedAt: '2027-01-02' }), invoice('SSM1', { number: 'BC2' })],
    },
    ['created', 'SS1798880400000'],
    CREATED,
  ],
])('of earlier settlements for the order: %s', async (_, stored, told, writes) => {
  expect(await invoiceIn(stored)).toMatchObject({ told, writes });
});

test('a linked order is left alone, and a new debt is due after the terms of its supplier', async () => {
  expect(await invoiceIn({}, { settlementId: 'SS7' })).toMatchObject({ told: ['alreadyLinked', 'SS7'], writes: [] });
  // The order as it is stored, not as the page shows it.
  const { records } = await invoiceIn({}, { total: 110_000 });
  const now = '2027-01-02T09:00:00.000Z';
  expect(records).toMatchObject([
    { orderId: 'PO1', amount: 110_000, status: 'pending', date: now, dueDate: '2027-02-16T09:00:00.000Z' },
    { type: 'invoice', number: 'BC1', amount: 110_000, transportFee: 0, isUsedInSettlement: 1, lines: order.lines },
  ]);
});

/** What the phone tells and writes where the server computer holds these rows. */
async function invoiceIn(stored: Rows, fields: object = {}) {
  const phone = createPhone();
  installPlatform({ ...phone.platform, now: () => Date.parse('2027-01-02T09:00:00.000Z') });
  const writes: string[] = [];
  const records: object[] = [];
  const told = await createSettlementFallback(order, {
    query: async (table, where) =>
      (stored[table] ?? []).filter((row) => Object.entries(where).every(([field, value]) => row[field] === value)),
    getPo: async () => ({ ...order, ...fields }),
    getSettlement: async () => undefined,
    paymentTermsDays: async () => 45,
    async add(table, record) {
      writes.push(table === 'supplier_documents' ? 'invoice' : 'settlement');
      records.push(record);
    },
    updatePo: async ({ settlementId }) => void writes.push(`link ${settlementId}`),
    alreadyInvoicedMessage: (id) => `Dans ${id}`,
  }).then(
    ({ settlement: { id }, outcome, others }) => [outcome, id, ...others],
    (error) => error.message,
  );
  return { told, writes, records };
}
