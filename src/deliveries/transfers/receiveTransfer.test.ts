import { beforeEach, expect, test } from 'vitest';
import { startCollector } from '../../../tests/support/collector';
import type { StockTransfer, StockTransferLine } from './stockTransfer';

/** The transfer of a worked example: 120 units of P1, 10 crates K1 and 120 units of P2, which its screen shows as 5. */
const ID = 'TR1';
const PATH = 'transfer-receive';
const IN_DOUBT = /^La réponse s’est perdue en route/;

let shop: Awaited<ReturnType<typeof startShop>>;
beforeEach(async () => {
  shop = await startShop();
});

/** A phone whose user receives transfers, at a server computer that knows a reception by its key alone. */
async function startShop() {
  const phone = await startCollector(
    async () => ({
      ...(await import('./receiveTransfer')),
      ...(await import('../../journal/marker')),
      ...(await import('../../journal/useGuardedSend')),
    }),
    'pdv',
  );
  const { business } = phone;
  business.areas.stockTransfers.checksStatus = false;
  let shown = structuredClone(business.collection('stock_transfers').get(ID)) as unknown as StockTransfer;
  return {
    ...phone,
    stock: () => ['P1', 'K1', 'P2'].map((itemId) => business.areas.stock.at('3', itemId)),
    /** Opens the sheet. */
    open() {
      const { createGuard, receiveTransfer } = phone.app();
      const seen = { received: 0, isOpen: true };
      const guard = createGuard(() => {
        seen.isOpen = false;
        close();
      });
      const close = guard.open();
      return {
        seen,
        close: guard.close,
        async press(waitMs = 200_000): Promise<string | undefined> {
          guard.send(async (press) => {
            if (!(await receiveTransfer(press, shown, (now) => (shown = now)))) return;
            seen.received++;
            press.close();
          });
          await phone.phone.advance(waitMs);
          return guard.state().alert;
        },
      };
    },
  };
}

const BEFORE = [440, 35, 3];
const AFTER = [560, 45, 123];

test('a lost answer, a press without a link, and another one: the goods come in once', async () => {
  const { phone, business, open, stock } = shop;
  const sheet = open();
  business.levers.loseNextAnswer({ path: PATH });
  expect(await sheet.press(20_000)).toMatch(IN_DOUBT);
  expect(stock()).toEqual(AFTER);
  await phone.setOnline(false);
  business.levers.endLinks();
  expect(await sheet.press()).toMatch(/^Impossible de vérifier/);
  await phone.setOnline(true);
  await phone.advance(60_000);
  expect(await sheet.press()).toBeUndefined();
  expect([sheet.seen, stock()]).toEqual([{ received: 1, isOpen: false }, AFTER]);
});

test('after 10 minutes nothing is sent before the transfer was read', async () => {
  const { phone, business, open, stock } = shop;
  business.levers.loseNextAnswer({ path: PATH });
  const first = open();
  expect(await first.press(20_000)).toMatch(IN_DOUBT);
  first.close();
  await phone.advance(600_000);
  const second = open();
  business.levers.refuseNext({ path: 'stock_transfers', status: 503, error: 'Base occupée' });
  expect(await second.press()).toMatch(/^Impossible de vérifier/);
  expect(await second.press()).toBeUndefined();
  expect([second.seen.received, stock()]).toEqual([1, AFTER]);
});

test('a transfer that another phone has received since is not received again', async () => {
  const { business, open, stock } = shop;
  business.collection('stock_transfers').update(ID, { status: 'received' });
  const sheet = open();
  expect(await sheet.press()).toBeUndefined();
  expect([sheet.seen.received, stock()]).toEqual([1, BEFORE]);
});

test('a transfer that the office has corrected since is shown anew before it comes in', async () => {
  const { business, open, stock } = shop;
  const transfers = business.collection('stock_transfers');
  const [first, ...others] = transfers.get(ID)!.lines as StockTransferLine[];
  transfers.update(ID, { lines: [{ ...first, quantity: Number(first!.quantity) / 10 }, ...others] });
  const sheet = open();
  expect(await sheet.press()).toMatch(/^Ce transfert a été modifié/);
  expect(stock()).toEqual(BEFORE);
  expect(await sheet.press()).toBeUndefined();
  expect(stock()).toEqual([452, 45, 123]);
});

test('nothing comes in while nobody can tell whether it was corrected', async () => {
  const { business, open, stock } = shop;
  business.levers.refuseNext({ path: 'stock_transfers', status: 503, error: 'Base occupée' });
  expect(await open().press()).toMatch(/^Impossible de lire/);
  expect(stock()).toEqual(BEFORE);
});

test('a clear refusal is told, and the next press is a new one', async () => {
  const { business, open, stock } = shop;
  const sheet = open();
  business.levers.refuseNext({ path: PATH, error: 'Entrepôt en inventaire.' });
  expect(await sheet.press()).toBe('Entrepôt en inventaire.');
  expect(await sheet.press()).toBeUndefined();
  expect(stock()).toEqual(AFTER);
});

test('a late success closes only the opening that was pressed', async () => {
  const { business, open, stock } = shop;
  const late = open();
  business.levers.delayNext({ path: PATH, ms: 70_000 });
  expect(await late.press(61_000)).toMatch(/^Délai dépassé/);
  late.close();
  const next = open();
  await shop.phone.advance(30_000);
  expect([late.seen.received, next.seen, stock()]).toEqual([1, { received: 0, isOpen: true }, AFTER]);
});
