import { beforeEach, expect, test } from 'vitest';
import { startCollector } from '../../../tests/support/collector';
import { WAITING_PRESS } from '../../../tests/support/press';
import type { PurchaseOrder } from '../purchaseOrder';

/** Ten cartons of 24 P1, with their bottles and crates; the order names warehouse 4. */
const RECEIVED = 'PO5';
/** Received, and waiting to be invoiced. */
const INVOICED = 'PO6';
const IN_DOUBT = /^La réponse s’est perdue en route : le bon a peut-être été réceptionné/;

let shop: Awaited<ReturnType<typeof startShop>>;
beforeEach(async () => {
  shop = await startShop();
});

/** The phone of a buyer, at a server computer that knows a reception by its key alone. */
async function startShop() {
  const phone = await startCollector(
    async () => ({
      ...(await import('./receiveOrder')),
      ...(await import('./invoiceOrder')),
      ...(await import('./createSettlement')),
      ...(await import('../order-form/editedOrder')),
      ...(await import('../order-form/orderSends')),
      ...(await import('../purchaseOrder')),
      ...(await import('../../journal/marker')),
      ...(await import('../../journal/useGuardedSend')),
    }),
    'admin',
  );
  const { business } = phone;
  business.areas.purchasing.checksStatus = false;
  const stored = (id: string) =>
    phone.app().readPurchaseOrder(business.collection('purchase_orders').get(id)) as PurchaseOrder;
  const stockAt = (warehouseId: string) =>
    business
      .records('warehouse_stock')
      .filter((row) => row.warehouseId === warehouseId && row.itemId === 'P1')
      .reduce((sum, { quantity }) => sum + Number(quantity), 0);
  const before = { '3': stockAt('3'), '4': stockAt('4') };

  return {
    ...phone,
    stored,
    /** What has come in since the start. */
    arrived: () => [stockAt('3') - before['3'], stockAt('4') - before['4']],
    /** One press on "Confirmer la réception", and what its user is told. */
    async receive(warehouseId: string, order = stored(RECEIVED)): Promise<unknown> {
      const { readForReception, receiveOrder } = phone.app();
      const read = () => readForReception(RECEIVED).catch(() => null);
      const outcome = receiveOrder(WAITING_PRESS, { order, warehouseId, read });
      return phone.answerTo<unknown>(outcome).catch((error) => error.message);
    },
    /** One press on "Facturer". */
    async invoice(shownTerms?: number): Promise<unknown> {
      const outcome = phone.app().invoiceOrder(WAITING_PRESS, stored(INVOICED), shownTerms);
      return phone.answerTo<unknown>(outcome).catch((error) => error.message);
    },
    debts: () => business.records('supplier_documents').filter(({ number }) => number === stored(INVOICED).number),
  };
}

test('another warehouse after a lost answer waits until the first reception is known', async () => {
  const { business, receive, arrived } = shop;
  business.levers.loseNextAnswer({ path: 'purchase-receive' });
  expect(await receive('4')).toMatch(IN_DOUBT);
  expect(shop.app().warehouseInDoubt(RECEIVED)).toBe('4');
  business.levers.refuseNext({ path: `purchase_orders/${RECEIVED}`, status: 503, error: 'Base occupée' });
  expect([await receive('3'), arrived()]).toEqual([false, [0, 240]]);
  expect(await receive('3')).toMatchObject({ dejaRecu: true, blNumber: expect.stringMatching(/^BLF/) });
  expect([arrived(), shop.app().warehouseInDoubt(RECEIVED)]).toEqual([[0, 240], undefined]);
});

test('a reception that never arrived goes to the warehouse that is chosen then', async () => {
  const { business, receive, arrived, phone } = shop;
  business.levers.loseNextAnswer({ path: 'purchase-receive', after: false });
  expect([await receive('4'), await receive('3')]).toEqual([
    expect.stringMatching(IN_DOUBT),
    expect.stringMatching(IN_DOUBT),
  ]);
  await phone.advance(120_000);
  expect(await receive('3')).toMatchObject({ fullyReceived: true });
  expect(arrived()).toEqual([240, 0]);
});

test('when the server computer has forgotten the key, the order is read before it is received again', async () => {
  const { business, receive, arrived, phone } = shop;
  business.levers.loseNextAnswer({ path: 'purchase-receive' });
  expect(await receive('4')).toMatch(IN_DOUBT);
  await phone.advance(660_000);
  business.levers.refuseNext({ path: `purchase_orders/${RECEIVED}`, status: 503, error: 'Base occupée' });
  expect([await receive('4'), await receive('4')]).toMatchObject([false, { dejaRecu: true }]);
  expect(arrived()).toEqual([0, 240]);
});

test('an order that was changed while its sheet stood open is shown before it comes in', async () => {
  const { business, receive, arrived, stored } = shop;
  const shown = stored(RECEIVED);
  const lines = shown.lines.map((line) => ({ ...line, quantity: 1 }));
  business.collection('purchase_orders').update(RECEIVED, { lines });
  expect([await receive('4', shown), arrived()]).toEqual([expect.stringMatching(/^Le bon a changé/), [0, 0]]);
  expect([await receive('4'), arrived()]).toEqual([expect.objectContaining({ fullyReceived: true }), [0, 24]]);
});

test('an order does not come in while a change of it may still arrive', async () => {
  const { business, receive, arrived, stored, phone, app, answerTo } = shop;
  const shown = stored(RECEIVED);
  business.levers.loseNextAnswer({ path: 'purchase-order-save', after: false });
  const sends = app().createOrderSends(
    shown.supplierId!,
    app().createEditedOrder(shown, () => {}),
  );
  await expect(answerTo(sends.send(shown, '', WAITING_PRESS, shown.updatedAt))).rejects.toThrow();
  expect([await receive('4'), arrived()]).toEqual([expect.stringMatching(/^Impossible de vérifier/), [0, 0]]);
  await phone.advance(100_000);
  expect([await receive('4'), arrived()]).toEqual([expect.objectContaining({ fullyReceived: true }), [0, 240]]);
});

test('after a reception that never arrived, quantities that the office has corrected come in', async () => {
  const { business, receive, arrived, stored, phone } = shop;
  const shown = stored(RECEIVED);
  business.levers.loseNextAnswer({ path: 'purchase-receive', after: false });
  expect(await receive('4', shown)).toMatch(IN_DOUBT);
  const lines = shown.lines.map((line) => ({ ...line, quantity: 1 }));
  business.collection('purchase_orders').update(RECEIVED, { lines });
  // The first one may still be on its way, with the old ones.
  expect([await receive('4', shown), await receive('4')]).toEqual([
    expect.stringMatching(IN_DOUBT),
    expect.stringMatching(IN_DOUBT),
  ]);
  await phone.advance(120_000);
  expect(await receive('4', shown)).toMatch(/^Le bon a changé/);
  expect([await receive('4'), arrived()]).toEqual([expect.objectContaining({ fullyReceived: true }), [0, 24]]);
});

test('older server computers tell less of a reception: a part is no success, a missing date is added', async () => {
  const { business, receive, phone } = shop;
  business.levers.changeNextAnswer(() => ({ body: { fullyReceived: false } }), { path: 'purchase-receive' });
  expect(await receive('4')).toMatch(/^Le serveur n’a pas reçu tout le bon/);
  business.collection('purchase_orders').update(RECEIVED, { status: 'pending' });
  business.levers.changeNextAnswer(() => ({ body: {} }), { path: 'purchase-receive' });
  expect(await receive('4')).toEqual({});
  await phone.advance(5_000);
  const [change, ...others] = business.log
    .requests(`purchase_orders/${RECEIVED}`)
    .filter((sent) => sent.method === 'PATCH');
  expect([change?.body, others]).toEqual([{ receivedAt: expect.any(String) }, []]);
});

test('a debt to a supplier who cannot be read is due as his page says', async () => {
  const { business, invoice } = shop;
  business.levers.loseNextAnswer({ path: '/suppliers/', by: 'silence' });
  expect(await invoice(45)).toMatchObject({ settlement: { dueDate: expect.stringMatching('^2027-02-18') } });
});

test('where the server computer cannot invoice, the phone does, once', async () => {
  const { business, invoice, debts, stored, app, answerTo } = shop;
  business.levers.unknownCalls.push('supplier-invoice-orders');
  // Whether it is invoiced already, nobody can tell.
  business.levers.refuseNext({ path: `purchase_orders/${INVOICED}`, status: 503, error: 'Base occupée' });
  expect([await invoice(), debts().length]).toEqual(['Base occupée', 0]);
  business.levers.loseNextAnswer({ path: '/supplier_documents', method: 'POST' });
  // Stored, but the order does not point to it yet.
  expect([await invoice(), debts().length]).toEqual([expect.stringMatching(/peut-être été facturé/), 1]);
  // Nor does it become a debt on a settlement that its user chooses.
  const refusal = answerTo(app().readOrderToInvoice(stored(INVOICED), 'SS1'));
  await expect(refusal).rejects.toThrow(/Ce bon est donc déjà facturé/);
  expect(await invoice()).toMatchObject({
    notice: { message: expect.stringMatching(/^Création interrompue reprise/) },
  });
  expect(debts()).toMatchObject([{ settlementId: stored(INVOICED).settlementId, amount: 219_500 }]);
});

test('an order is not called invoiced while only its settlement was made', async () => {
  const { business, invoice, stored, app, answerTo } = shop;
  business.levers.unknownCalls.push('supplier-invoice-orders');
  business.levers.loseNextAnswer({ path: '/supplier_documents', method: 'POST', after: false });
  await invoice();
  const refusal = answerTo(app().readOrderToInvoice(stored(INVOICED), 'SS1'));
  await expect(refusal).rejects.toThrow(/Touchez « Facturer » sur le bon pour terminer/);
});

test('an order that was deleted at the office is no debt', async () => {
  const { business, invoice, debts } = shop;
  const path = 'supplier-invoice-orders';
  business.levers.refuseNext({ path, status: 404, error: 'Bon de commande introuvable' });
  business.levers.refuseNext({ path: `purchase_orders/${INVOICED}`, status: 404, error: 'Not found' });
  expect([await invoice(), debts().length]).toEqual([
    'Bon de commande BC261201006 introuvable (supprimé ?) : rien n’a été fait.',
    0,
  ]);
});
