import { expect, test } from 'vitest';
import { businessOf, signIn } from '../tests/support/business';
import { createPhone } from '../tests/support/phone';
import type { Treasury } from './areas/cashBook';
import { createBusiness } from './core';
import { answerAtDoor } from './doors';
import type { Levers } from './levers';

const KEY = { 'x-zuvi-idempotency-key': 'key-of-sixteen-and-more' };
const movement = { treasuryId: 'T1', type: 'in', amount: 1_000, description: 'Vente' };

async function start(username?: string) {
  const phone = createPhone();
  const business = businessOf(phone);
  const ask = await signIn(business, username);
  const move = (headers = {}) => ask('POST', '/_operations/treasury-movement', movement, headers);
  const before = business.records('treasury_movements').length;
  const movements = () => business.records('treasury_movements').length - before;
  return { phone, business, ask, move, movements };
}

test('a request is checked for its pairing, then its sign-in, then its call', async () => {
  const { phone, business, ask } = await start('caisse');
  const refused = async (headers?: Record<string, string>) => (await ask('GET', '/warehouses', null, headers)).body;

  expect(await refused({ 'X-Pairing-Token': '' })).toEqual({ error: 'Pairing token required' });
  expect(await refused({ 'X-Machine-Id': 'another' })).toEqual({ error: 'Invalid pairing token' });
  expect(await refused({ Authorization: '' })).toEqual({ error: 'Authentication required' });
  phone.jump(24 * 3_600_000);
  expect(await refused()).toEqual({ error: 'Token expired' });

  const { refreshToken } = (await ask('POST', '/auth/login', { username: 'chef', password: '246810' })).body as {
    refreshToken: string;
  };
  const { body } = await ask('POST', '/auth/refresh', { refreshToken });
  const Authorization = `Bearer ${(body as { token: string }).token}`;
  expect(await ask('POST', '/auth/refresh', { refreshToken })).toMatchObject({ status: 401 });
  expect(await ask('GET', '/auth/me', null, { Authorization })).toMatchObject({ body: { username: 'chef' } });
  business.collection('users').update('U-chef', { isActive: false });
  expect(await refused({ Authorization })).toEqual({ error: 'User not found or disabled' });
});

test('a collection answers reads, queries and writes by itself', async () => {
  const { business, ask } = await start();
  business.collection('parcels');
  const rows = [
    { id: 'A', amount: 5, date: '2027-01-02', lines: [{ productId: 'P12' }], isPaid: true },
    { id: 'B', amount: 20, date: '2027-01-03', lines: '[{"productId":"P1"}]', isPaid: 0 },
    { id: 'C', amount: 100, date: '2027-01-01', lines: [], deletedAt: '2027-01-04' },
  ];
  for (const row of rows) expect(await ask('POST', '/parcels', row)).toMatchObject({ status: 200 });
  expect(await ask('POST', '/parcels', rows[0])).toMatchObject({
    status: 409,
    body: { error: 'UNIQUE constraint failed: parcels.id' },
  });

  const ids = async (query: object) =>
    ((await ask('POST', '/parcels/query', query)).body as { id: string }[]).map(({ id }) => id);
  expect(await ids({ orderBy: '-date' })).toEqual(['B', 'A']);
  expect(await ids({ orderBy: 'amount', limit: 1, offset: 1 })).toEqual(['B']);
  expect(await ids({ where: { amount: { $gte: 5, $lt: 20 } } })).toEqual(['A']);
  expect(await ids({ where: { lines: { $like: '%"P1"%' } } })).toEqual(['B']);
  expect(await ids({ where: { isPaid: 1, amount: '5' } })).toEqual(['A']);
  expect(await ids({ where: { id: { $ne: 'A' }, deletedAt: null } })).toEqual(['B']);
  expect(await ask('POST', '/parcels/count', { where: { date: { $lte: '2027-01-02' } } })).toMatchObject({
    body: { count: 1 },
  });

  expect(await ask('PATCH', '/parcels/A', { amount: null })).toMatchObject({
    body: { amount: null, date: '2027-01-02' },
  });
  expect((await ask('GET', '/parcels?includeDeleted=true')).body).toHaveLength(3);
  expect(await ask('GET', '/parcels/C')).toMatchObject({ status: 200 });
  await ask('DELETE', '/parcels/A');
  expect(await ask('GET', '/parcels/A')).toMatchObject({ status: 404, body: { error: 'Not found' } });
  expect(await ask('POST', '/_operations/none', {})).toMatchObject({
    body: { error: 'Cannot POST /api/_operations/none' },
  });
});

test('a refused operation leaves nothing behind', async () => {
  const { business, ask } = await start();
  business.collection<Treasury>('treasuries').update('T1', { isOpen: false });
  const [slip] = business.records('settlement_slips');
  const payment = { id: 'PAY1', type: 'payment', amount: 500 };
  const body = { slipId: slip!.id, payment, treasuryId: 'T1', movementDescription: 'Paiement' };
  expect(await ask('POST', '/_operations/settlement-add-payment', body)).toMatchObject({ status: 409 });
  expect(business.collection('payments').get('PAY1')).toBeUndefined();
  expect(business.records('settlement_slips')[0]).toBe(slip);
});

test('a repeated key has one effect for ten minutes, also while its first request still runs', async () => {
  const { phone, business, move, movements } = await start();
  business.levers.delayNext({ path: 'treasury-movement', ms: 60_000, before: true });
  const first = move(KEY);
  const second = move(KEY);
  await phone.settle();
  expect(movements()).toBe(0);
  await phone.advance(60_000);
  expect((await second).body).toBe((await first).body);
  expect(movements()).toBe(1);

  await phone.advance(600_000);
  await move(KEY);
  expect(movements()).toBe(2);
});

test('a refusal is repeated too; a failure of the server is not', async () => {
  const { business, move, movements } = await start();
  business.levers.refuseNext({ path: 'treasury-movement', status: 503, error: 'Busy' });
  expect(await move(KEY)).toMatchObject({ status: 503 });
  business.levers.refuseNext({ path: 'treasury-movement', error: 'Caisse fermée.', code: 'X' });
  expect(await move(KEY)).toMatchObject({ status: 409, body: { error: 'Caisse fermée.', code: 'X' } });
  expect(await move(KEY)).toMatchObject({ status: 409 });
  expect(movements()).toBe(0);
  expect(await move()).toMatchObject({ status: 200 });
});

test.each<[string, (levers: Levers) => void, object, number]>([
  ['loses the answer after the effect', (levers) => levers.loseNextAnswer({ path: 'treasury' }), { lost: 'cut' }, 1],
  ['loses the request', (levers) => levers.loseNextAnswer({ after: false, by: 'silence' }), { lost: 'silence' }, 0],
  ['answers 504 after the effect', (levers) => levers.loseNextAnswer({ by: 'timeout' }), { status: 504 }, 1],
  ['changes the answer', (levers) => levers.changeNextAnswer(() => ({ body: 'odd' })), { status: 200, body: 'odd' }, 1],
  ['is an older server', (levers) => void levers.unknownCalls.push('treasury-movement'), { status: 404 }, 0],
  ['spares other calls', (levers) => levers.loseNextAnswer({ path: 'slips', method: 'POST' }), { status: 200 }, 1],
])('a lever %s', async (_, pull, answer, effects) => {
  const { business, move, movements } = await start();
  pull(business.levers);
  expect(await move()).toMatchObject(answer);
  expect(movements()).toBe(effects);
});

test('a fault for writes spares the reads before them', async () => {
  const { business, ask, move } = await start();
  business.levers.loseNextAnswer({ writes: true });
  expect(await ask('POST', '/treasuries/query', {})).toMatchObject({ status: 200 });
  expect(await move()).toMatchObject({ lost: 'cut' });
});

test('another station’s lock holds until it is given back, a lost station’s for 90 seconds', async () => {
  const { phone, business, ask } = await start();
  const acquire = async (stationId: string) =>
    (await ask('POST', '/_locks/acquire', { docType: 'client', docId: 'C0001', stationId, stationName: 'Tél.' })).body;

  expect(await acquire('one')).toEqual({ acquired: true });
  expect(await acquire('two')).toMatchObject({
    acquired: false,
    lockedBy: { userName: 'Lova Kintana', stationName: 'Tél.' },
  });
  await phone.advance(90_000);
  expect(await acquire('two')).toEqual({ acquired: true });
  business.areas.locks.take('client', 'C0001', { stationName: 'Poste 2' });
  expect(await acquire('two')).toMatchObject({ acquired: false, lockedBy: { stationName: 'Poste 2' } });
  business.areas.locks.release('client', 'C0001');
  expect(await acquire('two')).toEqual({ acquired: true });
});

test('a presence code reaches a waiting administrator at once, over the Wi-Fi alone', async () => {
  const phone = createPhone();
  const business = businessOf(phone);
  const byRelay = await signIn(business);
  expect(await byRelay('GET', '/presence/telephone?attendre=20')).toMatchObject({
    status: 403,
    body: { error: 'internet' },
  });

  const ask = await signIn(business, 'admin', undefined, 'wifi');
  const { version } = (await ask('GET', '/presence/telephone?attendre=20')).body as { version: number };
  const next = ask('GET', `/presence/telephone?version=${version}&attendre=20`);
  await phone.advance(5_000);
  const { id, code } = business.areas.presence.ask({ objet: 'Valider' });
  const { body } = await next;
  expect(body).toMatchObject({ version: version + 1, codes: [{ id, objet: 'Valider', essaisRestants: 3 }] });
  expect(JSON.stringify(body)).not.toContain(code);
  expect(await ask('GET', `/presence/telephone?voir=${id}`)).toMatchObject({ body: { ok: true, id, code } });
  await phone.advance(300_000);
  expect(await ask('GET', `/presence/telephone?voir=${id}`)).toMatchObject({ status: 404, body: { error: 'inconnu' } });
});

test('the large business is there at once, and the same at every start', () => {
  const names = () =>
    createBusiness({ size: 'large' })
      .records('clients')
      .map(({ name }) => name);
  expect(names()).toHaveLength(3_000);
  expect(names()).toEqual(names());
});

test('the Wi-Fi gate tells a phone that is not paired from phones that are not wanted', async () => {
  const { business } = await start();
  const knock = () => answerAtDoor(business, { method: 'POST', path: '/api/_lan/request' });
  expect(await knock()).toEqual({ status: 401, text: '{"error":"Pairing token required"}' });
  business.levers.network.lanMobileEnabled = false;
  expect(await knock()).toMatchObject({ status: 403, text: expect.stringContaining('LAN_TELEPHONES_DESACTIVES') });
  business.levers.network.mode = 'standalone';
  expect(await knock()).toEqual({ status: 403, text: '{"error":"Access denied: standalone mode"}' });
  business.levers.gate = { status: 500, body: {} };
  expect(await knock()).toEqual({ status: 500, text: '{}' });
});
