import { expect, type Page } from '@playwright/test';
import type { Business } from '../../dev-server/core';
import { answer, card, sheet } from './hands';
import { holdAnswers, test } from './practice';

/** The topmost sheet. */
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click();
const fill = (page: Page, label: string, text: string) =>
  sheet(page).getByRole('textbox', { name: label, exact: true }).fill(text);
const choose = async (page: Page, field: string, option: string) => {
  await sheet(page).getByRole('button', { name: field }).click();
  await page.getByRole('option', { name: option }).click();
  await expect(page.getByRole('listbox')).toBeHidden();
};
const openTab = (page: Page, name: string) => page.getByRole('tab', { name }).last().click();
const act = async (page: Page, name: string, action: string) => {
  await card(page, name).getByRole('button', { name: 'Actions' }).click();
  await tap(page, action);
};

const rowsOf = (business: Business, collection: string, field: string, value: unknown) =>
  business.records(collection).filter((row) => row[field] === value);

test('a product gets its packages, prices and supplier, a new price, and leaves the sale', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: '/produits' });
  await tap(page, 'Nouveau produit');
  await fill(page, 'Nom', ' vin ambohitsara');
  await choose(page, 'Catégorie', 'Vin');
  await choose(page, 'Fournisseur', 'Eaux Ranovelona');
  await fill(page, "Prix d'achat", '800');
  await fill(page, 'Prix de vente', '1000');
  await expect(sheet(page)).toContainText('Marge : 25.0 %');
  await tap(page, 'Créer');
  await expect(sheet(page)).toContainText('Un produit "vin ambohitsara" existe déjà');
  await fill(page, 'Nom', 'Eau pétillante Ranovelona');
  await tap(page, 'Créer');
  const created = () => rowsOf(business, 'products', 'name', 'Eau pétillante Ranovelona');
  await expect(sheet(page)).toContainText('Aucun conditionnement.');
  const [{ id }] = created() as [{ id: string }];
  expect(created()).toMatchObject([{ vatRate: 0, actualStock: 0, baseUnit: 'unité', currency: 'MGA' }]);
  // In the warehouses that hold goods, and are in use.
  const open = { forPurchase: true, forSale: false };
  expect(rowsOf(business, 'product_warehouses', 'productId', id)).toMatchObject(
    ['3', '4', '6', '7'].map((warehouseId) => ({ warehouseId, ...open })),
  );

  await tap(page, 'Ajouter un conditionnement');
  await fill(page, 'Libellé', 'Pack de 6');
  await fill(page, 'Unités / colis', '6');
  await fill(page, 'Prix vente', '5500');
  await page.getByRole('checkbox', { name: 'Par défaut (vente)' }).click();
  await tap(page, 'Ajouter');
  await expect(page.getByText('5 500 Ar')).toBeVisible();
  const [packaging] = rowsOf(business, 'product_packagings', 'productId', id);
  expect(packaging).toMatchObject({ label: 'Pack de 6', isDefaultSale: true, discount: 0 });
  // The package has its price at once.
  const wholesale = sheet(page).getByRole('region', { name: 'Grossiste' });
  const price = wholesale.getByRole('group', { name: 'Pack de 6' }).getByRole('textbox', { name: 'Prix de vente' });
  await price.pressSequentially('5200');
  await expect
    .poll(() => rowsOf(business, 'packaging_category_prices', 'packagingId', packaging!.id))
    .toMatchObject([{ categoryId: 'TG', salePrice: 5_200, discount: 0 }]);

  await openTab(page, 'Fournisseurs');
  await tap(page, 'Ajouter un fournisseur');
  await choose(page, 'Fournisseur', 'Eaux Ranovelona');
  await fill(page, "Prix d'achat", '790');
  await sheet(page).getByRole('button', { name: 'Ajouter', exact: true }).first().click();
  await fill(page, 'Libellé', 'Carton 12');
  await fill(page, 'Unités / colis', '12');
  await fill(page, "Prix d'achat", '9000');
  await tap(page, 'Ajouter');
  await expect(sheet(page)).toContainText('Carton 12 ×12');
  await tap(page, 'Ajouter');
  await expect(page.getByText('PA 790 Ar')).toBeVisible();
  const [link] = rowsOf(business, 'product_suppliers', 'productId', id);
  expect(link).toMatchObject({ supplierId: 'SUP3', purchasePrice: 790, isDefault: false });
  expect(rowsOf(business, 'supplier_packagings', 'productSupplierId', link!.id)).toMatchObject([
    { label: 'Carton 12', unitsPerPackage: 12, isDefault: false, minPurchaseQty: null },
  ]);
  await openTab(page, 'Stockage');
  await expect(page.getByText('Achat fermé')).toHaveCount(0);
  await page.goBack();

  await act(page, 'Eau pétillante', 'Modifier le produit');
  await openTab(page, 'Général');
  await fill(page, 'Prix de vente', '1100');
  await tap(page, 'Enregistrer');
  await expect(card(page, 'Eau pétillante')).toContainText('1 100 Ar');

  await card(page, 'Limonade').getByRole('button').first().click();
  await tap(page, 'Modifier');
  await expect(page.getByText('12 000 Ar')).toBeVisible();
  const crate = page.getByRole('listitem').filter({ hasText: 'Casier de 12' });
  await crate.getByRole('button', { name: 'Ne plus vendre' }).click();
  await sheet(page).getByRole('button', { name: 'Pack de 6' }).click();
  await tap(page, 'Ne plus vendre');
  await expect(page.getByText('Plus vendu')).toHaveCount(2);
  expect(rowsOf(business, 'product_packagings', 'productId', 'P1')).toMatchObject([
    { id: 'PP1', notForSale: 1, isDefaultSale: 0 },
    { id: 'PP3', isDefaultSale: 1 },
    { id: 'PP4' },
    { id: 'PP6' },
  ]);
});

test('a product is deleted when nothing refers to it, else archived and brought back', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: '/produits' });
  business.levers.loseNextAnswer({ method: 'DELETE', path: '/products/' });
  await act(page, 'Glace pilée', 'Supprimer définitivement');
  await answer(page, 'Supprimer');
  await expect(card(page, 'Glace pilée')).toBeHidden();
  expect(rowsOf(business, 'products', 'id', 'P7')).toEqual([]);

  await act(page, 'Limonade', 'Supprimer définitivement');
  await expect(page.getByRole('alertdialog')).toContainText(
    'Ce produit est lié à : commandes, bons de livraison, factures, bons de commande. Désactivez-le ou archivez-le plutôt.',
  );
  await answer(page, 'OK');
  await act(page, 'Limonade', 'Archiver le produit');
  await answer(page, 'Archiver');
  await expect(card(page, 'Limonade')).toBeHidden();
  await tap(page, 'Voir archivés');
  await act(page, 'Limonade', 'Restaurer le produit');
  await expect(card(page, 'Limonade')).toBeHidden();
  expect(rowsOf(business, 'products', 'id', 'P1')).toMatchObject([{ isArchived: 0 }]);
});

test('who manages the crates alone changes nothing else', async ({ openPhone }) => {
  const page = await openPhone({ username: 'casiers', path: '/produits' });
  await expect(card(page, 'Limonade')).toBeVisible();
  const offered = ['Nouveau produit', 'Mouvements de stock', 'Actions'].map((name) =>
    page.getByRole('button', { name }),
  );
  for (const button of offered) await expect(button).toHaveCount(0);
  await openTab(page, 'Casiers');
  await expect(page.getByRole('button', { name: 'Nouveau casier' })).toBeVisible();
  await card(page, 'Casier 24').getByRole('button').first().click();
  await expect(sheet(page)).toContainText('Stock actuel : 60');
});

/** What may become of the first press. Gives what lets the answer come in the end. */
type Trouble = (page: Page, business: Business, path: string, press: () => Promise<void>) => Promise<() => void>;

const LOST: Trouble = async (page, { levers }, path, press) => {
  levers.loseNextAnswer({ method: 'POST', path });
  // With which a supplier's link finds out by itself.
  levers.loseNextAnswer({ path: `${path}?includeDeleted` });
  await press();
  await expect(sheet(page)).toContainText('peut-être');
  return () => {};
};

const REFUSED: Trouble = async (page, { levers }, path, press) => {
  levers.refuseNext({ method: 'POST', path, status: 400, error: 'Base occupée.' });
  await press();
  await expect(sheet(page)).toContainText('Base occupée');
  return () => {};
};

for (const [what, trouble] of Object.entries({ 'is lost': LOST, 'is a refusal': REFUSED })) {
  test(`whatever is new is recorded once, as it was last typed, when the first answer ${what}`, async ({
    openPhone,
    practice: { business },
  }) => {
    const page = await openPhone({ username: 'admin', path: '/produits' });
    await createAll(page, business, trouble);
  });
}

test('whatever is new is recorded once, as it was last typed, when the first answer comes after 70 s', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  const hold = await holdAnswers(page, business);
  await page.clock.install();
  await openPhone({ username: 'admin', path: '/produits' });
  await createAll(page, business, async (_, __, path, press) => {
    const before = business.records(path.slice(1)).length;
    const release = hold('POST', `/api${path}`);
    await press();
    await expect.poll(() => business.records(path.slice(1)).length).toBe(before + 1);
    await page.clock.fastForward(70_000);
    await expect(sheet(page)).toContainText('Délai dépassé');
    return release;
  });
});

/** Creates one of each: a first time with trouble, then again with another name. */
async function createAll(page: Page, business: Business, trouble: Trouble): Promise<void> {
  const create = async (path: string, field: 'Nom' | 'Libellé' | 'Désignation', button: string) => {
    await fill(page, field, 'Premier');
    const press = () => tap(page, button);
    const release = await trouble(page, business, path, press);
    await fill(page, field, 'Dernier');
    await press();
    release();
  };
  const expectOne = async (collection: string, field: string) => {
    await expect.poll(() => rowsOf(business, collection, field, 'Dernier')).toHaveLength(1);
    expect(rowsOf(business, collection, field, 'Premier')).toEqual([]);
    return rowsOf(business, collection, field, 'Dernier')[0]!.id;
  };

  await tap(page, 'Nouveau produit');
  await choose(page, 'Catégorie', 'Vin');
  await choose(page, 'Fournisseur', 'Eaux Ranovelona');
  await fill(page, "Prix d'achat", '800');
  await fill(page, 'Prix de vente', '1000');
  await create('/products', 'Nom', 'Créer');
  await expect(sheet(page)).toContainText('Aucun conditionnement.');
  const productId = await expectOne('products', 'name');
  expect(rowsOf(business, 'product_warehouses', 'productId', productId)).toHaveLength(4);

  await tap(page, 'Ajouter un conditionnement');
  await fill(page, 'Unités / colis', '6');
  await fill(page, 'Prix vente', '5500');
  await create('/product_packagings', 'Libellé', 'Ajouter');
  await expect(page.getByText('5 500 Ar')).toBeVisible();
  await expectOne('product_packagings', 'label');

  await openTab(page, 'Fournisseurs');
  await tap(page, 'Ajouter un fournisseur');
  await choose(page, 'Fournisseur', 'Eaux Ranovelona');
  await fill(page, "Prix d'achat", '790');
  const release = await trouble(page, business, '/product_suppliers', () => tap(page, 'Ajouter'));
  await fill(page, "Prix d'achat", '780');
  await tap(page, 'Ajouter');
  release();
  await expect(page.getByText('PA 780 Ar')).toBeVisible();
  expect(rowsOf(business, 'product_suppliers', 'productId', productId)).toMatchObject([{ purchasePrice: 780 }]);
  await page.goBack();

  for (const [tab, add, collection] of [
    ['Casiers', 'Nouveau casier', 'crates'],
    ['Bouteilles', 'Nouvelle bouteille', 'bottles'],
  ] as const) {
    await openTab(page, tab);
    await tap(page, add);
    if (collection === 'crates') await fill(page, 'Capacité', '12');
    await create(`/${collection}`, 'Désignation', 'Créer');
    await expect(page.getByRole('dialog')).toBeHidden();
    await expect(card(page, 'Dernier')).toHaveCount(1);
    await expectOne(collection, 'designation');
  }
}
