import { expect, type Locator, type Page } from '@playwright/test';
import type { Treasury } from '../../dev-server/areas/cashBook';
import type { Slip } from '../../dev-server/areas/slipBook';
import { contradictions } from '../support/books';
import { signIn } from '../support/business';
import { test } from './practice';
import { button, moneyOf, sheet, slip, tap } from './slipPage';

const card = (page: Page, number: string) => page.getByRole('article').filter({ hasText: number });
const tile = (page: Page, label: string) =>
  page.locator('.kpi').filter({ has: page.getByRole('heading', { name: label }) });

/** Lays a finger on a card. */
async function touch(page: Page, what: Locator) {
  // What has just closed still takes the touches that were meant for it.
  await expect(page.locator('.shield')).toHaveCount(0);
  await what.scrollIntoViewIfNeeded();
  const { x, y, width } = (await what.boundingBox())!;
  const finger = await page.context().newCDPSession(page);
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...by: number[]) =>
    finger.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: by.map((dx) => ({ x: x + width / 2 + dx, y: y + 12 })),
    });
  await send('touchStart', 0);
  return { move: (dx: number) => send('touchMove', dx), lift: () => send('touchEnd') };
}

/** Draws a card aside. */
async function swipe(page: Page, what: Locator, dx: number): Promise<void> {
  const finger = await touch(page, what);
  for (const part of [0.2, 0.6, 1]) await finger.move(dx * part);
  await finger.lift();
}

/** Pays all that the slip owes. */
async function collect(page: Page, ...amounts: RegExp[]): Promise<void> {
  for (const amount of amounts) await button(page, new RegExp(`^Tout encaisser : ${amount.source}`)).click();
  await tap(page, /^Encaisser \d/);
}

test.afterEach(({ practice: { business } }) => expect(contradictions(business)).toEqual([]));

test('a day of collecting: a card is paid with a swipe, another put off, and the report printed', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'recouvre' });
  await tap(page, 'Agenda');
  await expect(button(page, /^Ma caisse/)).toContainText('108 000 Ar');
  await expect(tile(page, 'À recouvrer')).toContainText(/125 K1 bord\./);
  await expect(tile(page, 'Encaissé')).toContainText(/118 K49 %/);

  // The report is of the whole day, whatever is searched for.
  await tap(page, 'Rechercher');
  await page.getByRole('textbox', { name: 'Client, n° doc…' }).fill('personne');
  await expect(tile(page, 'Reste')).toContainText('0 Ar');
  await tap(page, 'Rapport du jour');
  await expect(sheet(page)).toContainText(/Reste à recouvrer125\s000\sAr.*Taux : 49\s%/);
  await page.goBack();
  await tap(page, 'Effacer la recherche');

  await swipe(page, card(page, 'BRD0001'), 100);
  await collect(page, /83/, /42/);
  await expect(sheet(page)).toBeHidden();
  await expect(page.getByText('125 000 Ar encaissé sur BRD0001.')).toBeInViewport();
  await tap(page, 'OK');
  await expect(tile(page, 'Encaissé')).toContainText(/243 K100 %/);
  await expect(tile(page, 'Reste')).toContainText('0 Ar');
  await expect(button(page, /^Ma caisse/)).toContainText('233 000 Ar');
  expect(moneyOf(business, 'S01')).toEqual([100_000, 83_000, 42_000]);

  await tap(page, /^Retards 9/);
  await expect(page.getByRole('article').first()).toContainText(/BRD0012.*50 j/);
  await swipe(page, card(page, 'BRD0004'), -100);
  await tap(page, /^Nouvelle date de recouvrement/);
  await tap(page, '+7j');
  await tap(page, 'Choisir cette date');
  business.levers.refuseNext({ method: 'PATCH', path: '/settlement_slips/S04', error: 'Base occupée.' });
  await tap(page, 'Replanifier');
  await expect(sheet(page)).toContainText('Base occupée.');
  business.levers.loseNextAnswer({ method: 'PATCH', path: '/settlement_slips/S04' });
  await tap(page, 'Replanifier');
  await expect(sheet(page)).toBeHidden();
  await expect(button(page, /^Retards 8/)).toBeVisible();
  await expect(card(page, 'BRD0004')).toHaveCount(0);
  expect(slip(business, 'S04').recoveryDateHistory).toMatchObject([{ reason: 'report' }]);

  await tap(page, 'Rapport du jour');
  await expect(sheet(page)).toContainText(/2 clients recouvrés5 encaissements/);
  await page.evaluate(() =>
    Object.assign(window, { ZuviPrint: { print: (...sent: string[]) => Object.assign(window, { sent }) } }),
  );
  await tap(page, 'Imprimer le rapport');
  await tap(page, '58 mm');
  const [report, , paper] = await page.evaluate(() => (window as unknown as { sent: string[] }).sent);
  expect(paper).toBe('58mm');
  expect(report).toContain('RAPPORT DE RECOUVREMENT');
  expect(report!.replace(/\s/g, ' ')).toContain('243 000 Ar');
});

test('what became of a payment in doubt is told on the card’s next swipe, and nothing is paid twice', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'recouvre' });
  await tap(page, 'Agenda');
  const open = () => swipe(page, card(page, 'BRD0001'), 100);

  await open();
  business.levers.refuseNext({
    path: 'settlement-add-payment',
    error: 'La caisse est fermée : rien n’a été enregistré.',
  });
  await collect(page, /83/);
  await expect(sheet(page)).toContainText('La caisse est fermée');

  business.levers.loseNextAnswer({ path: 'settlement-add-payment' });
  business.levers.refuseNext({ method: 'GET', path: '/payments/', status: 503, times: 20 });
  await tap(page, /^Encaisser 83/);
  await expect(sheet(page)).toContainText('Peut-être enregistré');
  await page.goBack();
  await expect(sheet(page)).toBeHidden();

  business.levers.forget();
  await open();
  await expect(sheet(page)).toContainText('était déjà enregistré');
  await expect(sheet(page)).toContainText('Reste : 42 000 Ar');
  await tap(page, /^Encaisser tout : 42/);
  await tap(page, /^Encaisser 42/);
  await expect(sheet(page)).toBeHidden();
  await expect(tile(page, 'Encaissé')).toContainText('243 K');
  expect(moneyOf(business, 'S01')).toEqual([100_000, 83_000, 42_000]);
});

test('a payment whose answer comes after the user has given up shows in the figures of the day', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  await page.clock.install();
  await openPhone({ username: 'recouvre' });
  await tap(page, 'Agenda');
  await swipe(page, card(page, 'BRD0001'), 100);
  business.levers.delayNext({ path: 'settlement-add-payment', ms: 2_000 });
  await collect(page, /83/);
  await page.clock.runFor(61_000);
  await expect(sheet(page)).toContainText('Délai dépassé');
  await page.goBack();
  await expect(tile(page, 'Encaissé')).toContainText('201 K');
  expect(moneyOf(business, 'S01')).toEqual([100_000, 83_000]);
});

test('a slip that others have settled meanwhile is not paid: it leaves the agenda', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'recouvre' });
  await tap(page, 'Agenda');
  await expect(card(page, 'BRD0001')).toBeAttached();
  business.collection<Slip>('settlement_slips').update('S01', { status: 'archived' });
  await swipe(page, card(page, 'BRD0001'), 100);
  await expect(card(page, 'BRD0001')).toHaveCount(0);
  await expect(sheet(page)).toHaveCount(0);
});

test('a slip that cannot be read opens as it is listed, after sixteen seconds of silence at the latest', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  await page.clock.install();
  await openPhone({ username: 'recouvre' });
  await tap(page, 'Agenda');
  await expect(card(page, 'BRD0001')).toBeAttached();
  business.levers.loseNextAnswer({ method: 'GET', path: '/settlement_slips/', by: 'silence', times: 9 });
  await swipe(page, card(page, 'BRD0001'), 100);
  await expect(page.getByRole('alertdialog')).toContainText('Ouverture…');
  await page.clock.runFor(16_000);
  await expect(sheet(page)).toContainText('Reste : 125 000 Ar');
});

test('a read that fails moves nothing, and is never told as nothing collected', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  await page.clock.install();
  business.levers.refuseNext({ path: 'treasury_movements/query', error: 'Base occupée', times: 99 });
  await openPhone({ username: 'recouvre' });
  await tap(page, 'Agenda');
  await tap(page, 'Rapport du jour');
  await expect(sheet(page)).toContainText(/Total encaissé—.*Taux : —/);
  await expect(sheet(page)).not.toContainText('Aucun encaissement');
  await page.goBack();
  await expect(sheet(page)).toHaveCount(0);
  await expect(tile(page, 'Reste')).toBeInViewport();
  business.levers.refuseNext({ path: 'settlementSlips/list', error: 'Base occupée', times: 9 });
  await page.clock.runFor(35_000);
  await expect(page.getByText(/^Mise à jour impossible/)).toBeVisible();
  await expect(tile(page, 'Reste')).toBeInViewport();
});

test('what the office takes while a collector counts is not taken again', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'recouvre' });
  await tap(page, 'Agenda');
  await card(page, 'BRD0001').getByRole('button', { name: 'Encaisser ce bordereau' }).click();
  await tap(page, /^Tout encaisser : 83/);
  const office = await signIn(business);
  const payment = { id: 'OFFICE', type: 'payment', amount: 83_000, paymentType: 'product', method: 'cash' };
  await office('POST', '/_operations/settlement-add-payment', { slipId: 'S01', treasuryId: 'T2', payment });
  await tap(page, /^Encaisser 83/);
  await expect(sheet(page)).toContainText('Le solde du bordereau a changé : rien n’a été enregistré.');
  expect(moneyOf(business, 'S01')).toEqual([100_000, 83_000]);
});

test('the report counts nothing as due that was collected since the slips were read', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'recouvre' });
  await tap(page, 'Agenda');
  await expect(card(page, 'BRD0001')).toBeAttached();
  business.levers.refuseNext({ path: 'settlementSlips/list', error: 'Base occupée', times: 99 });
  await swipe(page, card(page, 'BRD0001'), 100);
  await expect(sheet(page)).toContainText('Reste : 125 000 Ar');
  business.levers.refuseNext({ method: 'GET', path: '/settlement_slips/S01', status: 503, times: 99 });
  await collect(page, /83/, /42/);
  await expect(tile(page, 'Encaissé')).toContainText('243 K');
  await tap(page, 'Rapport du jour');
  await expect(sheet(page)).toContainText(/Reste à recouvrer—.*Taux : —/);
  await expect(button(page, 'Imprimer le rapport')).toHaveCount(0);

  // Told once: another time it would be read of another payment.
  await page.goBack();
  await tap(page, 'OK');
  await tap(page, 'Liste');
  await tap(page, 'Agenda');
  await expect(card(page, 'BRD0001')).toBeAttached();
  await expect(page.getByText('encaissé sur')).toHaveCount(0);
});

test('the report of the day holds what was collected when the cash box is closed already', async ({
  openPhone,
  practice: { business },
}) => {
  business.collection<Treasury>('treasuries').update('T1', { isOpen: false, closedAt: new Date().toISOString() });
  const page = await openPhone({ username: 'recouvre' });
  await tap(page, 'Agenda');
  await expect(button(page, /^Ouvrez votre caisse/)).toBeAttached();
  await expect(tile(page, 'Encaissé')).toContainText('118 K');
  await tap(page, 'Rapport du jour');
  await expect(sheet(page)).toContainText(/Total encaissé118\s000\sAr.*Caisse : Caisse tournée Hery/);
});

test('who comes back from a slip goes on where he was in the list', async ({ openPhone }) => {
  const page = await openPhone({ username: 'recouvre' });
  await tap(page, 'Agenda');
  for (const [tab, number] of [
    [/^Calendrier/, 'BRD0022'],
    [/^Retards/, 'BRD0019'],
  ] as const) {
    const list = button(page, tab);
    if ((await list.getAttribute('aria-pressed')) !== 'true') await list.click();
    const opened = card(page, number).getByRole('button', { name: /^Bordereau/ });
    await expect(opened).not.toBeInViewport();
    await opened.scrollIntoViewIfNeeded();
    await expect(opened).toBeInViewport();
    await opened.click();
    await expect(page).toHaveURL(/#\/bordereaux\/S/);
    await page.goBack();
    await expect(opened).toBeInViewport();
  }
  await tap(page, /^Calendrier/);
  await expect(card(page, 'BRD0001')).toBeInViewport();
});

test('a phone that comes out of its pocket the next morning shows the new day, with none of yesterday’s money', async ({
  page,
  openPhone,
}) => {
  await page.clock.install();
  await openPhone({ username: 'recouvre' });
  await tap(page, 'Agenda');
  await expect(tile(page, 'Encaissé')).toContainText('118 K');
  const date = page.getByLabel('Date');
  const evening = await date.inputValue();
  await page.clock.fastForward('24:00:00');
  await expect(date).toHaveValue(evening);
  await page.evaluate(() => window.dispatchEvent(new Event('zuvi-resume')));
  await expect(date).not.toHaveValue(evening);
  await expect(tile(page, 'À recouvrer')).toContainText('2 bord.');
  await expect(tile(page, 'Encaissé')).toContainText('0 Ar');
});

test('a long press shows what can be done with a slip; its dispute opens on its own page', async ({
  page,
  openPhone,
}) => {
  await page.clock.install();
  await openPhone({ username: 'recouvre' });
  await tap(page, 'Agenda');
  const finger = await touch(page, card(page, 'BRD0001'));
  await page.clock.runFor(500);
  await expect(sheet(page)).toContainText('BRD0001 · Reste : 125 000 Ar');
  await finger.lift();
  await expect(sheet(page).getByRole('link')).toHaveAttribute('href', /^tel:\+?\d+$/);
  await page.clock.runFor(300);
  await tap(page, 'Signaler un litige');
  await expect(button(page, 'Marquer en litige')).toBeVisible();
  await expect(page).toHaveURL(/#\/bordereaux\/S01$/);
});

test('the agenda is found again as it was left; another page’s search leads back to the list', async ({
  openPhone,
}) => {
  const page = await openPhone({ username: 'recouvre' });
  await page.getByRole('tab', { name: /^Emballage/ }).click();
  await tap(page, 'Agenda');
  await expect(page.getByRole('tab', { name: 'Emballage' })).toHaveAttribute('aria-selected', 'true');
  await page.getByRole('tab', { name: 'Tous' }).click();
  await expect(card(page, 'BRD0001')).toBeInViewport();
  await tap(page, '+7j');
  await expect(card(page, 'BRD0022')).toBeInViewport();
  await page.getByLabel('Date').fill('2020-06-01');
  await expect(page.getByText('Aucun bordereau dans cette période')).toBeVisible();
  await tap(page, "Aujourd'hui");
  await expect(card(page, 'BRD0001')).toBeInViewport();
  await tap(page, 'Calendrier');
  await expect(button(page, 'Rapport du jour')).toBeInViewport();
  await tap(page, 'Calendrier');
  await expect(button(page, 'Rapport du jour')).not.toBeInViewport();
  await expect(card(page, 'BRD0001')).toBeInViewport();
  await tap(page, /^Retards/);
  await tap(page, 'Toutes zones');
  await page.getByRole('checkbox', { name: /^Ambatofisaka-Nord/ }).click();
  await tap(page, 'Appliquer · 1');
  // Whoever comes back sees at once that the list leaves slips out.
  await tap(page, 'Liste');
  await tap(page, 'Agenda');
  await expect(button(page, 'Ambatofisaka-Nord')).toBeInViewport();
  await tap(page, 'Rechercher');
  await page.keyboard.type('lalao');
  await expect(page.getByRole('article')).toHaveCount(1);
  await page
    .getByRole('article')
    .getByRole('button', { name: /^Bordereau BRD/ })
    .click();
  await expect(page).toHaveURL(/#\/bordereaux\/S/);
  await page.goBack();
  await expect(page.getByRole('article')).toHaveCount(1);
  await expect(page.getByRole('textbox')).toHaveValue('lalao');
  await expect(button(page, 'Ambatofisaka-Nord')).toBeVisible();

  await page.evaluate(() => {
    location.hash = '#/bordereaux?recherche=Gargote%20Tsilavina';
  });
  await expect(page.getByRole('textbox')).toHaveValue('Gargote Tsilavina');
  await expect(page.getByRole('article')).toHaveCount(4);
  await tap(page, 'Agenda');
  await page.reload();
  await expect(button(page, 'Liste')).toBeVisible();
});
