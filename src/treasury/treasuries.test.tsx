// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { STORAGE_KEYS } from '../link/keys';
import { installPlatform } from '../link/platform';
import { filterAccessibleTreasuries, type Treasury } from './treasuryRecord';
import { caissesUtilisables, choisirCaisseParDefaut } from './usableTreasuries';
import {
  resetTreasuriesCache,
  type TreasuriesState,
  usePendingTransfers,
  useTreasuries,
  useTreasury,
  useTreasuryMovements,
} from './useTreasuries';

/** The answers still owed, by path. */
const asked: { path: string; body: unknown; answer: (value: unknown) => Promise<void>; fail: () => Promise<void> }[] =
  [];
vi.mock('../link/apiRequest', () => ({
  apiRequest: (path: string, { body }: { body?: unknown } = {}) =>
    new Promise((resolve, reject) =>
      asked.push({
        path,
        body,
        answer: (value) => act(async () => resolve(value)),
        fail: () => act(async () => reject(new Error(''))),
      }),
    ),
}));

const treasury = (id: string, fields: Partial<Treasury> = {}): Treasury => ({
  id,
  name: id,
  type: 'cash',
  balance: 0,
  isOpen: false,
  assignedUserIds: ['U1'],
  warehouseId: null,
  ...fields,
});
const ids = (list: readonly { id: string }[]) => list.map(({ id }) => id).join(' ');

describe('the treasuries that a user may use', () => {
  const all = [
    treasury('closed'),
    treasury('open', { isOpen: 1 }),
    treasury('here', { warehouseId: '3', assignedUserIds: '["U1"]' }),
    treasury('elsewhere', { warehouseId: '4' }),
    treasury('of-others', { assignedUserIds: ['U2'] }),
    treasury('of-nobody', { assignedUserIds: 'U1' }),
  ];

  test.each([
    ['his own, in his warehouse and without one', { id: 'U1', role: 'cashier' }, 'open closed here'],
    ['every one, for an administrator', { id: 'U9', role: 'admin' }, 'open closed elsewhere here of-nobody of-others'],
    ['none, without a user', null, ''],
  ])('%s', (_, user, expected) => {
    expect(ids(filterAccessibleTreasuries(all, user, '3'))).toBe(expected);
  });

  test('take cash only when he has opened them, other money at any time', () => {
    const usable = [
      treasury('mine', { isOpen: true, openedByUserId: 'U1' }),
      treasury('mine-closed', { openedByUserId: 'U1' }),
      treasury('other', { isOpen: true, openedByUserId: 'U2' }),
      treasury('bank', { type: 'bank' }),
      treasury('bank-2', { type: 'bank', isOpen: true }),
      treasury('phone', { type: 'mobile_money' }),
    ];
    const of = (method: 'cash' | 'check' | 'mobile_money') => caissesUtilisables(usable, method, 'U1');
    expect([ids(of('cash')), ids(of('check')), ids(of('mobile_money'))]).toEqual(['mine', 'bank bank-2', 'phone']);
    expect(caissesUtilisables(usable, 'cash', undefined)).toEqual([]);
    expect(choisirCaisseParDefaut(of('check'), 'mine', 'check')).toBe('');
    expect(choisirCaisseParDefaut(of('check'), 'bank-2', 'check')).toBe('bank-2');
    expect(choisirCaisseParDefaut(of('mobile_money'), '', 'mobile_money')).toBe('phone');
    expect(choisirCaisseParDefaut(usable, '', 'cash')).toBe('mine');
  });
});

function Page({ see }: { see: () => void }) {
  see();
  return null;
}

describe('reading them', () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  let root: ReturnType<typeof createRoot>;
  /** Shows a page that uses the hook; gives what the hook says now. */
  async function show<State>(use: () => State): Promise<() => State> {
    let state: State;
    const see = () => {
      state = use();
    };
    root = createRoot(document.body.appendChild(document.createElement('div')));
    await act(async () => root.render(<Page see={see} />));
    return () => state;
  }
  const next = () => {
    const found = asked.findIndex(({ path }) => path !== '/warehouses');
    return asked.splice(found, 1)[0]!;
  };

  beforeEach(() => {
    const phone = createPhone();
    phone.local.set(STORAGE_KEYS.user, JSON.stringify({ id: 'U1', role: 'cashier' }));
    installPlatform(phone.platform);
    resetTreasuriesCache();
    asked.length = 0;
  });
  afterEach(() => act(async () => root.unmount()));

  test('the next page shows the last list at once, with what was read of one treasury since', async () => {
    const first = await show(useTreasuries);
    expect(first()).toMatchObject({ loading: true, accessible: [] });
    await next().answer([treasury('T1'), null, treasury('T2')]);
    expect(first()).toMatchObject({ loading: false, relecture: false, error: null });
    await act(async () => root.unmount());

    const one = await show(() => useTreasury('T1'));
    await next().answer(treasury('T1', { balance: 5_000 }));
    expect(one().treasury?.balance).toBe(5_000);
    await act(async () => root.unmount());

    const second = await show(useTreasuries);
    expect(second()).toMatchObject({ loading: false, relecture: true, all: [{ balance: 5_000 }, { balance: 0 }] });
    await next().fail();
    expect(second()).toMatchObject({ error: 'Erreur de chargement des caisses', all: [{ id: 'T1' }, { id: 'T2' }] });
  });

  test('an answer that a later read has overtaken changes nothing', async () => {
    const page = await show(useTreasuries);
    const slow = next();
    let refreshed: Awaited<ReturnType<TreasuriesState['refresh']>> | undefined;
    await act(
      async () =>
        void page()
          .refresh()
          .then((list) => (refreshed = list)),
    );
    await next().answer([treasury('new')]);
    await slow.answer([treasury('old')]);
    expect([ids(page().all), ids(refreshed ?? [])]).toEqual(['new', 'new']);
  });

  test('movements come newest first; another treasury starts anew', async () => {
    let id = 'T1';
    const page = await show(() => useTreasuryMovements(id));
    const query = next();
    expect(query.body).toEqual({ where: { treasuryId: 'T1' }, orderBy: '-date', limit: 200 });
    await query.answer([
      { id: 'none' },
      null,
      { id: 'deleted', date: '2027-01-05', deletedAt: '2027-01-06' },
      { id: 'created', createdAt: '2027-01-02' },
      { id: 'dated', date: '2027-01-03T00:00:10Z', createdAt: '2027-01-04T08:00:10Z' },
      { id: 'later', date: '2027-01-03', createdAt: '2027-01-04T08:00:20Z' },
    ]);
    expect(ids(page().data!)).toBe('later dated created none');
    id = 'T2';
    // Any change of the page shows the other treasury.
    const { refresh } = page();
    await act(async () => void refresh());
    await next().fail();
    expect(page()).toMatchObject({ data: undefined, loading: true });
    await next().answer({ error: 'x' });
    expect(page()).toMatchObject({ data: undefined, error: 'Format de réponse serveur inattendu' });
  });

  test('a transfer out of a treasury and into it is pending once', async () => {
    const page = await show(() => usePendingTransfers('T1'));
    await next().answer([{ id: 'A' }, null, { id: 'B' }]);
    const incoming = next();
    expect(incoming.body).toEqual({ where: { status: 'pending', toTreasuryId: 'T1' } });
    await incoming.answer([{ id: 'B' }, { id: 'C' }]);
    expect(ids(page().transfers)).toBe('A B C');
  });
});
