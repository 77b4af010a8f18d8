import { expect, type Page } from '@playwright/test';
import type { Treasury } from '../../dev-server/areas/cashBook';
import { contradictions } from '../support/books';
import { holdAnswers, test } from './practice';
import { button, choose, moneyOf, sheet, shown, slip, tap } from './slipPage';

// Each payment stands once on its slip, in the payments and in its treasury.
test.afterEach(({ practice: { business } }) => expect(contradictions(business)).toEqual([]));

test('a slip tells what is due and how that came about; a payment settles both parts', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'recouvre' });
  await tap(page, 'Rechercher');
  await page.getByRole('textbox').fill('BRD0001');
  await tap(page, 'Épicerie Voahirana');
  await shown(page, '125 000 Ar');
  await shown(page, 'Historique (2)');

  await choose(page, 'Ajouter un paiement');
  await tap(page, /^Tout encaisser : 83/);
  await tap(page, /^Tout encaisser : 42/);
  await tap(page, /^Encaisser 125/);
  await expect(sheet(page)).toBeHidden();
  await shown(page, 'Soldé');
  await shown(page, 'Historique (4)');
  expect(moneyOf(business, 'S01')).toEqual([100_000, 83_000, 42_000]);
});

test('the amount being typed stays in sight when the keyboard rises and the sheet explains the gap', async ({
  openPhone,
}) => {
  const page = await openPhone({ username: 'recouvre', path: '/bordereaux/S13' });
  await choose(page, 'Ajouter un paiement');
  const goods = page.getByRole('textbox', { name: /^NU/ });
  await goods.focus();
  await page.setViewportSize({ width: 360, height: 420 });
  await goods.fill('89960');
  await expect(sheet(page)).toContainText('Écart de 40 Ar soldé');
  await expect
    .poll(async () => {
      const [field, footer] = [await goods.boundingBox(), await sheet(page).locator('footer').boundingBox()];
      return field!.y + field!.height <= footer!.y;
    })
    .toBe(true);
});

test('the money goes where the sheet said, also when a fresh list would offer another cash box first', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'recouvre', path: '/bordereaux/S21' });
  await choose(page, 'Ajouter un paiement');
  await shown(page, '→ alimente Caisse tournée Hery');
  await page.goBack();
  await expect(sheet(page)).toBeHidden();

  const treasuries = business.collection<Treasury>('treasuries');
  treasuries.insert({ ...treasuries.get('T1')!, id: 'T0', name: 'Caisse A', balance: 0 });
  business.levers.delayNext({ path: '/treasuries', ms: 300 });
  await choose(page, 'Ajouter un paiement');
  await tap(page, /^Caisse Caisse tournée Hery/);
  await expect(page.getByRole('option', { name: 'Caisse A' })).toBeVisible();
  await page.goBack();
  await shown(page, '→ alimente Caisse tournée Hery');
  treasuries.remove('T0');
});

test('a payment whose answer is lost after its first part is resumed with the second', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'recouvre', path: '/bordereaux/S06' });
  await choose(page, 'Ajouter un paiement');
  await tap(page, /^Tout encaisser : 92/);
  await tap(page, /^Tout encaisser : 18/);
  business.levers.loseNextAnswer({ path: 'settlement-add-payment' });
  business.levers.refuseNext({ path: '/payments/', status: 503, times: 2 });
  await tap(page, /^Encaisser 110/);
  await expect(sheet(page)).toContainText('Peut-être enregistré');
  expect(moneyOf(business, 'S06')).toEqual([92_000]);

  await page.reload();
  await choose(page, 'Ajouter un paiement');
  await expect(sheet(page)).toContainText('Déjà enregistré au serveur');
  await tap(page, /^Encaisser tout : 18/);
  await tap(page, /^Reprendre — encaisser 18/);
  await expect(sheet(page)).toBeHidden();
  await shown(page, 'Soldé');
  expect(moneyOf(business, 'S06')).toEqual([92_000, 18_000]);
});

test('what was recorded though its answer is lost shows as soon as its sheet is closed', async ({
  openPhone,
  practice: { business },
}) => {
  const { levers } = business;
  const page = await openPhone({ username: 'admin', path: '/bordereaux/S01' });
  const send = async (path: string, lastPress: string | RegExp, meanwhile?: () => Promise<void>) => {
    levers.loseNextAnswer({ path });
    // Nor can anybody ask what became of it.
    const failReads = () => {
      levers.refuseNext({ method: 'GET', status: 503, times: 99 });
      return {};
    };
    levers.changeNextAnswer(failReads, { path });
    await button(page, lastPress).first().click();
    await expect(sheet(page)).toContainText(/peut-être (été )?enregistré/i);
    levers.forget();
    await meanwhile?.();
    await page.goBack();
    await expect(sheet(page)).toHaveCount(0);
  };
  const { locks } = business.areas;
  await choose(page, 'Ajouter un paiement');
  await tap(page, /^Tout encaisser : 83/);
  await send('settlement-add-payment', /^Encaisser 83/, async () => {
    locks.take('settlement', 'S01');
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    await expect(sheet(page).last()).toContainText('Verrou perdu');
  });
  await expect(page.getByRole('main')).toContainText(/Reste à payer42.000.Ar/);
  locks.release('settlement', 'S01');
  await choose(page, 'Retour emballage');
  await tap(page, 'Tout');
  await send('settlement-add-credit-note', 'Enregistrer le retour');
  await expect(page.getByRole('main')).toContainText(/Soldé0.Ar/);
  await choose(page, 'Ajouter un BL');
  await send('settlement-add-bl', 'Ajouter');
  await expect(page.getByRole('main')).toContainText(/Reste à payer36.800.Ar/);
});

test('an overpaid slip is refunded', async ({ openPhone, practice: { business } }) => {
  const page = await openPhone({ username: 'recouvre', path: '/bordereaux/S10' });
  await shown(page, 'À rembourser');
  await choose(page, 'Remboursement');
  await tap(page, /^Rembourser tout/);
  await tap(page, /^Rembourser 8/);
  await expect(sheet(page)).toBeHidden();
  await shown(page, 'Soldé');
  expect(moneyOf(business, 'S10')).toEqual([48_000, -8_000]);
});

test('a small remainder is settled as a rounding, without any money', async ({ openPhone, practice: { business } }) => {
  const page = await openPhone({ username: 'recouvre', path: '/bordereaux/S07' });
  await choose(page, 'Solder le petit reste');
  await tap(page, 'Solder 80,40 Ar');
  await expect(page.getByRole('status')).toContainText('petit reste de 80,40 Ar soldé en perte d’arrondi');
  await shown(page, 'Arrondi (perte)');
  expect(moneyOf(business, 'S07')).toEqual([49_919.6]);
  expect(slip(business, 'S07').totalAmount).toBe(0);
});

test('a settled slip is archived', async ({ openPhone, practice: { business } }) => {
  const page = await openPhone({ username: 'admin', path: '/bordereaux/S19' });
  await choose(page, 'Archiver le bordereau');
  await tap(page, 'Archiver');
  await expect.poll(() => new URL(page.url()).hash).toBe('#/bordereaux');
  expect(slip(business, 'S19')).toMatchObject({
    status: 'archived',
    recoveryDateHistory: [{ reason: 'archived-mobile' }],
  });
});

test('of two phones on one slip the second waits, then pays what the first one left', async ({
  openPhone,
  browser,
  practice: { business },
}) => {
  const [first, second] = [await browser.newPage(), await browser.newPage()];
  await second.clock.install();
  await openPhone({ username: 'recouvre', path: '/bordereaux/S18' }, first);
  await openPhone({ username: 'caisse', path: '/bordereaux/S18' }, second);

  await choose(first, 'Ajouter un paiement');
  await tap(first, /^Tout encaisser : 80/);
  await tap(second, 'Actions');
  await tap(second, 'Ajouter un paiement');
  await second.clock.runFor(1_000);
  await expect(sheet(second)).toContainText('Document verrouillé');
  await tap(first, /^Encaisser 80/);
  await expect(sheet(first)).toBeHidden();
  await expect.poll(() => business.areas.locks.holder('settlement', 'S18')).toBeUndefined();

  await second.clock.runFor(31_000);
  await expect(sheet(second)).toContainText('Reste : 10 000 Ar');
  await tap(second, /^Encaisser tout : 10/);
  await tap(second, /^Encaisser 10/);
  await expect(sheet(second)).toBeHidden();
  expect(moneyOf(business, 'S18')).toEqual([80_000, 10_000]);
  await first.close();
  await second.close();
});

test('what another phone has recorded since the page opened is neither paid nor given back again', async ({
  openPhone,
  browser,
  practice: { business },
}) => {
  /** Both phones take the same steps, this one while the slip that its sheet reads on opening has not come yet. */
  const repeat = async (id: string, steps: (phone: Page) => Promise<void>) => {
    const path = `/bordereaux/${id}`;
    const page = await browser.newPage();
    const hold = await holdAnswers(page, business);
    await openPhone({ username: 'admin', path }, page);
    await shown(page, 'Actions');
    const other = await openPhone({ username: 'chef', path }, await browser.newPage());
    await steps(other);
    await expect(sheet(other)).toBeHidden();
    hold('GET', `/api/settlement_slips/${id}`);
    const releasePress = hold('GET', `/api/settlement_slips/${id}`);
    await steps(page);
    await expect(button(page, 'Enregistrement…')).toBeDisabled();
    releasePress();
    return sheet(page);
  };

  const payment = await repeat('S01', async (phone) => {
    await choose(phone, 'Ajouter un paiement');
    await tap(phone, /^Tout encaisser : 83/);
    await tap(phone, /^Encaisser 83/);
  });
  await expect(payment).toContainText('Le solde du bordereau a changé : rien n’a été enregistré.');
  await expect(payment).toContainText('Reste : 42 000 Ar');
  expect(moneyOf(business, 'S01')).toEqual([100_000, 83_000]);

  const goods = await repeat('S23', async (phone) => {
    await choose(phone, 'Retour marchandise');
    await tap(phone, 'Tout');
    await tap(phone, 'Enregistrer le retour');
  });
  await expect(goods).toContainText('Bordereau relu');
  expect(slip(business, 'S23').totalAmount).toBe(0);
});

test('a slip that cannot be read after a payment says what was paid, and is not paid again', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'recouvre', path: '/bordereaux/S21' });
  await choose(page, 'Ajouter un paiement');
  await expect(sheet(page)).toContainText('alimente');
  business.levers.refuseNext({ method: 'GET', path: '/settlement_slips/S21', status: 503, times: 20 });
  const due = slip(business, 'S21').totalAmount;
  await tap(page, /^Encaisser tout/);
  await tap(page, /^Encaisser \d/);
  await expect(page.getByRole('status')).toContainText(/.Ar encaissé sur BRD0021\./);
  await expect(page.getByRole('alert')).toContainText('Actualisation impossible');

  await choose(page, 'Ajouter un paiement');
  await expect(sheet(page)).toContainText('la fiche affichée peut être en retard');
  await tap(page, /^Encaisser tout/);
  const again = button(page, /^Encaisser \d/);
  await again.click();
  // The press, its success, the next opening and the next press each read the slip, in two tries.
  await expect.poll(() => business.levers.planned()[0]?.left).toBe(12);
  await expect(again).toBeEnabled();
  business.levers.forget();
  await again.click();
  await expect(sheet(page)).toContainText('Le solde du bordereau a changé : rien n’a été enregistré.');
  await expect(sheet(page)).toContainText('Reste : 0 Ar');
  await page.goBack();
  await shown(page, 'Soldé');
  await tap(page, 'OK');
  await expect(page.getByText('encaissé sur')).toBeHidden();
  expect(moneyOf(business, 'S21')).toEqual([due]);
});
