import { expect } from '@playwright/test';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import { holdAnswers, test } from './practice';

test('what runs short becomes an order for the warehouse that was chosen last, and then is missing no more', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  const hold = await holdAnswers(page, business);
  await openPhone({ username: 'admin', path: '/fournisseurs' });
  const sheet = page.getByRole('dialog').last();
  const tap = (name: string | RegExp) => sheet.getByRole('button', { name, exact: true }).click();
  const brewery = page.getByRole('article').filter({ hasText: 'Brasserie Lalandrano' });
  await brewery.getByRole('button', { name: "Plus d'actions" }).click();
  await tap(/^Réapprovisionnement automatique/);

  const release = hold('POST', '/api/_operations/projected-stock');
  await sheet.getByRole('radio', { name: 'PDV Tsarafandry' }).check();
  await tap('Calculer les besoins');
  await expect(sheet.getByRole('button', { name: 'Calcul en cours…' })).toBeDisabled();
  await sheet.getByRole('radio', { name: 'Dépôt Ambatofisaka' }).check();
  release();
  await tap('Calculer les besoins');
  await expect(sheet.getByRole('listitem')).toHaveText([/^Sirop/, /^Limonade/, /^Cidre/]);
  await expect(sheet).toContainText('1 article à réapprovisionner n’est pas proposé');

  const lemonade = sheet.getByRole('listitem').filter({ hasText: 'Limonade' });
  await lemonade.getByRole('textbox', { name: 'Quantité' }).fill('10');
  await expect(lemonade).toContainText('Carton 24 (×24) = 240 u.');
  await lemonade.getByRole('button', { name: 'Restaurer la quantité suggérée' }).click();
  await lemonade.getByRole('button', { name: 'Augmenter la quantité' }).click();
  await tap('Créer le BC (3)');

  await sheet.getByLabel('Réception prévue').fill('2027-01-11');
  await tap('Créer le BC');
  await expect(page.getByText(/^Bon BC\d{9} enregistré/)).toBeVisible();
  const { warehouseId, lines } = business.records('purchase_orders').at(-1) as unknown as PurchaseOrder;
  const goods = lines.filter(({ type }) => type === 'product');
  expect([warehouseId, goods.map(({ productId, quantity }) => [productId, quantity])]).toEqual([
    '3',
    [
      ['P3', 101],
      ['P1', 9],
      ['P2', 6],
    ],
  ]);

  await page.getByRole('button', { name: 'Réapprovisionnement automatique' }).click();
  await tap('Calculer les besoins');
  await expect(sheet).toContainText('Aucun article à proposer');
});
