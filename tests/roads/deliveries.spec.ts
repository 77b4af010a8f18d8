import { expect, type Page } from '@playwright/test';
import type { Business } from '../../dev-server/core';
import { card, sheet, tap } from './hands';
import { holdAnswers, test } from './practice';

const article = (page: Page, text: string) => sheet(page).getByRole('listitem').filter({ hasText: text });
const confirmButton = (page: Page) => sheet(page).getByRole('button', { name: 'Confirmer la livraison' });

/** Opens the conversion of a customer's order from its card. */
async function convert(page: Page, client: string) {
  await card(page, client).getByRole('button', { name: 'Transformer en BL' }).click();
  await expect(sheet(page).getByRole('listitem').first()).toBeVisible();
}

const notesOf = (business: Business, orderId: string) =>
  business.records('delivery_notes').filter((note) => note.orderId === orderId);

test('an order is fitted to the stock and to the ceilings, and becomes a delivery note', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'pdv', path: '/livraisons' });
  await expect(card(page, 'Épicerie Voahirana')).toContainText('165 468 Ar');
  await convert(page, 'Épicerie Voahirana');
  await expect(sheet(page)).toContainText('152 490 Ar');
  await expect(article(page, 'Cidre Manjavolo')).toContainText('Stock insuffisant 22 bout.');
  await expect(confirmButton(page)).toBeDisabled();

  await article(page, 'Cidre Manjavolo').getByText('Dépôt Ambatofisaka').click();
  await tap(page, 'PDV Tsarafandry Disponible 200,5');
  await expect(sheet(page)).toContainText('À régulariser avant validation: EMB 46 900 Ar');
  // Above the articles, with the figures of what is within its ceiling, too.
  await expect(sheet(page)).toContainText(/Marchandise✓ OKEncours405.040Commande\+67.890.*Articles \(3\)/);
  await article(page, 'Cidre Manjavolo').getByRole('button', { name: 'Retirer cet article' }).click();
  await article(page, 'Casier de 12').getByRole('button', { name: 'Diminuer' }).click();
  await article(page, 'Casier de 12').getByRole('button', { name: 'Modifier la quantité' }).click();
  await sheet(page).getByRole('textbox', { name: 'Quantité' }).fill('1');
  await tap(page, 'Valider');
  await expect(sheet(page)).toContainText('46 545 Ar');
  await confirmButton(page).click();

  await expect(page.getByRole('status')).toContainText(/BL\d{6} créé/);
  await expect(card(page, 'Épicerie Voahirana')).toHaveCount(0);
  const [note, ...others] = notesOf(business, 'DO1767000000101');
  expect([note!.totalAmount, others.length, business.areas.stock.at('3', 'P1')]).toEqual([49_794, 0, 421]);
  await page.getByRole('tab', { name: /^BL/ }).click();
  await expect(card(page, String(note!.number))).toContainText('49 794 Ar');
});

test('an order can be taken while the lists cannot be read', async ({ openPhone, practice: { business } }) => {
  business.levers.refuseNext({ path: '/orders/query', times: 9, status: 503, error: 'Base occupée' });
  const page = await openPhone({ username: 'pdv', path: '/livraisons' });
  await expect(page.getByText('Lecture impossible')).toBeVisible();
  await page.getByRole('button', { name: 'Nouveau bon de commande' }).click();
  await expect(sheet(page)).toContainText('Saisie sans impact sur le stock');
  // Prices are the customer's: he is asked for first.
  await tap(page, 'Ajouter un article');
  await sheet(page).getByRole('textbox').fill('voahi');
  await sheet(page).getByRole('option').click();
  await expect(sheet(page).getByRole('textbox', { name: 'Rechercher un article' })).toBeVisible();
  await tap(page, 'Fermer la recherche');
  await expect(sheet(page)).toContainText('Épicerie Voahirana');
});

test('whose answer was lost, a changed delivery is not made a second time', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'pdv', path: '/livraisons/order-DO1767000000102' });
  await page.getByRole('button', { name: 'Transformer en BL' }).click();
  await article(page, 'Limonade').getByRole('button', { name: 'Diminuer' }).click();
  await expect(sheet(page)).toContainText('58 800 Ar');
  business.levers.loseNextAnswer({ path: 'delivery-convert' });
  const path = '/orders/DO1767000000102';
  // The order is read once more before the delivery leaves, but not after that.
  const failNextRead = () => {
    business.levers.refuseNext({ path, status: 503, error: 'Base occupée' });
    return {};
  };
  business.levers.changeNextAnswer(failNextRead, { path });
  await confirmButton(page).click();
  await expect(sheet(page)).toContainText(
    "Le serveur n'a pas confirmé la transformation (La réponse s'est perdue en route)",
  );
  await article(page, 'Limonade').getByRole('button', { name: 'Augmenter' }).click();
  await expect(sheet(page)).toContainText('87 200 Ar');
  await confirmButton(page).click();

  // The result takes the place of the order's page, once.
  await expect(page).toHaveURL(/#\/livraisons$/);
  await expect(page.getByText(/^BL déjà créé : BL/)).toBeVisible();
  await expect(page.getByText('Ce BL porte les quantités d’un envoi précédent')).toBeVisible();
  expect(notesOf(business, 'DO1767000000102')).toMatchObject([{ totalAmount: 63_600 }]);
  await page.reload();
  await expect(card(page, 'Épicerie Voahirana')).toBeVisible();
  await expect(page.getByText(/^BL déjà créé/)).toHaveCount(0);
});

test('an order that another station has converted meanwhile is left alone', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'pdv', path: '/livraisons' });
  await convert(page, 'Gargote Tsilavina');
  business.collection('orders').update('DO1767000000102', { status: 'delivered' });
  await confirmButton(page).click();
  await expect(sheet(page)).toContainText('Ce bon de commande est déjà transformé : aucun second BL n’a été créé.');
  await expect(sheet(page)).toContainText('Tous les articles ont été retirés');
  await tap(page, 'Annuler');
  await expect(card(page, 'Gargote Tsilavina')).toHaveCount(0);
  expect(notesOf(business, 'DO1767000000102')).toEqual([]);
});

test('a delivery above a ceiling that was lowered meanwhile is refused, and shown', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'pdv', path: '/livraisons' });
  await convert(page, 'Gargote Tsilavina');
  await expect(confirmButton(page)).toBeEnabled();
  business.collection('clients').update('C2', { packagingCeiling: 1_000 });
  await confirmButton(page).click();
  await expect(sheet(page)).toContainText(
    "Rien n'a été envoyé : la livraison ne passe pas les contrôles de la fenêtre",
  );
  await expect(sheet(page)).toContainText('Plafonds client : ⚠ DÉPASSÉ');
  await expect(confirmButton(page)).toBeDisabled();
  expect(business.collection('orders').get('DO1767000000102')).toMatchObject({ status: 'pending' });
});

test('a transfer is received once, though its answer was lost and the link was down', async ({
  openPhone,
  practice: { business },
}) => {
  business.areas.stockTransfers.checksStatus = false;
  const page = await openPhone({ username: 'pdv', path: '/livraisons' });
  await page.getByRole('tab', { name: /^Transferts/ }).click();
  await card(page, 'TR000001').getByRole('button').click();
  await expect(sheet(page)).toContainText('250 u · 211 250 Ar');
  business.levers.refuseNext({ path: 'transfer-receive', error: 'Entrepôt en inventaire.' });
  await tap(page, 'Confirmer');
  await expect(sheet(page)).toContainText('Entrepôt en inventaire.');
  business.levers.loseNextAnswer({ path: 'transfer-receive' });
  await tap(page, 'Confirmer');
  await expect(sheet(page)).toContainText('La réponse s’est perdue en route');
  await tap(page, 'Confirmer');
  await expect(card(page, 'TR000001')).toHaveCount(0);
  expect(['P1', 'K1', 'P2'].map((item) => business.areas.stock.at('3', item))).toEqual([560, 45, 123]);
});

test('a reception whose answer comes late leaves the sheet of another transfer open', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  const hold = await holdAnswers(page, business);
  const release = hold('POST', '/api/_operations/transfer-receive');
  await page.clock.install();
  await openPhone({ username: 'pdv', path: '/livraisons' });
  await page.getByRole('tab', { name: /^Transferts/ }).click();
  await card(page, 'TR000001').getByRole('button').click();
  await tap(page, 'Confirmer');
  await expect.poll(() => business.areas.stock.at('3', 'P1')).toBe(560);
  await page.clock.fastForward(70_000);
  await expect(sheet(page)).toContainText('Délai dépassé — réessayez');
  await tap(page, 'Retour');
  await card(page, 'TR000002').getByRole('button').click();
  release();
  await expect(page.getByRole('tab', { name: /^Transferts/, includeHidden: true })).toContainText('2');
  await expect(sheet(page)).toContainText('TR000002');
});

test('older invoiced notes come by themselves, and lead to the slip on which they are paid', async ({ openPhone }) => {
  const page = await openPhone({ username: 'pdv', path: '/livraisons' });
  await page.getByRole('tab', { name: /^Facturés/ }).click();
  // The first page holds notes of another warehouse only.
  await card(page, 'BL000009').getByRole('button').click();
  await page.getByRole('button', { name: /Ouvrir le bordereau/ }).click();
  await expect(page).toHaveURL(/#\/bordereaux\/S18$/);
  await page.goBack();
  await expect(page.getByText('BL000009')).toBeVisible();
  await page.goto(page.url().replace(/#.*/, '#/livraisons/note-'));
  await expect(page.getByText('Document introuvable')).toBeVisible();
});
