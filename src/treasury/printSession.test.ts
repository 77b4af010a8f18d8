import { expect, test } from 'vitest';
import type { Movement, Treasury } from '../../dev-server/areas/cashBook';
import { PRACTICE_SECRET } from '../../dev-server/settings';
import { startApplication } from '../../tests/support/application';
import { businessOf } from '../../tests/support/business';
import { createPhone } from '../../tests/support/phone';

test('the ticket of a session has all its movements, or is not printed', async () => {
  const phone = createPhone();
  const business = businessOf(phone);
  const printed: string[] = [];
  phone.bridges.ZuviPrint = { print: (html: string) => printed.push(html) };
  const application = await startApplication(phone, async () => ({
    ...(await import('./printSession')),
    ...(await import('../link/account')),
    ...(await import('../link/relay')),
  }));
  application.enregistrerCodeServeur(business.room);
  await application.pairPhone(PRACTICE_SECRET);
  await application.login('admin', PRACTICE_SECRET);

  const treasuries = business.collection<Treasury>('treasuries');
  const shown = treasuries.get('T2')!;
  const createdAt = new Date(phone.now()).toISOString();
  for (let sale = 0; sale < 600; sale++) {
    const movement = { id: `SALE${sale}`, treasuryId: 'T2', type: 'in', amount: 1_000, description: 'Vente' } as const;
    business.collection<Movement>('treasury_movements').insert({ ...movement, date: createdAt, createdAt, balance: 0 });
  }
  treasuries.update('T2', { balance: shown.balance + 600_000 });

  for (const path of ['/treasury_movements/query', '/treasuries/T2']) {
    business.levers.refuseNext({ path, status: 503 });
    await application.printSessionReceipt({ ...shown }, '58mm');
    expect(printed).toEqual([]);
  }
  await application.printSessionReceipt({ ...shown }, '58mm');
  expect(printed).toHaveLength(1);
  expect(printed[0]).toContain('Aucun écart');
});
