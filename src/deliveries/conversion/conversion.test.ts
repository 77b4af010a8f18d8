import { beforeEach, describe, expect, test } from 'vitest';
import type { Order } from '../../../dev-server/areas/orders';
import { startCollector } from '../../../tests/support/collector';
import type { Order as OrderRecord } from '../../orders/orderRecord';
import type { ConversionResult } from './confirmDelivery';
import type { Conversion } from './conversion';

/** The order of C1, whose delivery has to shrink, and that of C2. */
const [A, B] = ['DO1767000000101', 'DO1767000000102'];
const OLD_FORMS = 'DO1767000000111';
const CONVERT = 'delivery-convert';

let shop: Awaited<ReturnType<typeof startShop>>;
beforeEach(async () => {
  shop = await startShop();
});

/** The phone of a shop manager, who turns orders into delivery notes. */
async function startShop() {
  const phone = await startCollector(
    async () => ({ ...(await import('./conversion')), ...(await import('./conversionKey')) }),
    'pdv',
  );
  const { business } = phone;
  return {
    ...phone,
    stockAt: business.areas.stock.at,
    /** The order is read once more; the read after that fails. */
    failSecondRead(orderId: string) {
      const path = `/orders/${orderId}`;
      const fail = () => {
        business.levers.refuseNext({ path, status: 503, error: 'Base occupée' });
        return {};
      };
      business.levers.changeNextAnswer(fail, { path });
    },
    order: (id: string) => business.collection<Order>('orders').get(id)!,
    notesOf: (orderId: string) => business.records('delivery_notes').filter((note) => note.orderId === orderId),

    /** Opens the sheet of an order, and reads what it shows. */
    async open(orderId: string) {
      const told: { result?: ConversionResult; isGone?: boolean } = {};
      const order = business.collection('orders').get(orderId) as unknown as OrderRecord;
      const conversion: Conversion = phone.app().createConversion(order, {
        onFait: (result) => Object.assign(told, { result }),
        onHorsAttente: () => Object.assign(told, { isGone: true }),
      });
      await phone.answerTo(conversion.open());
      const ready = () => {
        const { phase } = conversion.state.read();
        if (phase.name !== 'pret') throw new Error(JSON.stringify(phase));
        return phase;
      };
      const view = () => conversion.view(ready(), { enLigne: true, envoiEnCours: false });
      return {
        ...conversion,
        told,
        ready,
        view,
        lineOf: (productId: string, index = 0) =>
          ready().lignes.filter((line) => line.productId === productId)[index]!.id,
        press: () => phone.answerTo(conversion.confirm(view(), true)),
        message: () => ready().message,
      };
    },
  };
}

test('a delivery shrinks until it is in stock and within the ceilings, and is recorded as it was shown', async () => {
  const sheet = await shop.open(A);
  const shown = () => {
    const { consigne, frais, montant, confirmer, plafonds } = sheet.view();
    const packaging =
      plafonds.etat === 'lu' && consigne.etat === 'lu' && plafonds.info.packagingOutstanding + consigne.total;
    return [
      consigne.etat === 'lu' && consigne.total,
      frais.etat === 'lu' && frais.montant,
      montant,
      packaging,
      confirmer.code,
    ];
  };
  const cider = sheet.lineOf('P2');
  const [crates, loose] = [sheet.lineOf('P1'), sheet.lineOf('P1', 1)];
  const steps: [change: () => void, ...expected: unknown[]][] = [
    [() => {}, 84_600, 3_000, 152_490, 246_900, 'stockInsuffisant'],
    [() => sheet.chooseWarehouse(cider, '4'), 84_600, 3_000, 152_490, 246_900, 'plafondsDepasses'],
    [() => sheet.removeLine(cider), 62_100, 2_000, 100_865, 224_400, 'plafondsDepasses'],
    [() => sheet.setQuantity(crates, 2), 45_700, 1_500, 73_705, 208_000, 'plafondsDepasses'],
    [() => sheet.setQuantity(crates, 1), 29_300, 1_000, 46_545, 191_600, undefined],
  ];
  for (const [change, ...expected] of steps) {
    change();
    expect(shown()).toEqual(expected);
  }

  await sheet.press();
  expect(sheet.told.result).toMatchObject({ etat: 'cree', emballagesAjoutes: null, modifie: null });
  expect(shop.notesOf(A)).toMatchObject([{ totalAmount: 49_794, deliveryFee: 1_000, packagingDeposit: 29_300 }]);
  expect(shop.notesOf(A)[0]).toMatchObject({
    lines: [{ id: crates }, { id: loose }, { bottleId: 'B1' }, { crateId: 'K1' }],
  });
  expect(shop.order(A)).toMatchObject({ status: 'delivered', deliveryFee: 1_000 });
  expect([shop.stockAt('3', 'P1'), shop.stockAt('3', 'K1'), shop.stockAt('3', 'B1')]).toEqual([421, 33, 400]);
});

test('when the answer was lost and the user changes his mind, he learns what the note holds', async () => {
  const { levers } = shop.business;
  const sheet = await shop.open(B);
  sheet.setQuantity(sheet.lineOf('P1'), 2);
  expect(sheet.view().montant).toBe(58_800);
  levers.loseNextAnswer({ path: CONVERT });
  shop.failSecondRead(B);
  await sheet.press();
  expect(sheet.message()).toMatch(
    /^Le serveur n'a pas confirmé la transformation \(La réponse s'est perdue en route\)\./,
  );
  expect([shop.stockAt('3', 'P1'), shop.stockAt('3', 'K1')]).toEqual([416, 33]);

  sheet.setQuantity(sheet.lineOf('P1'), 3);
  expect(sheet.view()).toMatchObject({ montant: 87_200, confirmer: { actif: true } });
  await sheet.press();
  expect(sheet.told.result).toMatchObject({
    etat: 'dejaCree',
    modifie: expect.stringMatching(/^Ce BL porte les quantités/),
  });
  expect(shop.notesOf(B)).toMatchObject([{ totalAmount: 63_600 }]);
  expect([shop.stockAt('3', 'P1'), shop.stockAt('3', 'K1')]).toEqual([416, 33]);
});

describe('an order has one delivery note', () => {
  test('when the first send lands after the second press', async () => {
    const { levers } = shop.business;
    const sheet = await shop.open(B);
    levers.delayNext({ path: CONVERT, ms: 130_000, before: true });
    await sheet.press();
    expect(sheet.message()).toMatch(/pas confirmé/);
    // The stock has changed: the check refuses the second press, while the first may still land.
    shop.business.collection('warehouse_stock').update('3-P1', { quantity: -40 });
    await sheet.press();
    expect(sheet.message()).toMatch(/pas confirmé/);
    shop.business.collection('warehouse_stock').update('3-P1', { quantity: 400 });
    await shop.phone.advance(130_000);
    await sheet.press();
    expect(sheet.told.result?.etat).toBe('dejaCree');
    expect(shop.notesOf(B)).toHaveLength(1);
  });

  test('when the phone ends the application before the answer', async () => {
    const first = await shop.open(B);
    shop.business.levers.loseNextAnswer({ path: CONVERT, by: 'silence' });
    void first.confirm(first.view(), true);
    await shop.phone.advance(20_000);
    await shop.restart();
    shop.failSecondRead(B);
    const second = await shop.open(B);
    expect(second.told.result).toMatchObject({ etat: 'dejaCree', numero: shop.notesOf(B)[0]!.number, modifie: null });
  });

  test('when another station was faster', async () => {
    const [early, late] = [await shop.open(B), await shop.open(B)];
    shop.app().oublierCle(B);
    await early.press();
    shop.app().oublierCle(B);
    await late.press();
    expect(late.told).toEqual({ isGone: true });
    expect([late.ready().lignes, shop.notesOf(B).length]).toEqual([[], 1]);
  });
});

test('a sheet that waited for another station learns whether the order has changed', async () => {
  const sheet = await shop.open(B);
  const hasChanged = () => shop.answerTo(sheet.hasChanged());
  expect(await hasChanged()).toBe(false);
  shop.business.collection('orders').update(B, { updatedAt: '2027-01-04T09:00:00.000Z' });
  expect(await hasChanged()).toBe(true);
  // Its own note has changed the order, and the next press asks about that.
  shop.app().noteSend(B, shop.app().cleTransformation(B));
  expect(await hasChanged()).toBe(false);
});

test('an order that was corrected since a press that never arrived is not delivered as it was', async () => {
  const sheet = await shop.open(B);
  shop.business.levers.loseNextAnswer({ path: CONVERT, after: false });
  await sheet.press();
  await shop.phone.advance(240_000);
  const lines = shop.order(B).lines.map((line) => ({ ...line, quantity: 1 }));
  shop.business.collection('orders').update(B, { lines });
  await sheet.press();
  expect(sheet.message()).toMatch(/^Le bon de commande a changé/);
  expect(shop.notesOf(B)).toEqual([]);
  await shop.answerTo(sheet.open());
  await sheet.press();
  expect(shop.notesOf(B)).toMatchObject([{ lines: [{ quantity: 1 }, {}, {}] }]);
});

test('a key is known for 12 hours, and one that nobody could have made is none', async () => {
  const { cleTransformation, cleEnvoyee, noteSend, libererCleNonEnvoyee } = shop.app();
  const key = cleTransformation('DO1');
  libererCleNonEnvoyee('DO1');
  expect(cleTransformation('DO1')).not.toBe(key);
  noteSend('DO1', key);
  libererCleNonEnvoyee('DO1');
  await shop.restart();
  expect([shop.app().cleTransformation('DO1'), shop.app().cleEnvoyee('DO1')]).toEqual([key, true]);
  await shop.phone.advance(12 * 3_600_000 + 1);
  expect(shop.app().cleEnvoyee('DO1')).toBe(false);
  noteSend('DO2', 'not a key');
  expect([cleEnvoyee('DO2'), cleTransformation('DO2').startsWith('TR-')]).toEqual([false, true]);
});

test('all that an old order holds is delivered, with the deposits that its phone could not know', async () => {
  const sheet = await shop.open(OLD_FORMS);
  // The second line has no product of its own.
  expect(sheet.view().lignes.map(({ product }) => product?.name)).toEqual([
    'Limonade Ranomamy',
    'Limonade Ranomamy',
    'Cidre Manjavolo',
  ]);
  // The cider is a shortened copy, which names no bottle.
  expect(sheet.view().consigne).toMatchObject({
    lignes: [
      { bottleId: 'B1', quantity: 8 },
      { crateId: 'K1', quantity: 1 },
    ],
  });
  await sheet.press();
  expect(sheet.told.result?.emballagesAjoutes).toMatch(
    /^Le serveur a ajouté 1 ligne.* : Bouteille 33 cl \(bouteille\) 2 × 500 = 1\s000\./,
  );
  expect(shop.notesOf(OLD_FORMS)).toMatchObject([
    { subtotal: 10_500, lines: [{}, {}, {}, { bottleId: 'B1' }, {}, {}] },
  ]);
});

test.each([
  ['is read again', 0, /insuffisant pour Limonade : 36 demandé\(s\)\.\nLe stock affiché vient d'être relu\.$/],
  ['cannot be read again', 1, /insuffisant pour Limonade : 36 demandé\(s\)\.$/],
])('refused for a shortage, the stock %s', async (_, failures, message) => {
  const { levers } = shop.business;
  const sheet = await shop.open(B);
  const error = 'Stock entrepôt « Dépôt Ambatofisaka » insuffisant pour Limonade : 36 demandé(s).';
  levers.refuseNext({ path: CONVERT, error });
  // After the reads of the check.
  levers.changeNextAnswer(
    () => {
      if (failures) levers.refuseNext({ path: 'warehouse_stock', status: 503, error: 'Base occupée' });
      return {};
    },
    { path: CONVERT },
  );
  await sheet.press();
  expect(sheet.message()).toMatch(message);
  expect(sheet.view().stock.etat).toBe(failures ? 'illisible' : 'lu');
  await sheet.press();
  expect(shop.notesOf(B)).toHaveLength(1);
});

test('refused for a ceiling, the customer is shown as the server computer knows him', async () => {
  const sheet = await shop.open(B);
  const plafonds = { nu: { encours: 500_000, plafond: 510_000 }, emballage: { encours: 0, plafond: null } };
  shop.business.levers.refuseNext({
    path: CONVERT,
    error: 'Plafond dépassé',
    code: 'PLAFOND_CLIENT_DEPASSE',
    plafonds,
  });
  await sheet.press();
  expect(sheet.message()).toBe('Plafond dépassé');
  expect(sheet.view()).toMatchObject({
    confirmer: { code: 'plafondsDepasses' },
    plafonds: { info: { merchandiseOutstanding: 500_000 } },
  });
});
