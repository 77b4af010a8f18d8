import { expect, test } from 'vitest';
import { businessOf, signIn } from '../../tests/support/business';
import { createPhone } from '../../tests/support/phone';
import type { Treasury } from './cashBook';

async function start(username = 'pdv') {
  const business = businessOf(createPhone());
  const ask = await signIn(business, username);
  const run = (operation: string, body: object) => ask('POST', `/_operations/supplier-${operation}`, body);
  const get = (name: string, id: string) => business.collection(name).get(id);
  const owed = (id: string) => get('supplier_settlements', id)?.amount;
  const bank = () => business.collection<Treasury>('treasuries').get('T5')!.balance;
  return { business, run, get, owed, bank };
}

const payment = { id: 'SPAY1N', type: 'payment', number: 'PAY1', amount: 60_000, treasuryId: 'T5' };
const cancellation = (id = 'SCN1') => ({ id, type: 'creditNote', amount: 64_000, cancelledInvoiceId: 'FA-301' });
const leaving = [{ itemType: 'product', itemId: 'P3', delta: -6, warehouseId: '4' }];
const TAKEN = 'UNIQUE constraint failed: supplier_documents.id';
const GONE = 'Ce document n’est plus dans ce bordereau.';

test('a payment leaves its treasury once, and comes back when it is deleted', async () => {
  const { run, owed, bank, get } = await start();
  await run('add-payment', { settlementId: 'BF09', payment });
  expect([owed('BF09'), bank()]).toEqual([0, 3_390_000]);
  // Whatever else would be refused by now, a resend meets its first copy.
  expect((await run('add-payment', { settlementId: 'BF10', payment })).body).toEqual({ error: TAKEN });

  const deletion = { settlementId: 'BF09', documentId: 'SPAY1N', motif: 'Doublon' };
  expect(await run('delete-payment', { ...deletion, motif: ' x ' })).toMatchObject({ status: 400 });
  expect((await run('delete-payment', deletion)).body).toEqual({ ok: true });
  expect((await run('delete-payment', deletion)).body).toEqual({ error: GONE });
  expect([owed('BF09'), bank()]).toEqual([60_000, 3_450_000]);
  expect(get('supplier_documents', 'SPAY1N')).toMatchObject({ deletedAt: expect.any(String) });
  expect((await run('delete-payment', { ...deletion, settlementId: 'BF01', documentId: 'SRIST108000' })).body).toEqual({
    ok: true,
    rebateNote: expect.stringContaining('Ristourne'),
  });
});

test('an invoice is cancelled once, and its stock leaves once', async () => {
  const { business, run, owed, get } = await start();
  const cancel = (creditNote: object) =>
    run('cancel-invoice', { settlementId: 'BF03', documentId: 'FA-301', creditNote, stockAdjustments: leaving });
  await cancel(cancellation());
  expect((await cancel(cancellation())).body).toEqual({ error: TAKEN });
  // Also once its credit note lies elsewhere.
  await run('move-credit-note', { sourceSettlementId: 'BF03', documentId: 'SCN1', targetSettlementId: 'BF02' });
  expect((await cancel(cancellation('SCN2'))).body).toEqual({ error: 'Cette facture est déjà annulée.' });
  expect([owed('BF03'), owed('BF02'), get('warehouse_stock', '4-P3')?.quantity]).toEqual([64_000, 369_000, 24]);

  const back = [{ ...leaving[0], delta: 6, reason: 'Suppression avoir fournisseur' }];
  const deletion = { settlementId: 'BF02', documentId: 'SCN1', stockReversals: back };
  await run('delete-credit-note', deletion);
  expect((await run('delete-credit-note', deletion)).body).toEqual({ error: GONE });
  expect([owed('BF02'), get('warehouse_stock', '4-P3')?.quantity]).toEqual([433_000, 30]);
  expect(business.records('stock_movements').at(-1)).toMatchObject({ description: 'Suppression avoir fournisseur' });
});

test('an invoice takes its order along, or leaves it to be invoiced again', async () => {
  const { run, owed, get } = await start();
  const settlementOf = (orderId: string) => get('purchase_orders', orderId)?.settlementId;
  const document = { id: 'INV1', type: 'invoice', amount: 48_000, orderId: 'PO32' };
  const linked = { settlementId: 'BF03', document, purchaseOrderId: 'PO32' };
  await run('add-invoice', linked);
  expect((await run('add-invoice', { ...linked, document: { ...document, id: 'INV2' } })).body).toEqual({
    error: 'Ce bon est déjà facturé.',
  });

  const move = { sourceSettlementId: 'BF03', documentId: 'INV1', targetSettlementId: 'BF09', requestId: 'DEP1' };
  const moved = { ok: true, bon: { suit: true } };
  expect((await run('move-invoice', move)).body).toEqual(moved);
  expect((await run('move-invoice', move)).body).toEqual(moved);
  expect([owed('BF03'), owed('BF09'), settlementOf('PO32')]).toEqual([64_000, 108_000, 'BF09']);
  expect((await run('remove-invoice', { settlementId: 'BF09', documentId: 'INV1' })).body).toEqual({ ok: true });
  expect([owed('BF09'), settlementOf('PO32')]).toEqual([60_000, null]);

  // One that came with a merged settlement also leaves the list of what that one brought.
  const merged = { settlementId: 'BF04', documentId: 'FA-601' };
  expect(await run('remove-invoice', merged)).toMatchObject({ status: 409 });
  expect((await run('remove-invoice-alone', merged)).body).toEqual({ ok: true });
  expect(JSON.stringify(get('supplier_settlements', 'BF04')?.originalDocuments)).not.toContain('FA-601');
});

test('an archived settlement owes what its documents say once it is back', async () => {
  const { business, run, get } = await start();
  business.collection('supplier_settlements').update('BF10', { amount: 7 });
  for (let press = 0; press < 2; press++) await run('settlement-unarchive', { settlementId: 'BF10' });
  expect(get('supplier_settlements', 'BF10')).toMatchObject({ status: 'pending', amount: 0 });
});

const CLOSED = 'Ce bordereau fournisseur n’est plus en attente.';
const invoice = { id: 'INV1', type: 'invoice', amount: 1_000 };
const move = { sourceSettlementId: 'BF02', documentId: 'FA-202', targetSettlementId: 'BF03', requestId: 'DEP1' };

test.each<[operation: string, body: object, error: string, username?: string]>([
  ['add-invoice', { settlementId: 'BF10', document: invoice }, CLOSED],
  ['add-invoice', { settlementId: 'BF99', document: invoice }, CLOSED],
  ['add-credit-note', { settlementId: 'BF11', creditNote: invoice }, CLOSED],
  ['add-credit-note', { settlementId: 'BF02', creditNote: invoice }, 'Insufficient permissions', 'lecteur'],
  [
    'add-payment',
    { settlementId: 'BF02', payment: { ...payment, treasuryId: 'T6' } },
    'La caisse est fermée : rien n’a été enregistré.',
  ],
  ['add-payment', { settlementId: 'BF02', payment: { ...payment, amount: 9_000_000 } }, 'Solde de caisse insuffisant.'],
  [
    'cancel-invoice',
    {
      settlementId: 'BF03',
      documentId: 'FA-301',
      creditNote: cancellation(),
      stockAdjustments: [{ ...leaving[0], delta: -96 }],
    },
    'Stock insuffisant.',
  ],
  ['remove-invoice', { settlementId: 'BF03', documentId: 'FA-301' }, 'Un bordereau garde au moins une facture.'],
  ['remove-invoice', { settlementId: 'BF01', documentId: 'FA-102' }, 'Cette facture est annulée : elle reste.'],
  ['move-invoice', { ...move, documentId: 'FA-301' }, GONE],
  ['move-invoice', { ...move, targetSettlementId: 'BF10' }, CLOSED],
  ['move-invoice', { ...move, targetSettlementId: 'BF14' }, 'Ce bordereau ne convient pas.'],
  ['move-invoice', { ...move, targetSettlementId: 'BF12' }, 'Une facture ne change pas de devise.'],
  ['settlement-unarchive', { settlementId: 'BF11' }, 'Ce bordereau fournisseur n’est pas archivé.'],
])('%s of %j is refused without a trace: %s', async (operation, body, error, username) => {
  const { business, run } = await start(username);
  const stored = () => COLLECTIONS.map(business.records);
  const before = stored();
  expect((await run(operation, body)).body).toEqual({ error });
  expect(stored()).toEqual(before);
});

const COLLECTIONS = ['supplier_settlements', 'supplier_documents', 'purchase_orders', 'treasury_movements', 'products'];
