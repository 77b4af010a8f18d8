import { expect, test, vi } from 'vitest';
import { controlerClient } from './clientReferences';

const apiRequest = vi.fn();
vi.mock('../link/apiRequest', () => ({ apiRequest: (path: string) => apiRequest(path) }));

test('the documents of a customer are counted, or at least named', async () => {
  const report = { settlements: false, creditNotes: false, deliveryNotes: false };
  const answers: Record<string, unknown> = {
    '/_operations/check-references': { ...report, payments: true, invoices: true, orders: true },
    '/invoices/count': { count: 1234 },
    '/payments/count': { count: 1 },
  };
  apiRequest.mockImplementation(async (path: string) => answers[path]);
  expect(await controlerClient('C1')).toMatchObject({ liens: ['1\u202f234 factures', '1 paiement', 'des commandes'] });
});
