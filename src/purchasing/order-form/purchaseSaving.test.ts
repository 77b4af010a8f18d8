import { beforeEach, expect, test } from 'vitest';
import { startCollector } from '../../../tests/support/collector';
import type { PurchaseOrder } from '../purchaseOrder';

let shop: Awaited<ReturnType<typeof startShop>>;
beforeEach(async () => {
  shop = await startShop();
});

const SAVE = 'purchase-order-save';

/** A phone whose user orders from the brewery, in warehouse 3. */
async function startShop() {
  const phone = await startCollector(
    async () => ({
      ...(await import('./purchaseEntry')),
      ...(await import('./purchasePress')),
      ...(await import('./changePurchasePrice')),
      ...(await import('../purchaseOrder')),
      ...(await import('../../journal/useGuardedSend')),
    }),
    'admin',
  );
  const orders = phone.business.collection('purchase_orders');
  const samples = new Set(phone.business.records('purchase_orders').map(({ id }) => id));
  return {
    ...phone,
    levers: phone.business.levers,
    stored: (id: string) => orders.get(id) as unknown as PurchaseOrder,
    added: () =>
      (phone.business.records('purchase_orders') as unknown as PurchaseOrder[]).filter(({ id }) => !samples.has(id)),
    /** Opens the form: on a new order, or to change this one. */
    async open(id?: string, warehouseId?: string) {
      const app = phone.app();
      const order = id ? app.readPurchaseOrder(orders.get(id)) : undefined;
      const saved: PurchaseOrder[] = [];
      const guard = app.createGuard(() => stops.splice(0).map((stop) => stop()));
      const supplier = { id: 'SUP1', name: 'Brasserie Lalandrano' };
      const user = { warehouses: [], allowedIds: null, activeId: '3' };
      const entry = app.createPurchaseEntry({ supplier, order, warehouseId }, user);
      const press = app.createPurchasePress(entry, (order) => saved.push(order));
      const price = app.createPurchasePrice(entry, guard.showAlert);
      const stops = [guard.open(), entry.open()];
      await phone.phone.advance(1_000);
      return {
        entry,
        press,
        price,
        saved,
        isOpen: () => stops.length > 0,
        close: guard.close,
        add(productId: string, quantity: number) {
          entry.add(entry.references.read().products.get(productId)!, quantity, null);
          entry.setExpectedDate('2027-01-11');
        },
        /** Gives what the foot of the form says then. */
        async save(waitMs = 1_000) {
          const refusal = press.refusal();
          if (refusal) return refusal;
          guard.send(press.save, { timeoutText: app.MSG_DELAI });
          await phone.phone.advance(waitMs);
          return guard.state().alert;
        },
      };
    },
  };
}

test('an order that was received, cancelled or deleted since its page was read is not sent again', async () => {
  const form = await shop.open('PO1');
  form.entry.setExpectedDate('2027-01-11');
  expect([await form.save(), form.isOpen(), shop.stored('PO1').expectedDate]).toEqual([undefined, false, '2027-01-11']);

  shop.business.areas.purchasing.receiveElsewhere('PO1');
  const late = await shop.open('PO1');
  expect(await late.save()).toMatch(/^Ce bon a déjà été reçu \(BLF\d+\) : rien de plus n’entre en stock\.$/);
  expect([shop.stored('PO1').status, late.press.loss(false)]).toEqual(['received', null]);

  shop.business.collection('purchase_orders').update('PO5', { status: 'cancelled' });
  expect(await (await shop.open('PO5')).save()).toBe('Ce bon de commande est annulé.');
  shop.business.collection('purchase_orders').update('PO3', { deletedAt: 'x' });
  expect(await (await shop.open('PO3')).save()).toMatch(/^Le bon BC\S+ est supprimé\. Rien n’a été enregistré\.$/);
});

test('a new order is not for a warehouse that is no longer used, and a stored one keeps it', async () => {
  const { entry } = await shop.open(undefined, '9');
  const setAside = { warehouse: 'Hangar Ivato', reason: 'inactif' };
  expect(entry.read()).toMatchObject({ warehouseId: '3', setAside });
  entry.chooseWarehouse('4');
  expect(entry.read()).toMatchObject({ warehouseId: '4', setAside: null });
  expect((await shop.open('PO3')).entry.read()).toMatchObject({ warehouseId: '9', setAside: null });
});

test('after a lost answer the order is there once, and whoever changed it meanwhile is asked before he leaves', async () => {
  const form = await shop.open();
  expect(form.entry.read().warehouseId).toBe('3');
  form.add('P3', 5);
  shop.levers.loseNextAnswer({ path: SAVE });
  expect(await form.save()).toMatch(/peut-être été enregistrée/);
  expect(form.press.loss(false)).toMatch(/^Un envoi est parti : ce bon est peut-être déjà enregistré/);
  shop.levers.endLinks();
  await shop.phone.setOnline(false);
  expect(await form.save(50_000)).toMatch(/^Impossible de vérifier si la saisie précédente a été enregistrée/);
  await shop.phone.setOnline(true);
  await shop.phone.advance(5_000);
  expect(await form.save()).toMatch(/^Ce bon de commande est déjà enregistré/);
  expect(form.press.loss(false)).toBeNull();
  form.add('P3', 50);
  expect(form.press.loss(false)).toBe('Vos changements seront perdus : le bon enregistré ne change pas.');
  expect(shop.added().map(({ lines }) => lines[0]!.quantity)).toEqual([5]);
});

test('after a lost answer nobody is told that nothing was recorded', async () => {
  const form = await shop.open();
  form.add('P1', 24);
  shop.levers.loseNextAnswer({ path: SAVE });
  await form.save();
  shop.levers.refuseNext({ path: '/products', status: 503, error: 'Base occupée' });
  expect(await form.save()).toMatch(/^Impossible de vérifier/);
  shop.business.collection('bottles').update('B1', { unitPrice: 750 });
  const changed = await form.save();
  expect(changed).toMatch(/^Les emballages ont changé depuis l’affichage/);
  expect(changed).not.toMatch(/rien n’a été/i);

  const edit = await shop.open('PO1');
  edit.entry.setExpectedDate('2027-02-22');
  shop.levers.loseNextAnswer({ path: SAVE });
  await edit.save();
  edit.entry.setExpectedDate('2027-02-23');
  expect(await edit.save()).toMatch(/^L’envoi précédent était déjà enregistré/);
  edit.entry.setExpectedDate('2027-02-22');
  expect([await edit.save(), edit.isOpen(), edit.saved.length]).toEqual([undefined, false, 1]);
});

test('an order that arrives once its form is closed is not made again by the next one', async () => {
  const first = await shop.open();
  first.add('P3', 5);
  shop.levers.delayNext({ path: SAVE, ms: 70_000, before: true });
  await first.save(61_000);
  first.close();
  const next = await shop.open();
  next.add('P3', 5);
  expect(await next.save()).toMatch(/^Impossible de vérifier si la saisie précédente/);
  await shop.phone.advance(15_000);
  expect(await next.save()).toMatch(/^Votre bon BC\d+, envoyé plus tôt, .* ce bon identique n’a PAS été recréé/);
  expect(shop.added()).toHaveLength(1);
});

test('an order that was refused as a copy while its user waited for another press is not made again', async () => {
  const first = await shop.open();
  first.add('P3', 5);
  shop.levers.delayNext({ path: SAVE, ms: 80_000, before: true });
  await first.save(61_000);
  shop.levers.loseNextAnswer({ path: SAVE, by: 'silence' });
  expect(await first.save(61_000)).toMatch(/^Délai dépassé/);
  first.close();
  const next = await shop.open();
  next.add('P3', 5);
  expect(await next.save()).toMatch(/^Votre bon BC\d+, envoyé plus tôt/);
  expect(shop.added()).toHaveLength(1);
});

test('an order that the phone was ended over is not made again, and its user learns of it', async () => {
  const enter = async () => {
    const form = await shop.open();
    form.add('P3', 5);
    return form;
  };
  const enterAgain = async () => {
    const form = await enter();
    shop.levers.loseNextAnswer({ path: SAVE, by: 'silence' });
    await form.save();
    await shop.restart();
    return enter();
  };
  const pressed = await enterAgain();
  // As long as nobody can tell, nothing leaves.
  shop.levers.refuseNext({ path: '/purchase_orders/', status: 503, error: 'Base occupée' });
  expect(await pressed.save()).toMatch(/^Impossible de vérifier si la saisie précédente/);
  expect(await pressed.save()).toMatch(/^Votre bon BC\d+, envoyé plus tôt, .* ce bon identique n’a PAS été recréé/);
  expect(shop.added()).toHaveLength(1);
  expect([await pressed.save(), shop.added().length]).toEqual([undefined, 2]);

  const newsOf = ({ press }: typeof pressed) => shop.answerTo(press.earlierNews(() => true));
  expect(await newsOf(await enterAgain())).toMatch(/^Votre bon BC\d+, envoyé plus tôt, est bien/);
  expect(await newsOf(await enter())).toBeUndefined();
});

test('a second order to a supplier waits until the first one has arrived, and both are there', async () => {
  const first = await shop.open();
  first.add('P3', 5);
  shop.levers.delayNext({ path: SAVE, ms: 70_000, before: true });
  expect(await first.save(61_000)).toMatch(/^Délai dépassé/);
  const second = await shop.open();
  second.add('P3', 7);
  expect(await second.save()).toMatch(/^Impossible de vérifier si la saisie précédente/);
  await shop.phone.advance(10_000);
  // The first form has told of its order.
  expect([first.saved.length, await second.save()]).toEqual([1, undefined]);
  expect(shop.added().map(({ lines }) => lines[0]!.quantity)).toEqual([5, 7]);
});

test('an order without a time of its last change is not ordered again once it was received', async () => {
  shop.business.collection('purchase_orders').update('PO3', { updatedAt: null });
  const form = await shop.open('PO3');
  form.entry.setExpectedDate('2027-02-22');
  shop.levers.loseNextAnswer({ path: SAVE });
  expect(await form.save()).toMatch(/peut-être/);
  expect([await form.save(), form.isOpen()]).toEqual([undefined, false]);

  shop.business.collection('purchase_orders').update('PO3', { updatedAt: null });
  const late = await shop.open('PO3');
  late.entry.setExpectedDate('2027-02-23');
  shop.business.areas.purchasing.receiveElsewhere('PO3');
  expect(await late.save()).toMatch(/^Ce bon a été modifié depuis son ouverture/);
  expect(shop.stored('PO3').status).toBe('received');
});

test('a press whose time is over while it reads sends nothing; one that has sent still closes its form', async () => {
  const form = await shop.open();
  form.add('P3', 5);
  shop.levers.delayNext({ path: '/products', ms: 70_000 });
  expect(await form.save(80_000)).toMatch(/^Délai dépassé/);
  expect(shop.added()).toEqual([]);

  shop.levers.delayNext({ path: SAVE, ms: 70_000 });
  expect(await form.save(61_000)).toMatch(/^Délai dépassé/);
  expect(form.press.sends.read().underWay).toBe(1);
  await shop.phone.advance(20_000);
  expect([form.isOpen(), form.saved, shop.added().length]).toEqual([false, [expect.anything()], 1]);
});

test('deposits that have changed since they were shown stop the order, and are shown', async () => {
  const form = await shop.open();
  form.add('P1', 24);
  shop.levers.endLinks();
  await shop.phone.setOnline(false);
  expect(await form.save(50_000)).toMatch(/^Les emballages automatiques n’ont pas pu être vérifiés .* rien n’a été/);
  expect(form.press.loss(false)).toBe('La ligne saisie sera perdue : rien n’est enregistré.');
  await shop.phone.setOnline(true);
  await shop.phone.advance(5_000);

  shop.business.collection('bottles').update('B1', { unitPrice: 750 });
  expect(await form.save()).toMatch(/^Les emballages ont changé depuis l’affichage/);
  expect(form.entry.view.read().figures.deposits[0]).toMatchObject({ bottleId: 'B1', totalPrice: 18_000 });
  expect(await form.save()).toBeUndefined();
  expect(shop.added()).toMatchObject([{ status: 'pending', warehouseId: '3', number: form.saved[0]!.number }]);
});

test('a new price is recorded at once, and changes the lines that buy the article so', async () => {
  const { entry, price } = await shop.open('PO1');
  const [, , loose] = entry.read().lines;
  price.open(loose!);
  price.type(900);
  await Promise.all([price.save(), shop.phone.advance(1_000)]);
  expect(entry.read().lines.map(({ unitPrice }) => unitPrice)).toEqual([7_600, 11_990, 900, 93_708_333]);
  expect(price.read()).toMatchObject({ openFor: null, hasChangedPrice: true });
  expect(price.read().saved?.text.replace(/\s/g, ' ')).toBe(
    'Prix d’achat enregistré chez « Brasserie Lalandrano » : 813 Ar → 900 Ar ; 1 ligne(s) du bon recalculée(s). La remise de chaque ligne du bon est gardée.',
  );
});

test('a new price whose answer was lost is the recorded one at the next press', async () => {
  const { entry, price } = await shop.open('PO1');
  price.open(entry.read().lines[2]!);
  price.type(900);
  shop.levers.loseNextAnswer({ path: 'supplier-purchase-price-set' });
  for (const told of [/peut-être/, undefined]) {
    await Promise.all([price.save(), shop.phone.advance(1_000)]);
    expect(price.read().error).toEqual(told && expect.stringMatching(told));
  }
  expect([entry.read().lines[2]!.unitPrice, price.read().hasChangedPrice]).toEqual([900, true]);
});

test.each<[string, () => unknown, RegExp, boolean]>([
  [
    'at another price',
    () => link({ purchasePrice: 850 }),
    /\nLe prix enregistré .* a été relu \(850.Ar\) : vérifiez-le/,
    true,
  ],
  ['no longer', () => link({ deletedAt: 'x' }), /entre-temps : rien n’a été enregistré\.$/, false],
  [
    'for a price that nobody can read',
    () => [link({ purchasePrice: 850 }), shop.levers.refuseNext({ path: '/product_suppliers', error: 'Base occupée' })],
    /\nLe prix enregistré n’a pas pu être relu \(Base occupée\) : appuyez de nouveau/,
    true,
  ],
])('a price is refused when the supplier sells the article %s', async (_, change, text, staysOpen) => {
  const { entry, price } = await shop.open('PO1');
  const line = entry.read().lines[2]!;
  price.open(line);
  price.type(900);
  change();
  await Promise.all([price.save(), shop.phone.advance(1_000)]);
  const { openFor, error, refused } = price.read();
  expect([error ?? refused?.text, openFor === line.id]).toEqual([expect.stringMatching(text), staysOpen]);
  expect(entry.read().lines[2]!.unitPrice).toBe(820);
});

const link = (fields: object) => shop.business.collection('product_suppliers').update('PS5', fields);
