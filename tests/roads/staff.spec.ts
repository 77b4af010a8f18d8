import { expect, type Page } from '@playwright/test';
import type { Treasury } from '../../dev-server/areas/cashBook';
import type { Business } from '../../dev-server/core';
import type { SalaryAdvance, SalaryPayment } from '../../src/staff/payroll/payrollRecords';
import { contradictions } from '../support/books';
import { test } from './practice';

/** The sheet or the question on top. */
const sheet = (page: Page) => page.locator('[role=dialog], [role=alertdialog]').last();
const tap = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click();
const press = (page: Page, name: string | RegExp) => sheet(page).getByRole('button', { name }).click();
const closed = (page: Page) => expect(page.getByRole('dialog')).toHaveCount(0);
const section = (page: Page, name: string) => page.getByRole('region', { name });
const act = async (page: Page, name: string, row: string, action: string) => {
  await section(page, name).getByRole('listitem').filter({ hasText: row }).getByRole('button').click();
  await press(page, action);
};
const takeFrom = async (page: Page, treasury: string) => {
  await press(page, /^Caisse source/);
  await page.getByRole('option', { name: treasury }).click();
};

const balance = (business: Business, id = 'T12') => business.collection<Treasury>('treasuries').get(id)!.balance;
const records = <T>(business: Business, collection: string, employeeId: string) =>
  business.collection(collection).query({ where: { employeeId } }) as unknown as T[];

test.afterEach(({ practice: { business } }) => expect(contradictions(business)).toEqual([]));

test('a month from an advance to the printed payslip', async ({ openPhone, practice: { business, prints } }) => {
  const page = await openPhone({ username: 'chef', path: '/employes' });
  await tap(page, 'Rechercher');
  await page.getByRole('textbox').fill('solofo');
  await expect(page.getByRole('article')).toHaveCount(1);
  await tap(page, /^Solofo Rakotondrabe/);

  await tap(page, 'Avance');
  await sheet(page).getByRole('textbox', { name: 'Montant' }).fill('50000');
  await takeFrom(page, 'Compte salaires');
  await press(page, 'Enregistrer');
  await closed(page);
  await expect(section(page, 'Avances').getByRole('listitem').first()).toContainText('50 000 Ar');
  await tap(page, 'Prime');
  await sheet(page).getByRole('textbox', { name: 'Montant' }).fill('5000');
  await press(page, 'Enregistrer');
  await closed(page);

  await tap(page, 'Payer');
  await expect(sheet(page).getByRole('textbox', { name: 'Avances déduites (4)' })).toHaveValue('130 000');
  await expect(sheet(page)).toContainText('non retenue une 2e fois.');
  await sheet(page)
    .getByRole('textbox', { name: /^Primes/ })
    .fill('40000');
  await takeFrom(page, 'Compte salaires');
  await press(page, 'Payer');
  await closed(page);
  const [payment] = records<SalaryPayment>(business, 'salary_payments', 'E1').slice(-1);
  expect(payment).toMatchObject({ bonusTotal: 40_000, advanceDeduction: 130_000, breakageDeduction: 19_000 });

  const month = payment!.period!;
  await act(page, 'Paiements salaire', month, 'Imprimer le bulletin');
  await expect.poll(() => prints.length).toBe(1);
  expect(prints[0]).toMatchObject({ title: 'Bulletin de paie', paper: 'A5' });
  expect(prints[0]!.html).toContain('Avances déduites (4)');
  await tap(page, 'Payer');
  await press(page, 'Payer');
  await expect(sheet(page)).toContainText(`Une fiche de paie existe déjà pour ${month}.`);
});

test('an advance that the cash box refuses is finished later; cancelled, its money comes back once', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'chef', path: '/employes/E10' });
  const before = balance(business);
  const advance = () => records<SalaryAdvance>(business, 'salary_advances', 'E10')[0]!;
  business.levers.refuseNext({ path: 'treasury-movement', error: 'La caisse est fermée.' });
  await tap(page, 'Avance');
  await sheet(page).getByRole('textbox', { name: 'Montant' }).fill('50000');
  await takeFrom(page, 'Compte salaires');
  await press(page, 'Enregistrer');
  await expect(sheet(page)).toContainText('Saisie à reprendre : avance de 50 000 Ar');
  await press(page, 'Annuler');
  await tap(page, 'Avance');
  await press(page, 'Reprendre');
  await closed(page);
  expect(balance(business)).toBe(before - 50_000);

  await act(page, 'Avances', '50 000', 'Supprimer');
  await expect(sheet(page)).toContainText('Annulez-la pour la rembourser.');
  await press(page, 'OK');
  await act(page, 'Avances', '50 000', 'Modifier');
  await expect(sheet(page)).toContainText('déjà sortie en caisse');
  await press(page, /^Statut/);
  await page.getByRole('option', { name: 'Annulée' }).click();
  await expect(sheet(page)).toContainText('un mouvement IN y sera enregistré');
  business.levers.refuseNext({ path: 'treasury-movement', error: 'La caisse est fermée.' });
  await press(page, 'Mettre à jour');
  await expect(sheet(page)).toContainText('La caisse est fermée.');
  await press(page, 'Annuler');
  await expect(section(page, 'Avances')).toContainText('Annulée');
  await expect(page.getByRole('status')).toContainText('Saisie à reprendre : avance de 50 000 Ar');
  await tap(page, 'Reprendre');
  business.levers.loseNextAnswer({ path: 'treasury-movement' });
  await press(page, 'Reprendre');
  await closed(page);
  expect(advance()).toMatchObject({ status: 'cancelled', treasuryId: null });
  expect(balance(business)).toBe(before);
});

test('what a sheet has opened with stays: the cash box shown pays though another one comes first now, and its month past midnight', async ({
  page,
  openPhone,
  practice: { business },
}) => {
  await page.clock.install({ time: new Date('2027-01-31T23:55:00') });
  await openPhone({ username: 'chef', path: '/employes/E10' });
  const source = sheet(page).getByRole('button', { name: /^Caisse source/ });
  business.levers.refuseNext({ path: '/treasuries', status: 500 });
  await tap(page, 'Avance');
  await press(page, 'Réessayer');
  await expect(source).toContainText('Banque Fanilosoa');
  await press(page, 'Annuler');
  for (const { open, save, shown, renamed, name } of [
    { open: 'Avance', save: 'Enregistrer', shown: 'Banque Fanilosoa', renamed: 'T12', name: 'Annexe du port' },
    { open: 'Payer', save: 'Payer', shown: 'Annexe du port', renamed: 'T5', name: 'Agence de la gare' },
  ]) {
    business.collection('treasuries').update(renamed, { name });
    await tap(page, open);
    await press(page, /^Caisse source/);
    await expect(page.getByRole('option').first()).toContainText(name);
    await page.keyboard.press('Escape');
    if (open === 'Avance') await sheet(page).getByRole('textbox', { name: 'Montant' }).fill('50000');
    else await page.clock.fastForward(600_000);
    await expect(source).toContainText(shown);
    await press(page, save);
    await closed(page);
  }
  expect(records(business, 'salary_advances', 'E10')).toMatchObject([{ treasuryId: 'T5' }]);
  expect(records(business, 'salary_payments', 'E10')).toMatchObject([{ treasuryId: 'T12', period: '2027-01' }]);
});

test('a payslip whose answer is lost is finished the next morning, though the phone has ended the application', async ({
  openPhone,
  context,
  practice: { business, url },
}) => {
  const evening = await openPhone({ username: 'chef', path: '/employes/E10' });
  const before = balance(business);
  await tap(evening, 'Payer');
  await takeFrom(evening, 'Compte salaires');
  const { levers } = business;
  const loseAnswer = () => {
    levers.loseNextAnswer({ path: '/salary_payments' });
    // Nor can it be asked for.
    levers.refuseNext({ path: '/salary_payments/PAY', status: 503, times: 99 });
    return {};
  };
  // The last thing that is read before the payslip leaves.
  levers.changeNextAnswer(loseAnswer, { path: '/treasuries/T12' });
  await press(evening, 'Payer');
  await expect(sheet(evening)).toContainText('La réponse du serveur s’est perdue');
  await evening.close();
  levers.forget();
  expect(balance(business)).toBe(before);

  const morning = await context.newPage();
  await morning.clock.install({ time: Date.now() + 14 * 3_600_000 });
  await morning.goto(`${url}/#/employes/E10`);
  await expect(morning.getByRole('status')).toContainText('Saisie à reprendre : fiche de paie');
  await tap(morning, 'Reprendre');
  await expect(sheet(morning)).toContainText('Saisie à reprendre : fiche de paie');
  // Nothing there speaks of another sum or cash box than the first ones.
  await expect(sheet(morning)).not.toContainText(/Net à payer|Caisse source/);
  await press(morning, 'Reprendre');
  await closed(morning);
  await expect(morning.getByText(/Saisie à reprendre/)).toHaveCount(0);
  expect(records(business, 'salary_payments', 'E10')).toHaveLength(1);
  expect(balance(business)).toBe(before - 250_000);
});

test('a payslip that the cash box has refused, and that was given up, is cancelled and paid anew; then it is locked', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'chef', path: '/employes/E10' });
  const before = balance(business);
  const menu = () => section(page, 'Paiements salaire').getByRole('listitem').getByRole('button').click();
  business.levers.refuseNext({ path: 'treasury-movement', error: 'La caisse est fermée.' });
  await tap(page, 'Payer');
  await takeFrom(page, 'Compte salaires');
  await press(page, 'Payer');
  await press(page, /nouvelle saisie$/);
  await press(page, 'Payer');
  await expect(sheet(page)).toContainText('Une fiche de paie existe déjà pour');
  await press(page, 'Annuler');
  await menu();
  await press(page, 'Supprimer (annuler)');
  await press(page, 'Supprimer');
  await expect(section(page, 'Paiements salaire')).toContainText('Aucun paiement');
  await tap(page, 'Payer');
  await takeFrom(page, 'Compte salaires');
  await press(page, 'Payer');
  await closed(page);
  expect(balance(business)).toBe(before - 250_000);
  await menu();
  await expect(sheet(page)).toContainText('verrouillé (non modifiable)');
});

test('a month that another phone has just paid is not paid again, nor one that only the office can pay', async ({
  openPhone,
  browser,
  practice: { business },
}) => {
  const [late, early] = [
    await openPhone({ username: 'chef', path: '/employes/E10' }),
    await openPhone({ username: 'admin', path: '/employes/E10' }, await browser.newPage()),
  ];
  const holder = () => business.areas.locks.holder('employeeSalaryPayment', 'E10');
  await late.clock.install();
  await tap(early, 'Payer');
  await expect.poll(holder).toBeDefined();
  await tap(late, 'Payer');
  await expect(sheet(late)).toContainText('Document verrouillé');
  await press(early, 'Payer');
  await closed(early);
  await expect.poll(holder).toBeUndefined();
  await late.clock.fastForward(30_000);
  await press(late, 'Payer');
  await expect(sheet(late)).toContainText('Une fiche de paie existe déjà pour');
  expect(records(business, 'salary_payments', 'E10')).toHaveLength(1);

  await early.goto(early.url().replace('E10', 'E7'));
  await tap(early, 'Payer');
  await press(early, 'Payer');
  await expect(sheet(early)).toContainText('payez ce salaire au bureau');
  expect(records(business, 'salary_payments', 'E7')).toEqual([]);
});

test('an employee is hired once although the answer is lost, corrected, and deleted as long as he has no records', async ({
  openPhone,
  practice: { business },
}) => {
  const page = await openPhone({ username: 'admin', path: '/employes' });
  await tap(page, 'Nouveau');
  await press(page, 'Créer');
  await expect(sheet(page)).toContainText('Nom + prénom requis');
  await sheet(page).getByRole('textbox', { name: 'Prénom' }).fill('Voahary');
  await sheet(page).getByRole('textbox', { name: 'Nom', exact: true }).fill('Ravo');
  await sheet(page).getByRole('textbox', { name: 'Salaire de base' }).fill('0');
  await press(page, /^Fonction/);
  await page.getByRole('option', { name: 'Autre' }).click();
  await sheet(page).getByRole('textbox', { name: 'Poste personnalisé' }).fill('Grutier');
  business.levers.loseNextAnswer({ path: '/employees', method: 'POST' });
  await press(page, 'Créer');
  await expect(sheet(page)).toContainText('peut-être');
  await press(page, 'Créer');
  await closed(page);
  expect(business.collection('employees').query({ where: { firstName: 'Voahary' } })).toMatchObject([
    { lastName: 'Ravo', baseSalary: 0, position: 'other', customPosition: 'Grutier', phone: null, status: 'active' },
  ]);

  const menu = (name: string) =>
    page.getByRole('article').filter({ hasText: name }).getByRole('button', { name: 'Actions' }).click();
  await menu('Voahary');
  await press(page, 'Supprimer');
  await press(page, 'Supprimer');
  await closed(page);
  await expect(page.getByRole('article').filter({ hasText: 'Voahary' })).toHaveCount(0);
  await menu('Solofo');
  await press(page, 'Supprimer');
  await expect(sheet(page)).toContainText('2 paiement(s), 7 avance(s), 3 prime(s).');
});
