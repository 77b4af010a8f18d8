import { expect } from '@playwright/test';
import { sheet, tap } from './hands';
import { test } from './practice';

test('the account and the packaging of a settlement are read and printed, at first without the company', async ({
  openPhone,
  practice: { business, prints },
}) => {
  const page = await openPhone({ username: 'lecteur', path: '/fournisseurs/SUP5/bordereaux/BF01' });
  await page.getByRole('button', { name: 'Extrait de compte', exact: true }).click();
  await expect(sheet(page)).toContainText(/Solde NU269\s000\sArSolde Emb\.226\s000\sArTotal495\s000\sAr/);
  const last = /RIST-1−6\s000\sAr\d\d\/\d\d\/\d\dRistourneNUNU 269\s000\sArEmb\. 226\s000\sAr$/;
  await expect(sheet(page).locator('.ledger').last()).toHaveText(last);

  business.levers.refuseNext({ path: '/settings/company', status: 503, error: 'Base occupée' });
  await tap(page, 'Imprimer A4 paysage');
  await expect(page.locator('.toast')).toHaveText(
    'Document imprimé sans les coordonnées de la société (lecture impossible). Vérifiez la connexion.',
  );
  await tap(page, 'Imprimer A5 portrait');
  await expect.poll(() => prints.length).toBe(2);
  await tap(page, 'Fermer');

  await page.getByRole('button', { name: 'Détails emballages', exact: true }).click();
  await expect(sheet(page).getByRole('row', { name: /^Casier 12/ })).toHaveText('Casier 1230-2010');
  await expect(sheet(page).getByRole('row').last()).toHaveText(/^Solde Emballage226\s000\sAr$/);
  await tap(page, 'Imprimer A5 portrait');
  await expect
    .poll(() => prints.map(({ title, paper, html }) => [title, paper, html.includes('Boissons du Lac')]))
    .toEqual([
      ['Extrait de compte fournisseur', 'A4L', false],
      ['Extrait de compte fournisseur', 'A5', true],
      ['Détails des emballages', 'A5', true],
    ]);

  // What refused the page stays told.
  await page.evaluate(() => {
    const print = () => {
      throw new Error();
    };
    Object.assign(window, { ZuviPrint: { print } });
  });
  business.levers.refuseNext({ path: '/settings/company', status: 503, error: 'Base occupée' });
  await tap(page, 'Imprimer A5 portrait');
  await expect(page.locator('.toast')).toHaveText(/^Impression impossible/);
});
