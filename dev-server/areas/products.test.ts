/*
 * These tests change the catalogue through phone requests and check both the answers and the
 * records left behind. They cover a package's sale state, the link between product and supplier
 * with all that is deleted along with a product, and the rights to the parts of the catalogue.
 * Refusals matter as much as successes here: a refused change must leave the packages as they
 * were.
 */
import { expect, test } from 'vitest';
import { businessOf, signIn } from '../../tests/support/business';
import { createPhone } from '../../tests/support/phone';

async function start(username = 'admin') {
  const business = businessOf(createPhone());
  const ask = await signIn(business, username);
  const changeState = (body: object) => ask('POST', '/_operations/product-packaging-state', body);
  return { business, ask, changeState };
}

test('a package leaves the sale once for one request, and another takes its place', async () => {
  const { business, changeState } = await start();
  const stop = { id: 'PP1', action: 'stop-selling', requestId: 'PS1', newDefaultId: 'PP3' };
  const answer = { body: { success: true, packaging: { id: 'PP1', notForSale: 1 }, defaultId: 'PP3' } };
  expect(await changeState(stop)).toMatchObject(answer);
  // Resuming the sale does not make PP1 the default again; PP3 keeps that place.
  expect(await changeState({ id: 'PP1', action: 'resume-selling', requestId: 'PS2' })).toMatchObject({
    body: { packaging: { notForSale: 0 }, defaultId: 'PP3' },
  });
  // The repeated request gets its first answer, with notForSale at 1, though PP1 is on sale again
  // by now. The next line shows that the stop was not carried out a second time.
  expect(await changeState(stop)).toMatchObject(answer);
  expect(business.collection('product_packagings').get('PP1')).toMatchObject({ notForSale: 0, isDefaultSale: 0 });
});

// Each row gives the fields laid over an archive request and the part of the refusal that must
// match. PP3 has no uses, so in the last row its successor alone is the reason.
test.each([
  ['one that documents use', { id: 'PP1' }, { code: 'COLIS_CITE', usages: { orders: 2, total: 6 } }],
  ['one that nobody knows', { id: 'PP0' }, { error: 'Ce conditionnement n’existe plus.' }],
  [
    'one whose successor is not sold',
    { id: 'PP3', newDefaultId: 'PP6' },
    { error: 'Ce conditionnement n’est plus en vente.' },
  ],
])('a package is not archived: %s', async (_, body, reason) => {
  const { business, changeState } = await start();
  const before = business.records('product_packagings');
  const refusal = await changeState({ action: 'archive', requestId: 'PS1', ...body });
  expect(refusal).toMatchObject({ status: 409, body: reason });
  // For the last row this needs an undo: the handler marks PP3 as deleted before it finds that PP6
  // is not sold.
  expect(business.records('product_packagings')).toEqual(before);
});

test('a product and a supplier are linked once, and go together', async () => {
  const { business, ask } = await start();
  const link = (id: string, supplierId: string) =>
    ask('POST', '/product_suppliers', { id, productId: 'P1', supplierId });
  const twice = 'UNIQUE constraint failed: product_suppliers.productId, product_suppliers.supplierId';
  // PS9 is a new id for a pair already linked, so the pair is refused. The known id PS1 is refused
  // for the id instead, as a resend would be.
  expect(await link('PS9', 'SUP3')).toMatchObject({ status: 409, body: { error: twice } });
  expect(await link('PS1', 'SUP1')).toMatchObject({
    body: { error: 'UNIQUE constraint failed: product_suppliers.id' },
  });
  await ask('DELETE', '/products/P1');
  for (const name of ['product_suppliers', 'product_warehouses']) {
    expect(business.collection(name).query({ where: { productId: 'P1' } })).toEqual([]);
  }
  // Only the supplier package of another link, PS5, survives, so the deletion has reached the rows
  // that hang on P1 indirectly.
  expect(business.records('supplier_packagings')).toMatchObject([{ id: 'SP6', productSupplierId: 'PS5' }]);
  expect(business.records('packaging_category_prices')).toHaveLength(1);
});

test('each part of the catalogue asks for its own right', async () => {
  const { ask } = await start('casiers');
  const statuses = async (paths: string[]) =>
    Promise.all(paths.map(async (path) => (await ask('PATCH', path, { isArchived: 1 })).status));
  // The statuses keep the order of the paths: this user may change crates, and nothing else in the
  // list.
  expect(await statuses(['/crates/K1', '/bottles/B1', '/products/P1', '/product_packagings/PP1'])).toEqual([
    200, 403, 403, 403,
  ]);
});
