import { expect, type Page } from '@playwright/test';
import { scrollTo } from './hands';
import { test } from './practice';

const tap = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click();
const rows = (page: Page) => page.getByRole('article');
const row = (page: Page, number: string) => rows(page).filter({ hasText: number });

test('the list is filtered, searched and paged, and found again as it was left', async ({ openPhone }) => {
  const page = await openPhone({ username: 'recouvre' });
  await expect(rows(page).first()).toContainText(/Bar Manjakalanitra\s+×7.*BRD0027/);

  await page.getByRole('tab', { name: /^Emballage/ }).click();
  await expect(rows(page).filter({ hasText: 'BRD0003' })).toContainText('18 000 Ar');
  await tap(page, /^Litiges 2/);
  await expect(page.getByRole('tab', { name: 'Tous' })).toHaveAttribute('aria-selected', 'true');
  await expect(rows(page)).toHaveText([/BRD0014/, /BRD0013/]);
  await tap(page, /^En cours/);

  await tap(page, 'Rechercher');
  await page.keyboard.type('KIÔSQUE');
  await expect(rows(page).first()).toContainText(/Kiosque Rindrasoa\s+×36/);
  await expect(page.getByRole('tab')).toHaveCount(0);
  const first = (await rows(page).first().textContent())!.match(/BRD\d+/)![0];

  // Past the first thirty, of which only those near the screen are drawn.
  await scrollTo(page, 'BRD0059', 400);
  const placeOf = async (number: string) => (await row(page, number).boundingBox())?.y;
  const place = await placeOf('BRD0059');
  await tap(page, /^Kiosque Rindrasoa BRD0059 .*Ar$/);
  await expect(page).toHaveURL(/#\/bordereaux\/S59$/);
  await page.goBack();
  await expect(row(page, 'BRD0059')).toBeInViewport();
  expect(await placeOf('BRD0059')).toBeCloseTo(place!, 0);
  await expect(row(page, first)).toHaveCount(0);
  await scrollTo(page, first, -400);

  await scrollTo(page, 'BRD0059', 400);
  await tap(page, 'Effacer la recherche');
  await expect(rows(page).first()).toContainText('Bar Manjakalanitra');
  await expect(rows(page).first()).toBeInViewport({ ratio: 1 });
  await expect(page.getByRole('tab')).toHaveCount(3);
});

test('another page opens the list with a search of its own', async ({ openPhone }) => {
  const page = await openPhone({ username: 'recouvre' });
  await page.getByRole('tab', { name: /^Emballage/ }).click();
  await page.evaluate(() => {
    location.hash = '#/bordereaux?recherche=Gargote%20Tsilavina';
  });
  await expect(page.getByRole('textbox')).toHaveValue('Gargote Tsilavina');
  await expect(page).toHaveURL(/#\/bordereaux$/);
  await expect(rows(page).first()).toContainText('Gargote Tsilavina');
  await expect(rows(page)).toHaveCount(4);
});

test('after two minutes with the screen off, on a link that died meanwhile, the list is fresh within ten seconds', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  business.levers.network.lanMobileEnabled = false;
  // The network forgets the phone's socket without a word: what either end sends gets lost.
  const links: { dead: boolean }[] = [];
  await page.routeWebSocket('**/v2/join', (phone) => {
    const link = { dead: false };
    links.push(link);
    const relay = phone.connectToServer();
    phone.onMessage((frame) => link.dead || relay.send(frame));
    relay.onMessage((frame) => link.dead || phone.send(frame));
  });
  const setVisibility = (visibility: string) =>
    page.evaluate((value) => {
      Object.defineProperty(document, 'visibilityState', { value, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }, visibility);
  await page.clock.install();
  await openPhone({ username: 'recouvre' });
  await expect(rows(page).first()).toBeVisible();

  for (const link of links) link.dead = true;
  // A read is on its way when the screen goes off.
  await page.clock.runFor(31_000);
  await setVisibility('hidden');
  await page.clock.fastForward(120_000);
  business.collection('settlement_slips').update('S01', { clientName: 'Alimentation du Port' });
  await setVisibility('visible');
  await expect(rows(page).first()).toContainText('Alimentation du Port', { timeout: 10_000 });
});
