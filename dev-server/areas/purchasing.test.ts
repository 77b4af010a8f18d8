/*
 * Tests what happens to a purchase order after it is placed: reception, invoicing and the merging
 * of supplier settlements. The first test follows one order through reception, a resend and its
 * invoice, measuring stock as differences from a reading taken beforehand. A table of refused
 * requests then checks that each leaves the stored collections as they were. The last test merges
 * two settlements and looks at both sides of the merge.
 */
import { expect, test } from 'vitest';
import { businessOf, signIn } from '../../tests/support/business';
import { createPhone } from '../../tests/support/phone';
import type { Business } from '../core';

/**
 * Signs in on a fresh business, so receptions and merges in one test do not change the starting
 * figures of another.
 */
async function start(username = 'pdv') {
  const business = businessOf(createPhone());
  const ask = await signIn(business, username);
  const run = (operation: string, body: object, headers?: Record<string, string>) =>
    ask('POST', `/_operations/${operation}`, body, headers);
  return { business, ask, run };
}

/** Every line of an order, as the phone sends it. */
const whole = (business: Business, orderId: string) =>
  [business.collection('purchase_orders').get(orderId)?.lines ?? []]
    .flatMap((lines) => (typeof lines === 'string' ? JSON.parse(lines) : lines))
    .map(({ id, quantity }) => ({ id, receivedQuantity: quantity }));

/**
 * Adds up all rows of an item in the warehouse, so the result does not depend on which row a
 * reception writes to. An item without a row gives 0.
 */
const stockOf = ({ records }: Business, warehouseId: string, ...items: string[]) =>
  items.map((itemId) =>
    records('warehouse_stock')
      .filter((row) => row.warehouseId === warehouseId && row.itemId === itemId)
      .reduce((sum, { quantity }) => sum + Number(quantity), 0),
  );

test('an order comes in once, with what was still missing, and is then invoiced once', async () => {
  const { business, run } = await start();
  // 4 of 10 packages, 48 of 120 bottles and 2 of 7 crates lie there already.
  const before = stockOf(business, '4', 'P1', 'P2', 'P6', 'B1', 'B2', 'K2');
  // The lines carry full ordered quantities although part of them has come; the server has to
  // subtract the earlier part itself.
  const reception = { orderId: 'PO1', receivedLines: whole(business, 'PO1'), warehouseId: '4' };
  const first = await run('purchase-receive', reception);
  expect(first.body).toEqual({ fullyReceived: true, receivedAt: expect.any(String), blNumber: 'BLF000136' });
  // Only the missing part may be added: for the bottles 120 − 48 = 72, for the crates 7 − 2 = 5.
  const came = stockOf(business, '4', 'P1', 'P2', 'P6', 'B1', 'B2', 'K2').map((now, index) => now - before[index]!);
  expect(came).toEqual([72, 36, 1, 72, 36, 5]);

  // The resend names another warehouse, yet gets the date and number of the first reception,
  // marked as already received.
  expect((await run('purchase-receive', { ...reception, warehouseId: '3' })).body).toEqual({
    ...(first.body as object),
    dejaRecu: true,
  });
  // With the status check off, the repeat is booked as if nothing had come before. The full 120 is
  // added to the 72 of the first reception.
  business.areas.purchasing.checksStatus = false;
  await run('purchase-receive', reception);
  expect(stockOf(business, '4', 'P1')).toEqual([before[0]! + 72 + 120]);

  const invoicing = { purchaseOrderIds: ['PO1'], dueDate: '2027-02-18' };
  const { settlementId } = (await run('supplier-invoice-orders', invoicing)).body as { settlementId: string };
  // Asking again must lead to the settlement that exists and not create a second one.
  expect((await run('supplier-invoice-orders', invoicing)).body).toEqual({ settlementId, dejaFait: true });
  expect(business.collection('supplier_settlements').get(settlementId)).toMatchObject({
    number: 'BDR-F000012',
    status: 'pending',
    amount: 112_752_160,
    dueDate: '2027-02-18',
    orderId: 'PO1',
  });
  expect(business.collection('supplier_documents').query({ where: { settlementId } })).toMatchObject([
    { type: 'invoice', number: 'BC261201001', orderId: 'PO1', warehouseId: '4', transportFee: 5_000 },
  ]);
});

/**
 * Shared by the merge tests, which add an amount or replace the id. Using SS1 as the new id runs
 * into a settlement that is already stored.
 */
const merged = { id: 'SSM1', supplierId: 'SUP1', status: 'pending' };
/**
 * PO8 meets this text as well, although receiving it reports a cancelled order: deletion looks at
 * received lines and settlements, not just the status.
 */
const RECEIVED = 'Ce bon est déjà reçu : il ne se supprime plus.';

test.each<[operation: string, body: object, error: string, username?: string]>([
  ['purchase-receive', { orderId: 'PO0' }, 'Ce bon de commande a été supprimé.'],
  ['purchase-receive', { orderId: 'PO8' }, 'Ce bon de commande est annulé.'],
  ['purchase-receive', { orderId: 'PO3', warehouseId: '5' }, 'Cet entrepôt ne reçoit que des emballages vides.'],
  ['purchase-receive', { orderId: 'PO3', warehouseId: '3' }, 'Insufficient permissions', 'caisse'],
  ['supplier-invoice-orders', { purchaseOrderIds: ['PO0'] }, 'Ce bon de commande a été supprimé.'],
  ['supplier-invoice-orders', { purchaseOrderIds: ['PO3'] }, 'Ce bon de commande n’est pas encore reçu.'],
  ['purchase-order-delete', { orderId: 'PO1' }, RECEIVED],
  ['purchase-order-delete', { orderId: 'PO6' }, RECEIVED],
  ['purchase-order-delete', { orderId: 'PO8' }, RECEIVED],
  [
    'supplier-settlement-merge',
    { mergedSettlement: { ...merged, id: 'SS1' }, originalSettlementIds: ['SS5'] },
    'UNIQUE constraint failed: supplier_settlements.id',
  ],
  [
    'supplier-settlement-merge',
    { mergedSettlement: merged, originalSettlementIds: ['SS1', 'SS5'] },
    'Un bordereau n’est plus en attente.',
  ],
  [
    'supplier-settlement-merge',
    { mergedSettlement: merged, originalSettlementIds: ['SS1', 'SS3'] },
    'Ces bordereaux ne vont pas ensemble.',
  ],
])('%s of %j is refused without a trace: %s', async (operation, body, error, username) => {
  const { business, run } = await start(username);
  // A function rather than a value, because the collections are read twice, before and after the
  // refused request.
  const stored = () => COLLECTIONS.map(business.records);
  const before = stored();
  expect((await run(operation, body)).body).toEqual({ error });
  expect(stored()).toEqual(before);
});

/**
 * Only these collections are compared, so a trace left elsewhere would not fail the test. The
 * constant may stand below its use because the test body runs after the whole module has loaded.
 */
const COLLECTIONS = ['purchase_orders', 'supplier_settlements', 'supplier_documents', 'warehouse_stock'];

test('merged settlements hand over their documents and their orders', async () => {
  const { business, run } = await start();
  const originalSettlementIds = ['SS1', 'SS1767000000002'];
  // The phone adds up the amounts that it was shown, which may be old.
  const mergedSettlement = { ...merged, amount: 1 };
  await run('supplier-settlement-merge', { mergedSettlement, originalSettlementIds });
  const settlements = business.collection('supplier_settlements');
  // The total comes from the stored settlements and not from the 1 that was sent.
  expect(settlements.get('SSM1')).toMatchObject({ amount: 143_876, mergedFrom: originalSettlementIds });
  // The originals stay as records that point to the new settlement. Their amount drops to 0, so
  // the sum is not owed twice.
  expect(originalSettlementIds.map((id) => settlements.get(id))).toMatchObject([
    { status: 'merged', mergedIntoId: 'SSM1', amount: 0 },
    { status: 'merged', mergedIntoId: 'SSM1', amount: 0 },
  ]);
  // The order must follow its settlement, or it would still point to one that has been merged
  // away.
  expect(business.collection('purchase_orders').get('PO7')).toMatchObject({ settlementId: 'SSM1' });
});
