/* What the page of a slip reads and writes, against a whole business. */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { Slip } from '../../dev-server/areas/slipBook';
import { type Business, createBusiness } from '../../dev-server/core';
import { signIn } from '../../tests/support/business';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { watchLostAnswers } from '../journal/lostAnswers';
import { majEcriture } from '../journal/marker';
import { MSG_VERIFICATION_IMPOSSIBLE } from '../journal/record';
import type { ConfirmOptions } from '../kit/sheets/ConfirmProvider';
import type { ApiRequestOptions } from '../link/apiRequest';
import { ErreurApi } from '../link/errors';
import { installPlatform } from '../link/platform';
import { openSession } from '../link/session';
import { readWholeSlip } from '../slips/readWholeSlip';
import { computeSlipBalancesRounded } from '../slips/slipBalances';
import { archiveSlip } from './archiveSlip';
import { changedElsewhere } from './changedElsewhere';
import { confirmDue } from './confirmDue';
import { slipFigures } from './slipFigures';
import { remainderRefusal, solderPetitReste } from './solderPetitReste';

let ask: Awaited<ReturnType<typeof signIn>>;
vi.mock('../link/apiRequest', () => ({
  async apiRequest(path: string, { method = 'GET', body }: ApiRequestOptions = {}) {
    const answer = await ask(method, path, body);
    const { status } = answer;
    const { error } = answer.body as { error: string };
    if (status >= 400) throw new ErreurApi(status, error, { peutEtreEnregistre: method !== 'GET' && status === 504 });
    return answer.body;
  },
}));

let phone: TestPhone;
let business: Business;
const slips = () => business.collection<Slip>('settlement_slips');

beforeEach(async () => {
  phone = createPhone();
  installPlatform(phone.platform);
  business = createBusiness({ clock: { now: phone.now, after: phone.platform.after } });
  ask = await signIn(business);
});

describe('reading a slip', () => {
  const read = async (id: string) => {
    const reading = readWholeSlip(id);
    reading.catch(() => {});
    await phone.advance(1_000);
    return reading;
  };
  const refuseInvoice = (status: number) =>
    business.levers.refuseNext({ path: '/invoices/', status, error: 'Refus', times: 2 });

  test.each([
    ['lines kept as JSON text', 'S26', 14_000, 2_800],
    ['lines that only the invoice holds', 'S27', 22_000, 0],
  ])('brings %s', async (_, id, nu, emb) => {
    const { slip } = await read(id);
    expect(slipFigures(slip!, null).final).toMatchObject({ productBalance: nu, packagingBalance: emb });
  });

  test('says when the lines of an invoice cannot be had; nobody owes a deleted invoice', async () => {
    refuseInvoice(500);
    expect(await read('S27')).toMatchObject({ slip: { id: 'S27' }, unreadableLines: { message: 'Refus' } });
    business.levers.forget();
    refuseInvoice(404);
    expect((await read('S27')).unreadableLines).toBeDefined();
    business.levers.forget();
    const change = (changes: object) =>
      business.levers.changeNextAnswer(({ body }) => ({ body: { ...(body as object), ...changes } }), {
        path: '/invoices/',
      });
    change({ lines: null });
    expect((await read('S27')).unreadableLines).toBeDefined();
    change({ deletedAt: '2027-01-04T08:00:00Z' });
    const { slip, unreadableLines } = await read('S27');
    expect(unreadableLines).toBeUndefined();
    expect(slipFigures(slip!, null).final).toMatchObject({ totalBalance: 0 });
    await expect(read('S99')).rejects.toMatchObject({ status: 404 });
  });
});

test('the balance shows before the split rule is known only where both rules give the same totals', () => {
  const slip = slips().get('S11')!;
  expect(slipFigures(slip, undefined)).toMatchObject({
    shown: { totalBalance: 75_000 },
    payments: { refunded: 6_000 },
  });
  expect(slipFigures(slip, undefined).final).toBeUndefined();
  const odd = {
    ...slip,
    documents: slip.documents.map((document) => ({ ...document, paymentType: 'autre' as never })),
  };
  expect(slipFigures(odd, undefined)).toEqual({});
  expect(slipFigures(odd, null).final).toBeDefined();
});

test('a payment that this phone sent and never saw answered is no change by another station', () => {
  const before = slips().get('S01')!;
  const { id } = majEcriture('paiement', 'S01', { requests: { product: { state: 'unanswered' } } });
  const paid = (paymentId: string) => ({
    ...before,
    updatedAt: 'later',
    documents: [...before.documents, { id: paymentId, type: 'payment' as const, amount: 5 }],
  });
  expect(changedElsewhere(before, paid(`PAY_${id}_product`))).toBe(false);
  expect(changedElsewhere(before, paid('PAY_office_product'))).toBe(true);
  expect(changedElsewhere(before, { ...before, status: 'archived' })).toBe(true);
});

describe('actions without a sheet', () => {
  const asked: ConfirmOptions[] = [];
  const setBusy = vi.fn();
  const flow = {
    confirm: async (question: ConfirmOptions) => asked.push(question) > 0,
    setBusy,
    refresh: async () => {},
    can: () => true,
    lostAnswers: watchLostAnswers(),
  };
  beforeEach(() => {
    asked.splice(0);
    flow.lostAnswers = watchLostAnswers();
  });

  test('archiving keeps the history of the slip, and needs what it was offered for', async () => {
    const history = [{ date: '2027-01-01', changedAt: '2027-01-01T08:00:00Z', reason: 'report' }];
    slips().update('S10', { recoveryDateHistory: JSON.stringify(history) as never });
    expect(await archiveSlip(slips().get('S10')!, flow)).toBe(true);
    const time = '2027-01-04T08:00:00.000Z';
    expect(slips().get('S10')).toMatchObject({
      status: 'archived',
      archivedAt: time,
      recoveryDateHistory: [
        ...history,
        { date: '2027-01-04', changedAt: time, reason: 'archived-mobile', previousStatus: 'validated' },
      ],
    });

    const unkept = ({ body }: { body: unknown }) => ({ body: { ...(body as object), status: 'validated' } });
    business.levers.changeNextAnswer(unkept, { method: 'GET', path: '/S19', times: 2 });
    const answers: string[] = [];
    for (const id of ['S10', 'S17', 'S01', 'S19']) {
      const seen = { ...slips().get(id)!, status: 'validated' };
      expect(await archiveSlip(seen, flow)).toBe(false);
      answers.push(String(asked.at(-1)!.message));
    }
    expect(answers).toEqual([
      'Ce bordereau est déjà archivé.',
      'Impossible d\'archiver un bordereau au statut "merged".',
      expect.stringMatching(/^Solde non nul sur le serveur: 125.000 — impossible/),
      "L'archivage n'a pas été persisté (statut courant: validated)",
    ]);
    expect(slips().get('S01')!.status).toBe('validated');
    expect(setBusy).toHaveBeenLastCalledWith();
  });

  test('a slip is archived though nobody can look at it afterwards', async () => {
    const hide = () => {
      business.levers.refuseNext({ method: 'GET', path: '/S10', status: 503, times: 9 });
      return {};
    };
    business.levers.changeNextAnswer(hide, { method: 'PATCH', path: '/S10' });
    expect(await archiveSlip(slips().get('S10')!, flow)).toBe(true);
  });

  test('nothing is archived in the name of a user who signs in while the slip is read', async () => {
    const user = { id: 'U2', username: 'b', fullName: 'B', role: 'admin', warehouseIds: [], modules: null };
    const signInMeanwhile = () => {
      openSession(user, 'token');
      return {};
    };
    business.levers.changeNextAnswer(signInMeanwhile, { method: 'GET', path: '/S10' });
    expect(await archiveSlip(slips().get('S10')!, flow)).toBe(false);
    expect(slips().get('S10')!.status).toBe('validated');
  });

  test('a small remainder is settled once, however often it is sent', async () => {
    const slip = slips().get('S07')!;
    const settle = () => solderPetitReste(slip, computeSlipBalancesRounded(slip), flow);
    business.levers.loseNextAnswer({ path: 'settlement-rounding-adjust', by: 'timeout' });
    expect(await settle()).toMatchObject({ ton: 'info' });
    expect(await settle()).toEqual({
      ton: 'succes',
      texte: 'Le petit reste du bordereau BRD0007 était déjà soldé : rien n’a été ajouté.',
    });
    expect(slips().get('S07')).toMatchObject({ totalAmount: 0 });
    expect(asked[0]).toMatchObject({
      message: 'Le reste de 80,40\u00a0Ar du bordereau BRD0007 sera soldé en perte d’arrondi (NU 80,40\u00a0Ar).',
      confirmLabel: 'Solder 80,40\u00a0Ar',
    });
  });

  test('a small remainder whose answer is lost is neither paid meanwhile nor told as still due', async () => {
    const { slip } = await readWholeSlip('S07');
    const settle = () => solderPetitReste(slip!, computeSlipBalancesRounded(slip!), flow);
    business.levers.loseNextAnswer({ path: 'settlement-rounding-adjust', by: 'timeout' });
    await settle();
    await expect(confirmDue('S07', { product: 80.4, packaging: 0 }, async () => undefined)).rejects.toThrow(
      'Rien n’a été envoyé',
    );
    business.levers.refuseNext({ path: '/settings/company', status: 503, times: 9 });
    expect((await settle())?.texte).toBe(MSG_VERIFICATION_IMPOSSIBLE);
  });

  test('settings that never come do not keep the page covered', async () => {
    business.levers.delayNext({ path: '/settings/company', ms: 600_000 });
    const slip = slips().get('S07')!;
    const settling = solderPetitReste(slip, computeSlipBalancesRounded(slip), flow);
    await phone.advance(8_000);
    expect(setBusy).toHaveBeenLastCalledWith();
    expect((await settling)?.texte).toMatch(/n’a pas pu être lu : le petit reste n’est pas soldé/);
  });

  test.each([
    [{ nu: 99.99 }, {}, undefined],
    [
      { nu: 100 },
      {},
      /Le reste de 100\u00a0Ar n’est pas un petit reste : .* de 0,50\u00a0Ar à moins de 100\u00a0Ar se solde/,
    ],
    [{ nu: 10, emb: -2 }, {}, /trop-perçu/],
    [{ nu: 10 }, { company: null }, /n’a pas pu être lu/],
    [{ nu: 10 }, { company: {} }, /n’est pas activé/],
    [{ nu: 10 }, { mayPay: false }, /demande l’autorisation/],
    [{ nu: 10 }, { health: { soldeArrondi: 3 } }, /avant la 2.0.36/],
    [{ nu: 10 }, { health: null }, /La version du poste serveur/],
  ])('a remainder of %o with %o', ({ nu, emb = 0 }: { nu: number; emb?: number }, changes, refusal) => {
    const balance = { ...computeSlipBalancesRounded({ documents: [] }), productBalance: nu, packagingBalance: emb };
    const conditions = {
      company: { roundingEnabled: 1 },
      health: { soldeArrondi: 3, arrondiParPart: 1 },
      mayPay: true,
    };
    const answer = remainderRefusal({ ...balance, totalBalance: nu + emb }, { ...conditions, ...changes });
    if (refusal) expect(answer).toMatch(refusal);
    else expect(answer).toBeUndefined();
  });
});
