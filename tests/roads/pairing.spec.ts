import { expect, type Page } from '@playwright/test';
import { PRACTICE_SECRET } from '../../dev-server/settings';
import { controlCode } from '../../dev-server/tls';
import { CONTROL_CODE_ROUNDS, CONTROL_CODE_SALT } from '../../src/link/buildSettings';
import { test } from './practice';

const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const pin = (page: Page) => page.getByLabel("PIN d'appariement");
const expectSignIn = (page: Page) => expect(page.getByRole('heading', { name: 'Bienvenue' })).toBeVisible();
/** The digits that the server computer shows beside its PIN. */
const codeOf = (fingerprint: string) => controlCode(fingerprint, CONTROL_CODE_SALT, CONTROL_CODE_ROUNDS);

test.afterEach(({ practice: { business } }) => {
  business.levers.certificate = 0;
  business.levers.network.lanMobileEnabled = true;
});

test('a new phone finds the server computer by its code and pairs with the PIN', async ({ page, practice }) => {
  await page.goto(practice.url);
  const code = page.getByLabel('ID du serveur');
  await code.pressSequentially('zuv2dem35');
  await expect(code).toHaveValue('ERP-ZUV2D-EM35');
  // A forgotten letter goes where the caret is, and typing goes on behind it.
  for (let letter = 0; letter < 6; letter++) await code.press('ArrowLeft');
  await code.press('k');
  await expect(code).toHaveValue('ERP-ZUV2K-DEM35');
  expect(await code.evaluate((field: HTMLInputElement) => field.selectionStart)).toBe('ERP-ZUV2K'.length);
  await code.press('Enter');

  await pin(page).fill('000000');
  await tap(page, 'Apparier le mobile');
  await expect(page.getByRole('alert')).toContainText('Code PIN incorrect');
  await expect(pin(page)).not.toBeFocused();
  await pin(page).fill(PRACTICE_SECRET);
  await pin(page).press('Enter');
  await expectSignIn(page);
  await expect(page.getByText(practice.business.room)).toBeVisible();
});

test('a new phone pairs over the Wi-Fi once the two control codes are the same', async ({ page, practice }) => {
  await page.goto(practice.url);
  await page.getByRole('tab', { name: 'Par le Wi-Fi local' }).click();
  const address = page.getByLabel('Adresse du poste serveur');
  await address.fill('192.168.1.10');
  await address.press('Enter');
  const code = page.getByText(codeOf(practice.business.fingerprints[0]));
  await expect(code).toBeVisible();

  // The phone's back button leads to the address, not out of the application.
  await page.evaluate(() => history.back());
  await expect(address).toHaveValue('192.168.1.10');
  await tap(page, 'Continuer');
  await expect(code).toBeVisible();
  // So does the button in the header, whose whole area takes a finger.
  await page.getByRole('button', { name: 'Retour' }).click({ position: { x: 45, y: 24 } });
  await tap(page, 'Continuer');
  await expect(code).toBeVisible();
  await pin(page).fill(PRACTICE_SECRET);
  // The keyboard's key does not answer for the user that the codes are the same.
  await pin(page).press('Enter');
  await tap(page, 'Le code est le même — Apparier');
  await expectSignIn(page);
});

test('a withdrawn phone is told why it needs the new PIN, and pairs again', async ({ openPhone, practice }) => {
  // Without the Wi-Fi, only the server code leads back.
  practice.business.levers.network.lanMobileEnabled = false;
  const page = await openPhone({ username: 'recouvre' });
  await expect(page.getByRole('navigation')).toBeVisible();
  practice.business.levers.withdrawPairings();
  // The next request is refused, whichever it is.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect(page.getByRole('status')).toContainText('Vos encaissements hors ligne sont gardés.');
  await expect(page.getByText(practice.business.room)).toBeVisible();
  await pin(page).fill(PRACTICE_SECRET);
  await tap(page, 'Apparier le mobile');
  await expectSignIn(page);
});

test('a phone on the Wi-Fi alone follows a changed certificate through its code and the PIN', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: '/profil' });
  await page.getByRole('radio', { name: /^Wi-Fi local seulement/ }).click();
  business.levers.certificate = 1;
  await page.evaluate(() => window.dispatchEvent(new Event('zuvi-resume')));
  await expect(page.getByText('Déconnecté')).toBeVisible();
  await tap(page, 'Vérifier le nouveau code');
  await expect(page.getByText(codeOf(business.fingerprints[1]))).toBeVisible();
  await pin(page).fill(PRACTICE_SECRET);
  // Nobody could confirm that it is the same business: the application starts again, and asks for the warehouse.
  const restart = page.waitForEvent('load');
  await tap(page, 'Le code est le même — Apparier');
  await restart;
  await page.getByRole('button', { name: 'Dépôt Ambatofisaka' }).click();
  await expect(page.getByRole('navigation')).toBeVisible();
  await page.evaluate(() => {
    location.hash = '#/profil';
  });
  await expect(page.getByText('Serveur joignable')).toBeVisible();
  await expect(page.getByRole('radio', { name: /^Wi-Fi local seulement/ })).toBeChecked();
});
