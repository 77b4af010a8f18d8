import { expect, type Page } from '@playwright/test';
import type { Business } from '../../dev-server/core';
import type { Supplier } from '../../src/purchasing/supplierRecord';
import { answer, card, question, sheet } from './hands';
import { holdAnswers, test } from './practice';

const tap = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).first().click();
const fill = (page: Page, label: string, text: string) =>
  page.getByRole('textbox', { name: label, exact: true }).fill(text);
const act = async (page: Page, name: string, action: RegExp) => {
  await card(page, name).getByRole('button', { name: "Plus d'actions" }).click();
  await tap(page, action);
};

const named = (business: Business, name: string) =>
  business
    .collection<Supplier>('suppliers')
    .rows({ includeDeleted: true })
    .filter((supplier) => supplier.name.startsWith(name));

const fillNew = async (page: Page) => {
  await tap(page, 'Nouveau fournisseur');
  // The sheet puts its user there once it is at rest, and no finger reaches a field before.
  await expect(page.getByRole('textbox', { name: 'Nom', exact: true })).toBeFocused();
  await fill(page, 'Nom', 'Cidrerie Ambositra');
  await fill(page, 'Email', 'cidre@ambositra.example');
  await fill(page, 'Téléphone', '034 55 666 77');
  await fill(page, 'Adresse', 'Ambositra');
};

test('a supplier is created, found, corrected and archived', async ({ openPhone, practice: { business } }) => {
  const page = await openPhone({ username: 'admin', path: '/fournisseurs' });
  await fillNew(page);
  await fill(page, 'Email', ' ');
  await tap(page, 'Créer');
  await expect(sheet(page)).toContainText("L'email est requis");
  await fill(page, 'Email', 'cidre@ambositra.example');
  await fill(page, 'STAT', '11031 11 2008 0 00117');
  await tap(page, 'Créer');
  await expect(card(page, 'Cidrerie')).toBeVisible();
  expect(named(business, 'Cidrerie')).toMatchObject([{ nif: null, stat: '11031 11 2008 0 00117', paymentTerms: null }]);

  await tap(page, 'Rechercher');
  await page.getByRole('textbox').fill('55 666');
  await expect(page.getByRole('article')).toHaveCount(1);
  // The office has changed him since the list was read.
  business.collection<Supplier>('suppliers').update(named(business, 'Cidrerie')[0]!.id, { paymentTerms: 60 });
  await act(page, 'Cidrerie', /^Modifier/);
  await fill(page, 'STAT', '');
  // He is changed, even where he cannot be read back.
  business.levers.refuseNext({ method: 'GET', path: '/suppliers/', status: 500 });
  await tap(page, 'Enregistrer');
  await expect(sheet(page)).toBeHidden();
  await expect(card(page, 'Cidrerie')).toContainText('60j');
  expect(named(business, 'Cidrerie')).toMatchObject([{ stat: null, paymentTerms: 60 }]);

  await act(page, 'Cidrerie', /^Archiver/);
  await answer(page, 'Archiver');
  await expect(page.getByRole('heading', { name: 'Aucun résultat' })).toBeVisible();
  expect(named(business, 'Cidrerie')).toMatchObject([{ deletedAt: expect.any(String) }]);
});

test('a supplier goes for good only when nothing names him', async ({ openPhone, practice: { business } }) => {
  const page = await openPhone({ username: 'admin', path: '/fournisseurs' });
  await act(page, 'Brasserie Lalandrano', /^Supprimer/);
  await expect(question(page)).toContainText(/Ce fournisseur est lié à : .*bordereaux.*Archivez-le plutôt\./);
  await answer(page, 'OK');
  await act(page, 'Eaux Ranovelona', /^Supprimer/);
  business.levers.loseNextAnswer({ method: 'DELETE', path: '/suppliers/SUP3' });
  await answer(page, 'Supprimer');
  await expect(card(page, 'Eaux Ranovelona')).toBeHidden();
  expect([named(business, 'Eaux'), named(business, 'Brasserie').length]).toEqual([[], 1]);
});

type Trouble = (page: Page, business: Business) => Promise<void>;

/** What may become of the first "Créer". */
const TROUBLES: Record<string, Trouble> = {
  async 'whose answer is lost'(page, { levers }) {
    levers.loseNextAnswer({ method: 'POST', path: '/suppliers' });
    await tap(page, 'Créer');
    await expect(sheet(page)).toContainText('peut-être');
  },
  async 'who was refused'(page, { levers }) {
    levers.refuseNext({ method: 'POST', path: '/suppliers', status: 400, error: 'Base occupée.' });
    await tap(page, 'Créer');
    await expect(sheet(page)).toContainText('Base occupée');
  },
};
for (const [what, trouble] of Object.entries(TROUBLES)) {
  test(`a new supplier ${what} is recorded once, as he was last typed`, async ({
    openPhone,
    practice: { business },
  }) => {
    const page = await openPhone({ username: 'admin', path: '/fournisseurs' });
    await fillNew(page);
    await trouble(page, business);
    await fill(page, 'Nom', 'Cidrerie des Hautes Terres');
    await tap(page, 'Créer');
    await expect(card(page, 'Cidrerie')).toHaveCount(1);
    expect(named(business, 'Cidrerie')).toMatchObject([{ name: 'Cidrerie des Hautes Terres' }]);
  });
}

test('a new supplier whose answer comes after 70 s is recorded once, as he was last typed', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  const release = (await holdAnswers(page, business))('POST', '/api/suppliers');
  await page.clock.install();
  await openPhone({ username: 'admin', path: '/fournisseurs' });
  await fillNew(page);
  await tap(page, 'Créer');
  await expect.poll(() => named(business, 'Cidrerie').length).toBe(1);
  await page.clock.fastForward(70_000);
  await expect(sheet(page)).toContainText('Délai dépassé — vérifiez votre connexion');

  await fill(page, 'Nom', 'Cidrerie des Hautes Terres');
  await tap(page, 'Créer');
  release();
  await expect(sheet(page)).toBeHidden();
  await expect(card(page, 'Cidrerie')).toHaveCount(1);
  expect(named(business, 'Cidrerie')).toMatchObject([{ name: 'Cidrerie des Hautes Terres' }]);
});

test('a pending order goes unless another station has it open; the invoiced ones stand in the archive', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: '/fournisseurs/SUP1?action=other' });
  await expect(page).toHaveURL(/SUP1$/);
  await page.getByRole('tab', { name: /Commandes/ }).click();
  business.areas.locks.take('purchaseOrder', 'PO5');
  await tap(page, 'Supprimer BC261201005');
  await answer(page, 'Supprimer');
  await expect(question(page)).toContainText('Ce bon de commande est ouvert par Lova.');
  await answer(page, 'OK');
  business.areas.locks.release('purchaseOrder', 'PO5');
  business.levers.loseNextAnswer({ path: 'purchase-order-delete' });
  await tap(page, 'Supprimer BC261201005');
  await answer(page, 'Supprimer');
  await expect(question(page)).toContainText('peut-être');
  await answer(page, 'OK');
  await expect(card(page, 'BC261201005')).toBeHidden();
  await expect.poll(() => business.areas.locks.holder('purchaseOrder', 'PO5')).toBeUndefined();

  await tap(page, 'Voir les archivés');
  await expect(page.getByRole('article')).toHaveCount(3);
  await page.getByRole('textbox').fill('blf000007');
  await expect(page.getByRole('article')).toHaveCount(1);
});

test('a long list of orders is searched and read further back', async ({ openPhone, practice: { business } }) => {
  const page = await openPhone({ username: 'admin', path: '/fournisseurs/SUP2' });
  const orders = page.getByRole('tab', { name: /Commandes/ });
  await orders.click();
  await expect(page.getByText('30 commandes archivées correspondent à ces filtres.')).toBeVisible();
  await tap(page, 'Voir les archivées');
  await expect(orders).toContainText('30+');
  business.levers.refuseNext({ path: 'purchase_orders/query', status: 500 });
  await tap(page, /^Charger plus/);
  await expect(page.getByRole('alert')).toContainText('Commandes illisibles');
  await tap(page, 'Réessayer');
  await expect(orders).toContainText(/35\D*$/);

  const number = business.records('purchase_orders').find(({ id }) => id === 'PO103')!.number as string;
  await page.getByRole('textbox').fill(number);
  await expect(page.getByRole('article')).toHaveCount(1);
  await page.getByRole('textbox').fill('introuvable');
  await expect(page.getByText('Aucune commande archivée ne correspond à ces filtres.')).toBeVisible();
  await tap(page, 'Effacer les filtres');
  await expect(page.getByText('Aucune commande active')).toBeVisible();
});

test('a supplier is corrected and archived on his own page, which then knows him no more', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: '/fournisseurs/SUP3' });
  await tap(page, "Plus d'actions");
  await tap(page, 'Modifier le fournisseur');
  await fill(page, 'Délai de paiement (jours)', '');
  await tap(page, 'Enregistrer');
  await page.getByRole('tab', { name: 'Infos' }).click();
  await expect(page.getByText('30 jours (par défaut)')).toBeVisible();
  await tap(page, "Plus d'actions");
  await tap(page, 'Archiver le fournisseur');
  business.levers.loseNextAnswer({ method: 'PATCH', path: '/suppliers/SUP3' });
  await answer(page, 'Archiver');
  await expect(question(page)).toContainText('peut-être');
  await answer(page, 'OK');
  await expect(page.getByRole('heading', { name: 'Fournisseur introuvable' })).toBeVisible();
});
