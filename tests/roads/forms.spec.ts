import { expect, type Page } from '@playwright/test';
import { test } from './practice';

const tap = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click();

test('an amount keeps each of its digits while answers arrive', async ({ openPhone }) => {
  const page = await openPhone({ username: 'recouvre', path: '/bordereaux/S13' });
  await tap(page, 'Actions');
  await tap(page, 'Ajouter un paiement');
  // Each answer comes with a digit, and makes the whole page draw itself.
  await page.evaluate(() =>
    window.addEventListener('input', () => window.dispatchEvent(new Event('storage')), { capture: true }),
  );
  const amount = page.getByRole('textbox', { name: /^NU/ });
  await amount.focus();
  await page.keyboard.type('12345');
  await expect(amount).toHaveValue('12 345');
});
