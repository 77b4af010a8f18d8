import { beforeEach, expect, test } from 'vitest';
import { JANUARY, startPayer } from '../../../tests/support/payer';
import { WAITING_PRESS } from '../../../tests/support/press';
import type { BonusAbsenceForm } from './bonusAbsenceWrite';

let payer: Awaited<ReturnType<typeof startPayer>>;
beforeEach(async () => {
  payer = await startPayer();
});

const HOUR = 3_600_000;

test('a bonus whose answer was lost stays as it was first typed', async () => {
  const { business, bonus } = payer;
  const bonuses = () => business.collection('bonuses').query({ where: { type: 'food' } });
  payer.loseNext('/bonuses', true, '/bonuses/query');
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
  payer.loseNext('/bonuses', true, '/bonuses/query');
  await expect(bonus(5_000, openedAt)).rejects.toThrow();
  business.levers.host = 'online';
  await phone.advance(later);
  expect(await bonus(5_000, openedAt + later)).toBe(isTaken);
  expect(business.collection('bonuses').query({ where: { type: 'food' } })).toHaveLength(1);
});

test('an absence that a payslip has deducted since the page was read stays as it is', async () => {
  const { app, answerTo, business, pay } = payer;
  const absence = () => business.collection('absences').get('AB-101');
  const day = { startDate: '2027-01-02', endDate: '2027-01-20' };
  const form: BonusAbsenceForm = { ...day, type: 'sick', amount: '', isPaid: true, text: '' };
  const change = () => answerTo(app().changeBonusAbsence(WAITING_PRESS, 'absence', form, 'AB-101'));
  // Also while the payslip waits to be finished.
  business.levers.refuseNext({ path: 'treasury-movement', error: 'La caisse est fermée.' });
  await expect(pay('E1')).rejects.toThrow('La caisse est fermée.');
  await expect(change()).rejects.toThrow('déjà liée à un paiement');
  await pay('E1');
  await expect(change()).rejects.toThrow('déjà liée à un paiement');
  expect(absence()).toMatchObject({ isPaid: false });
});
