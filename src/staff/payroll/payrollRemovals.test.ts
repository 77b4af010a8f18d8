import { beforeEach, describe, expect, test } from 'vitest';
import { contradictions } from '../../../tests/support/books';
import { startPayer } from '../../../tests/support/payer';

let payer: Awaited<ReturnType<typeof startPayer>>;
beforeEach(async () => {
  payer = await startPayer();
});

describe.each(['/salary_payments/FP-0007', '/salary_advances/ADV-106', '/absences/AB-105'])(
  'a payslip of the office whose cancellation stops at %s',
  (path) => {
    const cancel = async () => {
      const { read, app, answerTo } = payer;
      const pay = await read('E1');
      const record = pay.lists.payments.find(({ id }) => id === 'FP-0007')!;
      return answerTo(app().recordRemoval({ kind: 'payment', record }).run(pay));
    };
    beforeEach(async () => {
      expect(payer.takenBy('FP-0007')).toEqual([['ADV-106'], ['AB-105'], ['DED-105']]);
      payer.business.levers.refuseNext({ method: 'PATCH', path, error: 'Base occupée' });
      await expect(cancel()).rejects.toThrow('Base occupée');
    });

    test('can be cancelled to the end, and gives back what it had taken', async () => {
      await cancel();
      expect(payer.takenBy('FP-0007')).toEqual([[], [], []]);
      expect(payer.advances('E1')).toContainEqual(expect.objectContaining({ id: 'ADV-106', status: 'approved' }));
      expect((await payer.read('E1')).lists.payments).toHaveLength(1);
    });

    test('leaves its advance to one payslip', async () => {
      await payer.pay('E1');
      expect(contradictions(payer.business)).toEqual([]);
      await cancel();
      expect(payer.takenBy('FP-0007')).toEqual([[], [], []]);
      expect(contradictions(payer.business)).toEqual([]);
    });
  },
);

test('a payslip whose money another phone may be sending is not cancelled; one that was refused its money is', async () => {
  const { business, app, answerTo, pay, payslips } = payer;
  business.levers.refuseNext({ path: 'treasury-movement', error: 'La caisse est fermée.' });
  await expect(pay('E1')).rejects.toThrow('La caisse est fermée.');
  const [record] = payslips();
  const removal = () => app().recordRemoval({ kind: 'payment', record: record! });
  const refusal = () => answerTo(removal().lateRefusal!());
  const { locks } = business.areas;
  locks.take('employeeSalaryPayment', 'E1');
  expect(await refusal()).toMatchObject({ title: 'Document verrouillé' });
  locks.release('employeeSalaryPayment', 'E1');
  expect(await refusal()).toBeUndefined();
  await answerTo(removal().run(await payer.read('E1')));
  expect(app().repriseEnAttente('paie', 'E1')).toBeNull();
});
