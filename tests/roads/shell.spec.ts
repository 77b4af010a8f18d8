import { expect, type Page } from '@playwright/test';
import { STORAGE_KEYS } from '../../src/link/keys';
import { test } from './practice';

const bar = (page: Page) => page.getByRole('navigation', { name: "Pages de l'application" });
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const back = (page: Page) => page.evaluate(() => history.back());
const expectPath = (page: Page, path: string) => expect.poll(() => new URL(page.url()).hash).toBe(`#${path}`);

test('the back button closes "Plus", then leads through the pages to the home page', async ({ openPhone }) => {
  const page = await openPhone({ username: 'recouvre' });
  const plus = page.getByRole('dialog', { name: 'Autres pages' });
  await expectPath(page, '/bordereaux');

  await tap(page, 'Plus');
  await expect(plus).toBeVisible();
  await back(page);
  await expect(plus).toBeHidden();
  await expectPath(page, '/bordereaux');

  await tap(page, 'Plus');
  await plus.getByRole('button', { name: 'Clients' }).click();
  await expectPath(page, '/clients');
  await expect(bar(page).getByRole('button', { name: 'Plus' })).toHaveAttribute('aria-current', 'page');
  await tap(page, 'Caisse');
  await expectPath(page, '/tresorerie');
  await back(page);
  await expectPath(page, '/bordereaux');
});

test('a phone without a link says so after a moment, and brings its list up to date when the link is back', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  business.levers.network.lanMobileEnabled = false;
  await page.clock.install();
  await openPhone({ username: 'recouvre' });
  await expect(page.getByText('Gargote Tsilavina').first()).toBeVisible();
  const banner = page.getByText('Hors ligne — les encaissements restent possibles, le reste attendra le réseau.');

  business.levers.host = 'left';
  business.levers.endLinks();
  await page.clock.runFor(2000);
  await expect(banner).toBeHidden();
  await page.clock.runFor(1500);
  await expect(banner).toBeVisible();

  business.collection('settlement_slips').update('S02', { clientName: 'Gargote du Retour' });
  business.levers.host = 'online';
  // Until the next attempt. A clock that runs on takes the 10 s that it has for joining from it, before any answer can come.
  await page.clock.runFor(5_000);
  await expect(banner).toBeHidden();
  await page.clock.runFor(30_000);
  await expect(page.getByText('Gargote du Retour').first()).toBeVisible();
});

test('a right withdrawn while its user is signed in closes the page at the next move', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'caisse' });
  await tap(page, 'Caisse');
  await expectPath(page, '/tresorerie');
  await tap(page, 'Bordereaux');
  await expectPath(page, '/bordereaux');

  business.collection('users').update('U-caisse', { modules: ['nav:settlements'] });
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  const storedUser = () => page.evaluate((key) => localStorage.getItem(key), STORAGE_KEYS.user);
  await expect.poll(storedUser).toContain('"modules":["nav:settlements"]');

  await tap(page, 'Caisse');
  await expect(page.getByRole('alert')).toContainText('Vous n’avez pas accès à cette page');
  await expect(bar(page).getByRole('button')).toHaveText(['Bordereaux', 'Profil']);
  await tap(page, 'Retour');
  await expectPath(page, '/bordereaux');
  await expect(page.getByRole('alert')).toBeHidden();
});

test('a page without its right stays closed however its address is written', async ({ openPhone }) => {
  const page = await openPhone({ username: 'liste', path: '/%62ordereaux' });
  await expect(page.getByRole('alert')).toContainText('Vous n’avez pas accès à cette page');
});

test('a page whose code does not load can be asked for again, left, or reloaded', async ({ openPhone }) => {
  const page = await openPhone({ username: 'recouvre' });
  const failure = page.getByRole('alert').filter({ hasText: 'Une erreur est survenue' });
  await page.route('**/TableauDeBord*.js', (route) => route.abort());
  await tap(page, 'Tableau de bord');
  await expect(failure).toBeVisible();
  await tap(page, 'Réessayer');
  await expect(failure).toBeVisible();

  await back(page);
  await expect(failure).toBeHidden();
  await expectPath(page, '/bordereaux');

  await tap(page, 'Tableau de bord');
  await page.unroute('**/TableauDeBord*.js');
  await tap(page, 'Réessayer');
  await expect(failure).toBeHidden();
  await expect(bar(page).getByRole('button', { name: 'Tableau de bord' })).toHaveAttribute('aria-current', 'page');

  await back(page);
  await page.route('**/Profile*.js', (route) => route.abort());
  await tap(page, 'Plus');
  await tap(page, 'Profil');
  await expect(failure).toBeVisible();
  await page.unroute('**/Profile*.js');
  const reload = page.waitForEvent('load');
  await tap(page, "Recharger l'application");
  await reload;
  await expect(failure).toBeHidden();
  await expectPath(page, '/profil');
});

test('a phone too old for the application is told so, and a slow one starts all the same', async ({
  page,
  practice,
}) => {
  const notice = page.getByText('ZUVI a besoin d’une version plus récente d’« Android System WebView »');
  let arrive = () => {};
  const code = new Promise<void>((done) => {
    arrive = done;
  });
  await page.clock.install();
  await page.route('**/index-mobile*.js', async (route) => {
    await code;
    await route.continue();
  });
  await page.goto(practice.url, { waitUntil: 'commit' });
  await expect(page.locator('#root')).toBeAttached();
  await page.clock.runFor(5_000);
  await expect(notice).toBeHidden();
  await page.clock.runFor(3_000);
  await expect(notice).toBeVisible();

  arrive();
  await expect(notice).toBeHidden();
  await expect(page.locator('#root > *')).not.toHaveCount(0);
});
