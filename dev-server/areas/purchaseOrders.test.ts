/*
 * Runs purchase orders through the operations a phone calls, against a business built on a fresh
 * phone for each test. The first two tests save orders: drawn numbers, resends, stale versions and
 * articles closed to purchase. The third changes supplier prices, and the last compares projected
 * stock with the forecast on the stock rows. Requests go through run or ask, while orders and
 * business let a test look directly at what was stored.
 */
import { expect, test } from 'vitest';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import { businessOf, signIn } from '../../tests/support/business';
import { createPhone } from '../../tests/support/phone';

/**
 * Each call builds its own business, so what one test stores cannot reach another. The user name
 * decides which rights the requests carry.
 */
async function start(username = 'pdv') {
  const business = businessOf(createPhone());
  const ask = await signIn(business, username);
  const run = (operation: string, body: object) => ask('POST', `/_operations/${operation}`, body);
  const orders = business.collection<PurchaseOrder>('purchase_orders');
  return { business, ask, run, orders };
}

const line = (productId: string) => ({ id: 'L1', type: 'product', productId, quantity: 1 });
const CHANGED = 'Ce bon a été modifié depuis son ouverture : rien n’a été enregistré. Fermez-le, puis rouvrez-le.';
const CLOSED = 'Un article de ce bon est fermé à l’achat : rien n’a été enregistré.';

test('an order is stored once under its id, then changed by whoever has seen its last version', async () => {
  const { run, orders } = await start();
  // The number sent is already in use, so the order is stored under the next one, and the answer
  // has to tell the phone which.
  const order = { id: 'PO1767000000000', number: 'BC261201135', warehouseId: '3', status: 'pending' };
  // Another phone has drawn the number.
  const saved = { body: { number: 'BC261201136' } };
  expect(await run('purchase-order-save', { order: { ...order, lines: [line('P1')] }, isNew: true })).toMatchObject(
    saved,
  );
  // Whatever else would be refused by now, a resend meets its first copy.
  expect(await run('purchase-order-save', { order: { ...order, lines: [line('P6')] }, isNew: true })).toMatchObject({
    body: { error: 'UNIQUE constraint failed: purchase_orders.id' },
  });

  // The fields set by reception and invoicing are taken out of what is sent. The save lays the
  // sent fields over the stored order, so the fields left out keep their stored values.
  const received = orders.get('PO6')!;
  const { receivedAt, settlementId, blNumber, ...sent } = received;
  const edit = { order: { ...sent, status: 'pending' }, isNew: false, expectedUpdatedAt: received.updatedAt };
  expect(await run('purchase-order-save', edit)).toMatchObject({ status: 200 });
  // A phone that does not look at the stored order makes it one that can be received again.
  expect(orders.get('PO6')).toMatchObject({ status: 'pending', receivedAt, blNumber });
  // The first save gave the order a new updatedAt, so the same expectation is now stale and the
  // edit is refused.
  expect(await run('purchase-order-save', edit)).toMatchObject({ status: 409, body: { error: CHANGED } });
});

test('an article that is closed to purchase stays on the order that has it, and comes on no other', async () => {
  const { business, run, orders } = await start();
  const save = async (orderId: string, changes: Partial<PurchaseOrder>) => {
    const order = { ...orders.get(orderId), ...changes };
    // No expectedUpdatedAt is sent, so these saves skip the version check and meet only the
    // purchase rule.
    return (await run('purchase-order-save', { order, isNew: false })).body;
  };
  expect(await save('PO1', {})).toMatchObject({ ok: true });
  expect(await save('PO5', { lines: [line('P6')] as never })).toMatchObject({ ok: true });
  // Only the warehouse differs from the save before. Lines are kept with regard to the old and the
  // new warehouse, so a move can close what was accepted.
  expect(await save('PO5', { warehouseId: '3' })).toEqual({ error: CLOSED });
  // A lower ability makes the server plan like an older one, and the save that was just refused
  // goes through.
  business.levers.abilities.regleAchat = 1;
  expect(await save('PO5', { warehouseId: '3' })).toMatchObject({ ok: true });
});

test('a purchase price is changed by whoever knows the recorded one', async () => {
  const { business, run } = await start('admin');
  const set = async (fields: object) =>
    (await run('supplier-purchase-price-set', { supplierId: 'SUP1', productId: 'P1', ...fields })).body;
  const ofPackage = { supplierPackagingId: 'SP1', purchasePrice: 15_250 };
  const taken = { error: 'Le prix enregistré a changé entre-temps : rien n’a été enregistré.' };
  expect(await set({ ...ofPackage, expectedPrice: 14_000 })).toEqual(taken);
  expect(await set({ ...ofPackage, expectedPrice: 14_900 })).toEqual({ before: 14_900, after: 15_250, discount: 2.5 });
  expect(await set({ ...ofPackage, expectedPrice: 15_250 })).toMatchObject({ unchanged: true });
  // Without a package the price belongs to the link between supplier and product, so 620 is
  // compared there and not with the package's price.
  expect(await set({ purchasePrice: 630, expectedPrice: 620 })).toEqual({ before: 620, after: 630, discount: 3 });
  expect(await set({ supplierPackagingId: 'SP4', purchasePrice: 1, expectedPrice: 3_900 })).toEqual(taken);
  // A new price writes to the package or the link alone; an order already made keeps its total.
  expect(business.collection('purchase_orders').get('PO5')).toMatchObject({ total: 451_000 });
});

test('what is projected for a warehouse counts what comes and what is promised', async () => {
  const { ask, run } = await start();
  const { items } = (await run('projected-stock', { warehouseIds: ['3'] })).body as { items: { productId: string }[] };
  const of = (id: string) => items.filter(({ productId }) => productId === id);
  // 10 packages of 12 were ordered, and 4 have come.
  expect(of('P1')).toMatchObject([{ currentStock: 440, pendingIn: 72, minStock: 450, maxStock: 600 }]);
  // 3 in stock + 36 coming − 27 promised = 12.
  expect(of('P2')).toMatchObject([{ currentStock: 3, pendingIn: 36, pendingOut: 27, projectedStock: 12 }]);
  expect(of('P7')).toMatchObject([{ currentStock: 0, projectedStock: 0, minStock: 0, maxStock: 0 }]);

  // The word boundary in the pattern keeps ids such as 3-P10 out. Only one row carries the
  // forecast, so adding up the rows counts the expected units once.
  const stock = (await ask('GET', '/warehouse_stock')).body as { id: string; forecastQuantity?: number }[];
  // The first of its two rows.
  expect(stock.filter(({ id }) => /^3-P1\b/.test(id)).map(({ forecastQuantity }) => forecastQuantity)).toEqual([
    385,
    undefined,
  ]);
});
