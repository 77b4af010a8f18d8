import { expect, type Page } from '@playwright/test';
import type { Movement, Receipt, Treasury } from '../../dev-server/areas/cashBook';
import type { Business } from '../../dev-server/core';
import { contradictions } from '../support/books';
import { answer, sheet } from './hands';
import { test } from './practice';

const tap = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click();
const type = (page: Page, field: string | RegExp, text: string) =>
  page.getByRole('textbox', { name: field }).fill(text);
const closed = (page: Page) => expect(page.getByRole('dialog')).toHaveCount(0);
const shown = (page: Page, text: string | RegExp) => expect(page.getByText(text).first()).toBeVisible();

const transferOf = (page: Page, amount: string) =>
  page
    .locator('.ledger')
    .filter({ hasText: amount })
    .filter({ has: page.getByRole('button') });

const treasury = (business: Business, id: string) => business.collection<Treasury>('treasuries').get(id)!;
const movements = (business: Business, wanted: Partial<Movement>) =>
  business.collection<Movement>('treasury_movements').query({ where: wanted });

test.afterEach(({ practice: { business } }) => expect(contradictions(business)).toEqual([]));

test('a cash box is closed by its banknotes, opened again with what came back, used, and its transfer confirmed', async ({
  openPhone,
  browser,
  practice: { business },
}) => {
  const cashier = await openPhone({ username: 'caisse', path: '/tresorerie' });
  await tap(cashier, 'Caisse comptoir');
  await tap(cashier, /^Clôturer/);
  await tap(cashier, /^Clôturer \(0 Ar/);
  await answer(cashier, 'Annuler');
  for (const [label, count] of Object.entries({ '20 000': 9, '10 000': 2, '2 000': 3, '1 000': 1, '200': 2 })) {
    await cashier.getByRole('textbox', { name: `${label} Ar`, exact: true }).fill(String(count));
  }
  // A note and a coin of one value.
  await type(cashier, /^500 Ar$/, '4');
  await type(cashier, /^500 Ar \(pièce/, '6');
  await expect(sheet(cashier)).toContainText('↓ Manque -50 Ar');
  await tap(cashier, /^Caisse destinataire/);
  await cashier.getByRole('option', { name: 'Banque Fanilosoa' }).click();
  const { balance } = treasury(business, 'T2');
  business.collection<Treasury>('treasuries').update('T2', { balance: balance + 600 });
  await tap(cashier, /^Clôturer \(212 400/);
  await expect(sheet(cashier)).toContainText('Le solde de la caisse a changé pendant le comptage');
  await expect(sheet(cashier)).toContainText('↓ Manque -650 Ar');
  business.collection<Treasury>('treasuries').update('T2', { balance });
  await tap(cashier, /^Clôturer \(212 400/);
  await expect(sheet(cashier)).toContainText('↓ Manque -50 Ar');
  await tap(cashier, /^Clôturer \(212 400/);
  await closed(cashier);
  await shown(cashier, 'Solde final à la clôture : 212 400 Ar');
  const [receipt] = business.collection<Receipt>('treasury_receipts').query({ where: { treasuryId: 'T2' } });
  expect(receipt).toMatchObject({
    expectedBalance: 212_450.5,
    actualBalance: 212_400,
    difference: -50.5,
    denominationTotal: 212_400,
    denominations: { 20000: 9, 10000: 2, 2000: 3, 1000: 1, 500: 10, 200: 2 },
  });

  const manager = await openPhone({ username: 'pdv', path: '/tresorerie/T5' }, await browser.newPage());
  await transferOf(manager, '212 400').getByRole('button', { name: 'Refuser' }).click();
  await expect(sheet(manager)).toContainText('27 coupure(s)');
  await sheet(manager).getByRole('button', { name: 'Refuser' }).click();
  await closed(manager);
  expect(treasury(business, 'T2')).toMatchObject({ isOpen: false, balance: 212_400 });

  await cashier.reload();
  await tap(cashier, 'Ouvrir cette caisse');
  await expect(sheet(cashier)).toContainText('Solde récupéré 212 400 Ar');
  await type(cashier, 'Apport supplémentaire', '20000');
  await tap(cashier, /^Ouvrir avec 232 400/);
  await closed(cashier);
  // What another cash box sent last night has waited for the opening.
  await transferOf(cashier, '84 000').getByRole('button', { name: 'Valider' }).click();
  await tap(cashier, 'Confirmer');
  await closed(cashier);
  await tap(cashier, /^Encaisser/);
  await type(cashier, 'Montant à encaisser', '7600');
  await type(cashier, /^Motif/, 'Vente au comptoir');
  await tap(cashier, /^Encaisser 7 600/);
  await closed(cashier);
  await tap(cashier, /^Décaisser/);
  await tap(cashier, /^Vider la caisse : 324 000/);
  await type(cashier, 'Montant à décaisser', '40000');
  await type(cashier, /^Motif/, 'Carburant');
  await tap(cashier, /^Décaisser 40 000/);
  await closed(cashier);
  await shown(cashier, '284 000 Ar');

  await manager.goto(manager.url().replace('T5', 'T2'));
  await tap(manager, /^Transférer/);
  await tap(manager, /^Destination/);
  await manager.getByRole('option', { name: 'Banque Fanilosoa' }).click();
  await type(manager, 'Montant à transférer', '150000');
  await tap(manager, /^Envoyer 150 000/);
  await closed(manager);
  await shown(manager, '→ Banque Fanilosoa');

  const accountant = await openPhone({ username: 'chef', path: '/tresorerie' }, await browser.newPage());
  await tap(accountant, /transferts? en attente/);
  await transferOf(accountant, '150 000').getByRole('button', { name: 'Valider' }).click();
  await tap(accountant, 'Confirmer');
  await closed(accountant);
  expect(treasury(business, 'T2').balance).toBe(134_000);
  expect(treasury(business, 'T5').balance).toBe(3_600_000);
});

test('a cash box that was emptied is closed without a question, though a part of an Ariary is left', async ({
  openPhone,
}) => {
  const page = await openPhone({ username: 'caisse', path: '/tresorerie/T2' });
  await tap(page, /^Décaisser/);
  await tap(page, /^Vider la caisse : 212 451/);
  await type(page, /^Motif/, 'Versement');
  await tap(page, /^Décaisser 212 450/);
  await closed(page);
  await tap(page, /^Clôturer/);
  await tap(page, /^Clôturer \(0 Ar/);
  await shown(page, 'Ouvrir cette caisse');
});

test('money that was received without an answer is in its cash box, also when another station takes the transfer', async ({
  openPhone,
  practice: { business },
}) => {
  const { levers, areas } = business;
  const path = 'treasury-transfer-validate';
  const page = await openPhone({ username: 'caisse', path: '/tresorerie/T2' });
  await transferOf(page, '84 000').getByRole('button', { name: 'Valider' }).click();
  levers.loseNextAnswer({ path });
  const failReads = () => {
    levers.refuseNext({ method: 'GET', status: 503, times: 99 });
    return {};
  };
  levers.changeNextAnswer(failReads, { path });
  await tap(page, 'Confirmer');
  await expect(sheet(page)).toContainText('a peut-être été enregistrée');
  levers.forget();
  const [transfer] = business.collection('treasury_transfers').query({ where: { amount: 84_000 } });
  areas.locks.take('treasuryTransfer', transfer!.id);
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect(sheet(page)).toContainText('Verrou perdu');
  await page.goBack();
  await closed(page);
  await shown(page, '296 451 Ar');
});

test('an entry whose answer is lost is recorded once; another one is sent only when it is pressed again', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'caisse', path: '/tresorerie/T2' });
  const record = async (amount: string) => {
    await type(page, 'Montant à encaisser', amount);
    await type(page, /^Motif/, 'Vente');
    await tap(page, new RegExp(`^Encaisser (AUSSI )?${amount}`));
  };
  await tap(page, /^Encaisser/);
  business.levers.loseNextAnswer({ path: 'treasury-movement' });
  business.levers.changeNextAnswer(
    () => {
      business.levers.refuseNext({ path: 'treasury_movements/count', status: 503, times: 2 });
      return {};
    },
    { path: 'treasury-movement' },
  );
  const date = page.getByLabel('Date du mouvement');
  await date.fill('2026-11-30T07:05');
  await record('500');
  await expect(sheet(page)).toContainText('La réponse s');
  await page.reload();
  await tap(page, /^Encaisser/);
  await expect(sheet(page)).toContainText('Peut-être enregistrée');
  await expect(date).toHaveValue('2026-11-30T07:05');
  await record('700');
  await expect(sheet(page)).toContainText('elle n’a PAS été envoyée');
  await expect(date).not.toHaveValue('2026-11-30T07:05');
  expect(movements(business, { description: 'Vente' })).toHaveLength(1);
  await tap(page, /^Encaisser AUSSI 700/);
  await closed(page);

  await tap(page, /^Encaisser/);
  business.levers.delayNext({ path: 'treasury-movement', ms: 500 });
  await record('800');
  await type(page, 'Montant à encaisser', '900');
  await expect(sheet(page)).toContainText('« Encaisser 900 Ar — Vente ») est une AUTRE opération');
  expect(movements(business, { description: 'Vente' }).map(({ amount }) => amount)).toEqual([500, 700, 800]);
});

test('a treasury is created once although its answer is lost, changed, and deleted as long as it was never used', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: '/tresorerie' });
  const named = (name: string) => business.collection<Treasury>('treasuries').query({ where: { name } });
  await tap(page, 'Nouvelle caisse');
  await type(page, /^Nom/, 'Caisse du marché');
  await tap(page, 'Tout sélectionner');
  business.levers.loseNextAnswer({ path: '/api/treasuries', method: 'POST' });
  await tap(page, 'Créer');
  await expect(sheet(page)).toContainText('La réponse s');
  await type(page, /^Devise/, 'eur');
  await tap(page, 'Créer');
  await closed(page);
  expect(named('Caisse du marché')).toMatchObject([{ currency: 'EUR', isOpen: false, balance: 0 }]);

  const card = page.getByRole('article').filter({ hasText: 'Caisse du marché' });
  await card.getByRole('button', { name: 'Actions' }).click();
  await tap(page, 'Modifier la caisse');
  await type(page, /^Nom/, 'Caisse comptoir ');
  await tap(page, 'Enregistrer');
  await expect(sheet(page)).toContainText('Une caisse nommée "Caisse comptoir" existe déjà');
  await type(page, /^Nom/, 'Caisse du port');
  await tap(page, 'Enregistrer');
  await closed(page);

  await tap(page, 'Caisse du port');
  await tap(page, "Plus d'actions");
  await tap(page, /^Supprimer la caisse/);
  business.levers.loseNextAnswer({ path: '/api/treasuries', method: 'DELETE' });
  await tap(page, 'Supprimer');
  await expect.poll(() => new URL(page.url()).hash).toBe('#/tresorerie');
  expect(named('Caisse du port')).toEqual([]);

  await page.getByRole('article').filter({ hasText: 'Caisse dépôt' }).getByRole('button', { name: 'Actions' }).click();
  await tap(page, /^Supprimer la caisse/);
  await expect(page.getByRole('alertdialog')).toContainText(
    'Cette caisse ne peut pas être supprimée : solde non nul (25 000 Ar), mouvements, transferts, reçus de clôture.',
  );
});
