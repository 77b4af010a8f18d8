/* Whatever records a write keeps one promise, by its own means: the table in record.ts names them. */
import { describe, expect, test } from 'vitest';
import type { Levers } from '../../dev-server/levers';
import { startCollector } from '../../tests/support/collector';
import { WAITING_PRESS } from '../../tests/support/press';
import { receipt } from '../../tests/support/receipts';
import type { Order } from '../orders/orderRecord';
import type { SupplierDocument, SupplierSettlement } from '../purchasing/supplierRecord';

const start = (username: string) =>
  startCollector(
    async () => ({
      ...(await import('./marker')),
      ...(await import('./useGuardedSend')),
      ...(await import('../treasury/cash-entries/cashEntries')),
      ...(await import('../orders/orderEntry')),
      ...(await import('../orders/sending/orderSave')),
      ...(await import('../deliveries/conversion/conversion')),
      ...(await import('../receipts/receiptChanges')),
      ...(await import('../receipts/offlinePayment')),
      ...(await import('../receipts/reconciliation/reconciliationForm')),
      ...(await import('../receipts/reconciliation/reconciliationSession')),
      ...(await import('../slips/roundingTerms')),
      ...(await import('../stock/breakage/breakageEntry')),
      ...(await import('../supplier-settlements/corrections/documentActions')),
    }),
    username,
  );

type Phone = Awaited<ReturnType<typeof start>>;

interface Write {
  username: string;
  /** Of its request. */
  path: string;
  /** Opens its sheet, filled in. A press ends when it is recorded, and fails with what its user is told. */
  open(phone: Phone): Promise<() => Promise<void>>;
  /** How often it is recorded. */
  times(phone: Phone): number;
}

const WRITES: Record<string, Write> = {
  'a cash movement, by the journal': {
    username: 'admin',
    path: 'treasury-movement',
    async open({ app }) {
      const { recordEntry, CASH_MOVEMENT } = app();
      const entry = { treasuryId: 'T10', type: 'in', amount: 5_000, description: 'Apport' } as const;
      return async () => void (await recordEntry(WAITING_PRESS, CASH_MOVEMENT, 'T10:in', entry));
    },
    times: ({ business }) => business.collection('treasury_movements').count({ description: 'Apport' }),
  },
  'an order, by its id': {
    username: 'admin',
    path: 'delivery-order-save',
    async open({ app, phone }) {
      const entry = app().createOrderEntry({ warehouseId: '3', initialClientId: 'C1', say() {} });
      let isRecorded = false;
      const saving = app().createOrderSave(entry, {
        say(text) {
          isRecorded ||= saving.orderIn(text) !== undefined;
        },
        onSuccess() {
          isRecorded = true;
        },
      });
      entry.open();
      saving.open();
      await phone.advance(5_000);
      entry.add(entry.catalogue.read().products.find(({ id }) => id === 'P1')!, 17, null);
      return async () => {
        if (isRecorded) return;
        await saving.save(WAITING_PRESS).catch((error: Error) => {
          if (!isRecorded && !saving.orderIn(error.message)) throw error;
        });
      };
    },
    times: ({ business }) =>
      business.records('orders').filter(({ lines }) => (lines as Order['lines'])[0]?.quantity === 17).length,
  },
  'a delivery note, by its key': {
    username: 'pdv',
    path: 'delivery-convert',
    async open({ app, business, answerTo }) {
      business.areas.deliveries.checksStatus = false;
      const order = business.collection('orders').get('DO1767000000102') as unknown as Order;
      let isRecorded = false;
      const end = () => {
        isRecorded = true;
      };
      const conversion = app().createConversion(order, { onFait: end, onHorsAttente: end });
      await answerTo(conversion.open());
      return async () => {
        const { phase } = conversion.state.read();
        if (phase.name !== 'pret') return;
        await conversion.confirm(conversion.view(phase, { enLigne: true, envoiEnCours: false }), true);
        const now = conversion.state.read().phase;
        if (!isRecorded) throw new Error(now.name === 'pret' ? now.message : now.name);
      };
    },
    times: ({ business }) => business.collection('delivery_notes').count({ orderId: 'DO1767000000102' }),
  },
  'a receipt on a slip, by its account of attempts': {
    username: 'recouvre',
    path: 'settlement-add-payment',
    async open({ app, business }) {
      const { getOfflinePayment, getSendingReconciliation, addOfflinePayment, openReconciliation } = app();
      const own = { collectedByUserId: 'U-recouvre', collectedByUserName: 'Hery Tsaratany', clientId: 'C1' };
      if (!getOfflinePayment('OFP_1')) addOfflinePayment(receipt('OFP_1', { ...own, amount: 50_000 }));
      const stored = () => getOfflinePayment('OFP_1')!;
      const sheet = openReconciliation(stored(), () => {});
      const turn = { isCurrent: () => true, startLimit() {} };
      const treasuries = business.collection('treasuries').rows() as never[];
      const terms = app().roundingTerms({}, null);
      return async () => {
        if (getSendingReconciliation(stored())) {
          return sheet.resume({ chosenId: 'T1', accessible: treasuries, refresh: async () => treasuries }, turn);
        }
        const slips = await sheet.readSlips();
        if (slips) sheet.choose(slips.find(({ id }) => id === 'S01')!);
        const form = app().reconciliationForm({
          receipt: stored(),
          ...sheet.read().choice!,
          hasOtherSlip: false,
          treasury: { currency: 'MGA' },
          terms,
          online: true,
          busy: false,
        });
        await sheet.reconcile(form, 'T1', turn);
      };
    },
    times: ({ business }) => business.records('payments').filter(({ id }) => id.startsWith('OFP_1-')).length,
  },
  'a breakage line, by the id of its entry': {
    username: 'admin',
    path: 'casse-line-save',
    async open({ app, phone }) {
      let isRecorded = false;
      const onDone = () => {
        isRecorded = true;
      };
      const entry = app().createBreakageEntry({ sheetId: 'FC12', onSend() {}, onDone });
      entry.enter({ quantity: 17, employeeId: 'E1', article: { itemType: 'product', itemId: 'P1', itemName: 'P1' } });
      return async () => {
        entry.save();
        while (entry.screen.read().busy) await phone.settle();
        if (!isRecorded) throw new Error(entry.screen.read().error);
      };
    },
    times: ({ business }) => business.collection('breakage_lines').count({ sheetId: 'FC12', quantity: 17 }),
  },
  'the cancellation of an invoice, by the id of its credit note': {
    username: 'admin',
    path: 'supplier-cancel-invoice',
    async open({ app, business }) {
      business.areas.supplierDocuments.checksStatus = false;
      const settlement = business.collection<SupplierSettlement>('supplier_settlements').get('BF03')!;
      const invoice = business.collection<SupplierDocument>('supplier_documents').get('FA-301')!;
      return async () => {
        const news = await app().cancelInvoice(settlement, invoice);
        if (news && !/déjà enregistrée/.test(news.title)) throw new Error(news.message);
      };
    },
    times: ({ business }) => business.collection('supplier_documents').count({ cancelledInvoiceId: 'FA-301' }),
  },
};

/** What becomes of the first press. */
const FATES: Record<string, (levers: Levers, path: string) => void> = {
  'its answer is lost': (levers, path) => levers.loseNextAnswer({ path }),
  'its answer is lost, and so are the questions after it'(levers, path) {
    levers.changeNextAnswer(
      () => {
        levers.refuseNext({ status: 503, times: 3 });
        return {};
      },
      { path },
    );
    levers.loseNextAnswer({ path });
  },
  'it never arrives': (levers, path) => levers.loseNextAnswer({ path, after: false }),
  'it arrives after the second press': (levers, path) => levers.delayNext({ path, ms: 70_000, before: true }),
  'its answer comes after the second press': (levers, path) => levers.delayNext({ path, ms: 70_000 }),
  'it is refused': (levers, path) => levers.refuseNext({ path, error: 'Inventaire en cours.' }),
  'the server computer fails': (levers, path) => levers.refuseNext({ path, status: 500 }),
};

describe.each(Object.entries(WRITES))('%s', (_, { username, path, open, times }) => {
  /** Opens the sheet anew, as somebody who believes what it tells him. */
  async function openSheet(user: Phone, before: number) {
    const recorded = () => times(user) - before;
    const write = await open(user);
    let isTold = false;
    const press = () =>
      write().then(
        () => {
          isTold = true;
          expect(recorded()).toBe(1);
        },
        ({ message }: Error) => {
          if (/rien n’(est|a été) enregistré/i.test(message)) expect(recorded()).toBe(0);
        },
      );
    return {
      press,
      async pressUntilTold() {
        for (let presses = 0; presses < 5 && !isTold; presses++) {
          await user.answerTo(press());
          await user.phone.advance(20_000);
        }
        expect([isTold, recorded()]).toEqual([true, 1]);
      },
    };
  }

  test.each(Object.entries(FATES))('is recorded once, and its user is told the truth, when %s', async (_, strike) => {
    const user = await start(username);
    const { levers } = user.business;
    const before = times(user);
    const sheet = await openSheet(user, before);
    strike(levers, path);
    const first = sheet.press();
    await user.phone.advance(61_000);
    await sheet.pressUntilTold();
    await user.answerTo(first);
    expect([times(user) - before, levers.planned()]).toEqual([1, []]);
  });

  test('is recorded once when the phone ends the application before the answer', async () => {
    const user = await start(username);
    const before = times(user);
    const sheet = await openSheet(user, before);
    user.business.levers.loseNextAnswer({ path, by: 'silence' });
    void sheet.press();
    await user.phone.advance(15_000);
    await user.restart();
    await (await openSheet(user, before)).pressUntilTold();
  });
});
