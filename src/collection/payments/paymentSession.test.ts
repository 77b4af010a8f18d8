import fc from 'fast-check';
import { describe, expect, test } from 'vitest';
import type { Movement, Treasury } from '../../../dev-server/areas/cashBook';
import type { Slip } from '../../../dev-server/areas/slipBook';
import type { Levers } from '../../../dev-server/levers';
import { PRACTICE_SECRET } from '../../../dev-server/settings';
import { contradictions } from '../../../tests/support/books';
import { signIn } from '../../../tests/support/business';
import { startCollector } from '../../../tests/support/collector';
import { openSheet } from '../../../tests/support/press';
import type { Press } from '../../journal/useGuardedSend';
import { roundToCent } from '../../kit/cents';
import type { CompanySettings } from '../../kit/reads/reads';
import { cashOf, type RoundingPlan } from '../../slips/restesArrondi';
import { roundingTerms } from '../../slips/roundingTerms';
import { eachPart, type PartSums, type Parts } from '../../slips/slipParts';
import type { SlipDocument } from '../../slips/slipRecord';
import { paymentForm } from './paymentForm';
import type { PaymentOrder } from './slipPaymentWrite';

/** The collector's phone, and the business that it is signed in to. */
async function collector() {
  const started = await startCollector(async () => ({
    ...(await import('./paymentSession')),
    ...(await import('../confirmDue')),
    ...(await import('../../slips/readWholeSlip')),
    ...(await import('../../slips/recordedSinceRead')),
    ...(await import('../../link/session')),
  }));
  const { phone, business, app, answerTo } = started;
  const slip = (id: string) => business.collection<Slip>('settlement_slips').get(id)!;

  const collected: unknown[] = [];

  return {
    phone,
    business,
    slip,
    answerTo,
    /** What the page of the sheets is told. */
    collected,
    open(slipId: string, isRefund = false) {
      const kind = isRefund ? 'remboursement' : 'paiement';
      const session = app().openPayment(slip(slipId), kind, (amount) => collected.push(amount));
      const end = session.start();
      const { press, close } = openSheet();
      return {
        ...session,
        pay: (order: PaymentEntry, how: Partial<Press> = {}) => session.pay({ ...press(), ...how }, order),
        check: () => answerTo(session.verifierEnvoiPaiementPrecedent()),
        leave() {
          close();
          end();
        },
      };
    },
    /** The same on a page that showed S01 as it was, and reads it when the sheet opens, at each press and after a success. */
    openOnPage() {
      let shown = { product: 83_000, packaging: 42_000 };
      const read = async () => {
        const { slip: { nuBalance = 0, embBalance = 0 } = {} } = await app().readWholeSlip('S01');
        shown = { product: nuBalance, packaging: embBalance };
        return shown;
      };
      const readBehind = () => void read().catch(() => {});
      readBehind();
      const session = app().openPayment(slip('S01'), 'paiement', () => {
        app().noteRecorded('S01');
        readBehind();
      });
      session.start();
      const sheet = openSheet(app().watchSignIn);
      return {
        startAnew: session.startAnew,
        press(order: PaymentEntry) {
          const seen = shown;
          return answerTo(session.pay(sheet.press(), order, () => app().confirmDue('S01', seen, read)));
        },
      };
    },
    signInAs: (username: string) => answerTo(app().login(username, PRACTICE_SECRET)),
    restart: started.restart,
  };
}

type PaymentEntry = Omit<PaymentOrder, 'slip' | 'kind'>;
type Collector = Awaited<ReturnType<typeof collector>>;

const OPERATION = { path: '/_operations/settlement-' };
const CHECKS = { path: '/api/payments/' };

/** Does something to the second of two requests. */
const afterNext = (levers: Levers, then: () => void) =>
  levers.changeNextAnswer(() => {
    then();
    return {};
  }, OPERATION);

/** The next payment is recorded, and nobody can tell. */
const hideNext = (levers: Levers) =>
  levers.changeNextAnswer(() => {
    levers.refuseNext({ ...CHECKS, status: 503 });
    return { status: 500, body: {} };
  }, OPERATION);

/** Amounts as a test can write them. */
const plain = (text = ''): string => text.replace(/[\u202f\u00a0]/g, ' ');

/** Into the collector's own cash box. S01 owes 83,000 for goods and 42,000 for packaging. */
const cash = (amounts: PartSums, plan: RoundingPlan | null = null) => {
  return { method: 'cash', treasuryId: 'T1', reference: '', remainder: 0, amounts, plan } as const;
};
const BOTH = cash({ product: 50_000, packaging: 20_000 });

/** What this phone has paid on a slip. */
const paidOn = (documents: readonly SlipDocument[]) =>
  documents
    .filter(({ id, number }) => /^PAY_[0-9a-f]{20}_/.test(id) && number !== 'ARR')
    .map(({ paymentType, amount }) => `${paymentType} ${amount}`);

test('each part is a payment of its own, with its movement; a resumed part carries the day on which it is recorded', async () => {
  const { business, phone, slip, open, answerTo } = await collector();
  const sheet = open('S01');
  const closed = 'La caisse est fermée : rien n’a été enregistré.';
  afterNext(business.levers, () => business.levers.refuseNext({ ...OPERATION, error: closed }));
  await expect(answerTo(sheet.pay(BOTH))).rejects.toThrow(
    'La caisse est fermée. — 1 étape sur 2 enregistrée : appuyez sur Reprendre pour finir.',
  );
  expect(sheet.state().recorded).toEqual({ product: 50_000 });
  await phone.advance(1_800_001);
  expect(await answerTo(sheet.pay(cash({ packaging: 20_000 })))).toBe(true);

  const [goods, packaging] = slip('S01').documents.slice(-2);
  expect(goods).toMatchObject({
    type: 'payment',
    number: 'RG600000',
    date: '2027-01-04T08:00:00.000Z',
    amount: 50_000,
    method: 'cash',
    clientId: 'C1',
    clientName: 'Épicerie Voahirana',
    treasuryId: 'T1',
    paymentType: 'product',
    reference: '',
    settlementSlipId: 'S01',
    isUsedInSettlementSlip: 1,
  });
  expect(packaging).toMatchObject({
    number: 'RG600000',
    date: expect.stringMatching('^2027-01-04T08:30'),
    paymentType: 'packaging',
  });
  expect(packaging!.id).toBe(goods!.id.replace('product', 'packaging'));
  expect(business.collection<Movement>('treasury_movements').rows().slice(-2)).toMatchObject([
    { type: 'in', description: 'Paiement client Épicerie Voahirana (Nu)' },
    { type: 'in', description: 'Paiement client Épicerie Voahirana (Emballage)' },
  ]);
});

test('a part that could not leave does not deny the one before it', async () => {
  const { business, open, answerTo } = await collector();
  afterNext(business.levers, () => {
    business.levers.host = 'gone';
  });
  await expect(answerTo(open('S01').pay(BOTH))).rejects.toThrow(
    /^Poste serveur déconnecté .* — 1 étape sur 2 enregistrée/,
  );
});

test.each([
  ['recorded', true, 'NU 50 000 Ar et Emballage 20 000 Ar étaient déjà enregistrés', {}],
  ['lost', false, 'Le serveur n’avait pas reçu l’envoi précédent (Emballage 20 000 Ar)', { product: 50_000 }],
])(
  'while nobody knows about the second part, nothing leaves; then it is told as %s',
  async (_, after, told, recorded) => {
    const { business, phone, open, answerTo, restart, slip } = await collector();
    const { levers } = business;
    afterNext(levers, () => levers.loseNextAnswer({ ...OPERATION, after }));
    levers.refuseNext({ ...CHECKS, status: 503, times: 2 });
    const first = open('S01');
    await expect(answerTo(first.pay(BOTH))).rejects.toThrow("La réponse s'est perdue en route");
    expect(first.state()).toMatchObject({ doubt: { checking: false }, recorded: { product: 50_000 } });

    await restart();
    const sheet = open('S01');
    await phone.advance(1_000);
    expect(plain(sheet.state().doubt?.label)).toBe('Emballage 20 000 Ar');
    await sheet.check();
    expect(sheet.state()).toMatchObject({ doubt: null, recorded });
    expect(plain(sheet.state().news?.text[0])).toContain(told);
    expect(paidOn(slip('S01').documents)).toHaveLength(after ? 2 : 1);
  },
);

test('an amount entered anew, when the lost one arrives after all, is not added', async () => {
  const { business, phone, open, answerTo, slip } = await collector();
  const sheet = open('S01');
  business.levers.delayNext({ ...OPERATION, ms: 150_000, before: true });
  await expect(answerTo(sheet.pay(cash({ product: 50_000 })))).rejects.toThrow(
    'Le serveur n’a pas reçu ce paiement : rien n’est enregistré.',
  );
  await phone.advance(100_000);
  expect(await answerTo(sheet.pay(cash({ product: 30_000, packaging: 20_000 })))).toBe(false);
  expect(sheet.state().news?.text.map(plain)).toEqual([
    'NU 50 000 Ar (vous aviez saisi 30 000 Ar, non ajouté) était déjà enregistré (l’envoi précédent avait abouti, seule la réponse s’était perdue) ; Emballage 20 000 Ar vient d’être enregistré.',
  ]);
  expect(paidOn(slip('S01').documents)).toEqual(['product 50000', 'packaging 20000']);
});

test('requests that arrive after the next ones have left are told by their amounts, and by what refused the next', async () => {
  const { business, phone, open, answerTo, slip } = await collector();
  const { levers } = business;
  const late = () => levers.delayNext({ ...OPERATION, ms: 150_000, before: true });
  const sheet = open('S01');
  for (const amounts of [{ packaging: 20_000 }, { product: 50_000 }]) {
    late();
    await expect(answerTo(sheet.pay(cash(amounts)))).rejects.toThrow('Le serveur n’a pas reçu');
  }
  await phone.advance(100_000);
  expect(await answerTo(sheet.pay(cash({ product: 30_000 })))).toBe(false);
  expect(plain(sheet.state().news?.text[0])).toContain('NU 50 000 Ar (vous aviez saisi 30 000 Ar, non ajouté)');

  late();
  await expect(answerTo(sheet.pay(cash({ product: 10_000 })))).rejects.toThrow('Le serveur n’a pas reçu');
  // Into another treasury, and on its way when the first one arrives.
  levers.delayNext({ ...OPERATION, ms: 80_000, before: true });
  expect(await answerTo(sheet.pay({ ...cash({ product: 10_000 }), treasuryId: 'T6', method: 'mobile_money' }))).toBe(
    false,
  );
  expect(plain(sheet.state().news?.text[0])).toContain('NU 10 000 Ar était déjà enregistré');
  expect(paidOn(slip('S01').documents)).toEqual(['packaging 20000', 'product 50000', 'product 10000']);
});

test('of two amounts that never arrived, the one that arrives after all is the one that the sheet goes on with', async () => {
  const { business, phone, open, answerTo } = await collector();
  const sheet = open('S01');
  business.levers.delayNext({ ...OPERATION, ms: 150_000, before: true });
  await expect(answerTo(sheet.pay(cash({ product: 50_000 })))).rejects.toThrow('Le serveur n’a pas reçu');
  business.levers.loseNextAnswer({ ...OPERATION, after: false });
  await expect(answerTo(sheet.pay(cash({ product: 30_000 })))).rejects.toThrow('Le serveur n’a pas reçu');
  await phone.advance(100_000);
  business.levers.refuseNext({ ...OPERATION, error: 'La caisse est fermée.' });
  await expect(answerTo(sheet.pay(cash({ product: 30_000, packaging: 20_000 })))).rejects.toThrow('1 étape sur 2');
  expect(sheet.state().recorded).toEqual({ product: 50_000 });
});

test('a payment typed on the wrong part is told when it has arrived, before the corrected one leaves', async () => {
  const { business, phone, open, answerTo, slip } = await collector();
  const sheet = open('S01');
  business.levers.delayNext({ ...OPERATION, ms: 150_000, before: true });
  await expect(answerTo(sheet.pay(cash({ product: 20_000 })))).rejects.toThrow('Le serveur n’a pas reçu');
  await phone.advance(100_000);
  expect(await answerTo(sheet.pay(cash({ packaging: 20_000 })))).toBe(false);
  expect(plain(sheet.state().news?.text[0])).toContain('NU 20 000 Ar était déjà enregistré');
  expect(paidOn(slip('S01').documents)).toEqual(['product 20000']);

  business.levers.loseNextAnswer({ ...OPERATION, after: false });
  await expect(answerTo(sheet.pay(cash({ product: 30_000 })))).rejects.toThrow('Le serveur n’a pas reçu');
  expect(await answerTo(sheet.pay(cash({ packaging: 30_000 })))).toBe(true);
  expect(open('S01').state().recorded).toEqual({});

  // Of both parts the first is recorded, and the second not wanted any more.
  const next = open('S01');
  hideNext(business.levers);
  await expect(answerTo(next.pay(cash({ product: 1_000, packaging: 1_000 })))).rejects.toThrow();
  expect(await answerTo(next.pay(cash({ product: 1_000 })))).toBe(false);
  expect(open('S01').state().recorded).toEqual({});
});

test('another entry waits until the one under way has an answer', async () => {
  const { business, phone, open, answerTo, slip } = await collector();
  const sheet = open('S01');
  business.levers.delayNext({ ...OPERATION, ms: 80_000, before: true });
  const first = sheet.pay(cash({ product: 50_000 }));
  await phone.advance(60_000);
  await expect(answerTo(sheet.pay(cash({ packaging: 20_000 })))).rejects.toThrow('Rien n’est renvoyé');
  expect(sheet.state().doubt).toMatchObject({ checking: false });
  expect(await answerTo(first)).toBe(true);
  expect(sheet.state().doubt).toBeNull();
  expect(paidOn(slip('S01').documents)).toEqual(['product 50000']);
});

test('a late answer does not end the entry that the user has gone on to', async () => {
  const { business, phone, open, answerTo, slip } = await collector();
  const sheet = open('S01');
  business.levers.delayNext({ ...OPERATION, ms: 80_000 });
  const first = sheet.pay(cash({ product: 50_000 }));
  await phone.advance(60_000);
  sheet.startAnew();
  const { entry } = sheet.state();
  expect(await answerTo(first)).toBe(false);
  expect(sheet.state()).toMatchObject({ entry, doubt: null });
  expect(plain(sheet.state().news?.text[0])).toContain('NU 50 000 Ar était déjà enregistré');
  expect(await answerTo(sheet.pay(cash({ product: 33_000 })))).toBe(true);
  expect(paidOn(slip('S01').documents)).toEqual(['product 50000', 'product 33000']);
});

test('who corrects his amount while the first one is under way is told of that one before he can add to it', async () => {
  const { business, phone, open, answerTo, slip } = await collector();
  const sheet = open('S01');
  business.levers.delayNext({ ...OPERATION, ms: 80_000, before: true });
  let isAwaited = true;
  const first = sheet.pay(cash({ product: 50_000 }), { isAwaited: () => isAwaited });
  await phone.advance(60_000);
  isAwaited = false;
  await expect(answerTo(sheet.pay(cash({ product: 5_000 })))).rejects.toThrow('Rien n’est renvoyé');
  expect(await answerTo(first)).toBe(false);
  expect(sheet.state()).toMatchObject({ entry: 1, doubt: null });
  expect(plain(sheet.state().news?.text[0])).toContain('NU 50 000 Ar était déjà enregistré');
  expect(paidOn(slip('S01').documents)).toEqual(['product 50000']);
});

test.each(['pressed again', 'opened anew'])(
  'a payment that a sheet, %s, finds before the answer comes is told once on the page',
  async (how) => {
    const { business, phone, open, answerTo, collected } = await collector();
    const sheet = open('S01');
    const pay = () => sheet.pay(cash({ product: 50_000 }));
    business.levers.delayNext({ ...OPERATION, ms: 80_000 });
    const first = pay();
    await phone.advance(60_000);
    if (how === 'pressed again') {
      await answerTo(pay());
    } else {
      sheet.leave();
      await open('S01').check();
    }
    await answerTo(first);
    expect(collected).toEqual([50_000]);
  },
);

test('a payment that the office has removed can be entered again', async () => {
  const { business, open, answerTo, slip } = await collector();
  const sheet = open('S01');
  business.levers.loseNextAnswer(OPERATION);
  business.levers.refuseNext({ ...CHECKS, status: 503, times: 2 });
  await expect(answerTo(sheet.pay(cash({ product: 50_000 })))).rejects.toThrow();
  const office = await signIn(business);
  const paymentId = slip('S01').documents.at(-1)!.id;
  await office('POST', '/_operations/settlement-remove-payment', {
    slipId: 'S01',
    paymentId,
    motifCode: 'x',
    motif: 'x',
  });

  await sheet.check();
  await expect(answerTo(sheet.pay(cash({ product: 50_000 })))).rejects.toThrow('Vous pouvez réessayer');
  expect(await answerTo(sheet.pay(cash({ product: 50_000 })))).toBe(true);
  expect(paidOn(slip('S01').documents)).toEqual(['product 50000']);
});

describe('what is due may have changed since the page read the slip', () => {
  const SLIP = { method: 'GET', path: '/settlement_slips/S01' };
  const WHOLE = cash({ product: 83_000, packaging: 42_000 });

  test('another phone has paid: nothing leaves until the user has seen what is left', async () => {
    const { business, slip, openOnPage } = await collector();
    const other = await signIn(business, 'caisse');
    const payment = { id: 'PAY_other_product', type: 'payment', amount: 83_000, paymentType: 'product' };
    const body = { slipId: 'S01', treasuryId: 'T2', payment, movementDescription: 'Paiement' };
    await other('POST', '/_operations/settlement-add-payment', body);

    business.levers.delayNext({ ...SLIP, ms: 3_000 });
    const sheet = openOnPage();
    await expect(sheet.press(WHOLE)).rejects.toThrow('Le solde du bordereau a changé : rien n’a été enregistré.');
    expect(paidOn(slip('S01').documents)).toEqual([]);
    expect(await sheet.press(cash({ packaging: 42_000 }))).toBe(true);
    expect(paidOn(slip('S01').documents)).toEqual(['packaging 42000']);
  });

  test('a slip that cannot be read is paid, but not twice by this phone', async () => {
    const { business, slip, openOnPage } = await collector();
    business.levers.refuseNext({ ...SLIP, status: 500, times: 10 });
    expect(await openOnPage().press(WHOLE)).toBe(true);
    await expect(openOnPage().press(WHOLE)).rejects.toThrow('Rien n’a été envoyé');
    business.levers.forget();
    business.levers.delayNext({ ...SLIP, ms: 60_000, times: 4 });
    await expect(openOnPage().press(WHOLE)).rejects.toThrow('Rien n’a été envoyé');
    await expect(openOnPage().press(WHOLE)).rejects.toThrow('Le solde du bordereau a changé');
    expect(paidOn(slip('S01').documents)).toEqual(['product 83000', 'packaging 42000']);
  });

  test('what a payment in doubt may have left is not paid again once its user has given it up', async () => {
    const { business, slip, openOnPage } = await collector();
    const sheet = openOnPage();
    afterNext(business.levers, () => hideNext(business.levers));
    await expect(sheet.press(WHOLE)).rejects.toThrow('1 étape sur 2');
    business.levers.refuseNext({ ...SLIP, status: 500, times: 6 });
    sheet.startAnew();
    await expect(sheet.press(WHOLE)).rejects.toThrow('Rien n’a été envoyé');
    expect(paidOn(slip('S01').documents)).toEqual(['product 83000', 'packaging 42000']);
  });

  test('nothing leaves in the name of a user who signs in while a press waits for the slip', async () => {
    const { business, slip, openOnPage, signInAs } = await collector();
    business.levers.delayNext({ ...SLIP, ms: 10_000, times: 2 });
    const sheet = openOnPage();
    const pressed = expect(sheet.press(WHOLE)).rejects.toThrow('n’a pas été envoyé');
    await signInAs('caisse');
    await pressed;
    expect(paidOn(slip('S01').documents)).toEqual([]);
  });
});

describe('with a rounding', () => {
  const settled: RoundingPlan = { payNu: 82_960, payEmb: 42_000, roundNu: 40, roundEmb: 0, ecart: 40 };
  const onePart: RoundingPlan = { payNu: 82_960, payEmb: 0, roundNu: 40, roundEmb: 0, ecart: 40, parPart: true };

  test.each([
    ['the whole slip', settled, false, '124 960 Ar encaissé sur BRD0001. Bordereau soldé. Perte d’arrondi : 40 Ar.', 0],
    [
      'one part',
      onePart,
      false,
      '82 960 Ar encaissé sur BRD0001. Perte d’arrondi de 40 Ar soldée sur la part payée (tracée, sans mouvement de caisse). Encore dû sur le bordereau : 42 000 Ar.',
      42_000,
    ],
    [
      'the whole slip, the answer lost',
      settled,
      true,
      'Ce paiement était déjà enregistré sur BRD0001 (l’envoi précédent avait abouti, seule la réponse s’était perdue) : rien n’a été ajouté. L’encaissement enregistré a soldé le bordereau, perte d’arrondi : 40 Ar.',
      0,
    ],
  ])('%s is settled, and the sheet stays to say so', async (_, plan, lost, told, rest) => {
    const { business, open, answerTo, slip } = await collector();
    const sheet = open('S01');
    if (lost) business.levers.loseNextAnswer(OPERATION);
    expect(await answerTo(sheet.pay(cash({}, plan)))).toBe(false);
    expect(plain(sheet.state().news?.text.join(' '))).toBe(told);
    expect(sheet.state().settled).toEqual({ onePart: plan === onePart, remaining: lost ? null : rest });
    expect(slip('S01').totalAmount).toBe(rest);
  });

  test.each([
    ['never arrived', (levers: Levers) => levers.loseNextAnswer({ ...OPERATION, after: false })],
    ['was refused', (levers: Levers) => levers.refuseNext({ ...OPERATION, error: 'La caisse est fermée.' })],
  ])('one that %s does not stand for the parts that were paid without it since', async (_, fail) => {
    const { business, open, answerTo, slip } = await collector();
    const { levers } = business;
    const sheet = open('S01');
    fail(levers);
    await expect(answerTo(sheet.pay(cash({}, onePart)))).rejects.toThrow();
    hideNext(levers);
    const parts = cash({ product: 82_960, packaging: 20_000 });
    await expect(answerTo(sheet.pay(parts))).rejects.toThrow();
    expect(sheet.state().doubt).not.toBeNull();
    expect(await answerTo(sheet.pay(parts))).toBe(false);
    expect(paidOn(slip('S01').documents)).toEqual(['product 82960', 'packaging 20000']);
  });

  test('nothing is settled on a balance that another phone has changed', async () => {
    const { business, open, answerTo, slip } = await collector();
    const sheet = open('S01');
    const other = await signIn(business, 'caisse');
    const payment = { id: 'PAY_other_product', type: 'payment', amount: 10_000, paymentType: 'product' };
    const body = { slipId: 'S01', treasuryId: 'T2', payment, movementDescription: 'Paiement' };
    await other('POST', '/_operations/settlement-add-payment', body);
    await expect(answerTo(sheet.pay(cash({}, settled)))).rejects.toThrow('Le solde du bordereau a changé');
    expect(slip('S01').totalAmount).toBe(115_000);
  });
});

// ---------- Whatever happens ----------

/** What happens to one press of the button. */
const FATES = {
  fine: () => {},
  refused: (levers) => levers.refuseNext({ ...OPERATION, error: 'La caisse est fermée.' }),
  'request lost': (levers) => levers.loseNextAnswer({ ...OPERATION, after: false }),
  'answer lost': (levers) => levers.loseNextAnswer(OPERATION),
  'no answer': (levers) => levers.loseNextAnswer({ ...OPERATION, by: 'silence' }),
  'answer of the relay': (levers) => levers.loseNextAnswer({ ...OPERATION, by: 'timeout' }),
  'recorded after a minute': (levers) => levers.delayNext({ ...OPERATION, ms: 61_000, before: true }),
  'recorded once the phone has given up': (levers) => levers.delayNext({ ...OPERATION, ms: 150_000, before: true }),
  'second answer lost': (levers) => afterNext(levers, () => levers.loseNextAnswer(OPERATION)),
  'second part refused': (levers) => afterNext(levers, () => levers.refuseNext({ ...OPERATION, error: 'Non.' })),
  'answered 500 after it was recorded': (levers) =>
    levers.changeNextAnswer(() => ({ status: 500, body: { error: 'Local server error' } }), OPERATION),
  'application ended': (levers) => levers.delayNext({ ...OPERATION, ms: 10_000 }),
  'application ended before it is recorded': (levers) => levers.delayNext({ ...OPERATION, ms: 130_000, before: true }),
  'application ended between the parts': (levers) =>
    afterNext(levers, () => levers.delayNext({ ...OPERATION, ms: 10_000 })),
} satisfies Record<string, (levers: Levers) => void>;

/** The server computer records these after it was asked: a user who pays something else meanwhile pays both. */
const LATE = new Set<keyof typeof FATES>([
  'recorded after a minute',
  'recorded once the phone has given up',
  'application ended before it is recorded',
]);

interface Errand {
  slipId: string;
  treasuryId: string;
  /** What is paid of each part: a share of what it owes, less a small amount. */
  share: Parts<number>;
  short: Parts<number>;
  /** The first presses, and what the user does when there is no answer within a minute. Later presses go well. */
  presses: { fate: keyof typeof FATES; next: 'waits' | 'presses again' | 'leaves and returns' }[];
  /** From the second press on he pays these shares instead. */
  changed: Parts<number> | null;
  /** So many questions about a payment stay without an answer. */
  unanswered: number;
}

/** Presses and waits, as a patient user does, until the sheet says what was recorded; gives what he then believes. */
async function run({ business, slip, phone, answerTo, open, restart }: Collector, errand: Errand): Promise<PartSums> {
  const { levers } = business;
  const { slipId, treasuryId, presses, changed, unanswered } = errand;
  const { nuBalance = 0, embBalance = 0 } = slip(slipId);
  const isRefund = nuBalance + embBalance < 0;
  const owed = { product: nuBalance, packaging: embBalance };
  const balances = isRefund ? eachPart((part) => Math.max(0, -owed[part])) : owed;
  const terms = roundingTerms(business.collection('settings').get('company') as CompanySettings, levers.abilities);
  const treasury = business.collection<Treasury>('treasuries').get(treasuryId)!;
  const idle = { slipNumber: slipId, isRefund, balances, treasury, terms, inDoubt: false, busy: false, settled: false };
  if (unanswered > 0) levers.refuseNext({ path: '/payments/', status: 503, times: unanswered });

  // The rest of an earlier errand may have been given up.
  open(slipId, isRefund).startAnew();
  let sheet = open(slipId, isRefund);
  let sent: PartSums = {};
  let pressed = 0;
  for (let turn = 0; turn < 20; turn++) {
    await sheet.check();
    const { doubt, recorded, entry } = sheet.state();
    if (entry > 0) return sent;
    if (doubt) {
      await phone.advance(60_000);
      continue;
    }
    const share = (pressed > 0 && changed) || errand.share;
    const typed = eachPart((part) => Math.max(0, roundToCent(balances[part] * share[part] - errand.short[part])));
    const { button, plan, amounts, remainder } = paymentForm({ ...idle, typed, recorded });
    if (!button.enabled) return recorded;
    sent = { ...recorded, ...(plan ? cashOf(plan) : amounts) };
    const method = treasury.type === 'cash' ? 'cash' : 'mobile_money';
    let told = false;
    const press = () =>
      sheet.pay({ method, treasuryId, reference: '', plan, amounts, remainder }).then(
        () => {
          told = true;
        },
        () => {},
      );

    const { fate, next } = presses[pressed++] ?? { fate: 'fine', next: 'waits' };
    FATES[changed && LATE.has(fate) ? 'request lost' : fate](levers);
    const answers = [press()];
    if (fate.startsWith('application ended')) {
      await phone.advance(1_000);
      if (told) return sent;
      await restart();
      sheet = open(slipId, isRefund);
      continue;
    }
    if (next !== 'waits') await phone.advance(60_000);
    if (next === 'leaves and returns' && !told) {
      sheet.leave();
      sheet = open(slipId, isRefund);
      continue;
    }
    if (next === 'presses again' && !told) answers.push(press());
    await answerTo(Promise.all(answers));
    if (told) return sent;
  }
  throw new Error('The sheet never came to an end');
}

const anyShares = fc.record({ product: fc.constantFrom(0, 0.4, 1, 1), packaging: fc.constantFrom(0, 0.4, 1, 1) });

const anyErrand: fc.Arbitrary<Errand> = fc.record({
  // Both split rules, cents, an overpaid part, a refund.
  slipId: fc.constantFrom('S01', 'S05', 'S10', 'S11', 'S12', 'S23'),
  treasuryId: fc.constantFrom('T1', 'T6'),
  share: anyShares,
  short: fc.record({ product: fc.constantFrom(0, 0, 40, 99.5, 300), packaging: fc.constantFrom(0, 0, 40, 180) }),
  presses: fc.array(
    fc.record({
      fate: fc.constantFrom(...(Object.keys(FATES) as (keyof typeof FATES)[])),
      next: fc.constantFrom('waits', 'presses again', 'leaves and returns'),
    }),
    { maxLength: 4 },
  ),
  changed: fc.option(anyShares),
  unanswered: fc.nat(3),
});

/** A sheet that was opened meanwhile had found the first part recorded, and the late answer to it put it back in doubt. */
const LATE_TWICE: Errand = {
  slipId: 'S01',
  treasuryId: 'T1',
  share: { product: 1, packaging: 0.4 },
  short: { product: 0, packaging: 0 },
  presses: [
    { fate: 'application ended before it is recorded', next: 'waits' },
    { fate: 'recorded after a minute', next: 'leaves and returns' },
  ],
  changed: null,
  unanswered: 0,
};

test('whatever gets lost on the way, each payment and refund is recorded once, as the sheet says', async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(anyErrand, { minLength: 1, maxLength: 5 }), async (errands) => {
      const user = await collector();
      for (const errand of errands) {
        const documents = () => user.slip(errand.slipId).documents;
        const before = new Set(documents().map(({ id }) => id));
        const believed = await run(user, errand);
        user.business.levers.forget();
        // What is still on its way arrives.
        await user.phone.advance(300_000);
        const made = documents().filter(({ id, number }) => !before.has(id) && number !== 'ARR');
        const paid = made.map(({ paymentType, amount }) => `${paymentType} ${amount}`);
        expect(paid.sort()).toEqual(
          Object.entries(believed)
            .filter(([, amount]) => amount > 0)
            .map(([part, amount]) => `${part} ${amount}`)
            .sort(),
        );
      }
      expect(contradictions(user.business)).toEqual([]);
      // A key that comes back with another request would be answered for the first one.
      expect(user.business.log.entries.filter(({ what }) => what === 'warning')).toEqual([]);
    }),
    { numRuns: 150, examples: [[[LATE_TWICE]]] },
  );
}, 60_000);
