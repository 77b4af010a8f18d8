import { beforeEach, describe, expect, test } from 'vitest';
import { contradictions } from '../../../tests/support/books';
import { JANUARY, startPayer } from '../../../tests/support/payer';
import { MSG_ETAT_SERVEUR_ILLISIBLE } from '../../journal/record';
import { MSG_STEP_UNVERIFIABLE } from '../../journal/recordSteps';

let payer: Awaited<ReturnType<typeof startPayer>>;
beforeEach(async () => {
  payer = await startPayer();
});

const HOUR = 3_600_000;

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
    expect(payer.takenBy(payment!.id)).toEqual(ALL_DUE);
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
    payer.loseNext(path, after);
    await expect(pay('E1', {}, shown)).rejects.toThrow();
    business.levers.host = 'online';
    await phone.advance(16 * HOUR);
    await restart();
    expect(await pay('E1')).toBe(true);
    expect(payslips()).toHaveLength(1);
    expect(payer.takenBy(payslips()[0]!.id)).toEqual(ALL_DUE);
    expect(contradictions(business)).toEqual([]);
  });

  test('that another station has made meanwhile is not made again, nor one that was given up in doubt', async () => {
    const { business, app, pay, payslips } = payer;
    const shown = await payer.read('E1');
    business.areas.payroll.payAtOffice('E1', JANUARY);
    await expect(pay('E1', {}, shown)).rejects.toThrow('Une fiche de paie existe déjà pour 2027-01.');
    expect(payslips()).toHaveLength(1);

    const other = await payer.read('E10');
    payer.loseNext('/salary_payments', true);
    await expect(pay('E10', {}, other)).rejects.toThrow();
    business.levers.host = 'online';
    business.areas.payroll.payAtOffice('E10', JANUARY);
    // "Reprendre", then "nouvelle saisie" and "Payer", on a page that still knows of no payslip.
    await expect(pay('E10', {}, other)).rejects.toThrow('Une fiche de paie existe déjà pour 2027-01.');
    app().oublierEcriture('paie', 'E10');
    await expect(pay('E10', {}, other)).rejects.toThrow('Une fiche de paie existe déjà pour 2027-01.');
    expect(payer.balance()).toBe(1_647_097);
  });

  test('leaves nothing while another phone pays the month', async () => {
    payer.business.areas.locks.take('employeeSalaryPayment', 'E1');
    await expect(payer.pay('E1')).rejects.toThrow("l'autre poste");
    expect(payer.payslips()).toEqual([]);
  });

  test('leaves nothing when the page cannot be read again', async () => {
    const shown = await payer.read('E1');
    payer.business.levers.refuseNext({ path: '/bonuses/query', status: 500 });
    await expect(payer.pay('E1', {}, shown)).rejects.toThrow(MSG_ETAT_SERVEUR_ILLISIBLE);
    expect(payer.payslips()).toEqual([]);

    payer.loseNext('/salary_payments', true);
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

  test('that never arrived is not finished with an advance that has been given back since', async () => {
    const { business, phone, pay, payslips } = payer;
    const shown = await payer.read('E1');
    payer.loseNext('/salary_payments', false);
    business.levers.refuseNext({ path: '/salary_payments/PAY', status: 503, times: 3 });
    await expect(pay('E1', {}, shown)).rejects.toThrow();
    business.levers.forget();
    business.areas.payroll.cancelAdvance('ADV20270114081500123456');
    await phone.advance(HOUR);
    await expect(pay('E1')).rejects.toThrow('Le net à payer a changé : rien n’a été enregistré.');
    expect(payslips()).toEqual([]);
    expect(await pay('E1')).toBe(true);
    expect(payslips()).toMatchObject([{ advanceDeduction: 65_000 }]);
    expect(contradictions(business)).toEqual([]);
  });

  test('that is recorded without its payment is left to the office when an advance has been given back since', async () => {
    const { business, pay, payslips } = payer;
    const { cancelAdvance, deletePayslip } = business.areas.payroll;
    business.levers.refuseNext({ path: 'treasury-movement', error: 'La caisse est fermée.' });
    await expect(pay('E1')).rejects.toThrow('La caisse est fermée.');
    cancelAdvance('ADV20270114081500123456');
    await expect(pay('E1')).rejects.toThrow('Faites-la supprimer au bureau');
    expect(payer.balance()).toBe(1_647_097);
    deletePayslip(payslips()[0]!.id);
    await expect(pay('E1')).rejects.toThrow('Elle n’existe plus');
    expect(await pay('E1')).toBe(true);
    expect(payslips()).toMatchObject([{ advanceDeduction: 65_000 }]);
    expect(contradictions(business)).toEqual([]);
  });

  test('of somebody with benefits is left to the office', async () => {
    await expect(payer.pay('E7')).rejects.toThrow('payez ce salaire au bureau');
    await expect(payer.pay('E7')).rejects.toThrow('payez ce salaire au bureau');
    expect(payer.payslips('E7')).toEqual([]);
  });
});
