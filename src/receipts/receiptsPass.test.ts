import { describe, expect, test } from 'vitest';
import { startCollector } from '../../tests/support/collector';
import { attempt, receipt } from '../../tests/support/receipts';
import type { ConfirmOptions } from '../kit/sheets/ConfirmProvider';
import type { OfflinePayment } from './offlinePayment';

const SETTLE = { path: '/_operations/offline-rounding-remainder', method: 'POST' };
const MINUTE = 60_000;

/** The receipts page of a collector with these receipts. */
async function page(...receipts: OfflinePayment[]) {
  const collector = await startCollector(async () => ({
    ...(await import('./receiptsPass')),
    ...(await import('./receiptList')),
    ...(await import('../link/session')),
  }));
  const { app, phone } = collector;
  app().setWarehouseId('3');
  app().writeOfflinePayments(receipts.map((each) => ({ ...each, collectedByUserId: 'U-recouvre' })));
  const asked: ConfirmOptions[] = [];
  const shown = app().openReceiptsPage();
  const leave = shown.start();
  return {
    ...collector,
    ...shown,
    leave,
    asked,
    lines: () => shown.read().lines.map(({ texte, alerte }) => (alerte ? `! ${plain(texte)}` : plain(texte))),
    first: () => shown.read().receipts[0]!,
    async pass() {
      void shown.runPass();
      await phone.advance(5_000);
    },
    /** Confirms whatever is asked. */
    async settle() {
      shown.settleRemainders(async (question) => {
        asked.push(question);
        return true;
      });
      await phone.advance(5_000);
    },
  };
}

const plain = (text: string): string => text.replace(/[\u202f\u00a0]/g, ' ').replace(/\u2060/g, '');

/** 30 060 Ar, of which 30 000 went into T1. */
const withRemainder = (id: string, fields: Partial<OfflinePayment> = {}) =>
  receipt(id, {
    amount: 30_060,
    reconciledAmount: 30_000,
    reconciliations: [attempt(`${id}-a`, { nuAmount: 30_000, embAmount: 0, treasuryId: 'T1', status: 'done' })],
    ...fields,
  });

describe('a small remainder', () => {
  test('enters its cash box once, also when the answer is lost', async () => {
    const { business, asked, settle, pass, lines, first } = await page(withRemainder('OFP_1'));
    // After the check of the closings.
    business.levers.changeNextAnswer(() => {
      business.levers.loseNextAnswer({ ...SETTLE, by: 'timeout' });
      business.levers.refuseNext({ path: '/treasury_movements/', status: 503 });
      return {};
    }, SETTLE);
    await settle();
    expect(asked.map(({ title, lignes }) => [title, ...(lignes ?? [])].map((line) => plain(String(line))))).toEqual([
      [
        'Solder les petits restes ?',
        'Petits restes à solder : 1, 60 Ar en tout. Chaque reste entre dans sa caisse comme gain d’arrondi (une ligne tracée par encaissement, au journal).',
        'Caisse « Caisse tournée Hery » : 1 — 60 Ar',
      ],
    ]);
    expect(lines()).toEqual([expect.stringMatching('^! 60 Ar .*la réponse du serveur s’est perdue')]);
    expect(first().arrondiReste?.status).toBe('sending');

    await pass();
    expect(lines()).toEqual(['Petit reste soldé : 60 Ar (Épicerie Soa), gain d’arrondi.']);
    expect(first()).toMatchObject({ status: 'reconciled', arrondiReste: { status: 'done', treasuryId: 'T1' } });
    const movements = business.records('treasury_movements').filter(({ id }) => id === 'ARR-OFP_1');
    expect(movements).toMatchObject([{ amount: 60, treasuryId: 'T1' }]);
  });

  test('that never arrived can be settled again after ten minutes', async () => {
    const { business, settle, pass, lines, phone, first } = await page(withRemainder('OFP_1'));
    business.levers.changeNextAnswer(() => {
      business.levers.loseNextAnswer({ ...SETTLE, after: false, by: 'timeout' });
      return {};
    }, SETTLE);
    await settle();
    await phone.advance(9 * MINUTE);
    await pass();
    expect(first().arrondiReste?.status).toBe('sending');
    await phone.advance(MINUTE);
    await pass();
    expect(lines()).toEqual([expect.stringContaining('! Petits restes de nouveau à solder : 1, 60 Ar')]);
    await settle();
    expect(first().status).toBe('reconciled');
  });

  test('that a closing has counted is noted as such, without any money', async () => {
    const { business, asked, settle, lines, first } = await page(withRemainder('OFP_1'));
    business
      .collection('treasury_receipts')
      .insert({ id: 'R9', treasuryId: 'T1', closedAt: '2027-01-04T18:00:00.000Z' });
    await settle();
    expect(plain(asked[0]?.confirmLabel ?? '')).toBe('Classer 60 Ar');
    expect(lines()).toEqual(['Petits restes classés « compté à la clôture » : 1, 60 Ar — aucun mouvement de caisse.']);
    expect(first()).toMatchObject({ status: 'reconciled', resteClasse: { montant: 60 } });
    expect(business.records('treasury_movements').some(({ id }) => id === 'ARR-OFP_1')).toBe(false);
  });

  test('is settled by one run at a time, also when the page is left and opened again', async () => {
    const { app, business, phone, settle, leave } = await page(withRemainder('OFP_1'));
    business.levers.delayNext({ ...SETTLE, ms: 20_000 });
    await settle();
    leave();
    const again = app().openReceiptsPage();
    again.start();
    expect(again.read().settling).toBe('sends');
    again.settleRemainders(async () => true);
    await phone.advance(60_000);
    expect(again.read()).toMatchObject({ settling: false, receipts: [{ status: 'reconciled' }] });
    expect(business.log.entries.filter(({ detail }) => /remainder"/.test(JSON.stringify(detail)))).toHaveLength(2);
  });
});

test('what the server computer does not tell is asked three more times, 15 seconds after each answer', async () => {
  const { business, phone, pass, lines, first } = await page(
    receipt('OFP_1', { reconciliations: [attempt('OFP_1-a', { slipId: 'S01', nuAmount: 30_000, embAmount: 0 })] }),
  );
  const asked = () =>
    business.log.entries.filter(
      ({ what, detail }) => what === 'request' && /payments\/OFP/.test(JSON.stringify(detail)),
    ).length;
  business.levers.refuseNext({ path: '/payments/OFP_1-a_product', status: 503, times: 99 });
  await pass();
  await phone.advance(5 * MINUTE);
  expect(asked()).toBe(4);
  await pass();
  expect(asked()).toBe(5);
  business.levers.forget();
  business.collection('payments').insert({ id: 'OFP_1-a_product', amount: 30_000, settlementSlipId: 'S01' });
  await phone.advance(16_000);
  expect(lines()).toEqual(['Synchronisation reprise : 30 000 Ar rapproché sur BRD-1.']);
  expect(first().reconciledAmount).toBe(30_000);
});
