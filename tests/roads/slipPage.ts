/* What a hand does on the page of a slip, and what the server computer then holds. */
import { expect, type Page } from '@playwright/test';
import type { Slip } from '../../dev-server/areas/slipBook';
import type { Business } from '../../dev-server/core';

export const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
export const tap = (page: Page, name: string | RegExp) => button(page, name).click();
export const choose = async (page: Page, action: string) => {
  await tap(page, 'Actions');
  await tap(page, action);
};
export const sheet = (page: Page) => page.getByRole('dialog');
export const shown = (page: Page, text: string) => expect(page.getByText(text, { exact: true }).first()).toBeVisible();

export const slip = (business: Business, id: string) => business.collection<Slip>('settlement_slips').get(id)!;
/** The money of a slip in the order in which it was recorded; refunds count below 0. */
export const moneyOf = (business: Business, id: string) =>
  slip(business, id)
    .documents.filter(({ treasuryId }) => treasuryId)
    .map(({ amount = 0, isRefund }) => (isRefund ? -amount : amount));
