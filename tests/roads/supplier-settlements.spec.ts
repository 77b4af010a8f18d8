import { expect, type Page } from '@playwright/test';
import type { Business } from '../../dev-server/core';
import type { SupplierDocument, SupplierSettlement } from '../../src/purchasing/supplierRecord';
import { signIn } from '../support/business';
import { answer, question, sheet, tap } from './hands';
import { test } from './practice';

const owed = (page: Page) => page.locator('.hero__amount');
const row = (page: Page, number: string) => page.locator('.doc-card').filter({ hasText: number });
const onRow = (page: Page, number: string, action: string) =>
  row(page, number).getByRole('button', { name: action }).click();
const act = async (page: Page, action: RegExp) => {
  await page.getByRole('button', { name: "Plus d'actions" }).click();
  await tap(page, action);
};
const settlement = (id: string, username = 'pdv') => ({ username, path: `/fournisseurs/SUP5/bordereaux/${id}` });

const documentsOf = (business: Business, settlementId: string) =>
  business.collection<SupplierDocument>('supplier_documents').query({ where: { settlementId } });
const stockOf = (business: Business, id: string) =>
  business.collection<{ id: string; quantity: number }>('warehouse_stock').get(id)!.quantity;

/** Types both parts of a payment by bank transfer. */
async function typePayment(page: Page, goods: string, packaging: string) {
  await act(page, /^Enregistrer un paiement/);
  await page.getByRole('textbox', { name: 'Montant NU (Marchandise)' }).fill(goods);
  await page.getByRole('textbox', { name: 'Montant Emballage (Consigne)' }).fill(packaging);
  await tap(page, 'Virement');
  await tap(page, /^Caisse source/);
  await page.getByRole('option', { name: /Banque Fanilosoa/ }).click();
  await expect(page.getByRole('option')).toHaveCount(0);
}

test('a debt does not look settled while its documents cannot be read', async ({
  openPhone,
  practice: { business },
}) => {
  business.levers.refuseNext({ path: '/supplier_documents/query', status: 503 });
  const page = await openPhone(settlement('BF01'));
  await expect(page.getByRole('heading', { name: 'Connexion impossible' })).toBeVisible();
  await expect(owed(page)).toHaveCount(0);
  await page.getByRole('button', { name: 'Réessayer' }).click();
  await expect(owed(page)).toHaveText('495 000 Ar');
});

test('after a credit note in doubt nobody reads what was due before it', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone(settlement('BF03'));
  await act(page, /^Avoir comptable NU/);
  await page.getByRole('textbox', { name: "Montant de l'avoir" }).fill('60000');
  await page.getByRole('checkbox', { name: /^Je confirme/ }).click();
  business.levers.loseNextAnswer({ path: 'supplier-add-credit-note' });
  business.levers.refuseNext({ method: 'GET', path: '/supplier_documents/', status: 503 });
  await tap(page, "Enregistrer l'avoir");
  await expect(sheet(page)).toContainText('peut-être');
  business.levers.refuseNext({ path: '/supplier_documents/query', status: 503 });
  await tap(page, 'Annuler');
  await expect(page.getByRole('heading', { name: 'Connexion impossible' })).toBeVisible();
  await page.getByRole('button', { name: 'Réessayer' }).click();
  await expect(owed(page)).toHaveText('4 000 Ar');
});

test('an invoice is taken from an order, whose transport counts once', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone(settlement('BF03'));
  await act(page, /^Ajouter une facture/);
  await tap(page, /^Bon de commande lié/);
  await page.getByRole('option', { name: /BC261201031/ }).click();
  const amount = page.getByRole('textbox', { name: 'Montant TTC' });
  await expect(amount).toHaveValue('105 000');
  business.collection('purchase_orders').update('PO31', { total: 90_000 });
  await tap(page, 'Enregistrer');
  await expect(sheet(page)).toContainText('Le bon a changé : rien n’a été enregistré.');
  await expect(amount).toHaveValue('90 000');
  business.levers.loseNextAnswer({ path: 'supplier-add-invoice' });
  await tap(page, 'Enregistrer');
  await expect(sheet(page)).toBeHidden();
  await expect(owed(page)).toHaveText('154 000 Ar');
  expect(business.records('purchase_orders').find(({ id }) => id === 'PO31')).toMatchObject({ settlementId: 'BF03' });
});

test('the rest of a settlement is paid in both parts, and the settlement archived', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'pdv', path: '/fournisseurs/SUP5' });
  await page.getByRole('article').filter({ hasText: 'BF01' }).getByRole('button').first().click();
  await expect(owed(page)).toHaveText('495 000 Ar');
  await typePayment(page, '', '');
  for (const part of ['269 000', '226 000']) await tap(page, `Remplir au solde dû (${part} Ar)`);
  await tap(page, 'Payer 495 000 Ar');
  await expect(sheet(page)).toBeHidden();
  await expect(owed(page)).toHaveText('0 Ar');

  await act(page, /^Archiver le bordereau/);
  await answer(page, 'Archiver');
  await expect(page).toHaveURL(/SUP5$/);
  expect(business.records('supplier_settlements').find(({ id }) => id === 'BF01')).toMatchObject({
    status: 'paid',
    amount: 0,
  });
});

test('a payment goes on where it was refused, and is found after a reload', async ({
  openPhone,
  practice: { business },
}) => {
  const { levers } = business;
  const paid = () =>
    documentsOf(business, 'BF02').flatMap(({ treasuryId, amount }) => (treasuryId === 'T5' ? [amount] : []));
  const page = await openPhone(settlement('BF02'));
  await typePayment(page, '30000', '20000');
  levers.changeNextAnswer(
    () => {
      levers.refuseNext({ path: 'supplier-add-payment', error: 'Solde de caisse insuffisant.' });
      levers.refuseNext({ path: '/supplier_documents/query', status: 503 });
      return {};
    },
    { path: 'supplier-add-payment' },
  );
  await tap(page, 'Payer 50 000 Ar');
  await expect(sheet(page)).toContainText('Paiement NU enregistré, mais le paiement Emballage a échoué');
  await expect(sheet(page)).toContainText('dû : 307 000 Ar');
  await tap(page, 'Payer 20 000 Ar');
  await expect(sheet(page)).toBeHidden();
  expect(paid()).toEqual([30_000, 20_000]);

  await typePayment(page, '7000', '6000');
  levers.loseNextAnswer({ path: 'supplier-add-payment' });
  levers.refuseNext({ method: 'GET', path: '/supplier_documents/SPAY', status: 503, times: 2 });
  await tap(page, 'Payer 13 000 Ar');
  await expect(sheet(page)).toContainText('le paiement a peut-être été enregistré');
  await page.reload();
  await act(page, /^Enregistrer un paiement/);
  await expect(sheet(page)).toContainText('Le paiement Emballage de ce même envoi n’est PAS enregistré.');
  await tap(page, 'Fermer');
  await expect(owed(page)).toHaveText('376 000 Ar');
  expect(paid()).toEqual([30_000, 20_000, 7_000]);
});

test('once a payment in doubt is given up, another one waits until the settlement is read again', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone(settlement('BF02'));
  await typePayment(page, '30000', '');
  business.levers.loseNextAnswer({ path: 'supplier-add-payment' });
  business.levers.refuseNext({ method: 'GET', path: '/supplier_documents/', status: 503, times: 99 });
  await tap(page, 'Payer 30 000 Ar');
  await expect(sheet(page)).toContainText('le paiement a peut-être été enregistré');
  await page.goBack();
  await expect(owed(page)).toHaveText('403 000 Ar');
  await typePayment(page, '30000', '');
  business.levers.refuseNext({ path: '/supplier_documents/query', status: 503, times: 99 });
  await tap(page, 'Ce n’est pas la suite : saisir un nouveau');
  await tap(page, 'Payer 30 000 Ar');
  await expect(sheet(page)).toContainText('Rien n’a été envoyé');
  business.levers.forget();
  await tap(page, 'Payer 30 000 Ar');
  await expect(sheet(page)).toBeHidden();
  expect(documentsOf(business, 'BF02').filter(({ treasuryId }) => treasuryId === 'T5')).toHaveLength(2);
});

test('an invoice is cancelled once, however often and wherever it is pressed', async ({
  openPhone,
  browser,
  practice: { business },
}) => {
  const page = await openPhone(settlement('BF09'));
  const old = await openPhone(settlement('BF09', 'admin'), await browser.newPage());
  await expect(owed(old)).toHaveText('60 000 Ar');
  const before = stockOf(business, '3-P3');
  business.levers.loseNextAnswer({ path: 'supplier-cancel-invoice' });
  for (const phone of [page, old]) {
    await onRow(phone, 'FA-901', 'Annuler la facture');
    await answer(phone, 'Annuler la facture');
    await expect(question(phone)).toContainText('Annulation déjà enregistrée');
    await answer(phone, 'OK');
    await expect(row(phone, 'FA-901')).toContainText('Annulée');
    await expect(row(phone, 'FA-901').getByRole('button', { name: 'Annuler la facture' })).toHaveCount(0);
    await expect(owed(phone)).toHaveText('-40 000 Ar');
  }
  expect(before - stockOf(business, '3-P3')).toBe(10);
});

test('a credit note goes where it was first sent, though another settlement is tapped after the lost answer', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone(settlement('BF09'));
  await expect(owed(page)).toHaveText('60 000 Ar');
  // The office makes one while the page stands, and archives another.
  const settlements = business.collection<SupplierSettlement>('supplier_settlements');
  settlements.insert({ ...settlements.get('BF03')!, id: 'BF-NEW', number: 'BF-NEW' });
  settlements.update('BF15', { status: 'paid' });
  await onRow(page, 'AV903000', 'Déplacer vers un autre bordereau');
  // No row moves under the thumb.
  await expect(sheet(page).getByRole('button', { name: /BF/ }).last()).toContainText('BF-NEW');
  await expect(sheet(page).getByRole('button', { name: /BF/ }).first()).toBeDisabled();
  business.levers.loseNextAnswer({ path: 'supplier-move-credit-note' });
  business.levers.refuseNext({ method: 'GET', path: '/supplier_documents/', status: 503 });
  await tap(page, /BF02/);
  await expect(sheet(page)).toContainText('l’avoir a peut-être été déplacé');
  await tap(page, /BF03/);
  await expect(sheet(page)).toContainText('Ce document n’est plus dans ce bordereau.');
  await tap(page, 'Annuler');
  await expect(row(page, 'AV903000')).toHaveCount(0);
  expect(documentsOf(business, 'BF02').map(({ number }) => number)).toContain('AV903000');
});

test('an invoice moves with its balances, and one that another station has taken out does not', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone(settlement('BF02'));
  await onRow(page, 'FA-202', 'Retirer du bordereau');
  await expect(question(page)).toContainText('cette facture est comptée dans une ristourne');
  await answer(page, 'OK');
  const unread = { path: '/supplier_documents/query', status: 503 };
  business.levers.refuseNext(unread);
  await onRow(page, 'FA-203', 'Retirer du bordereau');
  await expect(question(page)).toContainText('Relecture impossible');
  await answer(page, 'OK');

  await onRow(page, 'FA-203', 'Déplacer vers un autre bordereau');
  await tap(page, /BF03/);
  await expect(sheet(page).getByRole('row', { name: /destination/ })).toContainText(/64.000.Ar109.000.Ar$/);
  business.levers.refuseNext(unread);
  await tap(page, 'Oui, déplacer la facture');
  await expect(question(page).getByRole('heading')).toHaveText('Déplacer la facture vers un autre bordereau');
  await answer(page, 'OK');
  await onRow(page, 'FA-203', 'Déplacer vers un autre bordereau');
  await tap(page, /BF03/);
  await tap(page, 'Oui, déplacer la facture');
  await expect(sheet(page)).toBeHidden();
  await expect(owed(page)).toHaveText('388 000 Ar');

  await page.goto(page.url().replace('BF02', 'BF03'));
  await expect(owed(page)).toHaveText('109 000 Ar');
  business.collection('supplier_documents').update('FA-203', { deletedAt: '2027-01-04T08:00:00.000Z' });
  await onRow(page, 'FA-203', 'Retirer du bordereau');
  await expect(question(page)).toContainText('Facture déjà retirée');
  await answer(page, 'OK');
  await expect(owed(page)).toHaveText('64 000 Ar');
});

test('of two phones on one settlement the second waits, then pays what the first one left', async ({
  openPhone,
  browser,
  practice: { business },
}) => {
  const first = await openPhone(settlement('BF02'));
  await typePayment(first, '100000', '');
  const second = await openPhone(settlement('BF02', 'admin'), await browser.newPage());
  await act(second, /^Enregistrer un paiement/);
  await expect(sheet(second)).toContainText('Document verrouillé');
  await tap(first, 'Payer 100 000 Ar');
  await expect(sheet(first)).toBeHidden();
  await sheet(second).getByRole('button', { name: 'Fermer' }).last().click();
  await act(second, /^Enregistrer un paiement/);
  await expect(sheet(second)).toContainText('dû : 237 000 Ar');
  expect(business.records('supplier_settlements').find(({ id }) => id === 'BF02')).toMatchObject({ amount: 333_000 });
});

test('what the office pays while a payment is typed is not paid again', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone(settlement('BF03'));
  await expect(owed(page)).toHaveText('64 000 Ar');
  business.levers.delayNext({ path: '/supplier_documents/query', ms: 1 });
  await typePayment(page, '64000', '');
  // The sheet has read what is due.
  await expect.poll(() => business.levers.planned()).toEqual([]);
  const office = await signIn(business);
  const payment = { id: 'OFFICE', type: 'payment', amount: 64_000, paymentType: 'product', treasuryId: 'T2' };
  await office('POST', '/_operations/supplier-add-payment', { settlementId: 'BF03', payment });
  await tap(page, 'Payer 64 000 Ar');
  await expect(sheet(page)).toContainText('Le solde du bordereau a changé : rien n’a été enregistré.');
  await expect(sheet(page)).toContainText('✓ Soldé');
  expect(documentsOf(business, 'BF03').filter(({ type }) => type === 'payment')).toHaveLength(1);
});

test('a payment on a settlement that another phone has merged leaves nothing to do there', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone(settlement('BF02'));
  await typePayment(page, '100000', '');
  business.collection('supplier_settlements').update('BF02', { status: 'merged', amount: 0, mergedIntoId: 'BF03' });
  for (const { id } of documentsOf(business, 'BF02')) {
    business.collection('supplier_documents').update(id, { settlementId: 'BF03' });
  }
  await tap(page, 'Payer 100 000 Ar');
  await expect(sheet(page)).toContainText('Le solde du bordereau a changé : rien n’a été enregistré.');
  await tap(page, 'Annuler');
  await expect(page.getByText('Fusionné')).toBeVisible();
  await expect(page.getByRole('button', { name: "Plus d'actions" })).toHaveCount(0);
});
