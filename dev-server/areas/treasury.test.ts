import { expect, test } from 'vitest';
import { contradictions } from '../../tests/support/books';
import { businessOf, signIn } from '../../tests/support/business';
import { createPhone } from '../../tests/support/phone';

async function start() {
  const business = businessOf(createPhone());
  const stations = new Map<string, Awaited<ReturnType<typeof signIn>>>();
  /** Status and body of an operation that this user asks for. */
  const run = async (username: string, operation: string, body: object) => {
    if (!stations.has(username)) stations.set(username, await signIn(business, username));
    return stations.get(username)!('POST', `/_operations/treasury-${operation}`, body);
  };
  const treasury = (id: string) => business.collection('treasuries').get(id);
  const balances = (...ids: string[]) => ids.map((id) => treasury(id)?.balance);
  const lastTransfer = () => String(business.records('treasury_transfers').at(-1)!.id);
  return { business, run, treasury, balances, lastTransfer };
}

const OK = { status: 200, body: { ok: true } };

test('a session is counted, handed over, refused, and leaves its money for the next one', async () => {
  const { business, run, treasury, balances, lastTransfer } = await start();
  const before = treasury('T4')?.openedAt;
  expect(await run('caisse', 'open', { treasuryId: 'T4', initialBalance: 60_000 })).toMatchObject(OK);
  expect(treasury('T4')).toMatchObject({
    isOpen: true,
    balance: 60_000,
    initialBalance: 60_000,
    openedByUserId: 'U-caisse',
  });
  expect(treasury('T4')?.openedAt).not.toBe(before);
  const sale = {
    treasuryId: 'T4',
    type: 'in',
    amount: 2_500.5,
    description: ' Vente ',
    date: '2026-12-24T10:00:00.000Z',
  };
  expect(await run('caisse', 'movement', sale)).toMatchObject({ body: { movement: sale } });
  await run('caisse', 'movement', { treasuryId: 'T4', type: 'out', amount: 500, description: 'Taxi' });

  const count = { actualBalance: 62_100, denominations: { 20000: 3, 2000: 1, 100: 1 }, denominationTotal: 62_100 };
  const closing = await run('caisse', 'close', { treasuryId: 'T4', destTreasuryId: 'T2', ...count });
  expect(closing).toMatchObject({
    body: {
      receipt: {
        ...count,
        initialBalance: 60_000,
        expectedBalance: 62_000.5,
        difference: 99.5,
        totalIn: 2_500.5,
        totalOut: 500,
      },
    },
  });
  expect((closing.body as { receipt: { movements: unknown[] } }).receipt.movements).toHaveLength(3);
  expect(treasury('T4')).toMatchObject({ isOpen: false, balance: 0, finalBalance: 62_100 });
  expect(balances('T2')).toEqual([212_450.5]);

  // The cashier uses the destination; the sender of another warehouse's money would not.
  expect(await run('recouvre', 'transfer-reject', { transferId: lastTransfer() })).toMatchObject({ status: 403 });
  expect(await run('caisse', 'transfer-reject', { transferId: lastTransfer(), reason: 'Refusé' })).toMatchObject(OK);
  expect(treasury('T4')).toMatchObject({ isOpen: false, balance: 62_100 });
  expect(business.records('treasury_receipts').at(-1)).toMatchObject({ cancelledAt: expect.any(String) });
  expect(contradictions(business)).toEqual([]);
});

test('a transfer leaves at once, may be sent elsewhere, and arrives when it is confirmed', async () => {
  const { business, run, balances, lastTransfer } = await start();
  const draft = { fromTreasuryId: 'T2', toTreasuryId: 'T8', amount: 12_450.5, description: 'Monnaie' };
  expect(await run('pdv', 'transfer-create', draft)).toMatchObject({
    body: { transfer: { ...draft, status: 'pending' } },
  });
  expect(balances('T2', 'T8')).toEqual([200_000, 900_000]);
  // The phone looks for a cash movement in doubt by its text: a transfer's must not be taken for it.
  expect(business.collection('treasury_movements').count({ description: 'Monnaie' })).toBe(0);

  const transferId = lastTransfer();
  const elsewhere = { transferId, toTreasuryId: 'T5' };
  expect(await run('pdv', 'transfer-update-destination', elsewhere)).toMatchObject({ status: 403 });
  expect(await run('admin', 'transfer-update-destination', elsewhere)).toMatchObject(OK);
  expect(await run('pdv', 'transfer-validate', { transferId })).toMatchObject(OK);
  expect(balances('T2', 'T5', 'T8')).toEqual([200_000, 3_462_450.5, 900_000]);
  expect(await run('pdv', 'transfer-cancel', { transferId })).toMatchObject({
    status: 409,
    body: { error: 'Ce transfert a déjà été traité.' },
  });
  expect(contradictions(business)).toEqual([]);
});

test.each<[string, string, object, number]>([
  ['opening an open treasury', 'open', { treasuryId: 'T1', initialBalance: 200_000 }, 409],
  ['opening with less than what is left', 'open', { treasuryId: 'T4', initialBalance: 24_999 }, 409],
  ['opening with too much', 'open', { treasuryId: 'T9', initialBalance: 999_000_001 }, 400],
  ['a movement of a closed treasury', 'movement', { treasuryId: 'T9', type: 'in', amount: 1, description: 'x' }, 409],
  ['more than there is', 'movement', { treasuryId: 'T1', type: 'out', amount: 108_000.01, description: 'x' }, 409],
  ['an amount as text', 'movement', { treasuryId: 'T1', type: 'in', amount: '5', description: 'x' }, 400],
  ['a movement without a motive', 'movement', { treasuryId: 'T1', type: 'in', amount: 5, description: '' }, 400],
  ['closing twice', 'close', { treasuryId: 'T3', actualBalance: 0 }, 409],
  ['closing without a place for the money', 'close', { treasuryId: 'T1', actualBalance: 5 }, 409],
  ['closing into a closed treasury', 'close', { treasuryId: 'T1', actualBalance: 5, destTreasuryId: 'T3' }, 409],
  ['a transfer to itself', 'transfer-create', { fromTreasuryId: 'T1', toTreasuryId: 'T1', amount: 5 }, 409],
  ['a transfer into euros', 'transfer-create', { fromTreasuryId: 'T1', toTreasuryId: 'T7', amount: 5 }, 409],
  ['an unknown treasury', 'open', { treasuryId: 'T0', initialBalance: 0 }, 404],
])('%s is refused and changes nothing', async (_, operation, body, status) => {
  const { business, run } = await start();
  const all = () =>
    ['treasuries', 'treasury_movements', 'treasury_transfers', 'treasury_receipts'].map(business.records);
  const before = all();
  expect(await run('admin', operation, body)).toMatchObject({ status });
  expect(all()).toEqual(before);
});

test('only a treasury that was never used can be deleted, and only by who may', async () => {
  const { business } = await start();
  const [admin, cashier] = [await signIn(business), await signIn(business, 'caisse')];
  expect(await cashier('DELETE', '/treasuries/T9')).toMatchObject({ status: 403 });
  expect(await admin('DELETE', '/treasuries/T3')).toMatchObject({ status: 409 });
  expect(await admin('DELETE', '/treasuries/T9')).toMatchObject({ status: 200 });
  expect(await admin('GET', '/treasuries/T9')).toMatchObject({ status: 404 });
});
