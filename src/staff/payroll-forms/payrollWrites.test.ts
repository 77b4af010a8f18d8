import { beforeEach, describe, expect, test } from 'vitest';
import { contradictions } from '../../../tests/support/books';
import { startCollector } from '../../../tests/support/collector';
import { WAITING_PRESS } from '../../../tests/support/press';
import { MSG_ETAT_SERVEUR_ILLISIBLE } from '../../journal/record';
import { MSG_STEP_UNVERIFIABLE } from '../../journal/recordSteps';
import type { Treasury } from '../../treasury/treasuryRecord';
import type { EmployeePay } from '../payroll/payrollReads';
import type { SalaryAdvance, SalaryPayment } from '../payroll/payrollRecords';
import type { AdvanceChange, AdvanceEntry, AdvanceForm } from './advanceWrite';
import type { BonusAbsenceForm } from './bonusAbsenceWrite';
import type { PayslipForm } from './payslipFigures';
import type { PayslipEntry } from './payslipWrite';

let payer: Awaited<ReturnType<typeof startPayer>>;
beforeEach(async () => {
  payer = await startPayer();
});

const JANUARY = '2027-01';
const HOUR = 3_600_000;

/** The manager's phone, and what its sheets do without their fields. The salaries' account is T12. */
async function startPayer(username = 'chef') {
  const user = await startCollector(
    async () => ({
      ...(await import('./advanceCash')),
      ...(await import('./advanceWrite')),
      ...(await import('./payslipWrite')),
      ...(await import('./bonusAbsenceWrite')),
      ...(await import('../payroll/payrollReads')),
      ...(await import('../payroll/payrollRemovals')),
      ...(await import('../../journal/marker')),
      ...(await import('../../journal/recordSteps')),
    }),
    username,
  );
  const { app, business, answerTo } = user;
  const treasuries = () => business.collection<Treasury & { id: string }>('treasuries').rows();
  /** The sheet opens, and offers what waits to be finished. */
  const open = <Entry>(type: string, id: string) => {
    app().holdEcriture({ type, id });
    const begun = app().repriseEnAttente(type, id)?.extra?.requetes;
    return Array.isArray(begun) ? undefined : (begun as Entry | undefined);
  };
  const read = (id: string) => answerTo(app().readEmployeePay(id));
  const payslip: PayslipForm = {
    ...{ period: JANUARY, date: '2027-01-04', method: 'cash', reference: '', notes: '', treasuryId: 'T12' },
  };
  const advance: AdvanceForm = {
    date: '2027-01-04',
    amount: 50_000,
    reason: '',
    status: 'approved',
    treasuryId: 'T12',
  };
  return {
    ...user,
    read,
    /** `shown`: what the page has read before. */
    async pay(id: string, typed: Partial<PayslipForm> = {}, shown?: EmployeePay) {
      const pay = shown ?? (await read(id));
      const begun = open<PayslipEntry>('paie', id);
      const refresh = () =>
        app()
          .readEmployeePay(id)
          .catch(() => null);
      const press = { form: { ...payslip, ...typed }, pay, treasuries: treasuries(), refresh, begun };
      return answerTo(app().paySalary(press, WAITING_PRESS));
    },
    async advance(id: string, typed: Partial<AdvanceForm> = {}) {
      const { employee } = await read(id);
      const begun = open<AdvanceEntry>('avance', id);
      const press = { form: { ...advance, ...typed }, employee, treasuries: treasuries(), begun };
      return answerTo(app().giveAdvance(press, WAITING_PRESS));
    },
    async change(shown: SalaryAdvance, typed: Partial<AdvanceForm>) {
      const { employee } = await read(shown.employeeId);
      const begun = open<AdvanceChange>('avance-modif', shown.id);
      const form = { ...advance, amount: shown.amount!, ...typed };
      return answerTo(
        app().changeAdvance({ form, employee, treasuries: treasuries(), begun, advance: shown }, WAITING_PRESS),
      );
    },
    /** `openedAt`: when its sheet was opened, in ms. */
    async bonus(amount: number, openedAt = 0) {
      const { employee } = await read('E1');
      open('prime', 'E1');
      const form: BonusAbsenceForm = {
        type: 'food',
        amount,
        startDate: '2027-01-04',
        endDate: '',
        isPaid: false,
        text: ' ',
      };
      return answerTo(app().recordBonusAbsence('bonus', form, employee, openedAt));
    },
    payslips: (employeeId = 'E1', period = JANUARY) =>
      business.collection<SalaryPayment>('salary_payments').query({ where: { employeeId, period } }),
    advances: (employeeId: string) =>
      business.collection<SalaryAdvance>('salary_advances').query({ where: { employeeId } }),
    balance: (id = 'T12') => treasuries().find((treasury) => treasury.id === id)!.balance,
  };
}

/** Which records a payslip has taken. */
const takenBy = (id: string) =>
  ['salary_advances', 'absences', 'employee_deductions'].map((collection) =>
    payer.business
      .collection(collection)
      .query({ where: { deductedFromPaymentId: id } })
      .map((record) => record.id),
  );

const ALL_DUE = [['ADV20270114081500123456', 'ADV-101', 'ADV-103'], ['AB-101'], ['DED-101', 'DED-102']];

describe('a payslip', () => {
  test('is paid, and takes what it has deducted', async () => {
    const before = payer.balance();
    expect(await payer.pay('E1', { notes: ' ' })).toBe(true);
    const [payment] = payer.payslips();
    // 450 000 + 37 500 − 80 000 − 14 516 − 19 000
    expect(payment).toMatchObject({
      bonusTotal: 37_500,
      netAmount: 373_984,
      notes: null,
      createdByName: 'Toky Masoandrobe',
    });
    expect(payment!.id).toMatch(/^PAY[0-9a-f]{20}$/);
    expect(payer.balance()).toBe(before - 373_984);
    expect(takenBy(payment!.id)).toEqual(ALL_DUE);
    expect(contradictions(payer.business)).toEqual([]);
  });

  test.each([
    ['the record', '/salary_payments', true],
    ['the payment', 'treasury-movement', true],
    ['an advance', '/salary_advances/ADV-101', true],
    ['the record, which never arrives', '/salary_payments', false],
    ['the payment, which never arrives', 'treasury-movement', false],
  ])('is finished the next morning when the answer is lost for %s', async (_, path, after) => {
    const { business, phone, restart, pay, payslips } = payer;
    const shown = await payer.read('E1');
    loseNext(path, after);
    await expect(pay('E1', {}, shown)).rejects.toThrow();
    business.levers.host = 'online';
    await phone.advance(16 * HOUR);
    await restart();
    expect(await pay('E1')).toBe(true);
    expect(payslips()).toHaveLength(1);
    expect(takenBy(payslips()[0]!.id)).toEqual(ALL_DUE);
    expect(contradictions(business)).toEqual([]);
  });

  test('that another station has made meanwhile is not made again, nor one that was given up in doubt', async () => {
    const { business, app, pay, payslips } = payer;
    const shown = await payer.read('E1');
    business.areas.payroll.payAtOffice('E1', JANUARY);
    await expect(pay('E1', {}, shown)).rejects.toThrow('Une fiche de paie existe déjà pour 2027-01.');
    expect(payslips()).toHaveLength(1);

    const other = await payer.read('E10');
    loseNext('/salary_payments', true);
    await expect(pay('E10', {}, other)).rejects.toThrow();
    business.levers.host = 'online';
    business.areas.payroll.payAtOffice('E10', JANUARY);
    // "Reprendre", then "nouvelle saisie" and "Payer", on a page that still knows of no payslip.
    await expect(pay('E10', {}, other)).rejects.toThrow('Une fiche de paie existe déjà pour 2027-01.');
    app().oublierEcriture('paie', 'E10');
    await expect(pay('E10', {}, other)).rejects.toThrow('Une fiche de paie existe déjà pour 2027-01.');
    expect(payer.balance()).toBe(1_647_097);
  });

  test('leaves nothing when the page cannot be read again', async () => {
    const shown = await payer.read('E1');
    payer.business.levers.refuseNext({ path: '/bonuses/query', status: 500 });
    await expect(payer.pay('E1', {}, shown)).rejects.toThrow(MSG_ETAT_SERVEUR_ILLISIBLE);
    expect(payer.payslips()).toEqual([]);

    loseNext('/salary_payments', true);
    await expect(payer.pay('E1', {}, shown)).rejects.toThrow();
    // One was sent before.
    await expect(payer.pay('E1', {}, shown)).rejects.toThrow(MSG_STEP_UNVERIFIABLE);
  });

  test('does not deduct an advance that was cancelled since the page was read', async () => {
    const shown = await payer.read('E1');
    payer.business.areas.payroll.cancelAdvance('ADV20270114081500123456');
    await expect(payer.pay('E1', {}, shown)).rejects.toThrow('Le net à payer a changé : rien n’a été enregistré.');
    await expect(payer.pay('E1', { advanceDeduction: 80_000 }, shown)).rejects.toThrow('(65\u202f000\u00a0Ar)');
    expect(payer.payslips()).toEqual([]);
  });

  test('that the office has deleted half-way is not paid', async () => {
    const { business, pay, payslips } = payer;
    business.levers.refuseNext({ path: 'treasury-movement', error: 'La caisse est fermée.' });
    await expect(pay('E1')).rejects.toThrow('La caisse est fermée. — 1 étape sur 8 enregistrée');
    business.areas.payroll.deletePayslip(payslips()[0]!.id);
    await expect(pay('E1')).rejects.toThrow('Elle n’existe plus');
    expect(payer.balance()).toBe(1_647_097);
    // The next press begins anew.
    expect(await pay('E1')).toBe(true);
    expect(contradictions(business)).toEqual([]);
  });

  test('of the office gives back what it had taken when it is cancelled', async () => {
    const pay = await payer.read('E1');
    const record = pay.lists.payments.find(({ id }) => id === 'FP-0007')!;
    expect(takenBy(record.id)).toEqual([['ADV-106'], ['AB-105'], ['DED-105']]);
    const cancel = async () =>
      payer.answerTo(
        payer
          .app()
          .recordRemoval({ kind: 'payment', record })
          .run(await payer.read('E1')),
      );
    payer.business.levers.refuseNext({ method: 'PATCH', path: '/absences/AB-105', error: 'Base occupée' });
    await expect(cancel()).rejects.toThrow('Base occupée');
    // It is still there, to be cancelled to the end.
    expect((await payer.read('E1')).lists.payments).toHaveLength(2);
    await cancel();
    expect(takenBy(record.id)).toEqual([[], [], []]);
    expect(payer.advances('E1')).toContainEqual(expect.objectContaining({ id: 'ADV-106', status: 'approved' }));
    expect((await payer.read('E1')).lists.payments).toHaveLength(1);
  });

  test('of somebody with benefits is left to the office', async () => {
    await expect(payer.pay('E7')).rejects.toThrow('payez ce salaire au bureau');
    await expect(payer.pay('E7')).rejects.toThrow('payez ce salaire au bureau');
    expect(payer.payslips('E7')).toEqual([]);
  });
});

describe('an advance', () => {
  test.each([
    ['the record', '/salary_advances'],
    ['the cash', 'treasury-movement'],
  ])('is paid out once when the answer is lost for %s', async (_, path) => {
    const { business, advance, restart } = payer;
    loseNext(path, true, '/treasuries/T12');
    await expect(advance('E10')).rejects.toThrow();
    business.levers.host = 'online';
    await restart();
    expect(await advance('E10', { amount: 7 })).toBe(true);
    expect(payer.advances('E10')).toMatchObject([{ amount: 50_000, status: 'approved', treasuryId: 'T12' }]);
    expect(contradictions(business)).toEqual([]);
  });

  test('whose cash was refused brings none back when it is cancelled, nor is it paid out afterwards', async () => {
    const { business, advance, change, advances, balance } = payer;
    business.levers.refuseNext({ path: 'treasury-movement', error: 'La caisse est fermée.' });
    await expect(advance('E10')).rejects.toThrow('La caisse est fermée.');
    const [refused] = advances('E10');
    expect(await change(refused!, { status: 'cancelled' })).toBe(true);
    expect(balance()).toBe(1_647_097);
    await expect(advance('E10')).rejects.toThrow('Cette avance a changé depuis : rien n’a été envoyé.');
    expect(contradictions(business)).toEqual([]);
    expect(await advance('E10')).toBe(true);
    expect(balance()).toBe(1_597_097);
  });

  test('that was paid out comes back once, whatever is typed, also when the answer is lost', async () => {
    const { business, advance, change, advances, balance } = payer;
    await advance('E10');
    const [given] = advances('E10');
    loseNext('treasury-movement', true, `/salary_advances/${given!.id}`);
    await expect(change(given!, { status: 'cancelled', amount: 99 })).rejects.toThrow();
    business.levers.host = 'online';
    expect(await change(given!, { status: 'cancelled' })).toBe(true);
    expect(balance()).toBe(1_647_097);
    expect(contradictions(business)).toEqual([]);
  });

  test('is read again before it changes: what a payslip has deducted stays', async () => {
    const { change, advances, business } = payer;
    const shown = advances('E1').find(({ id }) => id === 'ADV20270114081500123456')!;
    const pending = advances('E1').find(({ id }) => id === 'ADV-103')!;
    business.areas.payroll.payAtOffice('E1', JANUARY);
    for (const advance of [shown, pending])
      await expect(change(advance, { status: 'cancelled' })).rejects.toThrow("déjà déduite d'un paiement de salaire");
    expect(contradictions(business)).toEqual([]);
    business.collection('salary_advances').update('ADV-103', { deletedAt: '2027-01-04' });
    await expect(change(pending, {})).rejects.toThrow('Elle n’existe plus');
  });

  test('whose cancellation had to wait brings the money back that has left meanwhile', async () => {
    const { business, advance, change, advances, balance } = payer;
    business.levers.refuseNext({ path: 'treasury-movement', error: 'La caisse est fermée.' });
    await expect(advance('E10')).rejects.toThrow('La caisse est fermée.');
    const [given] = advances('E10');
    business.levers.loseNextAnswer({ method: 'PATCH', path: '/salary_advances', after: false });
    await expect(change(given!, { status: 'cancelled' })).rejects.toThrow();
    // "Reprendre", for both.
    expect(await advance('E10')).toBe(true);
    expect(balance()).toBe(1_597_097);
    expect(await change(given!, {})).toBe(true);
    expect(balance()).toBe(1_647_097);
    expect(contradictions(business)).toEqual([]);
  });

  test('is not paid out by what was begun before it was cancelled, or changed', async () => {
    const { business, advance, change, advances, balance } = payer;
    business.levers.refuseNext({ path: 'treasury-movement', error: 'La caisse est fermée.' });
    await expect(advance('E10')).rejects.toThrow('La caisse est fermée.');
    const [given] = advances('E10');
    await change(given!, { status: 'cancelled' });
    const [cancelled] = advances('E10');
    business.levers.refuseNext({ method: 'PATCH', path: '/salary_advances', error: 'Base occupée' });
    await expect(change(cancelled!, { amount: 60_000 })).rejects.toThrow('Base occupée');
    await expect(advance('E10')).rejects.toThrow('Cette avance a changé depuis');
    business.areas.payroll.cancelAdvance(given!.id);
    await expect(change(cancelled!, {})).rejects.toThrow('Cette avance a changé depuis');
    expect(balance()).toBe(1_647_097);
    expect(contradictions(business)).toEqual([]);
  });

  test('stays while a payslip that has deducted it waits to be finished', async () => {
    const { business, advance, change, advances, pay } = payer;
    await advance('E10');
    business.levers.refuseNext({ path: 'treasury-movement', error: 'La caisse est fermée.' });
    await expect(pay('E10')).rejects.toThrow('La caisse est fermée.');
    await expect(change(advances('E10')[0]!, { status: 'cancelled' })).rejects.toThrow("déjà déduite d'un paiement");
    expect(await pay('E10')).toBe(true);
    expect(contradictions(business)).toEqual([]);
  });

  test('that waited is paid out when it is approved', async () => {
    const pending = payer.advances('E1').find(({ id }) => id === 'ADV-103')!;
    expect(await payer.change(pending, { status: 'approved' })).toBe(true);
    expect(payer.balance()).toBe(1_622_097);
    expect(contradictions(payer.business)).toEqual([]);
  });

  test.each([
    ['the cash is refused, brings none back', { path: 'treasury-movement' }, 'pending'],
    [
      'the cash has left, brings it back, and is not deleted before',
      { method: 'PATCH', path: '/salary_advances' },
      'approved',
    ],
  ])('of the office whose approval is given up when %s', async (_, request, seen) => {
    const { app, answerTo, business, change, advances, balance } = payer;
    const stored = () => advances('E1').find(({ id }) => id === 'ADV-103')!;
    business.levers.refuseNext({ ...request, error: 'Refusé' });
    await expect(change(stored(), { status: 'approved' })).rejects.toThrow('Refusé');
    app().oublierEcriture('avance-modif', 'ADV-103');
    expect(await answerTo(app().readAsPaid('ADV-103'))).toMatchObject({ status: seen });
    const removal = app().recordRemoval({ kind: 'advance', record: stored() });
    expect((await answerTo(removal.lateRefusal!())) !== undefined).toBe(seen === 'approved');
    await change(stored(), { status: 'cancelled' });
    expect(balance()).toBe(1_647_097);
    expect(contradictions(business)).toEqual([]);
  });
});

test('an absence that a payslip has deducted since the page was read stays as it is', async () => {
  const { app, answerTo, business, pay } = payer;
  const absence = () => business.collection('absences').get('AB-101');
  app().holdEcriture({ type: 'absence-modif', id: 'AB-101' });
  const day = { startDate: '2027-01-02', endDate: '2027-01-20' };
  const form: BonusAbsenceForm = { ...day, type: 'sick', amount: '', isPaid: true, text: '' };
  const change = () => answerTo(app().changeBonusAbsence('absence', form, 'AB-101', WAITING_PRESS));
  // Also while the payslip waits to be finished.
  business.levers.refuseNext({ path: 'treasury-movement', error: 'La caisse est fermée.' });
  await expect(pay('E1')).rejects.toThrow('La caisse est fermée.');
  await expect(change()).rejects.toThrow('déjà liée à un paiement');
  await pay('E1');
  await expect(change()).rejects.toThrow('déjà liée à un paiement');
  expect(absence()).toMatchObject({ isPaid: false });
});

test('what an earlier version of the application has begun is left to its user', async () => {
  const { app, advance, business } = payer;
  app().majEcriture('avance', 'E10', {
    requests: { avance: { state: 'recorded' }, mouvement: { state: 'planned' } },
    extra: { titre: 'avance de 5 Ar', requetes: [{ nom: 'avance', method: 'POST', path: '/salary_advances' }] },
  });
  const { id } = app().lireEcriture('avance', 'E10')!;
  business.collection('salary_advances').insert({ id: `ADV${id}`, employeeId: 'E10', status: 'approved' });
  await expect(advance('E10')).rejects.toThrow('Certaines étapes ont peut-être été faites');
  expect(await advance('E10')).toBe(true);
});

test('a bonus whose answer was lost stays as it was first typed', async () => {
  const { business, bonus } = payer;
  const bonuses = () => business.collection('bonuses').query({ where: { type: 'food' } });
  loseNext('/bonuses', true, '/bonuses/query');
  await expect(bonus(5_000)).rejects.toThrow();
  business.levers.host = 'online';
  expect(await bonus(6_000)).toBe(false);
  expect(bonuses()).toMatchObject([{ amount: 5_000, period: JANUARY }]);
  expect(bonuses()[0]).not.toHaveProperty('description');
  expect(await bonus(6_000)).toBe(true);
  expect(bonuses()).toHaveLength(2);
});

test.each([
  ['the same sheet', 0, true],
  ['a sheet that was opened later: it may be a second one', HOUR, false],
])('an equal bonus after a lost answer is taken for the first in %s', async (_, later, isTaken) => {
  const { business, bonus, phone } = payer;
  const openedAt = phone.now();
  loseNext('/bonuses', true, '/bonuses/query');
  await expect(bonus(5_000, openedAt)).rejects.toThrow();
  business.levers.host = 'online';
  await phone.advance(later);
  expect(await bonus(5_000, openedAt + later)).toBe(isTaken);
  expect(business.collection('bonuses').query({ where: { type: 'food' } })).toHaveLength(1);
});

/**
 * Loses the answer of the next such write, and whoever could say what became of it; `after` false: the write itself. It counts
 * from the answer to `read`, the last thing that the phone reads before.
 */
function loseNext(path: string, after: boolean, read = '/salary_payments/query') {
  const { levers } = payer.business;
  const hide = () => {
    levers.host = 'gone';
    return {};
  };
  const begin = () => {
    levers.loseNextAnswer({ path, after });
    levers.changeNextAnswer(hide, { path });
    return {};
  };
  levers.changeNextAnswer(begin, { path: read });
}
