import { expect, type Locator, type Page } from '@playwright/test';
import { test } from './gallery';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const dialog = (page: Page, name: string) => page.getByRole('dialog', { name });

/** One finger from the middle of an element, moved down (or up) and lifted; a second one may join it at the end. */
async function drag(page: Page, from: Locator, dy: number, secondFinger = false): Promise<void> {
  const box = (await from.boundingBox())!;
  const x = box.x + box.width / 2;
  const y = box.y + box.height / 2;
  const touch = await page.context().newCDPSession(page);
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...at: number[]) =>
    touch.send('Input.dispatchTouchEvent', { type, touchPoints: at.map((height, id) => ({ x, y: height, id })) });
  await send('touchStart', y);
  for (const part of [0.2, 0.6, 1]) await send('touchMove', y + dy * part);
  if (secondFinger) await send('touchStart', y + dy, y);
  await send('touchEnd');
}

/** A layer that has just come or gone takes no tap yet. */
const rest = (page: Page) => page.clock.runFor(400);

test.beforeEach(async ({ page, gallery }) => {
  await page.clock.install({ time: 0 });
  await page.goto(gallery);
  await page.clock.pauseAt(60_000); // from here on the test moves the clock
});

test('a card opens wherever it is touched, except on its own buttons', async ({ page }) => {
  const card = page.getByRole('article').filter({ hasText: 'Snack-bar Mahery' });
  await card.getByRole('button', { name: 'Encaisser' }).click();
  await expect(dialog(page, 'Ajouter un paiement')).toBeVisible();
  await page.keyboard.press('Escape');
  await rest(page);
  await card.getByText('720 000 Ar').click({ force: true });
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Feuilles');
});

test('a picker finds without accents, answers at once, and its late close spares the next sheet', async ({ page }) => {
  await button(page, /^Caisse/).click();
  await page.getByPlaceholder('Rechercher…').fill('DÉPOT annexe');
  await expect(page.getByRole('option')).toHaveCount(2); // "— Aucun —" and the one that matches
  await rest(page);
  await page.getByRole('option').last().click();
  await page.clock.runFor(1000);
  await expect(dialog(page, 'Choisir une caisse')).toBeHidden();
  await expect(dialog(page, 'Ajouter un paiement')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(button(page, /^Caisse Grossiste Volatsara/)).toBeVisible();
});

test('a long list is drawn as the finger comes near its end', async ({ page }) => {
  await button(page, /^Caisse/).click();
  const last = page.getByRole('option', { name: 'Caisse tournée Nord 299' });
  await expect(last).toHaveCount(0);
  await expect(async () => {
    await page.locator('.sheet__body').evaluate((body) => body.scrollTo(0, body.scrollHeight));
    await expect(last).toBeInViewport({ timeout: 100 });
  }).toPass();
});

test('a sheet dragged by more than a third of its height closes, by less it comes back', async ({ page }) => {
  await button(page, 'Actions').click();
  const sheet = dialog(page, 'Actions disponibles');
  const height = (await sheet.boundingBox())!.height;
  const handle = sheet.getByRole('heading');
  await drag(page, handle, -100);
  await drag(page, handle, height * 0.3);
  await page.clock.runFor(1000);
  await expect(sheet).toHaveCSS('transform', 'none');
  await drag(page, handle, height * 0.4);
  await page.clock.runFor(1000);
  await expect(sheet).toBeHidden();
});

test('pulling a list down refreshes it; half a pull does not', async ({ page }) => {
  const spinner = page.locator('.pull .spin');
  const top = page.getByRole('article').first();
  await drag(page, top, 70);
  await expect(spinner).toBeHidden();
  await drag(page, top, 70, true);
  await expect(page.locator('.pull')).toHaveCount(0);
  await drag(page, top, 100);
  await expect(spinner).toBeVisible();
  await page.clock.runFor(1000);
  await expect(spinner).toBeHidden();
});

test('the focus enters the sheet, stays in it, and returns to the button that opened it', async ({ page }) => {
  await button(page, 'Actions').focus();
  await page.keyboard.press('Enter');
  const sheet = dialog(page, 'Actions disponibles');
  await expect(sheet).toBeFocused();
  for (let i = 0; i < 8; i++) await page.keyboard.press('Tab');
  expect(await sheet.evaluate((element) => element.contains(document.activeElement))).toBe(true);
  await page.keyboard.press('Escape');
  await expect(button(page, 'Actions')).toBeFocused();
});

test('a decimal field keeps the caret behind what was typed', async ({ page }) => {
  const field = page.getByLabel('Quantité');
  await field.pressSequentially('123');
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.type(',5');
  await expect(field).toHaveValue('1.52');
  await expect(page.locator('output')).toHaveText('1.52');
  await field.fill('-');
  await expect(field).toHaveValue('-');
  await expect(page.locator('output')).toHaveText('""');
});

test('every question gets its own answer', async ({ page }) => {
  await button(page, 'Feuilles').click();
  await button(page, 'Ouvrir A').click();
  const answer = page.locator('output');
  await rest(page);
  await button(page, 'Demander deux fois').click();
  await expect(page.getByRole('alertdialog')).toHaveAccessibleName('Seconde ?');
  await rest(page);
  await button(page, 'Confirmer').click();
  await rest(page);
  await expect(answer).toHaveText('false,true');

  await button(page, 'Demander').press('Enter');
  await button(page, 'Confirmer').press('Enter');
  await button(page, 'Demander').press('Enter'); // before the first caller has its answer
  await page.clock.runFor(200);
  await expect(answer).toHaveText('true');
  await expect(page.getByRole('alertdialog')).toBeVisible();

  const body = page.locator('.confirm__body');
  await body.evaluate((element) => {
    element.textContent = 'Une ligne\nUne autre';
  });
  expect(await body.innerText()).toBe('Une ligne\nUne autre');
});

test('whatever can be tapped takes a finger on 44 px', async ({ page, gallery }) => {
  for (const path of ['/', '/formulaire', '/fiche', '/lecture']) {
    await page.goto(`${gallery}#${path}`);
    await expect(page.getByRole('heading', { level: 1 })).toBeVisible();
    const missed = await page.locator('button, input').evaluateAll((elements) =>
      elements
        .filter((element) => {
          element.scrollIntoView({ block: 'center' });
          const { left, width, top, height } = element.getBoundingClientRect();
          return [-21, 21].some((distance) => {
            const hit = document.elementFromPoint(left + width / 2, top + height / 2 + distance);
            // A card's title opens it wherever it is touched, a field takes the whole box, and a radio button its row.
            const target = element.closest('label') ?? element;
            return !target.contains(hit) && !element.parentElement?.matches('.row-card__top, .field__box');
          });
        })
        .map((element) => element.outerHTML),
    );
    expect(missed).toEqual([]);
  }
});

test('the second tap of a double tap does nothing, whether the first opened a sheet or closed it', async ({ page }) => {
  await button(page, 'Feuilles').click();
  const { x, y } = (await button(page, 'Ouvrir A').boundingBox())!;
  const doubleTap = async () => {
    await page.touchscreen.tap(x + 9, y + 9);
    await page.clock.runFor(350);
    await page.touchscreen.tap(x + 9, y + 9);
    await rest(page);
  };
  await doubleTap();
  await expect(dialog(page, 'Feuille A')).toBeVisible();
  await doubleTap(); // beside the sheet, where the button stands under it
  await expect(dialog(page, 'Feuille A')).toBeHidden();
});

test('the finger that opened a sheet by holding still does not close it when it is lifted', async ({ page }) => {
  const { x, y } = (await page.getByRole('article').first().boundingBox())!;
  const touch = await page.context().newCDPSession(page);
  await touch.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: x + 90, y: y + 9 }] });
  await page.clock.runFor(500);
  await expect(dialog(page, 'Actions disponibles')).toBeVisible();
  await rest(page);
  // The page has waited long enough, the phone has not: it takes this for a tap.
  await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await rest(page);
  await expect(dialog(page, 'Actions disponibles')).toBeVisible();
  await page.touchscreen.tap(x + 90, y + 9); // the next tap counts again
  await expect(dialog(page, 'Actions disponibles')).toBeHidden();
});

test('a ticket reaches the printing service as a whole document for its paper', async ({ page }) => {
  await page.evaluate(() =>
    Object.assign(window, { ZuviPrint: { print: (...sent: string[]) => Object.assign(window, { sent }) } }),
  );
  await button(page, 'Imprimer').click();
  const [html, title, paper] = await page.evaluate(() => (window as unknown as { sent: string[] }).sent);
  expect([title, paper]).toEqual(['Reçu', '58mm']);
  await page.setContent(html!);
  await expect(page.getByText('DISTRIBUTION')).toBeVisible();
});

test('a failure of the printing service is told once, in the words that it gives', async ({ page }) => {
  const fail = (message?: string) =>
    page.evaluate((text) => {
      window.dispatchEvent(new CustomEvent('zuvi-print', { detail: { state: 'error', message: text } }));
    }, message);
  await page.evaluate(() => Object.assign(window, { ZuviPrint: { print: () => {} } }));
  await button(page, 'Imprimer').click();
  await fail('<b>Plus de papier</b>');
  await expect(page.getByRole('alert').last()).toHaveText('<b>Plus de papier</b>');
  await fail();
  await expect(page.locator('.toast')).toHaveText(['Impression impossible.']);
  await page.clock.runFor(8000);
  await expect(page.locator('.toast')).toHaveCount(0);
});
