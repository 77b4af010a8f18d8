import { expect, type Page } from '@playwright/test';
import { STORAGE_KEYS } from '../../src/link/keys';
import { test } from './practice';

const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/** What the phone's lock screen answers from now on. */
const unlockAnswers = (page: Page, unlock: string) =>
  page.evaluate(
    (unlock) => (window as unknown as { changePhone: (changes: object) => void }).changePhone({ screen: { unlock } }),
    unlock,
  );

test('a presence code shows to the phone’s unlocked owner alone, for a minute, and goes when it expires', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  await page.clock.install();
  await openPhone({ username: 'admin' });
  // The phone has learnt the way over the Wi-Fi.
  await page.waitForFunction((key) => localStorage.getItem(key), STORAGE_KEYS.wifi);
  await page.evaluate(() => dispatchEvent(new Event('zuvi-resume')));
  const { code } = business.areas.presence.ask({ objet: 'Valider le transfert', lifeMs: 65_000 });
  await tap(page, 'Voir le code');

  const digits = page.getByText(code);
  await unlockAnswers(page, 'ANNULE');
  await tap(page, 'Voir ce code');
  await expect(page.getByRole('status')).toContainText('Déverrouillage annulé.');
  await unlockAnswers(page, 'passed');
  await tap(page, 'Voir ce code');
  await expect(digits).toBeVisible();
  const traces = () => JSON.stringify([{ ...localStorage }, { ...sessionStorage }, history.state, document.title]);
  expect(await page.evaluate(traces)).not.toContain(code);

  await page.clock.fastForward(60_000);
  await expect(digits).toBeHidden();
  await expect(page.getByText('Écran reverrouillé : déverrouillez de nouveau pour voir le code.')).toBeVisible();

  await tap(page, 'Voir ce code');
  await expect(digits).toBeVisible();
  await page.clock.fastForward(6_000);
  await expect(page.getByText('Aucun code en attente.')).toBeVisible();
  await expect(digits).toBeHidden();
});

test('the dashboard says when it cannot be read, and keeps its figures when a later reading fails', async ({
  openPhone,
  practice: { business },
}) => {
  const { levers, areas } = business;
  const failNext = () => levers.refuseNext({ path: '_operations/dashboard', status: 400, error: 'Base occupée.' });
  // One route only: a page that failed reads again by itself when the phone changes over to the Wi-Fi.
  levers.network.lanMobileEnabled = false;
  areas.dashboard.show({ treasuryBalance: 112_450_000 });
  failNext();
  const page = await openPhone({ username: 'chef', path: '/tableau-de-bord' });
  await expect(page.getByRole('alert')).toContainText('Base occupée. Vérifiez la connexion, puis réessayez.');

  await tap(page, 'Réessayer');
  const balance = page.getByText('112 450 000 Ar').first();
  await expect(balance).toBeVisible();
  await expect(page.getByRole('region', { name: 'Factures en retard (hors bordereau)' })).toContainText('FAC000001');

  failNext();
  await tap(page, 'Actualiser');
  await expect(page.getByRole('alert')).toContainText('Mise à jour impossible (Base occupée) — données de');
  await expect(balance).toBeVisible();
  areas.dashboard.show({ treasuryBalance: -5_000 });
  await tap(page, 'Réessayer');
  await expect(page.getByText('-5 000 Ar')).toBeVisible();
  await expect(page.getByRole('alert')).toBeHidden();
  areas.dashboard.show({});
  levers.network.lanMobileEnabled = true;
});
