// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { expect, test, vi } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { ConfirmProvider } from '../kit/sheets/ConfirmProvider';
import { installPlatform } from '../link/platform';
import { useSuppliers } from './useSuppliers';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let stored: Record<string, object[]> | undefined;
vi.mock('../link/apiRequest', () => ({
  async apiRequest(path: string, { method } = { method: 'GET' }) {
    if (method !== 'GET') return {};
    if (!stored) throw new Error('Lien coupé');
    return stored[path];
  },
}));

let lists: ReturnType<typeof useSuppliers>;
const seen: string[] = [];
function Page() {
  lists = useSuppliers();
  const { suppliers, settlements, loading, error } = lists;
  const rows = [...suppliers, ...settlements].map(({ id }) => id).join(' ');
  const state = `${rows}${loading ? ' …' : ''}${error ? ` ${error}` : ''}`;
  if (seen[seen.length - 1] !== state) seen.push(state);
  return null;
}

test('the next page shows what is known at once, also when it cannot be read again, until somebody writes', async () => {
  installPlatform(createPhone().platform);
  stored = {
    '/suppliers': [
      { id: 'Z', name: 'Zoma' },
      { id: 'old', name: 'Bar', deletedAt: '2027-01-01' },
      { id: 'E', name: 'Éva' },
    ],
    '/supplier_settlements': [
      { id: '1', status: 'merged' },
      { id: '2', date: '2027-01-04' },
      { id: '3', deletedAt: 'x' },
    ],
  };
  const root = createRoot(document.createElement('div'));
  const open = async (key: string) => {
    seen.length = 0;
    await act(async () =>
      root.render(
        <MemoryRouter key={key}>
          <ConfirmProvider>
            <Page />
          </ConfirmProvider>
        </MemoryRouter>,
      ),
    );
    return seen;
  };
  expect(await open('first')).toEqual([' …', 'E Z 2 1']);
  stored = undefined;
  expect(await open('second')).toEqual(['E Z 2 1', 'E Z 2 1 Lien coupé']);
  await act(async () => void (await lists.deleteSupplier('Z')));
  expect(await open('third')).toEqual([' …', ' Lien coupé']);
  await act(async () => root.unmount());
});
