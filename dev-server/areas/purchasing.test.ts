import { expect, test } from 'vitest';
import { businessOf, signIn } from '../../tests/support/business';
import { createPhone } from '../../tests/support/phone';
import type { Business } from '../core';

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
  const reception = { orderId: 'PO1', receivedLines: whole(business, 'PO1'), warehouseId: '4' };
  const first = await run('purchase-receive', reception);
  expect(first.body).toEqual({ fullyReceived: true, receivedAt: expect.any(String), blNumber: 'BLF000136' });
  const came = stockOf(business, '4', 'P1', 'P2', 'P6', 'B1', 'B2', 'K2').map((now, index) => now - before[index]!);
  expect(came).toEqual([72, 36, 1, 72, 36, 5]);

  expect((await run('purchase-receive', { ...reception, warehouseId: '3' })).body).toEqual({
    ...(first.body as object),
    dejaRecu: true,
  });
  business.areas.purchasing.checksStatus = false;
  await run('purchase-receive', reception);
  expect(stockOf(business, '4', 'P1')).toEqual([before[0]! + 72 + 120]);

  const invoicing = { purchaseOrderIds: ['PO1'], dueDate: '2027-02-18' };
  const { settlementId } = (await run('supplier-invoice-orders', invoicing)).body as { settlementId: string };
  expect((await run('supplier-invoice-orders', invoicing)).body).toEqual({ settlementId, dejaFait: true });
  expect(business.collection('supplier_settlements').get(settlementId)).toMatchObject({
    ...{ number: 'BDR-F000012', status: 'pending', amount: 112_752_160, dueDate: '2027-02-18', orderId: 'PO1' },
  });
  expect(business.collection('supplier_documents').query({ where: { settlementId } })).toMatchObject([
    { type: 'invoice', number: 'BC261201001', orderId: 'PO1', warehouseId: '4', transportFee: 5_000 },
  ]);
});
