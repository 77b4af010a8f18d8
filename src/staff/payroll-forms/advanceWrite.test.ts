import { beforeEach, describe, expect, test } from 'vitest';
import { contradictions } from '../../../tests/support/books';
import { JANUARY, startPayer } from '../../../tests/support/payer';

let payer: Awaited<ReturnType<typeof startPayer>>;
beforeEach(async () => {
  payer = await startPayer();
});

const HOUR = 3_600_000;

describe('an advance', () => {
  test.each([
    ['the record', '/salary_advances'],
    ['the cash', 'treasury-movement'],
  ])('is paid out once when the answer is lost for %s', async (_, path) => {
    const { business, advance, restart } = payer;
    payer.loseNext(path, true, '/treasuries/T12');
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
    payer.loseNext('treasury-movement', true, `/salary_advances/${given!.id}`);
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

  test.each([
    ['is lost', {}],
    ['arrives later still', { status: 'cancelled', treasuryId: null }],
  ])('whose cancellation %s brings the money back that has left meanwhile', async (_, late) => {
    const { business, advance, change, advances, balance } = payer;
    business.levers.refuseNext({ path: 'treasury-movement', error: 'La caisse est fermée.' });
    await expect(advance('E10')).rejects.toThrow('La caisse est fermée.');
    const [given] = advances('E10');
    business.levers.loseNextAnswer({ method: 'PATCH', path: '/salary_advances', after: false });
    await expect(change(given!, { status: 'cancelled' })).rejects.toThrow();
    // "Reprendre", for both.
    expect(await advance('E10')).toBe(true);
    expect(balance()).toBe(1_597_097);
    business.collection('salary_advances').update(given!.id, late);
    await expect(change(given!, {})).rejects.toThrow('Annulez-la pour la retirer.');
    expect(await change(given!, { status: 'cancelled' })).toBe(true);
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
    const cancel = () => change(advances('E10')[0]!, { status: 'cancelled' });
    business.levers.loseNextAnswer({ method: 'PATCH', path: '/salary_advances', after: false });
    await expect(cancel()).rejects.toThrow('peut-être');
    business.levers.refuseNext({ path: 'treasury-movement', error: 'La caisse est fermée.' });
    await expect(pay('E10')).rejects.toThrow('La caisse est fermée.');
    await expect(cancel()).rejects.toThrow("déjà déduite d'un paiement");
    expect(await pay('E10')).toBe(true);
    expect(contradictions(business)).toEqual([]);
  });

  test.each([
    ['a cancellation', 'ADV20270114081500123456', { status: 'cancelled' }],
    ['an approval', 'ADV-103', { status: 'approved' }],
    ['a correction', 'ADV-103', { status: 'pending' }],
  ])('stays deducted when %s of it was begun before its payslip', async (_, id, typed) => {
    const { business, change, advances, balance } = payer;
    const stored = () => advances('E1').find((advance) => advance.id === id)!;
    business.levers.loseNextAnswer({ method: 'PATCH', path: '/salary_advances', after: false });
    await expect(change(stored(), typed)).rejects.toThrow();
    business.areas.payroll.payAtOffice('E1', JANUARY);
    const before = balance();
    // "Reprendre"
    await expect(change(stored(), {})).rejects.toThrow("déjà déduite d'un paiement de salaire");
    expect([stored().status, balance()]).toEqual(['deducted', before]);
    expect(contradictions(business)).toEqual([]);
  });

  test.each([
    ['approved', { status: 'approved', treasuryId: 'T12' }, [], 'sortie en caisse'],
    ['paid from another cash box', { status: 'approved', treasuryId: 'T1' }, ['T1'], 'sortie en caisse'],
    ['cancelled', { status: 'cancelled', treasuryId: null }, [], 'a changé depuis'],
    ['deleted', { deletedAt: '2027-01-04' }, [], 'Elle n’existe plus'],
  ])('that the office has %s since its approval was begun is not paid out here', async (_, fields, paid, refusal) => {
    const { business, change, advances, balance } = payer;
    const { changeNextAnswer, forget, loseNextAnswer, refuseNext } = business.levers;
    const pending = advances('E1').find(({ id }) => id === 'ADV-103')!;
    const loseCash = () => {
      loseNextAnswer({ path: 'treasury-movement', after: false });
      refuseNext({ path: '/treasury_movements', status: 503, times: 9 });
      return {};
    };
    changeNextAnswer(loseCash, { path: '/treasury_movements/count' });
    await expect(change(pending, { status: 'approved' })).rejects.toThrow('peut-être');
    forget();
    await payer.phone.advance(HOUR);
    business.collection('salary_advances').update('ADV-103', fields);
    const cash = { documentId: 'ADV-103', type: 'out', amount: pending.amount };
    for (const treasuryId of paid)
      business.collection('treasury_movements').insert({ id: 'TM-1', treasuryId, ...cash });
    await expect(change(pending, {})).rejects.toThrow(refusal);
    expect(balance()).toBe(1_647_097);
  });

  test('that waited is paid out when it is approved', async () => {
    const pending = payer.advances('E1').find(({ id }) => id === 'ADV-103')!;
    expect(await payer.change(pending, { status: 'approved' })).toBe(true);
    expect(payer.balance()).toBe(1_622_097);
    expect(contradictions(payer.business)).toEqual([]);
  });

  test.each([
    ['the cash is refused, brings none back', { path: 'treasury-movement' }, false],
    [
      'the cash has left, brings it back, and is not deleted before',
      { method: 'PATCH', path: '/salary_advances' },
      true,
    ],
  ])('of the office whose approval is given up when %s', async (_, request, isOut) => {
    const { app, answerTo, business, change, advances, balance } = payer;
    const stored = () => advances('E1').find(({ id }) => id === 'ADV-103')!;
    business.levers.refuseNext({ ...request, error: 'Refusé' });
    await expect(change(stored(), { status: 'approved' })).rejects.toThrow('Refusé');
    app().oublierEcriture('avance-modif', 'ADV-103');
    expect((await answerTo(app().readAdvance('ADV-103')))?.out !== undefined).toBe(isOut);
    const removal = app().recordRemoval({ kind: 'advance', record: stored() });
    expect((await answerTo(removal.lateRefusal!())) !== undefined).toBe(isOut);
    await change(stored(), { status: 'cancelled' });
    expect(balance()).toBe(1_647_097);
    expect(contradictions(business)).toEqual([]);
  });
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
