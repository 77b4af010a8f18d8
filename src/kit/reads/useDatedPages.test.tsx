// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import type { CollectionQuery } from './reads';
import { type DatedPages, useDatedPages } from './useDatedPages';

interface Order {
  id: number;
  date: string;
}

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
const requests: { body: CollectionQuery; answer: (rows: Order[]) => void; fail: (cause: Error) => void }[] = [];
vi.mock('../../link/apiRequest', () => ({
  apiRequest: (_path: string, { body }: { body: CollectionQuery }) =>
    new Promise((answer, fail) => requests.push({ body, answer, fail })),
}));

let pages: DatedPages<Order>;
function Orders({ status, isShown = true }: { status: string; isShown?: boolean }) {
  pages = useDatedPages({ of: 'orders', table: 'orders', where: { status }, size: 2, nextSize: 5, isShown });
  return null;
}

test('a list follows its filter while it is shown, and its further pages keep to the filter of its rows', async () => {
  const root = createRoot(document.createElement('div'));
  const show = (status: string, isShown?: boolean) =>
    act(async () => root.render(<Orders status={status} isShown={isShown} />));
  const rows = (...ids: number[]) => ids.map((id) => ({ id, date: `2027-01-0${id}` }));
  const state = () => [pages.rows.map(({ id }) => id).join(), pages.reading, pages.failure?.page, pages.isEnd];

  await show('late', false);
  expect(requests).toHaveLength(0);
  await show('late');
  await show('open');
  await act(async () => requests[1]!.answer(rows(9, 8)));
  // That of the filter before.
  await act(async () => requests[0]!.answer(rows(1)));
  expect(state()).toEqual(['9,8', undefined, undefined, false]);

  await act(async () => void pages.readNext());
  await act(async () => requests[2]!.fail(new Error('Lien coupé')));
  expect(state()).toEqual(['9,8', undefined, 'next', false]);
  await show('paid', false);
  await act(async () => void pages.retry());
  expect(requests[3]!.body).toMatchObject({ where: { status: 'open' }, limit: 6 });
  await act(async () => requests[3]!.answer(rows(8, 7)));
  expect(state()).toEqual(['9,8,7', undefined, undefined, true]);

  // The rows stay until those of the new filter are there.
  await show('paid');
  expect(state()).toEqual(['9,8,7', 'first', undefined, true]);
  expect(requests[4]!.body).toMatchObject({ where: { status: 'paid' }, limit: 2 });
  await act(async () => root.unmount());
});
