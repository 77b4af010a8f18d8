/* What a hand does on most pages. */
import type { Page } from '@playwright/test';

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
