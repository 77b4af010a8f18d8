import { gunzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { businessOf, connectPhone } from '../tests/support/business';
import { createPhone } from '../tests/support/phone';
import { createBusiness } from './core';
import type { HostState, Levers } from './levers';

const JOIN = { type: 'join', protocol: 'zuvi2', room: 'ERP-ZUV2K-DEM35' };

function start() {
  const phone = createPhone();
  const business = businessOf(phone);
  /** Sends these frames over a new socket and gives the frames that came back, and how it ended. */
  const talk = async (...frames: unknown[]) => {
    const socket = phone.platform.openSocket('wss://relay/v2/join');
    const texts: string[] = [];
    let end: unknown;
    socket.onmessage = ({ data }) => texts.push(String(data));
    socket.onclose = ({ code, reason }) => {
      end = `${code} ${reason}`.trim();
    };
    await phone.settle();
    for (const frame of frames) {
      socket.send(JSON.stringify(frame));
      await phone.settle();
    }
    return { texts, frames: texts.map((text) => JSON.parse(text)), end, socket };
  };
  return { phone, business, talk };
}

test.each<[string, object, (levers: Levers) => void, string | undefined, string]>([
  ['another protocol', { ...JOIN, protocol: 'zuvi1' }, () => {}, 'protocol', '1008 protocol'],
  ['a code of another form', { ...JOIN, room: 'ERP-1234-5678' }, () => {}, 'bad_room', '1008 bad_room'],
  ['an unknown code', { ...JOIN, room: 'ERP-AAAAA-AAAAA' }, () => {}, undefined, '4004 room_not_found'],
  ['a server computer that is off', JOIN, (levers) => (levers.host = 'left'), undefined, '4004 host_offline'],
  ['a full room', JOIN, (levers) => (levers.refuseJoins = 'room_full'), 'room_full', '1008 room_full'],
])('the relay refuses %s', async (_, join, pull, code, end) => {
  const { business, talk } = start();
  pull(business.levers);
  const answer = await talk(join);
  expect(answer.frames.map((frame) => frame.code)).toEqual(code ? [code] : []);
  expect(answer.end).toBe(end);
});

test('a socket that never says which room it wants is closed', async () => {
  const { phone, talk } = start();
  const silent = await talk();
  await phone.advance(5_000);
  expect(silent.texts).toEqual(['{"type":"error","code":"hello_timeout","error":"hello_timeout"}']);
});

test.each<[HostState, number, string]>([
  ['left', 502, 'Server disconnected'],
  ['gone', 404, 'room not found'],
  ['slow', 504, 'Gateway timeout'],
  ['busy', 429, 'Too many requests'],
  ['stopped', 500, 'Local server error'],
])('the relay answers for a server computer that is "%s"', async (host, status, error) => {
  const { phone, business, talk } = start();
  const { socket, texts } = await talk(JOIN);
  business.levers.host = host;
  socket.send(JSON.stringify({ type: 'request', requestId: 'r1', method: 'GET', path: '/api/_network/ping' }));
  await phone.settle();
  expect(texts.at(-1)).toBe(
    JSON.stringify({ type: 'response', requestId: 'r1', status, headers: {}, body: { error } }),
  );
});

test('a frame that makes no sense is refused, and ends nothing', async () => {
  const { talk } = start();
  const odd = { type: 'request', requestId: 'r1', headers: null };
  const { frames } = await talk(JOIN, 'odd', [null], odd, { ...odd, path: '/api/%', headers: 'odd' }, { type: 'ping' });
  expect(frames.map(({ type, status }) => status ?? type)).toEqual(['connected', 401, 401, 'pong']);
});

test('frames are packed, cut off, muted and turned round as the levers say', async () => {
  const { phone, business, talk } = start();
  const { levers } = business;
  const ping = { type: 'request', requestId: 'r1', method: 'GET', path: '/api/_network/ping', headers: {} };
  const zipped = { ...ping, headers: { 'X-Accept-Compression': 'gzip-b64' } };
  const plain = { ok: true, mode: 'server', lanMobileEnabled: true };

  levers.gzip = 'always';
  const packed = (await talk(JOIN, zipped)).frames[1];
  expect(JSON.parse(gunzipSync(Buffer.from(packed.body, 'base64')).toString())).toEqual(plain);
  expect((await talk(JOIN, ping)).frames[1].body).toEqual(plain);
  levers.gzip = 'asked';
  expect((await talk(JOIN, zipped)).frames[1].body).toEqual(plain);

  levers.otherOrder = true;
  expect((await talk(JOIN, ping)).texts[1]).toMatch(/^\{"status":200/);

  levers.loseNextAnswer({ path: 'ping' });
  expect(await talk(JOIN, ping)).toMatchObject({ frames: [{ type: 'connected' }], end: '1006' });

  const { texts, socket } = await talk(JOIN, { type: 'ping' });
  expect(texts).toEqual(['{"type":"connected"}', '{"type":"pong"}']);
  levers.mute = true;
  socket.send('{"type":"ping"}');
  await phone.settle();
  expect(texts).toHaveLength(2);
  socket.close(4000, 'stale');
  expect(business.log.entries.at(-1)).toMatchObject({
    what: 'close',
    detail: { by: 'phone', code: 4000, reason: 'stale' },
  });
});

test('each server code leads to its own business', async () => {
  const { phone, business, talk } = start();
  const branch = createBusiness({ room: 'ERP-BBBBB-22222', clock: business.clock });
  connectPhone(phone, business, branch);
  await talk({ ...JOIN, room: branch.room });
  expect([business.levers.links.size, branch.levers.links.size]).toEqual([0, 1]);
});
