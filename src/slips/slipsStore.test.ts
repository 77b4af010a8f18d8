import { beforeEach, expect, test, vi } from 'vitest';
import { createPhone } from '../../tests/support/phone';
import { creditNote, invoice, payment } from '../../tests/support/slipDocuments';

const LIST = '/settlementSlips/list';
const CLIENTS = '/clients';
const RULE = '/settings/settlementSplitRuleSince';

/** What the server computer answers to a read, or to a "PATCH …": a value, a failure, or a promise of either. */
const answers = new Map<string, unknown>();
const apiRequest = vi.fn(async (path: string, options?: unknown) => {
  const answer = await answers.get(options ? `PATCH ${path}` : path);
  if (answer instanceof Error) throw answer;
  return answer;
});
vi.mock('../link/apiRequest', () => ({
  apiRequest: (path: string, options?: unknown) => apiRequest(path, options),
}));

const slip = (id: string, fields: object = {}) => ({
  id,
  status: 'validated',
  clientName: 'Rasoa',
  nuBalance: 100,
  embBalance: 0,
  totalAmount: 100,
  documents: [],
  ...fields,
});
const failure = (status: number) => Object.assign(new Error(`Refus ${status}`), { status });

async function start({ modules = ['nav:settlements'] } = {}) {
  vi.resetModules();
  const phone = createPhone();
  const { installPlatform } = await import('../link/platform');
  installPlatform(phone.platform);
  const { setCurrentUser } = await import('../link/session');
  setCurrentUser({ id: 'U1', username: 'u', fullName: 'U', role: 'recouvreur', warehouseIds: [], modules });
  const store = await import('./slipsStore');
  store.startSlips();
  const watch = async () => {
    const leave = store.watchSlips(() => {});
    await phone.settle();
    return leave;
  };
  return { phone, watch, ...store };
}

const calls = (path: string) => apiRequest.mock.calls.filter(([called]) => called === path).length;

beforeEach(() => {
  apiRequest.mockClear();
  answers.clear();
  answers
    .set(LIST, [slip('S1')])
    .set(CLIENTS, [{ id: 'C1', name: 'Rasoa' }])
    .set(RULE, {});
});

test.each([
  { before: 'nothing', wait: 30_000 },
  { before: 'a write', wait: 5_000 },
  { before: 'a failure', wait: 60_000 },
  { before: 'two failures', wait: 120_000 },
  { before: 'a write and a failure', wait: 10_000 },
])('after a read and $before, the next read starts $wait ms later', async ({ before, wait }) => {
  const { phone, watch, rafraichirBordereaux, marquerBordereauxPerimes } = await start();
  await watch();
  await phone.advance(1_000);
  await watch();
  expect(calls(LIST)).toBe(1);

  // The clock stands at a tick of the polling.
  await phone.advance(4_000);
  if (before.includes('write')) marquerBordereauxPerimes({ relire: false });
  if (before.includes('failure')) answers.set(LIST, failure(0));
  if (before !== 'a write') await rafraichirBordereaux();
  if (before === 'two failures') await rafraichirBordereaux();
  const reads = calls(LIST);
  await phone.advance(wait - 1);
  expect(calls(LIST)).toBe(reads);
  await phone.advance(1);
  expect(calls(LIST)).toBe(reads + 1);
});

test('a hidden page reads nothing; it reads when it is seen again, unless it has just done so', async () => {
  const { phone, watch } = await start();
  const leave = await watch();
  await phone.setVisible(false);
  await phone.setVisible(true);
  expect(calls(LIST)).toBe(1);
  await phone.setVisible(false);
  await phone.advance(300_000);
  expect(calls(LIST)).toBe(1);
  phone.visible = true;
  phone.emit('zuvi-resume');
  phone.emit('visibilitychange');
  await phone.settle();
  expect(calls(LIST)).toBe(2);

  leave();
  await phone.advance(300_000);
  phone.emit('zuvi-resume');
  expect(calls(LIST)).toBe(2);
});

test('a write that the running read does not cover leaves its list stale, and one more read follows', async () => {
  const { phone, watch, slipsState, marquerBordereauxPerimes, relireBordereauxSiPerimes } = await start();
  marquerBordereauxPerimes();
  expect(apiRequest).not.toHaveBeenCalled();
  await watch();
  expect(slipsState()).toMatchObject({ luA: phone.now(), perimee: false, enCours: false, erreur: null });

  marquerBordereauxPerimes({ relire: false });
  expect([slipsState().perimee, calls(LIST)]).toEqual([true, 1]);
  let answer = (_: unknown) => {};
  answers.set(LIST, new Promise((resolve) => (answer = resolve)));
  relireBordereauxSiPerimes();
  relireBordereauxSiPerimes();
  expect(calls(LIST)).toBe(2);

  marquerBordereauxPerimes();
  marquerBordereauxPerimes();
  const seen: boolean[] = [];
  const { watchSlips } = await import('./slipsStore');
  watchSlips(() => slipsState().enCours || seen.push(slipsState().perimee));
  answer([slip('S1')]);
  await phone.settle();
  expect([seen, calls(LIST)]).toEqual([[true, false], 3]);
});

test('an unchanged list changes nothing; missing balances are worked out, again once their rule can be read', async () => {
  const { phone, watch, slipsState, rafraichirBordereaux } = await start();
  const documents = [invoice({ goods: 100, deposit: 50 })];
  const asPaid = { nuBalance: undefined, documents: JSON.stringify(documents) };
  const list = [
    slip('S2', { clientName: 'Zo' }),
    slip('S1', asPaid),
    slip('S3', { clientName: 'Zoé', documents: '[]' }),
  ];
  answers.set(LIST, list).set(RULE, failure(403));
  await watch();
  await phone.advance(3_000);
  const first = slipsState();
  expect(first.all).toEqual([
    { ...list[1], documents, nuBalance: 100, embBalance: 50 },
    list[0],
    { ...list[2], documents: [] },
  ]);
  expect(first.all[1]).toBe(list[0]);

  answers.set(RULE, { value: '2020-01-01' });
  await rafraichirBordereaux();
  const second = slipsState();
  expect(second.all).not.toBe(first.all);
  await rafraichirBordereaux();
  expect(slipsState().all).toBe(second.all);
  expect([slipsState().clients, calls(CLIENTS)]).toEqual([first.clients, 1]);
});

test('a rule that cannot be read while the customers are awaited is asked for again', async () => {
  const { phone, watch, slipsState } = await start();
  let customersCome = (_: unknown) => {};
  answers.set(CLIENTS, new Promise((resolve) => (customersCome = resolve))).set(RULE, failure(403));
  const goodsPaidBack = [
    invoice({ deposit: 100 }),
    creditNote({ deposit: 150 }),
    payment(50, 'packaging', { isRefund: true }),
  ];
  answers.set(LIST, [slip('S1', { embBalance: undefined, date: '2026-11-05', documents: goodsPaidBack })]);
  await watch();
  await phone.advance(3_000);
  answers.set(RULE, { value: '2020-01-01' });
  customersCome([{ id: 'C1', name: 'Rasoa' }]);
  await phone.settle();
  expect(slipsState().slips).toMatchObject([{ nuBalance: 0, embBalance: 0 }]);
});

test('without any customer list the read has failed; a later failure keeps the earlier one', async () => {
  const { phone, watch, slipsState, rafraichirBordereaux } = await start();
  answers.set(CLIENTS, failure(403));
  await watch();
  expect(slipsState()).toMatchObject({
    luA: null,
    erreur: 'Clients illisibles : impossible de trier les bordereaux par entrepôt (Refus 403)',
    all: [{ id: 'S1' }],
  });

  answers.set(CLIENTS, [{ id: 'C1', name: 'Rasoa' }]);
  await rafraichirBordereaux();
  const { luA, clients } = slipsState();
  expect(luA).toBe(phone.now());
  phone.jump(120_000);
  answers.set(CLIENTS, failure(403));
  await rafraichirBordereaux();
  expect([slipsState().erreur, slipsState().clients === clients, calls(CLIENTS)]).toEqual([null, true, 3]);

  answers.set(LIST, { error: 'no list' });
  await rafraichirBordereaux();
  expect(slipsState()).toMatchObject({
    luA: phone.now(),
    erreur: 'Réponse du serveur inattendue (liste des bordereaux)',
    all: [{ id: 'S1' }],
  });
});

test('what a session had asked for does not reach the next one', async () => {
  const { phone, watch, slipsState, rafraichirBordereaux } = await start();
  await watch();
  let answer = (_: unknown) => {};
  answers.set(LIST, new Promise((resolve) => (answer = resolve)));
  void rafraichirBordereaux();
  void rafraichirBordereaux();
  phone.emit('zuvi.session.cleared');
  answer([slip('S9')]);
  await phone.settle();
  const empty = { all: [], clients: [], luA: null, erreur: null, enCours: false, perimee: false };
  expect(slipsState()).toMatchObject(empty);
  expect(calls(LIST)).toBe(2);
});

test('settled slips are archived once in a session, by those who may, and in nobody else’s name', async () => {
  const settled = [
    slip('S1', { totalAmount: 0.49 }),
    slip('S2', { totalAmount: -0.3 }),
    slip('S3', { totalAmount: 0 }),
  ];
  const others = [
    slip('S4', { totalAmount: 0.5 }),
    slip('S5', { totalAmount: 0, status: 'litige' }),
    slip('S6', { totalAmount: undefined }),
  ];
  const archived = () => apiRequest.mock.calls.flatMap(([path, options]) => (options ? [path.split('/').at(-1)] : []));
  answers.set(LIST, [...settled, ...others]);
  await (await start()).watch();
  expect(archived()).toEqual([]);

  const { phone, watch, rafraichirBordereaux } = await start({ modules: ['settlements:archive'] });
  for (const read of settled) answers.set(`/settlement_slips/${read.id}`, read);
  answers.set('PATCH /settlement_slips/S1', failure(409));
  await watch();
  const time = new Date(phone.now()).toISOString();
  const body = { status: 'archived', archivedAt: time, updatedAt: time };
  expect(apiRequest).toHaveBeenCalledWith('/settlement_slips/S2', { method: 'PATCH', body });
  await rafraichirBordereaux();
  expect(archived()).toEqual(['S1', 'S2', 'S3']);

  apiRequest.mockClear();
  let answer = (_: unknown) => {};
  answers.set('/settlement_slips/S2', new Promise((resolve) => (answer = resolve)));
  phone.emit('zuvi.session.cleared');
  await rafraichirBordereaux();
  phone.emit('zuvi.session.cleared');
  answer(settled[1]);
  await phone.settle();
  expect(archived()).toEqual(['S1']);
});

test('a slip that owes money again since the list was read stays open, as does one that cannot be read', async () => {
  answers
    .set(
      LIST,
      ['S1', 'S2', 'S3'].map((id) => slip(id, { totalAmount: 0 })),
    )
    .set('/settlement_slips/S1', slip('S1', { totalAmount: 500_000 }))
    .set('/settlement_slips/S2', failure(503))
    .set('/settlement_slips/S3', slip('S3', { totalAmount: 0 }));
  await (await start({ modules: ['settlements:archive'] })).watch();
  const written = apiRequest.mock.calls.flatMap(([path, options]) => (options ? [path] : []));
  expect(written).toEqual(['/settlement_slips/S3']);
});
