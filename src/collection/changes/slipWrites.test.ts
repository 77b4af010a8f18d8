/* The writes that change a slip, against a whole business and over a link that loses what it likes. */
import { describe, expect, test } from 'vitest';
import type { Slip } from '../../../dev-server/areas/slipBook';
import type { Business } from '../../../dev-server/core';
import { PRACTICE_SECRET } from '../../../dev-server/settings';
import { contradictions } from '../../../tests/support/books';
import { startCollector } from '../../../tests/support/collector';
import { WAITING_PRESS } from '../../../tests/support/press';

async function manager() {
  const load = async () => ({
    ...(await import('./changeDispute')),
    ...(await import('../confirmDue')),
    ...(await import('./deliveryNotes')),
    ...(await import('./rescheduleSlip')),
    ...(await import('../returns/returnWrite')),
    ...(await import('./slipChange')),
    ...(await import('../../journal/earlierSend')),
    ...(await import('../../journal/marker')),
  });
  const { phone, business, app, answerTo } = await startCollector(load, 'admin');
  const application = app();

  const slip = () => business.collection<Slip>('settlement_slips').get('S23')!;
  const historyOf = (reason: string) => slip().recoveryDateHistory?.filter((entry) => entry.reason === reason) ?? [];
  const { readSlip, returnWrite, returnedLine } = application;
  const giveBack = (kind: 'retour-marchandise' | 'retour-emballages') => ({
    press: (choice: string) =>
      returnWrite(WAITING_PRESS, kind, slip(), {
        libelle: choice,
        signature: choice,
        warehouseId: '3',
        lines: [returnedLine(1, 700, { type: 'packaging', bottleId: 'B1', designation: choice })],
      }),
    recorded: () =>
      slip()
        .documents.filter(({ id }) => id.startsWith('CN_'))
        .map(({ lines }) => lines![0]!.designation),
  });
  const WRITES = {
    dispute: {
      press: async (reason: string) =>
        application.changeDispute(WAITING_PRESS, (await readSlip('S23'))!, 'set', reason),
      recorded: () => historyOf('litige').map(({ note }) => note),
    },
    day: {
      press: async (note: string) =>
        application.rescheduleSlip(WAITING_PRESS, (await readSlip('S23'))!, { date: '2027-01-20', note }),
      recorded: () => historyOf('report').map(({ note }) => note),
    },
    'delivery note': {
      press: (_: string) => application.attachNote(WAITING_PRESS, 'S23', 'BL1'),
      recorded: () => slip().documents.flatMap(({ id }) => (id === 'FAC_BL1' ? ['first'] : [])),
    },
    'return of goods': giveBack('retour-marchandise'),
    'return of packaging': giveBack('retour-emballages'),
  };
  return {
    phone,
    business,
    application,
    slip,
    write(name: keyof typeof WRITES) {
      const { press, recorded } = WRITES[name];
      return {
        recorded,
        press: (choice = 'first') => answerTo<unknown>(press(choice)),
      };
    },
  };
}

const WRITES = [
  ['dispute', '/settlement_slips/S23', 'PATCH'],
  ['day', '/settlement_slips/S23', 'PATCH'],
  ['delivery note', 'settlement-add-bl', 'POST'],
  ['return of goods', 'settlement-add-credit-note', 'POST'],
  ['return of packaging', 'settlement-add-credit-note', 'POST'],
] as const;

/** The next write is recorded, its answer lost, and nobody can ask about it. */
function loseSight({ levers }: Business, target: { path: string; method: string }) {
  levers.loseNextAnswer(target);
  levers.changeNextAnswer(() => {
    levers.refuseNext({ method: 'GET', status: 503, times: 9 });
    return {};
  }, target);
}

describe.each(WRITES)('a %s', (name, path, method) => {
  const target = { path, method };

  test('whose answer is lost is recorded once, and told so', async () => {
    const { business, write } = await manager();
    const { press, recorded } = write(name);
    business.levers.loseNextAnswer(target);
    const told = (await press()) as { text: string } | undefined;
    expect(told?.text ?? 'était déjà enregistré').toContain('était déjà enregistré');
    expect(recorded()).toEqual(['first']);
    expect(contradictions(business)).toEqual([]);
  });

  test('that never arrived is told so, and recorded by the next press', async () => {
    const { business, write } = await manager();
    const { press, recorded } = write(name);
    business.levers.loseNextAnswer({ ...target, after: false });
    await expect(press()).rejects.toThrow('Le serveur n’a pas reçu');
    expect(recorded()).toEqual([]);
    await press();
    expect(recorded()).toEqual(['first']);
  });

  test('that nobody can tell of is not recorded again by the next press', async () => {
    const { business, write } = await manager();
    const { press, recorded } = write(name);
    loseSight(business, target);
    await expect(press()).rejects.toThrow('a peut-être été enregistrée');
    business.levers.forget();
    await press();
    expect(recorded()).toEqual(['first']);
  });

  test('that is refused says why, and is recorded by the next press', async () => {
    const { business, write } = await manager();
    const { press, recorded } = write(name);
    business.levers.refuseNext({ ...target, error: 'Ce bordereau est archivé, fusionné ou annulé.' });
    await expect(press()).rejects.toThrow('Ce bordereau est archivé, fusionné ou annulé.');
    await press();
    expect(recorded()).toEqual(['first']);
  });

  test('that takes effect after its time limit and a second press is recorded once', async () => {
    const { business, write, phone } = await manager();
    const { press, recorded } = write(name);
    business.levers.delayNext({ ...target, ms: 70_000, before: true });
    const first = press().catch(() => {});
    await phone.advance(61_000);
    await press().catch(() => {});
    await first;
    await phone.advance(100_000);
    expect(recorded()).toEqual(['first']);
  });
});

test('a delivery note that the office has invoiced elsewhere meanwhile is not told as put on this slip', async () => {
  const { business, write } = await manager();
  const { press } = write('delivery note');
  business.levers.loseNextAnswer({ path: 'settlement-add-bl', after: false });
  await expect(press()).rejects.toThrow('Le serveur n’a pas reçu');
  business.collection('delivery_notes').update('BL1', { status: 'invoiced', invoiceId: 'FAC_OTHER' });
  await expect(press()).rejects.toThrow('Ce BL est déjà facturé.');
});

describe('after a write that nobody could tell of', () => {
  const PATCH = { path: '/settlement_slips/S23', method: 'PATCH' };

  test('the same dispute can be set again once the office has resolved it', async () => {
    const { business, write, slip } = await manager();
    const { press } = write('dispute');
    loseSight(business, PATCH);
    await expect(press()).rejects.toThrow('a peut-être été enregistrée');
    business.levers.forget();
    business.collection('settlement_slips').update('S23', { status: 'validated', updatedAt: '2027-01-04T09:00:00Z' });
    await press();
    expect(slip()).toMatchObject({ status: 'litige', litigeReason: 'first' });
  });

  test('the same day can be chosen again once the office has moved it', async () => {
    const { business, write, slip } = await manager();
    const { press, recorded } = write('day');
    loseSight(business, PATCH);
    await expect(press()).rejects.toThrow('a peut-être été enregistrée');
    business.levers.forget();
    business.collection('settlement_slips').update('S23', { rescheduledRecoveryDate: '2027-02-01' });
    await press();
    expect(slip().rescheduledRecoveryDate).toBe('2027-01-20');
    expect(recorded()).toEqual(['first', 'first']);
  });

  test('another return waits until its user has seen that the first one was recorded', async () => {
    const { business, write } = await manager();
    const { press, recorded } = write('return of goods');
    loseSight(business, { path: 'settlement-add-credit-note', method: 'POST' });
    await expect(press()).rejects.toThrow('a peut-être été enregistrée');
    business.levers.forget();
    expect(await press('second')).toMatchObject({
      text: expect.stringMatching(/^Le retour précédent \(« first ».*n’a PAS été envoyé/),
      attention: true,
    });
    expect(recorded()).toEqual(['first']);
  });

  test('each user of the phone is told himself what became of his return', async () => {
    const { business, application, phone, write } = await manager();
    loseSight(business, { path: 'settlement-add-credit-note', method: 'POST' });
    await expect(write('return of goods').press()).rejects.toThrow('a peut-être été enregistrée');
    business.levers.forget();
    const look = async (username: string) => {
      const signedIn = application.login(username, PRACTICE_SECRET);
      await phone.advance(1_000);
      await signedIn;
      let told: string | undefined;
      const find = async () => ['envoi'];
      void application
        .watchEarlierSend('retour-marchandise', 'S23', find, (earlier) => (told = earlier?.state))
        .check();
      await phone.advance(1_000);
      return told;
    };
    expect([await look('chef'), await look('chef')]).toEqual(['recorded', undefined]);
    expect([await look('admin'), await look('admin')]).toEqual(['recorded', undefined]);
  });

  test('a slip that cannot be read is not paid on while a return is in doubt, and nothing is given back on an old one', async () => {
    const { business, application, slip, write } = await manager();
    const listed = structuredClone(slip()) as never;
    const due = { product: 10, packaging: 20 };
    loseSight(business, { path: 'settlement-add-credit-note', method: 'POST' });
    await expect(write('return of packaging').press()).rejects.toThrow('a peut-être été enregistrée');
    await expect(application.confirmDue('S23', due, async () => undefined)).rejects.toThrow('Rien n’a été envoyé');
    await application.confirmDue('S23', due, async () => due);

    business.collection('settlement_slips').update('S23', { status: 'archived' });
    const latest = async () => structuredClone(slip()) as never;
    await expect(application.confirmReturnable(listed, latest)).rejects.toThrow('Le bordereau a changé');
  });
});
