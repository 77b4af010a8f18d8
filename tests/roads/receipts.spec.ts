import { expect, type Page } from '@playwright/test';
import type { Business } from '../../dev-server/core';
import { offlineReceipts } from '../../dev-server/samples/offlineReceipts';
import type { OfflinePayment } from '../../src/receipts/offlinePayment';
import { contradictions } from '../support/books';
import { answer, sheet } from './hands';
import { test } from './practice';

const tap = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click();
const as = { username: 'recouvre', path: '/encaissements' };

/** What the server computer holds of receipts, and what the phone says of them. */
const paid = (business: Business) =>
  business
    .records('payments')
    .filter(({ id }) => id.startsWith('OFP_'))
    .map(({ settlementSlipId, paymentType, amount }) => `${settlementSlipId} ${paymentType} ${amount}`);
const receipts = (page: Page): Promise<OfflinePayment[]> =>
  page.evaluate(() => JSON.parse(localStorage.getItem('zuvi.mobile.offlinePayments') ?? '[]'));

// Each payment stands once on its slip, in the payments and in its treasury.
test.afterEach(({ practice: { business } }) => expect(contradictions(business)).toEqual([]));

/** The customers are there for entries without a link. */
const hasCustomers = (page: Page) => page.evaluate(() => localStorage.getItem('zuvi.mobile.clientsDirectory') !== null);

async function takeCash(page: Page, client: string, amount: string): Promise<void> {
  await expect.poll(() => hasCustomers(page)).toBe(true);
  await tap(page, 'Nouvel encaissement');
  await tap(page, /^Client/);
  await page.getByPlaceholder('Rechercher…').fill(client);
  await page.getByRole('option', { name: client }).click();
  const amountField = page.getByLabel('Montant reçu (Ar)');
  // The sheet leads on to it once the picker has gone; until then the focus still moves.
  await expect(amountField).toBeFocused();
  await amountField.fill(amount);
  await tap(page, /^Encaisser \d/);
}

/** Opens the sheet that settles the only receipt. */
async function reconcile(page: Page, action: string | RegExp = /^Rapprocher d'un bordereau/): Promise<void> {
  await page.getByRole('article').getByRole('button').click();
  await tap(page, action);
}

/** A collector who has taken 60 000 Ar, and has chosen the slip on which 40 000 are for goods and 20 000 for packaging. */
async function chooseSlip(page: Page): Promise<void> {
  await takeCash(page, 'Épicerie Voahirana', '60000');
  await answer(page, 'Plus tard');
  await reconcile(page);
  await tap(page, 'BRD0001');
  await page.getByLabel(/^NU/).fill('40000');
  await expect(page.getByLabel(/^Emballage/)).toHaveValue('20 000');
}

test('cash taken without a link outlives the end of the application, and is settled on two slips', async ({
  openPhone,
  page: first,
  practice,
}) => {
  const { business, prints } = practice;
  business.levers.network.lanMobileEnabled = false;
  await openPhone(as);
  await expect.poll(() => hasCustomers(first)).toBe(true);
  business.levers.host = 'left';
  business.levers.endLinks();
  await expect(first.getByText('vous pouvez encaisser et imprimer')).toBeVisible();
  await takeCash(first, 'Épicerie Voahirana', '100000');
  await answer(first, 'Imprimer le reçu');
  await expect.poll(() => prints.map(({ title }) => title)).toEqual(['Reçu encaissement']);
  expect(prints[0]?.html).toContain('À rapprocher du bordereau');

  const page = await first.context().newPage();
  await first.close();
  business.levers.host = 'online';
  await page.goto(`${practice.url}/#${as.path}`);
  await reconcile(page);
  await tap(page, 'BRD0002');
  await tap(page, /^Rapprocher 60/);
  await expect(sheet(page)).toContainText('Reliquat en attente : 40 000 Ar');
  await tap(page, 'Fermer');
  await reconcile(page);
  await tap(page, 'BRD0001');
  await tap(page, /^Rapprocher 40/);
  await expect(sheet(page)).toContainText('Encaissement soldé');
  expect(paid(business)).toEqual(['S02 product 60000', 'S01 product 40000']);
  // All slips of the business: each time to choose from, and once more before the money leaves.
  expect(business.log.requests('/settlementSlips/list')).toHaveLength(4);
  expect(await receipts(page)).toMatchObject([{ status: 'reconciled', reconciledAmount: 100_000 }]);
});

test('a send whose second part is lost is resumed after a new start', async ({ openPhone, practice: { business } }) => {
  const page = await openPhone(as);
  await chooseSlip(page);
  business.levers.changeNextAnswer(
    () => {
      business.levers.loseNextAnswer({ path: 'settlement-add-payment', after: false });
      return {};
    },
    { path: 'settlement-add-payment' },
  );
  await tap(page, /^Rapprocher 60/);
  await expect(sheet(page)).toContainText('La réponse du serveur s’est perdue en route');
  await page.reload();
  await reconcile(page, 'Reprendre la synchronisation');
  await sheet(page).getByRole('button', { name: 'Reprendre la synchronisation' }).click();
  await expect(sheet(page)).toContainText('Synchronisation reprise : 60 000 Ar');
  expect(paid(business)).toEqual(['S01 product 40000', 'S01 packaging 20000']);
  expect(await receipts(page)).toMatchObject([{ status: 'reconciled', reconciledAmount: 60_000 }]);
});

test('a refused send can be given up, and its money goes on another slip', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone(as);
  await chooseSlip(page);
  business.levers.refuseNext({ path: 'settlement-add-payment', error: 'La caisse est fermée.', times: 2 });
  await tap(page, /^Rapprocher 60/);
  await expect(sheet(page)).toContainText('La caisse est fermée. — la tentative est conservée');
  await tap(page, 'Reprendre la synchronisation');
  await tap(page, /Abandonner cette tentative$/);
  await tap(page, 'Abandonner la tentative');
  await expect(sheet(page)).toContainText('Tentative abandonnée');
  await tap(page, 'Fermer');
  await reconcile(page);
  await tap(page, 'BRD0002');
  await tap(page, /^Rapprocher 60/);
  await expect(sheet(page)).toContainText('Encaissement soldé');
  expect(paid(business)).toEqual(['S02 product 60000']);
});

test('a slip that the office has paid is shown anew, and an answer that is too late does not pay it twice', async ({
  openPhone,
  page,
  practice: { business },
}) => {
  await page.clock.install();
  await openPhone(as);
  await page.clock.runFor(2_000);
  await tap(page, 'Nouvel encaissement');
  await tap(page, /^Client/);
  await page.clock.runFor(1_000);
  await page.getByRole('option', { name: 'Épicerie Voahirana' }).click();
  await page.clock.runFor(1_000);
  await page.getByLabel('Montant reçu (Ar)').fill('60000');
  await tap(page, /^Encaisser \d/);
  await page.clock.runFor(1_000);
  await answer(page, 'Plus tard');
  await page.clock.runFor(1_000);
  await reconcile(page);
  await page.clock.runFor(1_000);
  await tap(page, 'BRD0001');

  business.areas.slipPayments.payAtOffice('S01', 'product', 50_000);
  await tap(page, /^Rapprocher 60/);
  await expect(sheet(page)).toContainText('Ce bordereau vient de changer (solde relu au serveur : 75 000 Ar)');
  await expect(page.getByLabel(/^NU/)).toHaveValue('33 000');

  business.levers.delayNext({ path: 'settlement-add-payment', ms: 3_000 });
  await tap(page, /^Rapprocher 60/);
  await expect.poll(() => paid(business)).toEqual(['S01 product 33000']);
  await page.clock.runFor(80_000);
  await expect(sheet(page)).toContainText('La réponse du serveur s’est perdue en route');
  await tap(page, 'Reprendre la synchronisation');
  await expect(sheet(page)).toContainText('Synchronisation reprise : 60 000 Ar');
  expect(paid(business)).toEqual(['S01 product 33000', 'S01 packaging 27000']);
  expect(await receipts(page)).toMatchObject([{ status: 'reconciled', reconciledAmount: 60_000 }]);
});

test('a rounding whose answer is lost is found by the page, and recorded once', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone(as);
  await takeCash(page, 'Bar Manjakalanitra', '75060');
  await answer(page, 'Plus tard');
  await reconcile(page);
  await tap(page, 'BRD0011');
  business.levers.loseNextAnswer({ path: 'settlement-rounding-adjust' });
  business.levers.refuseNext({ path: '/settlement_slips/S11', status: 503, times: 9 });
  await tap(page, /^Arrondir et solder 75/);
  await expect(sheet(page)).toContainText('La réponse du serveur s’est perdue en route');
  business.levers.forget();
  await page.reload();
  await expect(page.getByRole('status').filter({ hasText: 'Synchronisation reprise' })).toContainText(
    '75 060 Ar rapproché sur BRD0011. Bordereau et encaissement soldés.',
  );
  expect(paid(business)).toEqual(['S11 product 75060']);
  expect(await receipts(page)).toMatchObject([{ status: 'reconciled' }]);
});

test('small remainders are settled, and one whose answer is lost is found when the link is back', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone(as);
  await expect(page.getByText('Aucun encaissement en attente')).toBeVisible();
  await page.evaluate((samples) => {
    localStorage.setItem('zuvi.mobile.offlinePayments', JSON.stringify(samples));
    // Newer than the phone's lasting copy.
    localStorage.setItem('zuvi.mobile.offlinePayments.seq', '99');
  }, offlineReceipts(Date.now()));
  await page.reload();
  const remainders = () =>
    business.records('treasury_movements').flatMap(({ id, amount }) => (id.startsWith('ARR-') ? [amount] : []));

  await tap(page, 'Solder les petits restes');
  await expect(page.getByRole('alertdialog')).toContainText('Caisse « Caisse tournée Hery »');
  business.levers.loseNextAnswer({ path: 'offline-rounding-remainder' });
  business.levers.refuseNext({ path: '/treasury_movements/ARR-', status: 503 });
  await answer(page, /^Solder \d/);
  // The link was lost with the answer. Once it is back, the page finds what has become of the remainder.
  await expect(page.getByText('Petit reste soldé : 60 Ar (Épicerie Voahirana), gain d’arrondi.')).toBeVisible();
  await expect(page.getByText('Petits restes soldés : 1, 40 Ar en gain d’arrondi.')).toBeVisible();
  await expect(page.getByText(/de nouveau à solder/)).toBeHidden();
  expect(remainders()).toEqual([60, 40]);
});
