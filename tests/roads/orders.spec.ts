import { expect, type Page } from '@playwright/test';
import type { Order } from '../../dev-server/areas/orders';
import type { Business } from '../../dev-server/core';
import { sheet } from './hands';
import { test } from './practice';

const tap = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).first().click();
/** The orders of the phone, beside those of the sample business. */
const taken = (business: Business) =>
  (business.records('orders') as unknown as Order[]).filter(({ id }) => !id.startsWith('DO17670000001'));

const SAVE = 'delivery-order-save';

/** From the customer's page: so many single units of an article. */
async function order(page: Page, article: RegExp, quantity: number) {
  await tap(page, 'Ajouter un article');
  await tap(page, article);
  await tap(page, 'Unité');
  await page.getByRole('textbox', { name: 'Quantité' }).fill(String(quantity));
  await tap(page, 'Ajouter');
  await tap(page, 'Fermer la recherche');
}

async function takeOrder(page: Page, quantity: number) {
  await tap(page, 'Nouveau BC');
  await order(page, /^Limonade/, quantity);
}

test('an order by the case and by the bottle, at the customer’s own prices, with deposits, delivery and warnings', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'pdv', path: '/clients/C1' });
  await tap(page, 'Nouveau BC');
  await tap(page, 'Ajouter un article');
  await page.getByRole('textbox', { name: 'Rechercher un article' }).fill('lim65');
  await tap(page, /^Limonade/);
  await expect(sheet(page)).toContainText('Catégorie client');
  await tap(page, 'Plus 1');
  await tap(page, 'Plus 1');
  await page.getByRole('button', { name: 'Ajouter', exact: true }).dblclick();
  await expect(page.getByText('✓ 1 article ajouté')).toBeVisible();
  await tap(page, 'Fermer la recherche');
  await order(page, /^Limonade/, 7);
  await order(page, /^Cidre/, 25);

  await expect(sheet(page)).toContainText(/Total165.468.Ar/);
  await tap(page, 'Plafond dépassé');
  await expect(sheet(page)).toContainText(/encours 162.300.Ar \+ commande 84.600.Ar > plafond 200.000.Ar/);
  await tap(page, 'Créer le BC');
  await expect(page.getByText('Bon de commande enregistré')).toBeVisible();
  expect(taken(business)).toMatchObject([
    {
      clientId: 'C1',
      clientName: 'Épicerie Voahirana',
      warehouseId: '3',
      status: 'pending',
      subtotal: 64_890,
      vatAmount: 12_978,
      packagingDeposit: 84_600,
      deliveryFee: 3_000,
      total: 165_468,
      lines: [
        { productId: 'P1', packagingId: 'PP1', quantity: 3, unitPrice: 10_260 },
        { productId: 'P1', quantity: 7, unitPrice: 855 },
        { productId: 'P2', quantity: 25, unitPrice: 1_125 },
        ...[{ bottleId: 'B1' }, { bottleId: 'B2' }, { crateId: 'K1' }, { crateId: 'K2' }],
      ],
    },
  ]);
});

test('after a lost answer the order lands once: pressed again, with another cart, and after the phone ended the application', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'pdv', path: '/clients/C1' });
  const loseAnswer = async () => {
    business.levers.loseNextAnswer({ path: SAVE });
    await tap(page, 'Créer le BC');
    await expect(sheet(page)).toContainText('La réponse du serveur s’est perdue');
  };
  await takeOrder(page, 1);
  await loseAnswer();
  await tap(page, 'Créer le BC');
  await tap(page, 'Rester ici');
  expect(taken(business)).toHaveLength(1);

  await takeOrder(page, 2);
  await loseAnswer();
  await tap(page, 'Augmenter');
  await tap(page, 'Créer le BC');
  await expect(sheet(page)).toContainText('Vos changements n’ont PAS été envoyés');
  expect(taken(business)).toHaveLength(2);
  await tap(page, 'Créer le BC');
  await tap(page, 'Rester ici');
  expect(taken(business).map(({ lines }) => lines[0]!.quantity)).toEqual([1, 2, 3]);

  await takeOrder(page, 4);
  await loseAnswer();
  // Another page has the phone's lasting storage, and nothing of the session.
  const restarted = await page.context().newPage();
  await page.close();
  await restarted.goto(page.url());
  await tap(restarted, 'Nouveau BC');
  await expect(sheet(restarted)).toContainText(
    /Votre bon BC\d{6} de Épicerie Voahirana, envoyé plus tôt, est bien enre/,
  );
  await tap(restarted, 'Ouvrir ce bon');
  await expect.poll(() => restarted.url()).toContain(`/livraisons/order-${taken(business)[3]!.id}`);
  expect(taken(business)).toHaveLength(4);
});

/** An order whose answer does not come within the time of its press. */
async function sendTooSlowly(page: Page, { levers }: Business) {
  await takeOrder(page, 1);
  levers.delayNext({ path: SAVE, ms: 4_000, before: true });
  await tap(page, 'Créer le BC');
  // Second by second: the relay's signs of life come in between.
  for (let second = 0; second < 61; second++) await page.clock.runFor(1_000);
  await expect(sheet(page)).toContainText('La réponse du serveur s’est perdue');
}

test('a changed cart waits for the order that still travels, and is told when that has landed', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  await page.clock.install();
  await openPhone({ username: 'pdv', path: '/clients/C1' });
  await page.clock.resume();
  await sendTooSlowly(page, business);
  await tap(page, 'Augmenter');
  await tap(page, 'Créer le BC');
  await expect(sheet(page)).toContainText('Un envoi précédent est resté sans réponse');
  await expect.poll(() => taken(business).length).toBe(1);
  await tap(page, 'Créer le BC');
  await expect(sheet(page)).toContainText('Vos changements n’ont PAS été envoyés');
  expect(taken(business)).toHaveLength(1);
});

test('an order that is recorded after its sheet was closed is told on the customer’s page', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  await page.clock.install();
  await openPhone({ username: 'pdv', path: '/clients/C1' });
  await page.clock.resume();
  await sendTooSlowly(page, business);
  await page.goBack();
  await tap(page, 'Voir le bon');
  await expect.poll(() => page.url()).toContain(`/livraisons/order-${taken(business)[0]!.id}`);
});

test('a refused order, and one whose deposits have changed, can be sent again', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'pdv', path: '/clients/C1' });
  await takeOrder(page, 1);
  business.levers.refuseNext({ path: SAVE, status: 403, error: 'Le tarif n’est pas permis.' });
  await tap(page, 'Créer le BC');
  await expect(sheet(page)).toContainText('Le tarif n’est pas permis.');
  // A send that did not arrive does not hide what has changed since.
  business.levers.loseNextAnswer({ path: SAVE, after: false });
  await tap(page, 'Créer le BC');
  await expect(sheet(page)).toContainText('La réponse du serveur s’est perdue');
  business.collection('bottles').update('B1', { unitPrice: 750 });
  await tap(page, 'Créer le BC');
  await expect(sheet(page)).toContainText("La consigne a changé depuis l'affichage (750 au lieu de 700");
  expect(taken(business)).toEqual([]);
  await tap(page, 'Créer le BC');
  await tap(page, 'Rester ici');
  expect(taken(business)).toMatchObject([{ packagingDeposit: 750 }]);
});
