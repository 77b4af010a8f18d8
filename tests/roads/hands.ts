/* What a hand does on most pages. */
import { expect, type Page } from '@playwright/test';

/** The one on top. */
export const sheet = (page: Page) => page.getByRole('dialog').last();
/** Presses a button of the sheet. */
export const tap = (page: Page, name: string | RegExp) =>
  sheet(page).getByRole('button', { name, exact: true }).click();

export const question = (page: Page) => page.getByRole('alertdialog');
export const answer = (page: Page, name: string | RegExp) =>
  question(page).getByRole('button', { name, exact: true }).click();

/** A row of a list. */
export const card = (page: Page, text: string) => page.getByRole('article').filter({ hasText: text });

/** Scrolls as a finger does until the row is seen. */
export async function scrollTo(page: Page, text: string, stepPx: number): Promise<void> {
  await page.getByRole('article').first().hover();
  await expect(async () => {
    await page.mouse.wheel(0, stepPx);
    await expect(card(page, text)).toBeInViewport({ ratio: 1, timeout: 50 });
  }).toPass({ intervals: [50] });
}
