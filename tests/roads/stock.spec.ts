import { expect, type Page } from '@playwright/test';
import type { BreakageLine } from '../../dev-server/areas/breakage';
import type { CountLine } from '../../dev-server/areas/counts';
import type { Business } from '../../dev-server/core';
import { test } from './practice';

const tap = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click();
const quantity = (page: Page) => page.getByLabel('Quantité comptée');
const editor = (page: Page) => page.locator('.count-editor');
const isOpen = (page: Page, name: string) =>
  expect(editor(page)).toContainText(new RegExp(`${name}.*comptez maintenant`, 's'));

const counted = (business: Business, item: string) => {
  const { countedQuantity, comptage, entries } = business
    .collection<CountLine>('inventory_lines')
    .rows()
    .find(({ sheetId, itemId }) => sheetId === 'FI41' && itemId === item)!;
  return { countedQuantity, ecart: comptage?.ecart, entries: entries.length };
};

test('a keeper counts while goods are sold, a colleague counts, and the server forgets when he began', async ({
  openPhone,
  practice: { business },
}) => {
  const { stock, counts } = business.areas;
  const page = await openPhone({ username: 'comptage2', path: '/inventaire' });
  await tap(page, /FI-0041/);
  await page.getByRole('tab', { name: /Tous/ }).click();

  await tap(page, /Limonade Ranomamy/);
  await isOpen(page, 'Limonade Ranomamy');
  stock.sell('P1', 6);
  await quantity(page).fill('440');
  await quantity(page).press('Enter');
  const question = page.getByRole('dialog', { name: '6 sorties pendant votre comptage' });
  await page.keyboard.press('Escape'); // nobody passes this question by
  await question.getByRole('button', { name: /Avant ce mouvement/ }).click();

  await isOpen(page, 'Cidre Manjavolo');
  await quantity(page).fill('3');
  counts.countElsewhere('FI41', 'P2', 2);
  stock.receive('P2', 24);
  await tap(page, 'Suivant');
  await expect(editor(page)).toContainText(/Lova Kintana a déjà compté cet article à .* Quantité comptée : 2\./);
  await tap(page, 'Remplacer');
  await page.getByRole('button', { name: /Avant ce mouvement/ }).click();

  await isOpen(page, 'Sirop Voasary');
  await quantity(page).fill('5');
  counts.forgetTokens();
  await tap(page, 'Suivant');
  await tap(page, 'Je recompte');
  await expect(quantity(page)).toHaveValue('');
  await quantity(page).fill('0');
  await tap(page, 'Suivant');

  await isOpen(page, 'Jus de fruits');
  await expect(quantity(page)).toBeFocused();
  expect(counted(business, 'P1')).toEqual({ countedQuantity: 440, ecart: 0, entries: 1 });
  expect(counted(business, 'P2')).toEqual({ countedQuantity: 3, ecart: 0, entries: 2 });
  expect(counted(business, 'P3')).toEqual({ countedQuantity: 0, ecart: 0, entries: 1 });
});

test('a count whose answer is lost, late or a refusal stands on the sheet once, as it was typed last', async ({
  openPhone,
  practice: { business },
}) => {
  const { levers } = business;
  const path = 'inventory-count-lines';
  const page = await openPhone({ username: 'comptage', path: '/inventaire/FI41' });

  await tap(page, /Limonade Ranomamy/);
  await isOpen(page, 'Limonade Ranomamy');
  levers.loseNextAnswer({ path });
  await quantity(page).fill('44');
  await tap(page, 'Suivant');
  await expect(editor(page)).toContainText('perdue en route. Appuyez de nouveau : rien');
  await quantity(page).fill('440');
  await tap(page, 'Suivant');
  await tap(page, 'Remplacer');

  await isOpen(page, 'Jus de fruits');
  levers.refuseNext({ path, error: 'Base occupée.' });
  await tap(page, '+ 1');
  await tap(page, 'Suivant');
  await expect(editor(page)).toContainText('Base occupée. Appuyez de nouveau');
  levers.delayNext({ path, ms: 1_500 });
  await tap(page, 'Suivant');
  // Nothing on the page moves under a count that is on its way.
  await quantity(page).fill('49');
  await expect(quantity(page)).toHaveValue('1');
  await page.getByRole('tab', { name: /Tous/ }).click();
  await expect(page.getByRole('heading', { name: 'Tout est compté' })).toBeVisible();

  expect(counted(business, 'P1')).toMatchObject({ countedQuantity: 440, entries: 2 });
  expect(counted(business, 'P6')).toMatchObject({ countedQuantity: 1, entries: 1 });
});

test('whoever counts is told of a sale as long as he has typed nothing', async ({ openPhone, page, practice }) => {
  await page.clock.install();
  await openPhone({ username: 'comptage', path: '/inventaire/FI41' });
  await tap(page, /Limonade Ranomamy/);
  await isOpen(page, 'Limonade Ranomamy');
  const moved = page.getByText('Le stock a bougé : comptez maintenant.');
  practice.business.areas.stock.sell('P1', 6);
  await page.clock.fastForward(20_000);
  await expect(moved).toBeVisible();
  await quantity(page).fill('434');
  practice.business.areas.stock.sell('P1', 6);
  await page.clock.fastForward(60_000);
  await tap(page, 'Suivant');
  await expect(page.getByRole('dialog', { name: '6 sorties pendant votre comptage' })).toBeVisible();
});

test('a breakage line is entered once, whatever becomes of its answer', async ({
  openPhone,
  practice: { business },
}) => {
  const { levers } = business;
  const path = 'casse-line-save';
  const page = await openPhone({ username: 'comptage', path: '/casse/FC14' });
  const add = 'Ajouter une ligne de casse';
  const enter = async (article: string, pieces: string) => {
    await tap(page, add);
    await tap(page, /^Article/);
    await page.getByRole('option', { name: article }).click();
    await tap(page, /^Employé/);
    await page.getByRole('option', { name: /Solofo/ }).click();
    // The sheet gives the focus back when it goes, and would take it from the field.
    await expect(page.getByRole('dialog')).toBeHidden();
    await page.getByLabel('Quantité cassée').fill(pieces);
    await tap(page, 'Enregistrer');
  };
  const again = page.getByText('Appuyez de nouveau sur Enregistrer : rien ne sera enregistré en double.');

  levers.loseNextAnswer({ path });
  await enter('Bouteille 65 cl', '3');
  await expect(again).toBeVisible();
  await page.getByLabel('Quantité cassée').fill('4');
  await tap(page, 'Enregistrer');
  await expect(page.getByText('Brouillon · 1 ligne')).toBeVisible();

  // The line is there already when he looks: he has no reason to enter it again.
  levers.loseNextAnswer({ path });
  await enter('Casier 12', '1');
  await expect(again).toBeVisible();
  await tap(page, 'Annuler');
  await expect(page.getByText('Brouillon · 2 lignes')).toBeVisible();

  levers.refuseNext({ path, error: 'Base occupée.' });
  await enter('Casier 24', '2');
  await expect(again).toBeVisible();
  levers.delayNext({ path, ms: 1_000 });
  await tap(page, 'Enregistrer');
  await page.getByLabel('Quantité cassée').fill('22');
  await expect(page.getByText('Brouillon · 3 lignes')).toBeVisible();

  await tap(page, /^Casier 24/);
  await tap(page, 'Correction');
  await expect(page.getByText('Correction : la marchandise rentre.')).toBeVisible();
  await tap(page, 'Enregistrer');
  await expect(page.getByRole('button', { name: /^Casier 24.*−2/ })).toBeVisible();
  await tap(page, /^Casier 12/);
  await tap(page, 'Retirer');
  await expect(page.getByText('Brouillon · 2 lignes')).toBeVisible();

  const lines = business.collection<BreakageLine>('breakage_lines').query({ where: { sheetId: 'FC14' } });
  expect(lines.map(({ itemId, quantity }) => [itemId, quantity])).toEqual([
    ['B1', 4],
    ['K2', -2],
  ]);
});

for (const { page: list, sheets, create, add } of [
  {
    page: '/inventaire',
    sheets: 'inventory_sheets',
    create: 'inventory-sheet-create',
    add: 'Nouvelle fiche d’inventaire',
  },
  { page: '/casse', sheets: 'breakage_sheets', create: 'casse-sheet-create-saisie', add: 'Nouvelle fiche de casse' },
]) {
  test(`a new sheet of ${list} is made once, and found when its answer was lost`, async ({
    openPhone,
    practice: { business },
  }) => {
    const { levers } = business;
    const page = await openPhone({ username: 'comptage', path: list });
    const cards = page.locator('.entry-card');
    const dialog = page.getByRole('dialog', { name: add });
    const submit = async () => {
      await dialog.getByRole('button', { name: 'Créer la fiche' }).click();
      await page.getByRole('alertdialog').getByRole('button', { name: 'Créer la fiche' }).click();
    };
    const before = business.records(sheets).length;
    await expect(cards.first()).toBeVisible();
    const shown = await cards.count();

    await tap(page, add);
    levers.loseNextAnswer({ path: create });
    await submit();
    await expect(dialog.getByRole('alert')).toContainText('peut-être été enregistrée');
    await page.keyboard.press('Escape');
    await expect(cards).toHaveCount(shown + 1);

    await tap(page, add);
    levers.refuseNext({ path: create, error: 'Base occupée.' });
    await submit();
    await expect(dialog.getByRole('alert')).toHaveText('Base occupée');
    levers.delayNext({ path: create, ms: 1_000 });
    await submit();
    await page.keyboard.press('Escape'); // it stays until the sheet is there
    await expect(page.getByRole('button', { name: 'Retour' })).toBeVisible();
    expect(business.records(sheets)).toHaveLength(before + 2);

    await tap(page, 'Retour');
    await expect(cards).toHaveCount(shown + 2);
  });
}

test('the history of an article is read page by page, and further where a filter leaves too little', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'comptage', path: '/mouvements-stock' });
  const header = page.locator('.header__sub');
  const follow = async (name: RegExp) => {
    await page
      .getByRole('button', { name: /^(Choisir un article|Changer)$/ })
      .last()
      .click();
    await page.getByRole('option', { name }).click();
  };
  await follow(/Bouteille 65 cl/);
  await expect(header).toContainText('65 mouvements');
  await tap(page, 'Afficher 30 de plus (35 restants)');
  await tap(page, 'Afficher 5 de plus (5 restants)');

  await follow(/Cidre Manjavolo/);
  await expect(header).toContainText(/1 mouvement$/);
  await expect(page.getByText('− 6,5')).toBeVisible();

  await follow(/Limonade Ranomamy/);
  await expect(header).toContainText('180 mouvements (les plus récents)');
  await tap(page, 'Rechercher');
  await page.getByPlaceholder('Article, document, note…').fill('introuvable');
  for (const read of ['1 200', '1 400']) {
    await expect(page.getByText(`Aucun mouvement correspondant parmi les ${read} déjà lus.`)).toBeVisible();
    await tap(page, /^Charger plus/);
  }
  await expect(page.getByRole('heading', { name: 'Aucun résultat' })).toBeVisible();
  expect(business.log.entries.filter(({ detail }) => /movements\/query/.test(JSON.stringify(detail)))).toHaveLength(20);
});
