/*
 * These tests run the office's order operations through a signed-in phone and compare the answers
 * with the records the business then holds. A test signs in as a user whose rights matter to it,
 * sends a body to an operation, and reads the collections directly to see what was stored. The
 * last two tests change nothing through the operations: they ask for the uses of a record and for
 * a customer's debts, and check figures that follow from the sample data.
 */
import { expect, test } from 'vitest';
import { businessOf, signIn } from '../../tests/support/business';
import { createPhone } from '../../tests/support/phone';

async function start(username = 'admin') {
  const business = businessOf(createPhone());
  const ask = await signIn(business, username);
  const run = (operation: string, body: object) => ask('POST', `/_operations/${operation}`, body);
  return { business, ask, run };
}

test('an order is stored once under its id, and moves no stock', async () => {
  const { business, ask, run } = await start('pdv');
  const lines = [{ id: 'L1', type: 'product', productId: 'P1', quantity: 2, packagingId: 'PP1', unitsPerPackage: 12 }];
  const order = { id: 'DO1767225600000', clientId: 'C1', status: 'pending', warehouseId: '3', lines };
  const stock = business.records('warehouse_stock');
  // The order is stored although its answer never reaches the phone: the 409 that the resend gets
  // below proves it.
  business.levers.loseNextAnswer({ path: 'order-save' });
  expect(await run('delivery-order-save', { order, isNew: true })).toMatchObject({ lost: 'cut' });

  // Whatever else would be refused by now, a resend meets its first copy.
  business.collection('product_packagings').update('PP1', { deletedAt: '2027-01-04' });
  // The resend must fail on its id and not on the package just deleted, which holds because the
  // handler inserts before it checks the lines.
  const again = { status: 409, body: { error: 'UNIQUE constraint failed: orders.id' } };
  expect(await run('delivery-order-save', { order, isNew: true })).toMatchObject(again);
  // A deleted order keeps its id occupied, so a resend cannot bring it back as a second copy.
  business.collection('orders').update(order.id, { deletedAt: '2027-01-04' });
  expect(await run('delivery-order-save', { order, isNew: true })).toMatchObject(again);
  expect(await ask('GET', `/orders/${order.id}`)).toMatchObject({ body: { ...order, deletedAt: '2027-01-04' } });
  expect(business.records('warehouse_stock')).toEqual(stock);
});

// Each row gives a title, the user, the fields laid over a plain line of P1, the status, the start
// of the error and its code. An undefined code means that the answer must carry none.
test.each([
  [
    'a deleted package',
    'chef',
    { packagingId: 'PP5' },
    409,
    /^Le colis « Carton de 6 » a été supprimé/,
    'COLIS_SUPPRIME',
  ],
  ['a deleted tariff', 'admin', { linePricingCategoryId: 'TX' }, 403, /^Le tarif choisi/, undefined],
  ['a tariff without the right to it', 'chef', { linePricingCategoryId: 'TS' }, 403, /^Insufficient/, undefined],
  ['the wrong user', 'caisse', {}, 403, /^Insufficient/, undefined],
])('%s refuses the order, which leaves no trace', async (_, username, line, status, error, code) => {
  const { business, run } = await start(username);
  const order = { id: 'DO1', clientId: 'C1', warehouseId: '3', lines: [{ id: 'L1', productId: 'P1', ...line }] };
  const answer = await run('delivery-order-save', { order, isNew: true });
  expect(answer).toMatchObject({ status, body: { error: expect.stringMatching(error) } });
  // Compared by itself with toBe, so that the rows without a code also check that none is sent.
  expect((answer.body as { code?: string }).code).toBe(code);
  // The handler has already inserted the order when it refuses, so this holds only if the refusal
  // undoes the insert.
  expect(business.collection('orders').get('DO1')).toBeUndefined();
});

test('before a deletion the phone is told where a record is still used', async () => {
  const { run } = await start();
  const uses = async (entity: string, id: string) => (await run('check-references', { entity, id })).body;
  expect(await uses('product', 'P7')).toEqual({ invoices: false, deliveryNotes: false });
  expect(await uses('client', 'C2')).toMatchObject({ settlements: true, orders: true, deliveryNotes: false });
  // The total adds up the kinds of document: 2 orders, 3 invoices and 1 credit note make 6.
  expect(await uses('packaging', 'PP1')).toMatchObject({
    verifie: true,
    orders: 2,
    invoices: 3,
    creditNotes: 1,
    total: 6,
  });
  // The answer for a package without uses still says verifie, which tells a checked zero from no
  // check.
  expect(await uses('packaging', 'PP3')).toMatchObject({ verifie: true, total: 0 });
});

test('what a customer owes is his slips, his open delivery notes and his free invoices', async () => {
  const { business, run } = await start();
  const ceilings = async (clientId: string, orderMerchandiseAmount = 0, orderPackagingAmount = 0) =>
    (await run('client-ceilings', { clientId, orderMerchandiseAmount, orderPackagingAmount, detail: true })).body;

  // The debt for goods is 255,880.4 on slips plus 149,160 on open delivery notes, 405,040.4 in
  // all. For packaging, 82,300 plus 80,000 make 162,300. The breakdown further down shows the same
  // four parts.
  expect((await run('client-encours', { clientId: 'C1' })).body).toEqual({
    merchandiseOutstanding: 405_040.4,
    packagingOutstanding: 162_300,
    slipCount: 6,
    pendingBLCount: 4,
    freeInvoiceCount: 0,
  });
  // A seventh slip and goods up to the ceiling are within the limits; the deposits are not.
  expect(await ceilings('C1', 69_959.6, 84_600)).toMatchObject({
    totalOutstanding: 567_340.4,
    merchandiseExceeded: false,
    packagingExceeded: true,
    bordereauLimitExceeded: false,
    errors: [expect.stringContaining('emballage')],
    breakdown: { totals: { slipsMerch: 255_880.4, slipsPkg: 82_300, pendingBlsMerch: 149_160, pendingBlsPkg: 80_000 } },
  });
  // With six slips and a limit of six, asking without amounts adds no slip and stays within it. An
  // order of 1 counts as a seventh slip and exceeds it.
  business.collection('clients').update('C1', { outstandingDeliveryLimit: 6 });
  expect(await ceilings('C1')).toMatchObject({ bordereauLimitExceeded: false });
  expect(await ceilings('C1', 1)).toMatchObject({ bordereauLimitExceeded: true });
  // Without a customer nothing is owed, and the null ceiling means that no limit is compared, so
  // no error follows.
  expect(await ceilings('')).toMatchObject({ totalOutstanding: 0, merchandiseCeiling: null, errors: [] });
});
