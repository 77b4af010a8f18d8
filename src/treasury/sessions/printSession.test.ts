import { expect, test } from 'vitest';
import type { Movement, Treasury } from '../../../dev-server/areas/cashBook';
import { startCollector } from '../../../tests/support/collector';

test('the ticket of a session has all its movements, or is not printed', async () => {
  const { phone, business, app } = await startCollector(() => import('./printSession'), 'admin');
  const printed: string[] = [];
  phone.bridges.ZuviPrint = { print: (html: string) => printed.push(html) };

  const treasuries = business.collection<Treasury>('treasuries');
  const shown = { ...treasuries.get('T2')! };
  const createdAt = new Date(phone.now()).toISOString();
  for (let sale = 0; sale < 600; sale++) {
    const movement = { id: `SALE${sale}`, treasuryId: 'T2', type: 'in', amount: 1_000, description: 'Vente' } as const;
    business.collection<Movement>('treasury_movements').insert({ ...movement, date: createdAt, createdAt, balance: 0 });
  }
  treasuries.update('T2', { balance: shown.balance + 600_000 });

  const { printSessionReceipt, printClosingPreview } = app();
  const found = { actualBalance: shown.balance + 600_000, denominations: undefined };
  for (const printTicket of [
    () => printSessionReceipt(shown, '58mm'),
    () => printClosingPreview(shown, found, '58mm'),
  ]) {
    for (const path of ['/treasury_movements/query', '/treasuries/T2']) {
      business.levers.refuseNext({ path, status: 503 });
      await printTicket();
      expect(printed).toEqual([]);
    }
    await printTicket();
    expect(printed.splice(0)).toEqual([expect.stringContaining('Aucun écart')]);
  }
});
