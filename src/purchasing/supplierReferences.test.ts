import { expect, test, vi } from 'vitest';
import { controlerFournisseur } from './supplierReferences';

const apiRequest = vi.fn();
vi.mock('../link/apiRequest', () => ({ apiRequest: (path: string) => apiRequest(path) }));

test('a supplier is kept by his products, and by his documents, which are counted', async () => {
  const answers: Record<string, unknown> = {
    '/_operations/check-references': { settlements: false, documents: true, purchaseOrders: true },
    '/product_suppliers/query': [{}],
    '/supplier_documents/count': { count: 3 },
  };
  apiRequest.mockImplementation(async (path: string) => answers[path]);
  expect(await controlerFournisseur('F1')).toMatchObject({
    liens: ['produits (fournisseur lié)', '3 documents', 'des bons de commande'],
  });
});
