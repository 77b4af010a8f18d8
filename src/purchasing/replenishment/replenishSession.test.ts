import { beforeEach, expect, test } from 'vitest';
import { startCollector } from '../../../tests/support/collector';

let phone: Awaited<ReturnType<typeof startBuyer>>;
beforeEach(async () => {
  phone = await startBuyer();
});

const startBuyer = () => startCollector(() => import('./replenishSession'), 'admin');

/** Opens the replenishment from a supplier, by default the brewery. */
async function open(id = 'SUP1', name = 'Brasserie Lalandrano') {
  const session = phone.app().createReplenishSession({ id, name });
  session.open();
  await phone.phone.advance(1_000);
  const quantities = () =>
    session
      .read()
      .proposal?.lines.map(({ productId, quantity }) => `${productId} ${quantity}`)
      .join();
  return {
    ...session,
    quantities,
    async calculated() {
      await phone.answerTo(session.calculate('3', 'Dépôt'));
      return [quantities(), session.read().alert];
    },
  };
}

const STOCK = 'projected-stock';

test('an answer that was asked for before another choice is none', async () => {
  const { levers } = phone.business;
  const session = await open();
  levers.delayNext({ path: STOCK, ms: 5_000 });
  void session.calculate('3', 'Dépôt');
  session.choose({ warehouseId: '4' });
  await phone.phone.advance(10_000);
  expect(session.read()).toMatchObject({ warehouseId: '4', isCalculating: false, proposal: null });

  expect(await session.calculated()).toEqual(['P3 101,P1 8,P2 6', undefined]);
  levers.delayNext({ path: STOCK, ms: 5_000 });
  void session.recalculate('P1');
  session.choose({ mode: 'toMin' });
  expect(await session.calculated()).toEqual(['P1 5,P2 1', undefined]);
  await phone.phone.advance(10_000);
  expect([session.quantities(), session.read().recalculating]).toEqual(['P1 5,P2 1', []]);
});

test('whoever is told of a failure keeps what he had, and can try again', async () => {
  const { levers } = phone.business;
  levers.refuseNext({ path: '/supplier_packagings', status: 500, error: 'Base occupée' });
  const session = await open();
  const unread = /^Les données du fournisseur n'ont pas pu être lues \(colis d'achat : Base occupée/;
  expect(session.read().alert).toMatch(unread);
  expect(await session.calculated()).toEqual(['P3 101,P1 8,P2 6', undefined]);
  expect(session.read().closedNotice).toMatch(/^1 article à réapprovisionner n’est pas proposé : .* « Dépôt »/);

  session.setQuantity('P1', 7);
  session.setQuantity('P3', -1);
  levers.refuseNext({ path: STOCK, status: 500, error: 'Base occupée' });
  await phone.answerTo(session.recalculate('P1'));
  expect(session.read().alert).toMatch(/^Cette ligne n'a pas pu être recalculée \(Base occupée/);
  levers.refuseNext({ path: '/product_warehouses', status: 500, error: 'Base occupée' });
  expect(await session.calculated()).toEqual(['P3 0,P1 7,P2 6', expect.stringMatching(/^Les cases « BC \(achat\) »/)]);
  await phone.answerTo(session.recalculate('P1'));
  expect([session.quantities(), session.read().alert]).toEqual(['P3 0,P1 8,P2 6', undefined]);
  expect(session.orderLines()?.map(({ productId }) => productId)).toEqual(['P1', 'P2']);
});

test('a supplier without articles is told as soon as the sheet opens; an old server computer closes nothing', async () => {
  const none = await open('SUP3', 'Eaux Ranovelona');
  expect(none.read().alert).toMatch(/^Aucun produit lié au fournisseur "Eaux Ranovelona"\. Liez d'abord/);
  expect(await none.calculated()).toEqual(['', undefined]);

  phone.business.levers.abilities.regleAchat = 1;
  const session = await open();
  expect(await session.calculated()).toEqual(['P3 101,P1 8,P6 20,P2 6', undefined]);
});
