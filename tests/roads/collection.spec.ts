import { expect } from '@playwright/test';
import { contradictions } from '../support/books';
import { test } from './practice';
import { button, choose, moneyOf, sheet, shown, slip, tap } from './slipPage';

test.afterEach(({ practice: { business } }) => expect(contradictions(business)).toEqual([]));

test('another page has a dispute set; it is told once, and resolved', async ({ openPhone, practice: { business } }) => {
  const page = await openPhone({ username: 'recouvre', path: '/bordereaux/S01?action=litige' });
  await expect(button(page, 'Marquer en litige')).toBeDisabled();
  expect(new URL(page.url()).hash).toBe('#/bordereaux/S01');
  await page.getByRole('textbox').fill(' 2 casiers contestés ');
  business.levers.loseNextAnswer({ method: 'PATCH', path: '/settlement_slips/', after: false });
  await tap(page, 'Marquer en litige');
  await expect(page.getByRole('alert')).toContainText('Le serveur n’a pas reçu cette demande');
  business.levers.loseNextAnswer({ method: 'PATCH', path: '/settlement_slips/' });
  await tap(page, 'Marquer en litige');
  await expect(sheet(page)).toBeHidden();
  await shown(page, 'Litige');
  const { recoveryDateHistory, ...disputed } = slip(business, 'S01');
  expect(disputed).toMatchObject({ status: 'litige', litigeReason: '2 casiers contestés' });
  expect(recoveryDateHistory).toMatchObject([{ reason: 'litige', previousStatus: 'validated' }]);

  await page.goto(`${new URL(page.url()).origin}/#/bordereaux/S01?action=litige`);
  await expect(page.getByRole('alert')).toContainText('Ce bordereau est déjà en litige.');
  await tap(page, 'OK');
  await choose(page, 'Résoudre le litige');
  await expect(sheet(page)).toContainText('2 casiers contestés');
  await tap(page, 'Résoudre le litige');
  await shown(page, 'En cours');
  expect(slip(business, 'S01')).toMatchObject({ status: 'validated', litigeReason: null });
});

test('an answer that does not come frees the button, and the second press finds the dispute set', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  await page.clock.install();
  await openPhone({ username: 'recouvre', path: '/bordereaux/S01' });
  await tap(page, 'Actions');
  await page.clock.runFor(300);
  await tap(page, 'Marquer en litige');
  await page.clock.runFor(300);
  await page.getByRole('textbox').fill('Casiers');
  business.levers.loseNextAnswer({ method: 'PATCH', path: '/settlement_slips/', by: 'silence' });
  await tap(page, 'Marquer en litige');
  await expect.poll(() => slip(business, 'S01').status).toBe('litige');
  await expect(button(page, 'Enregistrement…')).toBeDisabled();
  await page.clock.runFor(61_000);
  await expect(page.getByRole('alert')).toContainText('Délai dépassé — vérifiez votre connexion');
  await tap(page, 'Marquer en litige');
  await expect(sheet(page)).toBeHidden();
  expect(slip(business, 'S01').recoveryDateHistory).toHaveLength(1);
});

test('goods come back in two parts, and the slip, settled with its tax, can be archived', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: '/bordereaux/S23' });
  const quantity = page.getByRole('textbox', { name: 'Quantité' });
  const save = button(page, 'Enregistrer le retour');
  await choose(page, 'Retour marchandise');
  await expect(sheet(page)).toContainText('1 000 Ar/u · TVA20% · Max 19 · +consigne 700 Ar');
  await quantity.fill('20');
  await save.click();
  await expect(sheet(page)).toContainText('Quantité à corriger — Limonade Ranomamy : Quantité max : 19.');
  await quantity.fill('4');
  await expect(sheet(page)).toContainText('−7 600 Ar');
  business.levers.refuseNext({ path: 'settlement-add-credit-note', error: 'Stock insuffisant.' });
  await save.click();
  await expect(sheet(page)).toContainText('Stock insuffisant.');
  await save.click();
  await expect(sheet(page)).toBeHidden();
  await shown(page, '28 500 Ar');
  expect(slip(business, 'S23')).toMatchObject({ nuBalance: 18_000, embBalance: 10_500 });
  expect(slip(business, 'S23').documents.at(-1)).toMatchObject({ amount: 6_800, creditNoteType: 'product' });

  await choose(page, 'Retour marchandise');
  await tap(page, 'Tout');
  business.levers.loseNextAnswer({ path: 'settlement-add-credit-note' });
  await save.click();
  await expect(sheet(page)).toContainText('Ce retour était déjà enregistré');
  await tap(page, 'Fermer');
  await shown(page, 'Soldé');
  expect(slip(business, 'S23').totalAmount).toBe(0);

  await choose(page, 'Archiver le bordereau');
  await tap(page, 'Archiver');
  await expect.poll(() => slip(business, 'S23').status).toBe('archived');
});

test('packaging comes back beyond what the slip holds; after a reload the return in doubt is found', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: '/bordereaux/S03' });
  await tap(page, /^Détails emballages 1 type · 60 livrés · 24 retournés/);
  await expect(sheet(page)).toContainText('Valeur reste : 18 000 Ar');
  await page.goBack();

  await choose(page, 'Retour emballage');
  const first = sheet(page).getByRole('textbox', { name: 'Quantité' }).first();
  await expect(sheet(page)).toContainText('Reste 36/60');
  await first.fill('40.5');
  await first.blur();
  await expect(first).toHaveValue('40');
  await expect(sheet(page)).toContainText('Dépassement 4 (= surplus consigne)');
  business.levers.loseNextAnswer({ path: 'settlement-add-credit-note' });
  business.levers.refuseNext({ method: 'GET', path: '/settlement_slips/', status: 503, times: 20 });
  await tap(page, 'Enregistrer le retour');
  await expect(page.getByRole('alert').first()).toContainText('peut-être');
  business.levers.forget();
  await page.reload();
  await choose(page, 'Retour emballage');
  await expect(sheet(page)).toContainText('Ce retour était déjà enregistré');
  await tap(page, 'Fermer');
  await expect(sheet(page)).toBeHidden();
  expect(slip(business, 'S03').documents.filter(({ id }) => id.startsWith('CN_'))).toMatchObject([
    { creditNoteType: 'packaging', amount: 20_000, warehouseId: '3' },
  ]);
});

test('what came back without an answer is not denied once the slip, read again, leaves no room for it', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  const { levers } = business;
  await page.clock.install();
  await openPhone({ username: 'admin', path: '/bordereaux/S23' });
  await choose(page, 'Retour marchandise');
  await expect(sheet(page)).toContainText('+consigne');
  await sheet(page).getByRole('textbox', { name: 'Quantité' }).fill('15');
  const path = 'settlement-add-credit-note';
  levers.loseNextAnswer({ path });
  const failAll = () => {
    levers.refuseNext({ status: 503, times: 99 });
    return {};
  };
  levers.changeNextAnswer(failAll, { path });
  await tap(page, 'Enregistrer le retour');
  await expect(sheet(page)).toContainText('peut-être');
  // Without a lock for so long, the sheet reads its slip again.
  await page.clock.runFor(90_000);
  levers.forget();
  await page.clock.runFor(40_000);
  await expect(sheet(page)).toContainText('Quantité max : 4');
  await tap(page, 'Enregistrer le retour');
  await expect(sheet(page)).toContainText('Ce retour était déjà enregistré');
  await expect(sheet(page)).not.toContainText("Rien n'a été enregistré");
});

test('what a return has left is not collected twice when the slip cannot be read again', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: '/bordereaux/S23' });
  await choose(page, 'Retour marchandise');
  await tap(page, 'Tout');
  await expect(button(page, 'Enregistrer le retour')).toBeEnabled();
  business.levers.refuseNext({ method: 'GET', path: '/settlement_slips/', status: 503, times: 20 });
  await tap(page, 'Enregistrer le retour');
  await expect(sheet(page)).toBeHidden();
  await expect(page.getByRole('alert')).toContainText('Actualisation impossible');
  await expect(page.getByRole('status')).toContainText('Retour de marchandise : ');
  await choose(page, 'Ajouter un paiement');
  await expect(sheet(page)).toContainText('la fiche affichée peut être en retard');
  await button(page, /^Tout encaisser/)
    .first()
    .click();
  await tap(page, /^Encaisser \d/);
  await expect(sheet(page)).toContainText('Rien n’a été envoyé');
  expect(moneyOf(business, 'S23')).toEqual([]);
});

test('the day of a slip is moved, with its reason', async ({ openPhone, practice: { business } }) => {
  const page = await openPhone({ username: 'recouvre', path: '/bordereaux/S04' });
  await choose(page, 'Replanifier le recouvrement');
  await expect(button(page, 'Replanifier')).toBeDisabled();
  await tap(page, /^Nouvelle date de recouvrement/);
  await tap(page, '+7j');
  await tap(page, 'Choisir cette date');
  await page.getByRole('textbox').fill('Client absent');
  await tap(page, 'Replanifier');
  await expect(sheet(page)).toBeHidden();
  const { rescheduledRecoveryDate, recoveryDateHistory } = slip(business, 'S04');
  expect(recoveryDateHistory).toMatchObject([
    { date: rescheduledRecoveryDate, reason: 'report', note: 'Client absent', previousDate: expect.any(String) },
  ]);
});

test('one delivery note goes on the slip, however quickly one taps', async ({ openPhone, practice: { business } }) => {
  const page = await openPhone({ username: 'admin', path: '/bordereaux/S01' });
  await choose(page, 'Ajouter un BL');
  const add = sheet(page).getByRole('button', { name: 'Ajouter' });
  await expect(add).toHaveCount(4);
  await page.getByPlaceholder('N° BL…').fill('9');
  await shown(page, 'Aucun BL ne correspond');
  await tap(page, 'Effacer la recherche');
  business.levers.loseNextAnswer({ path: 'settlement-add-bl' });
  await add.first().click();
  await expect(add).toHaveCount(3);
  await add.first().click({ force: true });
  await expect(sheet(page)).toBeHidden();
  await shown(page, 'Historique (3)');
  const added = slip(business, 'S01').documents.filter(({ id }) => id.startsWith('FAC_BL'));
  expect(added.map(({ id }) => id)).toEqual(['FAC_BL1']);
});

test('a payment is removed with its rounding; a credit note is not where the stock forbids it', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: '/bordereaux/S22' });
  await tap(page, /^Paiement reçu/);
  const remove = button(page, 'Supprimer ce paiement');
  await tap(page, /^Motif du retrait/);
  await page.getByRole('option', { name: 'Montant erroné' }).click();
  await page.getByRole('textbox').fill('no');
  await expect(remove).toBeDisabled();
  await page.getByRole('textbox').fill('non versé');
  business.levers.refuseNext({
    path: 'settlement-remove-payment',
    error: 'La caisse a été clôturée depuis : retrait impossible.',
  });
  await remove.click();
  await expect(page.getByRole('alertdialog')).toContainText('(40 Ar) sera retiré avec lui. Si la caisse');
  await tap(page, 'Supprimer');
  await expect(page.getByRole('alert')).toContainText('La caisse a été clôturée depuis');
  await remove.click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Supprimer' }).click();
  await expect(page.getByRole('alertdialog')).toContainText('Paiement de 100 000 Ar supprimé.');
  await tap(page, 'OK');
  await expect(sheet(page)).toBeHidden();
  await shown(page, '115 040 Ar');
  expect(slip(business, 'S22').documents).toHaveLength(1);
  expect(slip(business, 'S22').removedDocuments).toMatchObject([{ reason: expect.stringContaining('non versé') }, {}]);

  await page.goto(`${new URL(page.url()).origin}/#/bordereaux/S03`);
  await tap(page, /^Avoir/);
  business.levers.delayNext({ path: '/bottles/', ms: 500 });
  await tap(page, 'Supprimer cet avoir');
  await expect(button(page, 'Supprimer cet avoir')).toBeDisabled();
  await expect(page.getByRole('alertdialog')).toContainText('Stock insuffisant pour la bouteille Bouteille 33 cl.');
});

test('a removal whose answer is lost shows on the slip', async ({ openPhone, practice: { business } }) => {
  const page = await openPhone({ username: 'admin', path: '/bordereaux/S06' });
  await choose(page, 'Retour emballage');
  await sheet(page).getByRole('textbox', { name: 'Quantité' }).first().fill('1');
  await tap(page, 'Enregistrer le retour');
  await shown(page, 'Historique (2)');
  await tap(page, /^Avoir/);
  business.levers.loseNextAnswer({ path: 'settlement-remove-credit-note' });
  await tap(page, 'Supprimer cet avoir');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Supprimer' }).click();
  await expect(sheet(page)).toBeHidden();
  await shown(page, 'Historique (1)');
});
