import { expect, type Page } from '@playwright/test';
import { test } from './gallery';

const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click();
const sheet = (page: Page, name: string) => page.getByRole('dialog', { name: `Feuille ${name}` });
const back = (page: Page) => page.evaluate(() => history.back());
const expectPage = (page: Page, title: string) => expect(page.locator('h1')).toHaveText(title);

/** Lets the page draw so many frames: what a press finds half done differs from one pace to the next. */
const frames = (page: Page, count: number) =>
  page.evaluate(async (left) => {
    for (; left > 0; left--) await new Promise(requestAnimationFrame);
  }, count);

// These are races of a real history, which a simulated one hides: every road is taken at several paces.
for (const pace of [0, 1, 5]) {
  test.describe(`with ${pace} frames between two presses`, () => {
    test.beforeEach(async ({ page, gallery }) => {
      await page.goto(gallery);
      await tap(page, 'Feuilles');
      await tap(page, 'Ouvrir A');
      await frames(page, pace);
    });

    test('a sheet that replaces another closes with one step back, and the page stays', async ({ page }) => {
      await tap(page, 'Remplacer par B');
      await expect(sheet(page, 'A')).toBeHidden();
      await frames(page, 2 * pace + 1);
      await back(page);
      await expect(sheet(page, 'B')).toBeHidden();
      await expectPage(page, 'Feuilles');
      await back(page);
      await expectPage(page, 'Composants');
    });

    test('a busy sheet stays, and so does the page under it', async ({ page }) => {
      await tap(page, 'Occuper');
      for (let press = 0; press < 3; press++) {
        await back(page);
        await frames(page, pace + 4);
      }
      await expect(sheet(page, 'A')).toBeVisible();
      await tap(page, 'Libérer');
      await back(page);
      await expect(sheet(page, 'A')).toBeHidden();
      await expectPage(page, 'Feuilles');
    });

    test('a step back answers no to a question and leaves the sheet under it open', async ({ page }) => {
      await tap(page, 'Demander');
      await frames(page, pace + 1);
      await back(page);
      await expect(page.locator('output')).toHaveText('false');
      await expect(sheet(page, 'A')).toBeVisible();
      await back(page);
      await expect(sheet(page, 'A')).toBeHidden();
      await expectPage(page, 'Feuilles');
    });

    test('three sheets closed at once leave nothing behind in the history', async ({ page }) => {
      await tap(page, 'Ouvrir B');
      await frames(page, pace);
      await tap(page, 'Ouvrir C');
      await frames(page, pace);
      await tap(page, 'Tout fermer');
      await expect(page.getByRole('dialog')).toHaveCount(0);
      await frames(page, 9);
      await back(page);
      await expectPage(page, 'Composants');
    });

    test('a page opened while its sheet closes stays, and one step back returns', async ({ page }) => {
      await tap(page, 'Fermer et aller');
      await expectPage(page, 'Page');
      await frames(page, 9);
      await expectPage(page, 'Page');
      await tap(page, 'Retour');
      await expectPage(page, 'Feuilles');
      await back(page);
      await expectPage(page, 'Composants');
    });

    test('a page that replaces the one under a closing sheet leaves no trace of it', async ({ page }) => {
      await tap(page, 'Fermer et remplacer');
      await expectPage(page, 'Page');
      await frames(page, 9);
      await back(page);
      await expectPage(page, 'Composants');
    });

    test('a page opened from an open sheet keeps its place in the history', async ({ page }) => {
      const place = () => page.evaluate(() => history.state.idx);
      await frames(page, 2);
      const before = await place();
      await tap(page, 'Aller sans fermer');
      await expectPage(page, 'Page');
      expect(await place()).toBe(before + 1);
      await back(page);
      await expectPage(page, 'Feuilles');
      await expect(page.getByRole('dialog')).toHaveCount(0);
      await frames(page, 9);
      await back(page);
      await expectPage(page, 'Composants');
    });
  });
}

test('a page reloaded under open sheets is left with one step back', async ({ page, gallery }) => {
  await page.goto(gallery);
  await tap(page, 'Feuilles');
  await tap(page, 'Ouvrir A');
  await tap(page, 'Ouvrir B');
  await expect(sheet(page, 'B')).toBeVisible();
  await frames(page, 4);
  await page.reload();
  await expectPage(page, 'Feuilles');
  await frames(page, 9);
  await back(page);
  await expectPage(page, 'Composants');
});

test('steps back, Escape and taps beside it do not close the overlay of a running write', async ({ page, gallery }) => {
  await page.goto(gallery);
  await tap(page, 'Feuilles');
  await tap(page, 'Attendre');
  const overlay = page.getByRole('alertdialog', { name: 'Enregistrement…' });
  await expect(overlay).toBeVisible();
  await frames(page, 2);
  await back(page);
  await frames(page, 4);
  await page.keyboard.press('Escape');
  await page.mouse.click(10, 10);
  await expect(overlay).toBeVisible();
  await expectPage(page, 'Feuilles');
});
