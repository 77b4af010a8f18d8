import { expect, type Page } from '@playwright/test';
import type { Business } from '../../dev-server/core';
import type { Client } from '../../src/client-records/clientRecord';
import { answer, card, scrollTo, sheet } from './hands';
import { holdAnswers, test } from './practice';

const tap = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).first().click();
const fill = (page: Page, label: string, text: string) =>
  page.getByRole('textbox', { name: label, exact: true }).fill(text);
const act = async (page: Page, name: string, action: string) => {
  await card(page, name).getByRole('button', { name: 'Actions' }).click();
  await tap(page, action);
};

const named = (business: Business, name: string) =>
  business
    .collection<Client>('clients')
    .rows()
    .filter((client) => client.name.startsWith(name));

test('a customer is created, found, corrected, switched off and deleted', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: '/clients' });
  await tap(page, 'Nouveau client');
  await fill(page, 'Nom', ' bar manjakalanitra');
  await tap(page, 'Créer');
  await expect(sheet(page)).toContainText('Un client avec le nom "bar manjakalanitra" existe déjà');
  await fill(page, 'Nom', 'Épicerie Tsiky');
  await fill(page, 'Téléphone', '034 55 666 77');
  await tap(page, 'Créer');
  await expect(sheet(page)).toBeHidden();
  expect(named(business, 'Épicerie Tsiky')).toMatchObject([
    { status: 'active', totalOrders: 0, warehouseIds: ['3', '4', '5', '6', '7'], merchandiseCeiling: null },
  ]);

  await tap(page, 'Rechercher');
  await page.getByRole('textbox').fill('epicerie ts');
  await expect(page.getByRole('article')).toHaveCount(1);
  await act(page, 'Épicerie Tsiky', 'Modifier');
  await fill(page, 'Plafond Marchandise (NU)', '112450000');
  await tap(page, 'Enregistrer');
  await expect(sheet(page)).toBeHidden();

  await tap(page, /^Épicerie Tsiky/);
  await expect(page.getByText('112 450 000 Ar')).toBeVisible();
  await tap(page, 'Désactiver');
  await answer(page, 'Désactiver');
  await expect(page.getByText('Inactif', { exact: true })).toBeVisible();
  expect(named(business, 'Épicerie Tsiky')).toMatchObject([{ status: 'inactive', merchandiseCeiling: 112_450_000 }]);

  await tap(page, 'Supprimer');
  business.levers.loseNextAnswer({ method: 'DELETE', path: '/clients/' });
  await answer(page, 'Supprimer');
  await expect(page).toHaveURL(/#\/clients$/);
  await expect(page.getByText('Aucun résultat')).toBeVisible();
  expect(named(business, 'Épicerie Tsiky')).toEqual([]);

  await page.getByRole('textbox').fill('voahirana');
  await act(page, 'Épicerie Voahirana', 'Voir les encours');
  await expect(sheet(page)).toContainText('Total encours : 567 340 Ar');
  await page.goBack();
  await act(page, 'Épicerie Voahirana', 'Encaisser (hors ligne)');
  await sheet(page).getByRole('textbox').first().fill('5000');
  await tap(page, /^Encaisser 5/);
  await expect(page.getByRole('alertdialog')).toContainText('encaissé pour Épicerie Voahirana. Rapprochez-le');
  await answer(page, 'Plus tard');
  await act(page, 'Épicerie Voahirana', 'Supprimer');
  await expect(page.getByRole('alertdialog')).toContainText('Désactivez-le plutôt.');
  await answer(page, 'OK');
  await act(page, 'Épicerie Voahirana', 'Désactiver');
  await expect(card(page, 'Épicerie Voahirana')).toBeHidden();
  expect(named(business, 'Épicerie Voahirana')).toMatchObject([{ status: 'inactive' }]);
});

test('the list is found again as it was left for a customer, and begins anew when it is opened anew', async ({
  openPhone,
}) => {
  const page = await openPhone({ username: 'admin', path: '/clients' });
  const first = card(page, 'Bar Haja');
  const opened = card(page, 'Épicerie Voahirana');
  await scrollTo(page, 'Épicerie Voahirana', 300);
  await tap(page, /^Épicerie Voahirana/);
  await expect(page).toHaveURL(/#\/clients\/C1$/);
  await page.goBack();
  await expect(opened).toBeInViewport();

  await tap(page, 'Bordereaux');
  await tap(page, 'Plus');
  await tap(page, 'Clients');
  await expect(first).toBeInViewport({ ratio: 1 });
});

test('a customer who is switched off elsewhere while he is corrected stays so', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: '/clients/C1' });
  await tap(page, 'Modifier');
  await fill(page, 'Téléphone', '034 55 666 77');
  business.collection<Client>('clients').update('C1', { status: 'inactive' });
  await tap(page, 'Enregistrer');
  await expect(page.getByText('Inactif', { exact: true })).toBeVisible();
  expect(business.collection<Client>('clients').get('C1')).toMatchObject({
    status: 'inactive',
    phone: '034 55 666 77',
  });
});

type Trouble = (page: Page, business: Business) => Promise<void>;

/** What may become of the first "Créer". */
const TROUBLES: Record<string, Trouble> = {
  async 'whose answer is lost'(page, { levers }) {
    levers.loseNextAnswer({ method: 'POST', path: '/clients' });
    await tap(page, 'Créer');
    await expect(sheet(page)).toContainText('peut-être');
    // A press that stops before it sends says nothing of the one before it.
    levers.refuseNext({ method: 'GET', path: '/clients', status: 503 });
    await tap(page, 'Créer');
    await expect(sheet(page)).toContainText('Impossible de vérifier si la saisie précédente a été enregistrée');
  },
  async 'who was refused'(page, { levers }) {
    levers.refuseNext({ method: 'POST', path: '/clients', status: 400, error: 'Base occupée.' });
    await tap(page, 'Créer');
    await expect(sheet(page)).toContainText('Base occupée');
  },
};
for (const [what, trouble] of Object.entries(TROUBLES)) {
  test(`a new customer ${what} is recorded once, as he was last typed`, async ({
    openPhone,
    practice: { business },
  }) => {
    const page = await openPhone({ username: 'admin', path: '/clients' });
    await tap(page, 'Nouveau client');
    await fill(page, 'Nom', 'Bar du Port');
    await trouble(page, business);
    await fill(page, 'Nom', 'Bar du Port et de la Gare');
    await tap(page, 'Créer');
    await expect(sheet(page)).toBeHidden();
    await expect(card(page, 'Bar du Port')).toHaveCount(1);
    expect(named(business, 'Bar du Port')).toMatchObject([{ name: 'Bar du Port et de la Gare' }]);
  });
}

test('a new customer whose answer comes after 80 s is recorded once, as he was last typed', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  const release = (await holdAnswers(page, business))('POST', '/api/clients');
  await page.clock.install();
  await openPhone({ username: 'admin', path: '/clients' });
  await tap(page, 'Nouveau client');
  await fill(page, 'Nom', 'Bar du Port');
  await tap(page, 'Créer');
  await expect.poll(() => named(business, 'Bar du Port').length).toBe(1);
  await page.clock.fastForward(80_000);
  await expect(sheet(page)).toContainText('Délai dépassé — vérifiez votre connexion');

  await fill(page, 'Nom', 'Bar du Port et de la Gare');
  await tap(page, 'Créer');
  release();
  await expect(sheet(page)).toBeHidden();
  await expect(card(page, 'Bar du Port')).toContainText('Bar du Port et de la Gare');
  expect(named(business, 'Bar du Port')).toMatchObject([{ name: 'Bar du Port et de la Gare' }]);
});

test('a new customer who was given up while his name was still being looked for is not recorded', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  const hold = await holdAnswers(page, business);
  await page.clock.install();
  await openPhone({ username: 'admin', path: '/clients' });
  await tap(page, 'Nouveau client');
  await fill(page, 'Nom', 'Bar du Port');
  const release = hold('GET', '/api/clients');
  await tap(page, 'Créer');
  await page.clock.fastForward(70_000);
  await expect(sheet(page)).toContainText('Délai dépassé — vérifiez votre connexion');
  await tap(page, 'Annuler');
  release();
  await expect(sheet(page)).toBeHidden();
  await page.clock.runFor(1_000);
  expect(named(business, 'Bar du Port')).toEqual([]);
});
