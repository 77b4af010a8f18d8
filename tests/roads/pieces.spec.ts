import { expect, type Page } from '@playwright/test';
import { test } from './gallery';

const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first().click();

test('an amount is grouped as it is typed, and the field shows what the page makes of it', async ({
  page,
  gallery,
}) => {
  await page.goto(`${gallery}#/formulaire`);
  const amount = page.getByLabel('Montant à décaisser');
  await amount.focus();
  await page.keyboard.type('1234,'); // the old amount was selected
  await expect(amount).toHaveValue('1 234,');
  await page.keyboard.type('567');
  await expect(amount).toHaveValue('1 234,56');
  await amount.fill('999999999');
  await expect(amount).toHaveValue('112 450 000');
  await amount.fill('');
  await expect(amount).toHaveValue('');
  await page.getByRole('button', { name: /^Vider la caisse/ }).click();
  await expect(amount).toHaveValue('112 450 000');
});

test('a quantity is stepped within its bounds, typed, and never left empty where one must be ordered', async ({
  page,
  gallery,
}) => {
  await page.goto(`${gallery}#/formulaire`);
  const ordered = page.getByRole('textbox', { name: 'Quantité', exact: true }).first();
  await ordered.fill('12');
  await tap(page, 'Moins 10');
  await tap(page, 'Moins 10');
  await expect(ordered).toHaveValue('1');
  await tap(page, 'Plus 10');
  await expect(page.getByText('= 132 unités effectives')).toBeVisible();
  await ordered.fill('');
  await ordered.blur();
  await expect(ordered).toHaveValue('1');

  const returned = page.getByLabel('Quantité rendue');
  const row = page.locator('.stepper').filter({ has: returned });
  await expect(row.getByRole('button', { name: 'Moins 1' })).toBeDisabled();
  await row.getByRole('button', { name: 'Tout' }).click();
  await expect(returned).toHaveValue('12');
  await expect(row.getByRole('button', { name: 'Plus 1' })).toBeDisabled();
});

test('a read is told as it stands: failed, shown, older than it should be, gone', async ({ page, gallery }) => {
  await page.goto(`${gallery}#/lecture`);
  const told = page.getByRole('alert');
  const rows = page.getByRole('article');
  await expect(told).toContainText('Délai de requête dépassé. Vérifiez la connexion.');
  const [message, list] = await Promise.all([told.boundingBox(), page.locator('.pull-zone').boundingBox()]);
  expect(message!.height).toBeGreaterThan(0.8 * list!.height); // it stands in the middle of the list's place

  await tap(page, 'Réessayer');
  await expect(rows).toHaveCount(2);
  await tap(page, 'Nouveau client'); // reads again
  await expect(told).toHaveText(/^Mise à jour impossible \(Poste éteint\) — données de \d\d:\d\d/);
  await expect(rows).toHaveCount(2);

  await tap(page, 'Réessayer');
  await expect(page.getByRole('heading', { name: 'Tournée introuvable' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Réessayer' })).toHaveCount(0);
});
