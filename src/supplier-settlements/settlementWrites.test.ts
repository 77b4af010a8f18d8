/* What changes a supplier's settlement, against a whole business and over a link that loses what it likes. */
import { describe, expect, test } from 'vitest';
import type { Treasury } from '../../dev-server/areas/cashBook';
import type { Levers } from '../../dev-server/levers';
import { PRACTICE_SECRET } from '../../dev-server/settings';
import { startApplication } from '../../tests/support/application';
import { businessOf } from '../../tests/support/business';
import { createPhone } from '../../tests/support/phone';
import { openSheet, WAITING_PRESS } from '../../tests/support/press';
import type { PurchaseOrder } from '../purchasing/purchaseOrder';
import type { SupplierDocument, SupplierSettlement } from '../purchasing/supplierRecord';
import type { PartSums } from '../slips/slipParts';
import type { CommandPage } from './corrections/documentCommands';

async function buyer() {
  const phone = createPhone();
  const business = businessOf(phone);
  const { levers } = business;
  const application = await startApplication(phone, async () => ({
    ...(await import('./corrections/creditNoteMove')),
    ...(await import('./corrections/documentActions')),
    ...(await import('./corrections/documentCommands')),
    ...(await import('./corrections/invoiceDeparture')),
    ...(await import('./documentChanges')),
    ...(await import('./documents/documentEntry')),
    ...(await import('./payments/paymentSession')),
    ...(await import('./readDocuments')),
    ...(await import('./settlementBalances')),
    ...(await import('../journal/lostAnswers')),
    ...(await import('../journal/marker')),
    ...(await import('../link/account')),
    ...(await import('../link/relay/relay')),
  }));
  application.enregistrerCodeServeur(business.room);
  await application.pairPhone(PRACTICE_SECRET);
  await application.login('pdv', PRACTICE_SECRET);

  /** Lets the time pass that the answer takes. Gives the sentence of a failure. */
  async function wait<T>(under: Promise<T>): Promise<T | string> {
    let waiting = true;
    const ended = under
      .catch((error: Error) => error.message)
      .finally(() => {
        waiting = false;
      });
    for (let waited = 0; waiting && waited < 100; waited++) await phone.advance(2_000);
    return ended;
  }
  const settlements = business.collection<SupplierSettlement>('supplier_settlements');
  return {
    application,
    levers,
    advance: phone.advance,
    wait,
    documents: business.collection<SupplierDocument>('supplier_documents'),
    orders: business.collection<PurchaseOrder>('purchase_orders'),
    settlements,
    settlement: (id: string) => settlements.get(id)!,
    bank: () => business.collection<Treasury>('treasuries').get('T5')!,
    stockOf: (item: string) =>
      business.collection<{ id: string; quantity: number }>('warehouse_stock').get(item)?.quantity,
  };
}

const UNREADABLE = /^Les documents du bordereau n’ont pas pu être relus/;

/** The next such request is recorded, and then this happens. */
const afterNext = (levers: Levers, path: string, happen: () => void) =>
  levers.changeNextAnswer(
    () => {
      happen();
      return {};
    },
    { path },
  );

/** It is recorded, its answer lost, and nobody can ask about it. */
function loseSight(levers: Levers, path: string, questions = 2) {
  levers.loseNextAnswer({ path });
  afterNext(levers, path, () => levers.refuseNext({ path: '/supplier_documents/', status: 503, times: questions }));
}

describe('a payment of both parts', () => {
  const ADD = 'supplier-add-payment';
  const both = { product: 30_000, packaging: 20_000 };

  async function payer() {
    const { application, bank, documents, settlement, levers, wait, advance } = await buyer();
    return {
      levers,
      advance,
      documents,
      paid: () =>
        documents
          .query({ where: { settlementId: 'BF02', treasuryId: 'T5' } })
          .map(({ id, number, amount }) => [id.slice(-1), number?.replace(/\d{6}/, '…'), amount]),
      open() {
        const session = application.openSupplierPayment(settlement('BF02'));
        const end = session.start();
        const { press, close } = openSheet();
        const done: string[] = [];
        return {
          ...session,
          end,
          close() {
            session.markRead();
            close();
            end();
          },
          done,
          /** Gives what the sheet says; `true` when all is paid. */
          async pay(amounts: PartSums, isAwaited = () => true) {
            const entry = { amounts, treasury: bank(), method: 'check', reference: '', date: '2027-01-04' } as const;
            const how = { ...press(), isAwaited, isLatest: isAwaited };
            const paid = session.pay(how, entry, (part) => done.push(part));
            return (await wait(paid)) || session.state().message?.text;
          },
        };
      },
    };
  }

  test('leaves as two payments, numbered one after the other', async () => {
    const { open, paid } = await payer();
    expect(await open().pay(both)).toBe(true);
    expect(paid()).toEqual([
      ['N', 'PAY…', 30_000],
      ['E', 'PAY…-1', 20_000],
    ]);
  });

  test('of which the second is refused goes on with that one alone; the next payment is another', async () => {
    const { open, levers, paid } = await payer();
    const sheet = open();
    afterNext(levers, ADD, () => levers.refuseNext({ path: ADD, error: 'Solde de caisse insuffisant.' }));
    expect(await sheet.pay(both)).toBe(
      'Paiement NU enregistré, mais le paiement Emballage a échoué : Solde de caisse insuffisant.. Vérifiez le solde avant de ré-essayer (seule la cible échouée sera repayée).',
    );
    expect(sheet.done).toEqual(['product']);
    sheet.close();
    const next = open();
    expect(next.state()).toEqual({ precedent: null });
    expect(await next.pay({ product: 30_000 })).toBe(true);
    expect(paid().map(([part]) => part)).toEqual(['N', 'N']);
  });

  test('of which the second could not leave does not deny the first', async () => {
    const { open, levers } = await payer();
    afterNext(levers, ADD, () => {
      levers.host = 'gone';
    });
    expect(await open().pay(both)).toMatch(
      /^Paiement NU enregistré, mais le paiement Emballage a échoué : Poste serveur déconnecté/,
    );
  });

  test('of which the second is refused is told once more when the sheet has gone under it', async () => {
    const { open, levers } = await payer();
    afterNext(levers, ADD, () => levers.refuseNext({ path: ADD, error: 'Solde de caisse insuffisant.' }));
    const sheet = open();
    await sheet.pay(both);
    sheet.end();
    const next = open();
    await next.check();
    expect(next.state().message?.text).toMatch(
      /^Le paiement NU de 30\s000\sAr .* Emballage de ce même envoi n’est PAS/,
    );
    next.close();
    expect(await open().pay({ product: 30_000 })).toBe(true);
  });

  test('whose answer is lost is told as it was recorded, whatever is typed since', async () => {
    const { open, levers, paid } = await payer();
    const sheet = open();
    loseSight(levers, ADD);
    expect(await sheet.pay(both)).toMatch(/^La réponse s’est perdue en route : le paiement a peut-être été enregistré/);
    expect(await sheet.pay({ product: 31_000, packaging: 20_000 })).toMatch(
      /^Un autre paiement \(NU de 30\s000\sAr\) était déjà enregistré .* \(paiement NU\) est DIFFÉRENT .* Le paiement Emballage de cette même saisie n’a pas été envoyé non plus\./,
    );
    expect(paid()).toEqual([['N', 'PAY…', 30_000]]);
  });

  test('whose answer comes late is told to whoever has entered another since, and takes no other word away', async () => {
    const { open, levers, paid, advance } = await payer();
    const isAwaited = () => false;
    levers.delayNext({ path: ADD, ms: 20_000 });
    expect(await open().pay({ product: 30_000 }, isAwaited)).toMatch(/NU 30\s000\sAr ».* était déjà enregistré/);

    const sheet = open();
    levers.delayNext({ path: ADD, ms: 80_000 });
    const first = sheet.pay({ product: 5_000 }, isAwaited);
    await advance(4_000);
    const told = await sheet.pay({ product: 6_000 });
    expect([told, await first]).toEqual([expect.stringMatching(/^Un autre paiement \(NU de 5\s000\sAr\)/), told]);
    expect(paid()).toHaveLength(2);
  });

  test('is told part by part, when the one before it arrives late and takes the place of a part', async () => {
    const { open, levers, paid } = await payer();
    const sheet = open();
    levers.delayNext({ path: ADD, ms: 150_000, before: true });
    await sheet.pay(both);
    levers.loseNextAnswer({ path: ADD, after: false, by: 'silence' });
    expect(await sheet.pay({ product: 31_000, packaging: 20_000 })).toMatch(
      /^Paiement Emballage enregistré\. Un autre paiement \(NU de 30\s000\sAr\) était déjà enregistré/,
    );
    expect(paid().map(([, , amount]) => amount)).toEqual([30_000, 20_000]);
  });

  test('whose first part arrived unseen is finished by the next press', async () => {
    const { open, levers, paid } = await payer();
    const sheet = open();
    loseSight(levers, ADD);
    await sheet.pay(both);
    expect(await sheet.pay(both)).toMatch(/^Paiement Emballage enregistré maintenant. Paiement NU déjà enregistré/);
    expect(paid()).toHaveLength(2);
  });

  test('is found when the sheet opens again, also where the office has deleted it', async () => {
    const { open, levers, documents, paid } = await payer();
    for (const [isDeleted, news] of [
      [false, /^Le paiement NU de 30\s000\sAr envoyé plus tôt était déjà .* Emballage de ce même envoi n’est PAS/],
      [true, /^Le paiement NU de 30\s000\sAr envoyé plus tôt a été supprimé au bureau/],
    ] as const) {
      const sheet = open();
      loseSight(levers, ADD);
      await sheet.pay(both);
      sheet.close();
      const last = documents.query({ where: { treasuryId: 'T5' } }).at(-1)!;
      if (isDeleted) documents.update(last.id, { deletedAt: '2027-01-04T09:00:00.000Z' });
      const next = open();
      await next.check();
      expect(next.state().message).toEqual({ text: expect.stringMatching(news), attention: isDeleted });
      next.close();
    }
    // He has been told to enter it again.
    expect(await open().pay({ product: 30_000 })).toBe(true);
    expect(paid()).toHaveLength(2);
  });
});

describe('an invoice is cancelled once, and its goods leave the stock once', () => {
  const CANCEL = 'supplier-cancel-invoice';

  async function canceller() {
    const { application, documents, orders, settlement, levers, wait, stockOf } = await buyer();
    const start = stockOf('3-P3')!;
    /** As its user sees it. */
    const invoice = documents.update('FA-901', { warehouseId: '3' });
    return {
      levers,
      documents,
      orders,
      cancellations: () => documents.query({ where: { cancelledInvoiceId: 'FA-901' } }),
      left: () => start - stockOf('3-P3')!,
      cancel: () => wait(application.cancelInvoice(settlement('BF09'), invoice)),
    };
  }

  test('also from a page that does not know it yet', async () => {
    const { cancel, cancellations, left } = await canceller();
    expect(await cancel()).toBeUndefined();
    expect(await cancel()).toEqual({ title: 'Annulation déjà enregistrée' });
    expect([cancellations().length, left()]).toEqual([1, 10]);
  });

  test('when its answer is lost, and when nobody can ask about it', async () => {
    const { cancel, cancellations, left, levers } = await canceller();
    levers.refuseNext({ path: '/supplier_documents/query', status: 503 });
    expect(await cancel()).toMatch(UNREADABLE);
    levers.refuseNext({ path: CANCEL, error: 'Stock insuffisant.' });
    expect(await cancel()).toBe('Stock insuffisant.');
    expect(cancellations()).toEqual([]);

    levers.loseNextAnswer({ path: CANCEL });
    afterNext(levers, CANCEL, () => levers.refuseNext({ path: '/supplier_documents/query', status: 503 }));
    expect(await cancel()).toMatch(/peut-être/);
    expect(await cancel()).toMatchObject({ message: expect.stringContaining('Rien n') });
    expect([cancellations().length, left()]).toEqual([1, 10]);
  });

  test('as the office has corrected it, and from the warehouse of its order or not at all', async () => {
    const { cancel, cancellations, documents, orders, left, levers } = await canceller();
    const { lines = [] } = documents.get('FA-901')!;
    const corrected = { amount: 94_000, lines: lines.map((line) => ({ ...line, quantity: 4 })) };
    documents.update('FA-901', { ...corrected, warehouseId: null, orderId: 'PO31' });
    orders.update('PO31', { warehouseId: '3' });
    levers.refuseNext({ path: '/purchase_orders/PO31', status: 503 });
    expect(await cancel()).toMatch(UNREADABLE);
    expect([cancellations(), left()]).toEqual([[], 0]);
    expect(await cancel()).toBeUndefined();
    expect([cancellations()[0]?.amount, left()]).toEqual([94_000, 4]);
  });

  test('and again after the office has taken the first cancellation back', async () => {
    const { cancel, cancellations, documents, levers } = await canceller();
    levers.loseNextAnswer({ path: CANCEL });
    afterNext(levers, CANCEL, () => levers.refuseNext({ path: '/supplier_documents/query', status: 503 }));
    await cancel();
    documents.update(cancellations()[0]!.id, { deletedAt: '2027-01-04T09:00:00.000Z' });
    expect(await cancel()).toMatch(/déjà enregistrée/);
    expect(await cancel()).toBeUndefined();
    expect(cancellations().filter(({ deletedAt }) => !deletedAt)).toHaveLength(1);
  });
});

test('what is deleted gives its stock and money back once', async () => {
  const { application, documents, settlement, levers, wait, bank, stockOf } = await buyer();
  const { deleteCreditNote, deletePayment } = application;
  const [creditNote] = documents.query({ where: { settlementId: 'BF09', type: 'creditNote' } });
  // The office has corrected it since the page was read.
  documents.update(creditNote!.id, {
    warehouseId: '3',
    lines: creditNote!.lines!.map((line) => ({ ...line, quantity: 1 })),
  });
  const payment = { ...documents.get('SRIST108000')!, id: 'SPAY1N', amount: 5_000, treasuryId: 'T5' };
  documents.insert(payment);
  const [money, stock] = [bank().balance, stockOf('3-P3')!];
  const removals = {
    'supplier-delete-credit-note': () => deleteCreditNote(settlement('BF09'), creditNote!),
    'supplier-delete-payment': () => deletePayment(settlement('BF01'), payment, ' Doublon '),
  };
  for (const [path, remove] of Object.entries(removals)) {
    levers.loseNextAnswer({ path });
    expect(await wait(remove())).toMatch(/peut-être/);
    expect(await wait(remove())).toMatchObject({ title: 'Document introuvable' });
    levers.refuseNext({ path: '/supplier_documents/', status: 503 });
    expect(await wait(remove())).toMatch(UNREADABLE);
  }
  expect([bank().balance - money, stockOf('3-P3')! - stock]).toEqual([5_000, 1]);
});

/** Presses on the page of a settlement, and what its user is told: failures as the page words them. */
async function presser(id: string) {
  const { application, levers, settlement, settlements, documents, wait } = await buyer();
  const told: unknown[] = [];
  const { worded } = application.watchLostAnswers();
  const page = {
    facts: { settlement: settlement(id), settlements: settlements.rows(), baseOrder: 'none', origins: 'none' },
    documents: documents.query({ where: { settlementId: id } }),
    confirm: async () => true,
    tell: async ({ title }: { title: string }) => told.push(title),
    run: (_: string, change: () => Promise<unknown>) =>
      change().catch((error) => told.push((worded(error) as Error).message)),
    reread: async () => {},
    rereadChanged: async () => {},
  } as unknown as CommandPage;
  const archive = () => wait(application.askToArchive(page, 0, () => told.push('archived')));
  return { application, levers, settlement, settlements, documents, wait, told, page, archive };
}

test('a settlement is archived neither while an invoice is owed or unreadable, nor when another phone has merged it', async () => {
  const { archive, told, documents, settlement, settlements, levers } = await presser('BF03');
  levers.refuseNext({ path: '/supplier_documents/query', status: 503 });
  await archive();
  documents.update('FA-301', { lines: [] });
  await archive();
  documents.update('FA-301', { deletedAt: '2027-01-04T08:00:00.000Z' });
  settlements.update('BF03', { status: 'merged' });
  await archive();
  expect(told).toEqual([expect.stringMatching(UNREADABLE), 'Solde positif', 'Archivage impossible']);
  expect(settlement('BF03').status).toBe('merged');
});

test('a settlement whose archiving lost its answer is archived at the next press', async () => {
  const { archive, told, documents, levers } = await presser('BF03');
  documents.update('FA-301', { deletedAt: '2027-01-04T08:00:00.000Z' });
  levers.loseNextAnswer({ path: '/supplier_settlements/BF03', method: 'PATCH' });
  await archive();
  levers.refuseNext({ path: '/supplier_documents/query', status: 503 });
  await archive();
  await archive();
  const [lost, unread] = [/peut-être/, /^Impossible de vérifier/].map((text) => expect.stringMatching(text));
  expect(told).toEqual([lost, unread, 'archived']);
});

test.each(['remove', 'move'])(
  'after a lost answer, an invoice that cannot be read denies nothing: %s',
  async (what) => {
    const { application, told, page, documents, settlement, levers, wait } = await presser('BF02');
    const invoice = documents.update('FA-202', { discountApplied: undefined });
    const press = () =>
      what === 'remove'
        ? wait(application.askToRemove(page, invoice))
        : wait(application.moveToSettlement(page, invoice, settlement('BF03'), 'R1', () => {}));
    levers.loseNextAnswer({ path: `supplier-${what}-invoice` });
    await press();
    levers.refuseNext({ path: '/supplier_documents/query', status: 503 });
    await press();
    expect(told).toEqual([expect.stringMatching(/peut-être/), expect.stringMatching(/^Impossible de vérifier/)]);
  },
);

test('of what this phone has recorded without getting the answer, a payment looks for its credit notes, not for itself', async () => {
  const { application, documents, wait } = await buyer();
  const read = async () => (await wait(application.readSettlementDocuments('BF03'))) as SupplierDocument[];
  const shown = await read();
  const arrive = (type: string, kind: string, markerId: string) => {
    const { id } = application.majEcriture(kind, markerId, { requests: { envoi: { state: 'unanswered' } } });
    documents.insert({ ...shown[0]!, id: `X${id}`, type });
  };
  arrive('payment', 'paiement-fournisseur', 'BF03');
  arrive('creditNote', 'avoir-fournisseur', application.creditNoteMarker({ id: 'BF03' }, { mode: 'product' }));
  const counted = application.withoutOwnPayment('BF03', shown, await read());
  expect(counted.map(({ type }) => type)).toEqual(['invoice', 'creditNote']);
});

test.each([
  ['without lines', []],
  ['whose lines are stored as nothing', 'null'],
  ['whose lines are damaged', '[{"id":"L1","ty'],
])('an invoice %s is owed, until it is cancelled', async (_, lines) => {
  const { application, documents, wait, settlement } = await buyer();
  const owed = async () =>
    application.settlementTotals((await wait(application.readSettlementDocuments('BF03'))) as SupplierDocument[]);
  const { balance } = await owed();
  const invoice = { ...documents.get('FA-301')!, id: 'F1', amount: 105_000, transportFee: 5_000, lines: [] };
  documents.insert({ ...invoice, lines: lines as [] });
  expect(await owed()).toMatchObject({ balance: balance + 105_000 });
  expect(await wait(application.cancelInvoice(settlement('BF03'), invoice))).toBeUndefined();
  expect(await owed()).toMatchObject({ balance });
});

test('who comes back to the page while a credit note is being deleted, and presses again, deletes it once', async () => {
  const { application, documents, settlement, levers, wait } = await buyer();
  const [creditNote] = documents.query({ where: { settlementId: 'BF09', type: 'creditNote' } });
  const page = {
    facts: { settlement: settlement('BF09') },
    confirm: async () => true,
    run: (_: string, change: () => Promise<unknown>) => change(),
    rereadChanged: async () => {},
  } as unknown as CommandPage;
  levers.delayNext({ path: 'supplier-delete-credit-note', ms: 20_000, before: true });
  const remove = () => wait(application.askToDelete(page, creditNote!));
  expect(await Promise.all([remove(), remove()])).toEqual([undefined, undefined]);
});

test('a credit note lies where its user was told, though the answer for another settlement was lost', async () => {
  const { application, documents, settlement, levers, wait } = await buyer();
  const [creditNote] = documents.query({ where: { settlementId: 'BF09', type: 'creditNote' } });
  const { id } = creditNote!;
  const move = (target: string) =>
    wait(application.moveCreditNote(WAITING_PRESS, settlement('BF09'), creditNote!, settlement(target)));
  loseSight(levers, 'supplier-move-credit-note', 1);
  expect(await move('BF02')).toBe(application.MSG_MOVE_IN_DOUBT);
  expect(await move('BF03')).toBe('Ce document n’est plus dans ce bordereau.');
  expect(documents.get(id)!.settlementId).toBe('BF02');
});
