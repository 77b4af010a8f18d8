import { expect, type Page } from '@playwright/test';
import type { Business } from '../../dev-server/core';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import { sheet, tap } from './hands';
import { holdAnswers, test } from './practice';

const quantity = (page: Page, value: number) => sheet(page).getByLabel('Quantité').fill(String(value));
const orders = (business: Business) => business.records('purchase_orders') as unknown as PurchaseOrder[];
const lastOrder = (business: Business) => orders(business).at(-1)!;

const SAVE = 'purchase-order-save';
const BREWERY = '/fournisseurs/SUP1';

/** In the search: so many of an article, in one of its packages. */
async function add(page: Page, article: RegExp, packaging: RegExp | undefined, count: number) {
  await tap(page, article);
  if (packaging) await tap(page, packaging);
  await quantity(page, count);
  await tap(page, /^(Ajouter|Modifier)$/);
}

/** Opens an order of the brewery to change it. */
async function edit(page: Page, number: string) {
  await page.getByRole('tab', { name: /Commandes/ }).click();
  await page.getByRole('button', { name: number, exact: true }).click();
  await tap(page, 'Modifier');
}

test('an order in packages and single units, at a new price, once its user has seen that a deposit has changed', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: '/fournisseurs' });
  await page
    .getByRole('article')
    .filter({ hasText: 'Brasserie Lalandrano' })
    .getByRole('button', { name: "Plus d'actions" })
    .click();
  await tap(page, /^Nouveau bon de commande/);
  await sheet(page).getByLabel('Réception prévue').fill('2027-01-11');
  await tap(page, 'Ajouter un article');
  await add(page, /^Limonade/, /^★/, 3);
  await add(page, /^Cidre/, /^Pack 15/, 3);
  await add(page, /^Cidre/, /^Unité/, 3);
  await add(page, /^Sirop/, undefined, 7);
  await expect(page.getByText('✓ 4 articles ajoutés')).toBeVisible();
  await tap(page, 'Fermer la recherche');
  await tap(page, 'Mettre au minimum');
  await tap(page, /^Transport/);
  await tap(page, 'Par colis');
  await sheet(page).getByLabel('Coût par colis').fill('350');
  await tap(page, 'Valider');
  await expect(sheet(page)).toContainText(/Total344.167.Ar/);

  await sheet(page).getByRole('button', { name: 'Modifier la quantité' }).first().click();
  await tap(page, 'Modifier le PA');
  await sheet(page).getByLabel('Nouveau prix du colis').fill('15250');
  await tap(page, 'Enregistrer le prix');
  await expect(sheet(page)).toContainText(/14.900.Ar → 15.250.Ar ; 1 ligne\(s\) du bon recalculée\(s\)/);
  await tap(page, 'OK');

  business.collection('bottles').update('B1', { unitPrice: 750 });
  await tap(page, 'Créer le BC');
  await expect(sheet(page)).toContainText(/Les emballages ont changé depuis l’affichage \(184.000 au lieu de 178.000/);
  await tap(page, 'Créer le BC');
  await expect(page.getByText(/^Bon BC\d{9} enregistré\. Le stock prévu est à jour\.$/)).toBeVisible();
  expect(business.collection('supplier_packagings').get('SP1')).toMatchObject({ purchasePrice: 15_250 });
  expect(lastOrder(business)).toMatchObject({
    status: 'pending',
    warehouseId: '3',
    expectedDate: '2027-01-11',
    subtotal: 318_929.5,
    vatAmount: 26_986,
    transportFee: 6_300,
    total: 352_215.5,
  });
});

test('an order that was received in part keeps what has come in, and its old packages', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: BREWERY });
  await edit(page, 'BC261201001');
  await expect(sheet(page)).toContainText(/Total112.752.160.Ar/);
  await sheet(page).getByRole('button', { name: 'Changer le colis' }).nth(2).click();
  await tap(page, /^Pack 15/);
  await quantity(page, 4);
  await expect(sheet(page)).toContainText('Ligne après l’ajout : 6 colis · 90 unités');
  await tap(page, 'OK');
  await expect(sheet(page)).toContainText(/Total112.849.369.Ar/);

  await sheet(page).getByRole('button', { name: 'Modifier la quantité' }).first().click();
  await expect(sheet(page)).toContainText('« Modifier le PA » n’est pas proposé pour cette ligne');
  await quantity(page, 4);
  await tap(page, 'OK');
  await sheet(page).getByRole('button', { name: 'Diminuer' }).first().click();
  await expect(sheet(page)).toContainText('Une partie de cette ligne est déjà entrée en stock');
  await tap(page, /^Transport/);
  await tap(page, 'Par bouteille');
  await sheet(page).getByLabel('Coût par bouteille').fill('35');
  await tap(page, 'Valider');
  await tap(page, 'Enregistrer');
  await expect(page.getByText(/^Bon BC261201001 enregistré/)).toBeVisible();
  const order = orders(business).find(({ id }) => id === 'PO1')!;
  expect(order.total).toBe(112_714_114);
  expect(order.lines.map(({ quantity, receivedQuantity }) => [quantity, receivedQuantity ?? 0])).toEqual([
    ...[
      [4, 4],
      [6, 0],
      [1, 0],
    ],
    ...[
      [48, 48],
      [90, 0],
      [6, 2],
    ],
  ]);
});

test('an order whose answer is lost is there once, and its user learns that it holds what he sent first', async ({
  openPhone,
  practice: { business },
}) => {
  const before = orders(business).length;
  const page = await openPhone({ username: 'admin', path: `${BREWERY}?action=new-order` });
  await tap(page, 'Ajouter un article');
  await add(page, /^Sirop/, undefined, 5);
  await tap(page, 'Fermer la recherche');
  await tap(page, 'Créer le BC');
  const noDate = sheet(page).getByText('La date prévue de réception est requise');
  await expect(noDate).toBeVisible();
  await sheet(page).getByLabel('Réception prévue').fill('2027-01-11');
  await expect(noDate).toBeHidden();
  business.levers.loseNextAnswer({ path: '/products', times: 9 });
  await tap(page, 'Créer le BC');
  await expect(sheet(page)).toContainText('Les emballages automatiques n’ont pas pu être vérifiés');
  business.levers.forget();
  business.levers.loseNextAnswer({ path: SAVE });
  await tap(page, 'Créer le BC');
  await expect(sheet(page)).toContainText('peut-être été enregistrée');
  await tap(page, 'Augmenter');
  await tap(page, 'Créer le BC');
  await expect(sheet(page)).toContainText('Ce bon de commande est déjà enregistré');
  await tap(page, 'Fermer');
  await expect(page.getByRole('alertdialog')).toContainText('le bon enregistré ne change pas');
  await page.getByRole('button', { name: 'Abandonner' }).click();
  await expect(page.getByRole('button', { name: lastOrder(business).number!, exact: true })).toBeVisible();
  expect([orders(business).length, lastOrder(business).lines[0]!.quantity]).toEqual([before + 1, 5]);
});

test('whoever orders again after the application was ended hears of the order that he had sent', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  const hold = await holdAnswers(page, business);
  await openPhone({ username: 'admin', path: `${BREWERY}?action=new-order` });
  await sheet(page).getByLabel('Réception prévue').fill('2027-01-11');
  await tap(page, 'Ajouter un article');
  await add(page, /^Sirop/, undefined, 5);
  await tap(page, 'Fermer la recherche');
  business.levers.loseNextAnswer({ path: SAVE, by: 'silence' });
  const before = orders(business).length;
  await tap(page, 'Créer le BC');
  await expect.poll(() => orders(business).length).toBe(before + 1);
  const release = hold('GET', `/api/purchase_orders/${lastOrder(business).id}`);
  await page.reload();
  await page.getByRole('tab', { name: /Commandes/ }).click();
  await page.getByRole('button', { name: 'Nouveau bon de commande' }).click();
  await tap(page, 'Ajouter un article');
  await add(page, /^Sirop/, undefined, 5);
  await tap(page, 'Fermer la recherche');
  await tap(page, 'Créer le BC');
  await expect(sheet(page)).toContainText('La date prévue de réception est requise');
  release();
  await expect(sheet(page)).toContainText(
    `Votre bon ${lastOrder(business).number}, envoyé plus tôt, est bien enregistré`,
  );
});

test('an order that another station has received meanwhile is shown, and cannot be changed', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: BREWERY });
  await page.getByRole('tab', { name: /Commandes/ }).click();
  await page.getByRole('button', { name: 'BC261201001', exact: true }).click();
  business.areas.purchasing.receiveElsewhere('PO1');
  await tap(page, 'Modifier');
  await expect(sheet(page)).toContainText(/Ce bon a déjà été reçu \(BLF\d+\)/);
  await expect(sheet(page).getByRole('button', { name: 'Augmenter' }).first()).toBeDisabled();
  await tap(page, 'Enregistrer');
  await tap(page, 'Fermer');
  await expect(page.getByRole('dialog')).toBeHidden();
  expect(orders(business).find(({ id }) => id === 'PO1')!.status).toBe('received');
});
