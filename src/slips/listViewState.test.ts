import { expect, test } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { installPlatform } from '../link/platform';
import { DEFAULT_LIST_VIEW, readListViewState, saveListViewState } from './listViewState';

test('the list is remembered for half an hour, and starts anew where nothing usable is stored', () => {
  const phone = createPhone();
  installPlatform(phone.platform);
  const anew = { state: DEFAULT_LIST_VIEW, scrollY: 0 };
  const left = { state: { ...DEFAULT_LIST_VIEW, search: 'Rasoa', visibleCount: 120 }, scrollY: 9_500 };
  expect(readListViewState()).toEqual(anew);
  saveListViewState(left);
  phone.jump(1_800_000);
  expect(readListViewState()).toEqual(left);
  phone.jump(1);
  expect(readListViewState()).toEqual(anew);
  expect(phone.session.size).toBe(0);

  for (const stored of ['', 'null', '[]', '{"state":{"search":"a"}}', '{']) {
    phone.session.set('zuvi.mobile.bordereaux.list.v1', stored);
    expect(readListViewState(), stored).toEqual(anew);
  }
  const read = (state: unknown) => {
    phone.session.set('zuvi.mobile.bordereaux.list.v1', JSON.stringify({ state, ts: phone.now() }));
    return readListViewState().state;
  };
  expect(read({ search: 'a' })).toEqual({ ...DEFAULT_LIST_VIEW, search: 'a' });
  const damaged = { view: 'map', statusFilter: 'none', amountFilter: 5, visibleCount: '60', other: 1 };
  expect(read({ ...damaged, search: 'a' })).toEqual({ ...DEFAULT_LIST_VIEW, search: 'a' });
  expect([null, [5], 'x', { search: {} }].map(read)).toEqual(Array(4).fill(DEFAULT_LIST_VIEW));
});
