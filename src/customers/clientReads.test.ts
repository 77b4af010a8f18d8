import { expect, test, vi } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { readWarehouses } from '../kit/warehouses';
import { installPlatform } from '../link/platform';
import { readClientChoices } from './clientReads';

const apiRequest = vi.fn();
vi.mock('../link/apiRequest', () => ({ apiRequest: (...args: unknown[]) => apiRequest(...args) }));

test('what cannot be read leaves nothing to choose, but the warehouses stay those that were read last', async () => {
  installPlatform(createPhone().platform);
  apiRequest.mockResolvedValueOnce([{ id: '3', name: 'Ivato' }]);
  await readWarehouses();
  apiRequest.mockRejectedValue(new Error('Lien coupé'));
  expect(await readClientChoices()).toEqual({ warehouses: [{ id: '3', name: 'Ivato' }], zones: [], categories: [] });
});
