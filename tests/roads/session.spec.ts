import { expect, type Page } from '@playwright/test';
import type { Business } from '../../dev-server/core';
import { PRACTICE_SECRET } from '../../dev-server/settings';
import { answer } from './hands';
import { test } from './practice';

const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const activeWarehouse = (page: Page) => page.getByRole('button', { name: /^Entrepôt actif/ });
const nameOf = (business: Business, warehouse: string) =>
  String(business.collection('warehouses').get(warehouse)?.name);

async function signIn(page: Page, username: string, password = PRACTICE_SECRET) {
  await page.getByLabel('Identifiant').fill(username);
  // The key at the end of the first field leads to the second one.
  await page.getByLabel('Identifiant').press('Enter');
  await expect(page.getByLabel('Mot de passe', { exact: true })).toBeFocused();
  await page.keyboard.type(password);
  await page.keyboard.press('Enter');
}

async function signOut(page: Page) {
  await tap(page, 'Se déconnecter');
  await answer(page, 'Déconnexion');
  await expect(page.getByRole('heading', { name: 'Bienvenue' })).toBeVisible();
}

/** Whoever follows another user begins on his first page, not on the one that was left. */
async function openProfile(page: Page) {
  await expect(page).toHaveURL(/#\/bordereaux$/);
  await page.evaluate(() => {
    location.hash = '#/profil';
  });
}

test('a user signs out, mistypes his password, and comes back to the warehouse he left', async ({
  openPhone,
  practice: { business },
}) => {
  const left = nameOf(business, '5');
  const page = await openPhone({ username: 'admin', warehouse: '5', path: '/profil' });
  await expect(activeWarehouse(page)).toContainText(left);
  await signOut(page);
  // What is still to be done with the session is done before it ends.
  const farewell = business.log.entries.find(
    ({ what, detail }) => what === 'answer' && /presence\/lecteurs/.test(JSON.stringify(detail)),
  );
  expect(farewell?.detail).toMatchObject({ status: 200 });

  await signIn(page, 'admin', 'autre chose');
  await expect(page.getByRole('alert')).toHaveText('Identifiant ou mot de passe incorrect');
  await page.getByLabel('Mot de passe', { exact: true }).fill(PRACTICE_SECRET);
  await expect(page.getByRole('alert')).toBeHidden();
  await tap(page, 'Se connecter');
  await expect(activeWarehouse(page)).toContainText(left);

  await signOut(page);
  await expect(page.getByRole('button', { name: 'admin' })).toBeVisible();
});

test('a user chooses among his warehouses, and one who has a single one is not asked', async ({
  openPhone,
  practice: { business },
}) => {
  const [first, second] = [nameOf(business, '3'), nameOf(business, '5')];
  const page = await openPhone({ username: 'admin', path: '/profil' });
  await signOut(page);
  await page.evaluate(() => Object.assign(window, { leftRunning: true }));
  await signIn(page, 'chef');
  await expect(page.getByRole('heading', { name: 'Choisissez votre entrepôt' })).toBeVisible();
  await expect(page.locator('.warehouses__card')).toHaveCount(2);
  // Nothing that the first user has left running may send in the name of the next one.
  expect(await page.evaluate(() => 'leftRunning' in window)).toBe(false);
  await page.getByRole('button', { name: first }).click();
  await openProfile(page);
  await expect(activeWarehouse(page)).toContainText(first);

  await activeWarehouse(page).click();
  await page.getByRole('button', { name: second }).click();
  await expect(activeWarehouse(page)).toContainText(second);

  await signOut(page);
  await signIn(page, 'caisse');
  await openProfile(page);
  await expect(activeWarehouse(page)).toContainText(first);
});

test('a user whose warehouse was deleted chooses another one', async ({ openPhone, practice: { business } }) => {
  const page = await openPhone({ username: 'admin', warehouse: '8' });
  await page.getByRole('button', { name: nameOf(business, '3') }).click();
  await expect(page.getByRole('button', { name: /Changer d'entrepôt/ })).toContainText(nameOf(business, '3'));
});

test('a disabled account is signed out with the reason, until somebody signs in', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'inconnu', path: '/profil' });
  await expect(page.getByRole('heading', { name: 'Mon profil' })).toBeVisible();
  business.collection('users').update('U-inconnu', { isActive: false });
  await page.reload();
  const reason = page.getByRole('alert').filter({ hasText: 'Votre session a été fermée' });
  await expect(reason).toBeVisible();
  await signIn(page, 'inconnu');
  await expect(page.getByRole('alert')).toHaveText(
    'Ce compte est désactivé. Demandez à un administrateur de le réactiver.',
  );
  business.collection('users').update('U-inconnu', { isActive: true });
});

test('the profile changes the language of the whole page, and back', async ({ openPhone }) => {
  const page = await openPhone({ username: 'caisse', path: '/profil' });
  const title = page.getByRole('heading', { level: 1 });
  const root = page.locator('html');
  await expect(title).toHaveText('Mon profil');
  await page.getByRole('radio', { name: 'English' }).click();
  await expect(title).toHaveText('My profile');
  await expect(page.getByText('38/159')).toBeVisible();

  await page.getByRole('radio', { name: 'العربية' }).click();
  await expect(root).toHaveAttribute('dir', 'rtl');
  await expect(title).toHaveText('ملفي الشخصي');
  await page.reload();
  await expect(title).toHaveText('ملفي الشخصي');

  await page.getByRole('radio', { name: 'Français' }).click();
  await expect(root).toHaveAttribute('dir', 'ltr');
  await expect(title).toHaveText('Mon profil');
});
