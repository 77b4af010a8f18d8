import { expect, test } from 'vitest';
import { businessOf, signIn } from '../../tests/support/business';
import { createPhone } from '../../tests/support/phone';

test('a conversion is refused for the first of its faults, and leaves no trace', async () => {
  const business = businessOf(createPhone());
  const [cashier, shop] = [await signIn(business, 'caisse'), await signIn(business, 'pdv')];
  const orders = business.collection('orders');
  const clients = business.collection('clients');
  orders.update('DO1767000000102', { status: 'cancelled' });
  clients.update('C2', { packagingCeiling: 0 });
  const line = { id: 'L1', type: 'product', productId: 'P2', unitPrice: 1_000 };
  const deposit = { id: 'L2', type: 'packaging', crateId: 'K2', quantity: 1, unitPrice: 10_000, totalPrice: 10_000 };
  const convert = (ask: typeof shop, quantity: number, tariff?: string, key = 'TR-1') =>
    ask('POST', '/_operations/delivery-convert', {
      orderId: 'DO1767000000102',
      lines: [{ ...line, quantity, totalPrice: 1_000 * quantity, linePricingCategoryId: tariff }, deposit],
      lineWarehouseMap: { L1: '3' },
      deliveryFee: 0,
      idempotencyKey: key,
    });
  const before = JSON.stringify(['orders', 'delivery_notes', 'warehouse_stock'].map(business.records));

  expect(await convert(cashier, 0, 'TS')).toMatchObject({ status: 403, body: { error: 'Insufficient permissions' } });
  expect(await convert(shop, 0, 'TS')).toMatchObject({ body: { code: 'COMMANDE_DEJA_TRANSFORMEE' } });
  orders.update('DO1767000000102', { status: 'pending' });
  expect(await convert(shop, 0, 'TS')).toMatchObject({ body: { code: 'QUANTITE_INVALIDE' } });
  expect(await convert(shop, 25, 'TS')).toMatchObject({ body: { code: 'TARIF_LIGNE_REFUSE', motif: 'droit' } });
  expect(await convert(shop, 25)).toMatchObject({
    body: { code: 'PLAFOND_CLIENT_DEPASSE', plafonds: { emballage: { plafond: 0 } } },
  });
  clients.update('C2', { packagingCeiling: null });
  expect(await convert(shop, 25)).toMatchObject({
    status: 409,
    body: {
      error: 'Stock entrepôt « Dépôt Ambatofisaka » insuffisant pour Cidre Manjavolo : 25 demandé(s), 3 disponible(s).',
    },
  });
  expect(JSON.stringify(['orders', 'delivery_notes', 'warehouse_stock'].map(business.records))).toBe(
    before.replace('cancelled', 'pending'),
  );

  const { body } = await convert(shop, 2);
  expect(body).toMatchObject({ deliveryNoteNumber: expect.stringMatching(/^BL\d{6}$/), packagingInjectedCount: 1 });
  // The key is known for good, whatever the lines say.
  expect(await convert(shop, 99)).toMatchObject({ body: { dejaCree: true } });
  const question = { orderId: 'DO1767000000102', verifierCle: true };
  const answers = ['TR-1', 'TR-2'].map((idempotencyKey) =>
    shop('POST', '/_operations/delivery-convert', { ...question, idempotencyKey }),
  );
  expect(await Promise.all(answers)).toMatchObject([{ body: { dejaCree: true } }, { body: { dejaCree: false } }]);
});
