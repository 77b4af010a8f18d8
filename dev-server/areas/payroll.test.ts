/*
 * These tests check who may record pay and what becomes of the money. The first works through
 * phone requests of three users with different rights; the second calls the office's own functions
 * directly. Both end their money checks with contradictions, which must find nothing wrong in the
 * books.
 */
import { expect, test } from 'vitest';
import { contradictions } from '../../tests/support/books';
import { businessOf, signIn } from '../../tests/support/business';
import { createPhone } from '../../tests/support/phone';

test('a phone records what its user has the button for, and the cash that goes with it', async () => {
  const business = businessOf(createPhone());
  // Set before the sign-in below, so that this user starts with the right to advances and no other
  // module.
  business.collection('users').update('U-lecteur', { modules: ['employees:advance'] });
  const [giver, shop, office] = await Promise.all(['lecteur', 'pdv', 'admin'].map((name) => signIn(business, name)));
  const status = async (ask: typeof giver, method: string, path: string, body: object) =>
    (await ask!(method, path, body)).status;

  const advance = { id: 'ADV1', employeeId: 'E1', amount: 5_000, status: 'approved', treasuryId: 'T2' };
  const cash = { treasuryId: 'T2', type: 'out', amount: 5_000, description: 'Avance employé: Solofo' };
  expect(await status(giver, 'POST', '/salary_advances', advance)).toBe(200);
  expect(await status(giver, 'POST', '/_operations/treasury-movement', { ...cash, documentId: 'ADV1' })).toBe(200);
  // None of these is open to a giver of advances: PAY1 belongs to a payslip and asks for the
  // payment right, while PAY_1 and a missing document fall outside payroll altogether.
  for (const documentId of [undefined, 'PAY1', 'PAY_1'])
    expect(await status(giver, 'POST', '/_operations/treasury-movement', { ...cash, documentId })).toBe(403);
  expect(contradictions(business)).toEqual([]);

  expect(await status(shop, 'PATCH', '/employees/E1', { phone: '' })).toBe(200);
  // The same route asks for the right to delete as soon as deletedAt is set.
  expect(await status(shop, 'PATCH', '/employees/E1', { deletedAt: '2027-01-04' })).toBe(403);
  expect(await status(shop, 'PATCH', '/absences/AB-101', { isPaid: true })).toBe(200);
  // Tying an absence to a payslip takes the right to pay salaries, not the one to absences that
  // sufficed just before.
  expect(await status(shop, 'PATCH', '/absences/AB-101', { deductedFromPaymentId: 'PAY1' })).toBe(403);

  // E7 has benefits that only the office knows, so a payslip from a phone is refused for him, and
  // its row must be gone afterwards.
  const refused = await office!('POST', '/salary_payments', { id: 'PAY1', employeeId: 'E7', netAmount: 380_000 });
  expect(refused).toMatchObject({ status: 409, body: { code: 'AVANTAGES_PAIE_DIFFERENTE' } });
  expect(business.collection('salary_payments').get('PAY1')).toBeUndefined();
});

test('what the office undoes brings its money back, once', () => {
  const business = businessOf(createPhone());
  const { cancelAdvance, deletePayslip } = business.areas.payroll;
  // The second round must change no balance: by then the money paid out and the money returned
  // cancel out.
  for (let times = 0; times < 2; times++) {
    cancelAdvance('ADV20270114081500123456');
    deletePayslip('PAY3f2a9c41d07b8e65a1c2');
  }
  const balances = business.records('treasuries').map(({ id, balance }) => [id, balance]);
  expect(balances).toContainEqual(['T1', 123_000]);
  expect(balances).toContainEqual(['T12', 2_000_000]);
  // Deleting the payslip also frees the absence that it had deducted, so a later payslip can take
  // it.
  expect(business.collection('absences').get('AB-104')).toMatchObject({ deductedFromPaymentId: null });
  expect(contradictions(business)).toEqual([]);
});
