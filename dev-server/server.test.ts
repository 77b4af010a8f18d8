import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import type { LanCall, LanResult } from './bridges';
import { startPracticeBusiness } from './server';

let practice: Awaited<ReturnType<typeof startPracticeBusiness>>;
beforeAll(async () => {
  practice = await startPracticeBusiness({ client: 'dist-practice' });
});
afterAll(() => practice.stop());

test('a phone joins through a real socket, and an answer can be cut off there', async () => {
  const phone = new WebSocket(`${practice.url.replace('http', 'ws')}/v2/join`);
  const next = () => new Promise((done) => phone.once('message', (data) => done(JSON.parse(String(data)))));
  await new Promise((done) => phone.once('open', done));
  phone.send(JSON.stringify({ type: 'join', protocol: 'zuvi2', room: practice.business.room }));
  expect(await next()).toEqual({ type: 'connected' });

  const ping = JSON.stringify({ type: 'request', requestId: 'r1', method: 'GET', path: '/api/_network/ping' });
  phone.send(ping);
  expect(await next()).toMatchObject({ type: 'response', requestId: 'r1', status: 200 });
  practice.business.levers.loseNextAnswer();
  phone.send(ping);
  expect(await new Promise((done) => phone.once('close', done))).toBe(1006);
});

test('a page of another site cannot join', async () => {
  const elsewhere = new WebSocket(`${practice.url.replace('http', 'ws')}/v2/join`, {
    origin: 'http://elsewhere.example',
  });
  expect(await new Promise((done) => elsewhere.once('error', ({ message }) => done(message)))).toBe('socket hang up');
});

test('the bridge reaches a real HTTPS door, and tells nothing to one with another certificate', async () => {
  const { business, url } = practice;
  const call = async (changes: Partial<LanCall>): Promise<LanResult> => {
    const ping = { host: '192.168.1.10', port: 3443, method: 'GET', path: '/api/_network/ping' };
    const body = JSON.stringify({ ...ping, connectTimeoutMs: 1_500, timeoutMs: 1_500, ...changes });
    return (await fetch(`${url}/practice/lan`, { method: 'POST', body })).json();
  };
  const [first, second] = business.fingerprints;
  expect(await call({ empreinte: first })).toMatchObject({ ok: true, status: 200, empreinte: first });

  const received = business.log.requests().length;
  business.levers.certificate = 1;
  expect(await call({ empreinte: first })).toEqual({
    ok: false,
    code: 'EMPREINTE_DIFFERENTE',
    sent: false,
    empreinte: second,
  });
  expect(business.log.requests()).toHaveLength(received);

  business.levers.loseNextAnswer();
  expect(await call({ empreinte: second })).toEqual({ ok: false, code: 'COUPE', sent: true });
  const refusals: [Partial<LanCall>, string][] = [
    [{ host: '192.168.1.99' }, 'INJOIGNABLE'],
    [{ host: '127.0.0.1' }, 'ADRESSE_REFUSEE'],
    [{ path: '/api/clients' }, 'CHEMIN_REFUSE'],
    [{ empreinte: 'A1' }, 'EMPREINTE_INVALIDE'],
    [{ port: 80 }, 'PORT_FERME'],
    [{ method: '' }, 'REQUETE_INVALIDE'],
  ];
  for (const [changes, code] of refusals) expect(await call(changes)).toEqual({ ok: false, code, sent: false });
});

test('the levers are there for the page of this address alone, and the log keeps secrets', async () => {
  const pull = (path: string, values: unknown[], headers = {}) =>
    fetch(`${practice.url}/practice/lever`, { method: 'POST', body: JSON.stringify({ path, values }), headers });
  expect(await pull('levers.host', ['left'])).toMatchObject({ status: 200 });
  expect(practice.business.levers.host).toBe('left');
  expect(await pull('levers.host', ['gone'], { Origin: 'http://elsewhere.example' })).toMatchObject({ status: 403 });
  expect(await pull('levers.constructor.prototype.host', ['gone'])).toMatchObject({ status: 400 });
  expect(practice.business.levers.host).toBe('left');

  await practice.business.handle({ method: 'POST', path: '/api/auth/login', body: { password: 'secret-word' } });
  const log = await (await fetch(`${practice.url}/practice/log?since=0`)).text();
  expect(log).toContain('…word');
  expect(log).not.toContain('secret-word');
  expect(await (await fetch(`${practice.url}/practice/receipts`)).json()).toHaveLength(16);
  expect(await fetch(`${practice.url}/..%2fpackage.json`)).toMatchObject({ status: 404 });
});
