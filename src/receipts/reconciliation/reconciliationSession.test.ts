import { describe, expect, test } from 'vitest';
import type { Slip } from '../../../dev-server/areas/slipBook';
import { PRACTICE_SECRET } from '../../../dev-server/settings';
import { contradictions } from '../../../tests/support/books';
import { signIn } from '../../../tests/support/business';
import { startCollector } from '../../../tests/support/collector';
import { receipt } from '../../../tests/support/receipts';
import { SLIP_PARTS } from '../../slips/slipParts';
import type { TypedAmounts } from './reconciliationFigures';

const WRITE = { path: '/_operations/settlement-' };
const CHECK = { path: '/api/payments/' };
const MINUTE = 60_000;

/** A collector with one receipt for customer C1, who owes 83,000 for goods and 42,000 for packaging on S01. */
async function collector(amount = 60_000, clientId = 'C1') {
  const started = await startCollector(async () => ({
    ...(await import('./reconciliationSession')),
    ...(await import('./reconciliationForm')),
    ...(await import('../../slips/roundingTerms')),
    ...(await import('../receiptChanges')),
    ...(await import('../recovery')),
  }));
  const { app, answerTo, business } = started;
  const own = { collectedByUserId: 'U-recouvre', collectedByUserName: 'Hery Tsaratany' };
  app().addOfflinePayment(receipt('OFP_1', { ...own, amount, clientId }));

  const stored = () => app().getOfflinePayment('OFP_1')!;
  const treasuries = () => business.collection<Slip>('treasuries').rows() as never[];
  /** One opening of the sheet. Gives what it shows after each press. */
  const open = () => {
    const sheet = app().openReconciliation(stored(), () => {});
    const turn = { isCurrent: () => true, startLimit() {} };
    const formNow = () =>
      app().reconciliationForm({
        receipt: stored(),
        ...sheet.read().choice!,
        hasOtherSlip: false,
        treasury: { currency: 'MGA' },
        online: true,
        busy: false,
        terms: app().roundingTerms({ roundingEnabled: 1 }, { soldeArrondi: 3 }),
      });
    const told = async (press: Promise<void>) => {
      const alert = await answerTo(
        press.then(
          () => undefined,
          (error: Error) => error.message,
        ),
      );
      return plain(alert ?? sheet.read().result?.text);
    };
    return {
      ...sheet,
      form: formNow,
      async choose(slipId: string, typed?: Partial<TypedAmounts>) {
        const slips = await answerTo(sheet.readSlips());
        sheet.choose(slips!.find(({ id }) => id === slipId)!);
        for (const part of SLIP_PARTS) {
          if (typed?.[part] !== undefined) sheet.enter(part, typed[part], formNow());
        }
      },
      reconcile: () => told(sheet.reconcile(formNow(), 'T1', turn)),
      resume: () =>
        told(sheet.resume({ chosenId: 'T1', accessible: treasuries(), refresh: async () => treasuries() }, turn)),
      abandon: () => told(sheet.abandon(turn)),
    };
  };
  const paid = () =>
    business
      .records('payments')
      .filter(({ id }) => id.startsWith('OFP_1-'))
      .map(({ settlementSlipId, paymentType, amount: sum }) => `${settlementSlipId} ${paymentType} ${sum}`);
  return { ...started, stored, open, paid };
}

const plain = (text = ''): string => text.replace(/[\u202f\u00a0]/g, ' ').replace(/\u2060/g, '');

test('a receipt is settled on two slips, by payments that tell where they come from', async () => {
  const { business, open, paid, stored } = await collector(150_000);
  const first = open();
  await first.choose('S01');
  expect(await first.reconcile()).toBe('125 000 Ar rapproché sur BRD0001. Reliquat en attente : 25 000 Ar.');
  const second = open();
  await second.choose('S02');
  expect(await second.reconcile()).toBe('25 000 Ar rapproché sur BRD0002. Encaissement soldé.');

  expect(paid()).toEqual(['S01 product 83000', 'S01 packaging 42000', 'S02 product 25000']);
  expect(stored()).toMatchObject({ status: 'reconciled', reconciledAmount: 150_000 });
  const [goods, packaging] = business.records('payments').filter(({ id }) => id.startsWith('OFP_1-'));
  expect(goods).toMatchObject({
    id: `${stored().reconciliations[0]!.sessionId}_product`,
    type: 'payment',
    date: stored().collectedAt,
    clientId: 'C1',
    clientName: 'Épicerie Voahirana',
    method: 'cash',
    reference: '',
    treasuryId: 'T1',
    number: expect.stringMatching(/^RG-HL\d{6}$/),
  });
  expect(packaging!.number).toBe(`${goods!.number}-1`);
  const movement = business.records('treasury_movements').find(({ documentId }) => documentId === packaging!.id);
  expect(movement?.description).toBe(
    'Paiement client Épicerie Voahirana (Emballage) — Encaissement terrain du 04/01/2027',
  );
  expect(contradictions(business)).toEqual([]);
});

test('slip and receipt are settled at once, with the gap as a rounding', async () => {
  const { business, open, paid, stored } = await collector(75_060, 'C3');
  const sheet = open();
  await sheet.choose('S11');
  expect(await sheet.reconcile()).toBe(
    "75 060 Ar rapproché sur BRD0011. Bordereau et encaissement soldés. Gain d'arrondi : 60 Ar.",
  );
  expect(paid()).toEqual(['S11 product 75060']);
  expect(business.collection<Slip>('settlement_slips').get('S11')).toMatchObject({ totalAmount: 0 });
  expect(stored().status).toBe('reconciled');
});

/** 60,000 as 40,000 for goods and 20,000 for packaging: two writes. */
const BOTH = { product: 40_000, packaging: 20_000 };

describe('a send that is cut off', () => {
  const LOST = 'La réponse du serveur s’est perdue en route. Rien n’est refait en double';
  const RESUMED = 'Synchronisation reprise : 60 000 Ar rapproché sur BRD0001.';
  test.each([
    ['of which all has arrived', { after: true }, 0, '60 000 Ar rapproché sur BRD0001. Encaissement soldé.', ''],
    ['of which nobody can tell', { after: true }, 2, LOST, RESUMED],
    ['whose second part has not arrived', { after: false }, 0, LOST, RESUMED],
  ])('%s is finished once', async (_, loss, unknown, told, resumed) => {
    const { business, open, paid, stored, restart } = await collector();
    const sheet = open();
    await sheet.choose('S01', BOTH);
    business.levers.changeNextAnswer(() => {
      business.levers.loseNextAnswer({ ...WRITE, ...loss });
      if (unknown) business.levers.refuseNext({ ...CHECK, status: 503, times: unknown });
      return {};
    }, WRITE);
    expect(await sheet.reconcile()).toContain(told);
    if (resumed) {
      expect(stored().reconciliations).toMatchObject([{ status: 'sending' }]);
      await restart();
      expect(await open().resume()).toBe(resumed);
    }
    expect(paid()).toEqual(['S01 product 40000', 'S01 packaging 20000']);
    expect(stored()).toMatchObject({ status: 'reconciled', reconciledAmount: 60_000 });
  });

  test('by a refusal can be given up at once, and by silence after ten minutes, whatever the clock says', async () => {
    const { business, open, paid, phone, setClock, stored } = await collector();
    const refused = open();
    await refused.choose('S01', BOTH);
    business.levers.refuseNext({ ...WRITE, error: 'La caisse est fermée.' });
    expect(await refused.reconcile()).toBe(
      'La caisse est fermée. — la tentative est conservée, vous pourrez la reprendre.',
    );
    expect(await refused.abandon()).toContain('Elle est abandonnée');
    expect(stored()).toMatchObject({ reconciledAmount: 0, reconciliations: [{ status: 'aborted' }] });

    const sheet = open();
    await sheet.choose('S01', BOTH);
    // It reaches the server computer late.
    business.levers.delayNext({ ...WRITE, ms: 9 * MINUTE, before: true });
    expect(await sheet.reconcile()).toContain('La réponse du serveur s’est perdue en route');
    setClock(60 * MINUTE);
    expect(await sheet.abandon()).toMatch(/l’abandon sera possible dans \d min\.$/);
    expect(paid()).toEqual([]);
    await phone.advance(9 * MINUTE);
    expect(await sheet.abandon()).toBe(
      'Une partie de ce paiement était déjà enregistrée au serveur (40 000 Ar sur BRD0001) : elle est rapprochée. Le reste redevient rapprochable sur un bordereau du client.',
    );
    expect(paid()).toEqual(['S01 product 40000']);
    expect(stored()).toMatchObject({ status: 'pending', reconciledAmount: 40_000 });
  });

  test('by a lost server computer does not deny the part before', async () => {
    const { business, open } = await collector();
    const sheet = open();
    await sheet.choose('S01', BOTH);
    business.levers.changeNextAnswer(() => {
      business.levers.host = 'gone';
      return {};
    }, WRITE);
    expect(await sheet.reconcile()).toMatch(/^Poste serveur déconnecté .* — la tentative est conservée/);
  });

  test('by the sign-in of another user sends nothing in his name', async () => {
    const { app, business, open, paid, stored } = await collector();
    const sheet = open();
    await sheet.choose('S01', BOTH);
    business.levers.changeNextAnswer(() => {
      void app().login('caisse', PRACTICE_SECRET);
      return {};
    }, WRITE);
    business.levers.delayNext({ ...WRITE, ms: 5_000 });
    await sheet.reconcile();
    expect(paid()).toEqual(['S01 product 40000']);
    expect(stored().reconciliations[0]?.envois?.packaging).toBeUndefined();
  });
});

describe('the office pays the slip first', () => {
  const payAtOffice = async (business: Awaited<ReturnType<typeof collector>>['business'], amount: number) => {
    const ask = await signIn(business);
    const payment = { id: 'PAY_office_product', type: 'payment', amount, paymentType: 'product', method: 'cash' };
    const body = { slipId: 'S01', treasuryId: 'T5', payment, movementDescription: 'Bureau' };
    expect(await ask('POST', '/_operations/settlement-add-payment', body)).toMatchObject({ status: 200 });
  };

  test('before the phone sends: the sheet shows the new balance', async () => {
    const { business, open, paid, stored } = await collector();
    const sheet = open();
    await sheet.choose('S01');
    await payAtOffice(business, 80_000);
    expect(await sheet.reconcile()).toBe(
      'Ce bordereau vient de changer (solde relu au serveur : 45 000 Ar) : rien n’est envoyé. La feuille affiche le solde à jour : vérifiez-le, puis recommencez.',
    );
    expect(sheet.form()).toMatchObject({ paid: { product: 3_000, packaging: 42_000 } });
    expect(await sheet.reconcile()).toContain('45 000 Ar rapproché');
    expect(paid()).toEqual(['S01 product 3000', 'S01 packaging 42000']);
    expect(stored().reconciledAmount).toBe(45_000);
  });

  test('before an interrupted send is resumed: nothing of it leaves', async () => {
    const { business, open, paid, phone, stored } = await collector();
    const sheet = open();
    await sheet.choose('S01');
    business.levers.loseNextAnswer({ ...WRITE, after: false });
    await sheet.reconcile();
    await payAtOffice(business, 10_000);
    expect(await sheet.resume()).toContain('Le bordereau BRD0001 a changé depuis le début de ce rapprochement');
    await phone.advance(10 * MINUTE);
    expect(await sheet.abandon()).toContain('Elle est abandonnée');
    expect(paid()).toEqual([]);
    expect(stored()).toMatchObject({ status: 'pending', reconciledAmount: 0 });
  });
});

test('money that the phone had given up or lost is counted before anything else is sent', async () => {
  const { business, open, paid, app, answerTo, stored } = await collector();
  const ask = await signIn(business);
  const pay = (session: string, amount: number) => {
    const payment = { id: `OFP_1-${session}_product`, type: 'payment', amount, paymentType: 'product', method: 'cash' };
    const body = { slipId: 'S02', treasuryId: 'T5', payment, movementDescription: 'Perdu' };
    return ask('POST', '/_operations/settlement-add-payment', body);
  };
  const sheet = open();
  await sheet.choose('S01');
  await pay('perdu', 15_000);
  expect(await sheet.reconcile()).toContain(
    'Un rapprochement de 15 000 Ar (bordereau BRD0002) était enregistré au serveur alors que ce téléphone l’avait perdu',
  );
  expect(sheet.read().choice).toBeNull();
  expect(stored()).toMatchObject({ reconciledAmount: 15_000, reconciliations: [{ retrouveeAuServeur: true }] });
  await pay('encore', 50_000);
  expect(await answerTo(app().verifierRapprochementsEnSuspens('U-recouvre'))).toMatchObject([
    { enTrop: true, depasse: 5_000 },
  ]);
  expect(paid()).toHaveLength(2);
});
