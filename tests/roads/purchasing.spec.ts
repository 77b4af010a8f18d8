import { expect, type Page } from '@playwright/test';
import type { Business } from '../../dev-server/core';
import { answer, card, question, sheet, tap } from './hands';
import { holdAnswers, test } from './practice';

const open = (page: Page, text: string) => card(page, text).getByRole('button', { name: text }).first().click();

const ORDERS = { username: 'admin', path: '/fournisseurs/SUP1' };
const showOrders = (page: Page) => page.getByRole('tab', { name: /Commandes/ }).click();

/** What PO5 brings: cartons of 24, their bottles and their crates. */
const stock = (business: Business, warehouseId: string) =>
  ['P1', 'B1', 'K2'].map((item) =>
    business
      .records('warehouse_stock')
      .filter((row) => row.warehouseId === warehouseId && row.itemId === item)
      .reduce((sum, { quantity }) => sum + Number(quantity), 0),
  );

/** Opens the merge of these settlements. */
async function choose(page: Page, ...texts: string[]) {
  await page.getByRole('button', { name: 'Sélectionner pour fusion' }).click();
  for (const text of texts) await card(page, text).getByRole('button').click();
  await page.getByRole('button', { name: /^Fusionner/ }).click();
}

const invoicesOf = (business: Business, number: string) =>
  business.records('supplier_documents').filter((row) => row.type === 'invoice' && row.number === number);

test('an order is received, then invoiced, each once though refused first and then left without an answer', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone(ORDERS);
  await showOrders(page);
  await open(page, 'BC261201005');
  await tap(page, 'Réceptionner');
  const before = stock(business, '4');
  business.levers.refuseNext({ path: 'purchase-receive', error: 'Entrepôt en inventaire.' });
  await tap(page, 'Confirmer la réception');
  await expect(sheet(page)).toContainText('Entrepôt en inventaire.');
  business.levers.loseNextAnswer({ path: 'purchase-receive' });
  await tap(page, 'Confirmer la réception');
  await expect(sheet(page)).toContainText('le bon a peut-être été réceptionné');
  await tap(page, 'Confirmer la réception');
  await expect(question(page)).toContainText(/^Bon déjà reçuLe bon BLF\d+ était déjà reçu : rien de plus/);
  await answer(page, 'OK');
  await expect(page.getByRole('dialog')).toHaveCount(0);
  expect(stock(business, '4')).toEqual([before[0]! + 240, before[1]! + 240, before[2]! + 10]);

  const { blNumber } = business.records('purchase_orders').find(({ id }) => id === 'PO5')!;
  await open(page, String(blNumber));
  business.levers.refuseNext({ path: 'supplier-invoice-orders', error: 'Période close.' });
  await tap(page, 'Facturer');
  await expect(question(page)).toContainText('451 000 Ar');
  await answer(page, 'Facturer');
  await expect(sheet(page)).toContainText('Période close.');
  business.levers.loseNextAnswer({ path: 'supplier-invoice-orders' });
  await tap(page, 'Facturer');
  await answer(page, 'Facturer');
  await expect(sheet(page)).toContainText('le bon a peut-être été facturé');
  await tap(page, 'Facturer');
  await answer(page, 'Facturer');
  await expect(page).toHaveURL(/#\/fournisseurs\/SUP1\/bordereaux\/SS-/);
  expect(invoicesOf(business, 'BC261201005')).toMatchObject([{ amount: 451_000 }]);
});

test('of a reception in doubt nobody says that nothing came in, while the order cannot be read', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone(ORDERS);
  await showOrders(page);
  await open(page, 'BC261201005');
  await tap(page, 'Réceptionner');
  business.levers.loseNextAnswer({ path: 'purchase-receive' });
  await tap(page, 'Confirmer la réception');
  await expect(sheet(page)).toContainText('le bon a peut-être été réceptionné');
  business.levers.refuseNext({ path: '/purchase_orders', status: 503, times: 99 });
  await tap(page, 'Annuler');
  // Nor can the page read its list again.
  await tap(page, 'Réceptionner');
  await expect(sheet(page)).toContainText('Impossible de vérifier');
  await expect(sheet(page)).not.toContainText('Rien n’a été reçu');
});

test('an order that another station has received is shown so once its reception is closed', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone(ORDERS);
  await showOrders(page);
  await open(page, 'BC261201005');
  business.areas.purchasing.receiveElsewhere('PO5');
  await tap(page, 'Réceptionner');
  await expect(sheet(page)).toContainText('Ce bon a déjà été reçu');
  await tap(page, 'Annuler');
  await expect(sheet(page)).toContainText('Reçue');
});

type Phone = Pick<Parameters<Parameters<typeof test>[2]>[0], 'page' | 'openPhone' | 'practice'>;

/** A phone whose answers come late: `late` holds the next one of an operation, `wait` lets 70 s pass. */
async function openLatePhone({ page, openPhone, practice }: Phone) {
  const hold = await holdAnswers(page, practice.business);
  await page.clock.install();
  await openPhone(ORDERS);
  return {
    late: (operation: string) => hold('POST', `/api/_operations/${operation}`),
    wait: () => page.clock.fastForward(70_000),
  };
}

test('a reception that is answered after 70 s is told over the order that is open by then', async ({
  page,
  openPhone,
  practice,
}) => {
  const { late, wait } = await openLatePhone({ page, openPhone, practice });
  const release = late('purchase-receive');
  await showOrders(page);
  await open(page, 'BC261201005');
  await tap(page, 'Réceptionner');
  await tap(page, 'Confirmer la réception');
  const received = () => practice.business.records('purchase_orders').find(({ id }) => id === 'PO5')!.status;
  await expect.poll(received).toBe('received');
  await wait();
  await expect(sheet(page)).toContainText('Délai dépassé — vérifiez votre connexion');
  await tap(page, 'Annuler');
  await expect(sheet(page)).toContainText('Reçue');
  await tap(page, 'Fermer');
  await open(page, 'BC261201003');
  release();
  await expect(question(page)).toContainText('BL reçu');
  await answer(page, 'OK');
  await page.clock.runFor(1_000);
  await expect(sheet(page)).toContainText('BC261201003');
});

test('after 70 s an invoicing still waits for its answer, and a merge can be pressed again', async ({
  page,
  openPhone,
  practice,
}) => {
  const { late, wait } = await openLatePhone({ page, openPhone, practice });
  const releaseInvoice = late('supplier-invoice-orders');
  await showOrders(page);
  await open(page, 'BLF000006');
  await tap(page, 'Facturer');
  await answer(page, 'Facturer');
  await page.clock.runFor(1_000);
  await expect.poll(() => invoicesOf(practice.business, 'BC261201006').length).toBe(1);
  await wait();
  await expect(sheet(page).getByRole('button', { name: 'Facturation…' })).toBeDisabled();
  releaseInvoice();
  await expect(page).toHaveURL(/bordereaux\/SS-/);

  await page.goBack();
  const releaseMerge = late('supplier-settlement-merge');
  await choose(page, '83 876 Ar', '219 500 Ar');
  await tap(page, 'Fusionner');
  const merged = () => practice.business.records('supplier_settlements').filter(({ id }) => id.startsWith('SSM'));
  await expect.poll(() => merged().length).toBe(1);
  await wait();
  await expect(sheet(page)).toContainText('Délai dépassé');
  await tap(page, 'Fusionner');
  await expect(page).toHaveURL(/bordereaux\/SSM/);
  releaseMerge();
  await page.clock.runFor(1_000);
  expect(merged()).toMatchObject([{ amount: 303_376 }]);
});

test('two settlements become one, though the first answer is lost and nobody can be asked', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone(ORDERS);
  await choose(page, '83 876 Ar', '#000002');
  await expect(sheet(page)).toContainText('143 876 Ar');
  business.levers.refuseNext({ path: 'supplier-settlement-merge', error: 'Clôture en cours.' });
  await tap(page, 'Fusionner');
  await expect(sheet(page)).toContainText('Clôture en cours.');
  business.levers.loseNextAnswer({ path: 'supplier-settlement-merge' });
  business.levers.refuseNext({ path: '/supplier_settlements/SSM', status: 503, error: 'Base occupée' });
  await tap(page, 'Fusionner');
  await expect(sheet(page)).toContainText('peut-être été enregistrée');
  await tap(page, 'Fusionner');
  await expect(page).toHaveURL(/bordereaux\/SSM/);
  const merged = business.records('supplier_settlements').filter(({ id }) => id.startsWith('SSM'));
  expect(merged).toMatchObject([{ amount: 143_876, status: 'pending' }]);
});

test('a settlement that was paid since is refused for the merge, and then chosen no more', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone(ORDERS);
  await choose(page, '83 876 Ar', '#000002');
  const settlements = business.collection('supplier_settlements');
  const [paid] = settlements.query({ where: { amount: 83_876 } });
  settlements.update(paid!.id, { status: 'paid' });
  await tap(page, 'Fusionner');
  await expect(sheet(page)).toContainText("L'état des bordereaux a changé");
  await tap(page, 'Annuler');
  await expect(page.getByText('1 sélectionné', { exact: true })).toBeVisible();
});

test('a delivery note is printed on the small paper, soon and without the supplier of whom no answer comes', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  await page.clock.install();
  await openPhone(ORDERS);
  await page.evaluate(() =>
    Object.assign(window, { ZuviPrint: { print: (...sent: string[]) => Object.assign(window, { sent }) } }),
  );
  await showOrders(page);
  await open(page, 'BLF000006');
  await tap(page, 'Imprimer');
  business.levers.loseNextAnswer({ path: '/suppliers/SUP1', by: 'silence' });
  await sheet(page).getByRole('button', { name: 'A5 portrait' }).last().click();
  await page.clock.runFor(8_000);
  await expect(page.locator('.toast')).toContainText('sans les coordonnées du fournisseur');
  const [html, title, paper] = await page.evaluate(() => (window as unknown as { sent: string[] }).sent);
  expect([title, paper]).toEqual(['Bon de livraison', 'A5']);
  const paperPage = await page.context().newPage();
  await paperPage.setContent(html!);
  await expect(paperPage.locator('body')).toContainText(/BON DE LIVRAISONBLF000006Réf\. BC : BC261201006/);
  await expect(paperPage.locator('body')).toContainText('Carton 24 (×24) ×24');
});
