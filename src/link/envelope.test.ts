import { gzipSync } from 'node:zlib';
import { beforeEach, describe, expect, test } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { type ApiAnswer, EtagCache, gunzipBase64Json, type HeaderMap, type Send, withEtag } from './envelope';
import { installPlatform } from './platform';

let phone: TestPhone;
let cache: EtagCache;
let request: Send;
/** The headers of each request that left, and what the server computer answers, in order. */
let sent: HeaderMap[];
let answers: (() => ApiAnswer)[];

beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
  cache = new EtagCache();
  sent = [];
  answers = [];
  request = withEtag(cache, async (_method, _path, _body, headers = {}) => {
    sent.push(headers);
    return answers.shift()!();
  });
});

const list = (etag: string, body: unknown) => () => ({ status: 200, body, headers: { ETag: etag } });
const unchanged = () => ({ status: 304, body: null, headers: { served: '304' } });
const tags = () => sent.map((headers) => headers['If-None-Match']);

describe('unchanged lists', () => {
  test('are given again as the very same object', async () => {
    const clients = [{ id: 'c1' }];
    answers = [list('"1"', clients), unchanged, list('"2"', []), unchanged];
    await request('get', '/api/clients');
    const again = await request('GET', '/api/clients');
    expect(again).toEqual({ status: 200, body: clients, headers: { served: '304' } });
    expect(again.body).toBe(clients);
    await request('GET', '/api/clients?zone=1');
    expect((await request('GET', '/api/clients?zone=1')).body).toEqual([]);
    expect(tags()).toEqual([undefined, '"1"', undefined, '"2"']);
  });

  test.each([
    ['POST', '/api/clients'],
    ['GET', '/api/products'],
  ])('%s %s never uses the cache', async (method, path) => {
    cache.set(path, '"1"', []);
    answers = [unchanged];
    expect((await request(method, path)).status).toBe(304);
    expect(tags()).toEqual([undefined]);
  });

  test('an answer without a tag forgets the old one', async () => {
    cache.set('/api/clients', '"1"', []);
    answers = [() => ({ status: 200, body: [1], headers: {} })];
    await request('GET', '/api/clients');
    expect(cache.get('/api/clients')).toBeUndefined();
  });

  test("a tag of the caller's own: the whole list is fetched when it has not changed", async () => {
    cache.set('/api/clients', '"1"', ['older']);
    answers = [unchanged, list('"2"', ['whole'])];
    const answer = await request('GET', '/api/clients', null, { 'if-none-match': '"2"' });
    expect(answer.body).toEqual(['whole']);
    expect(sent.map((headers) => headers['if-none-match'])).toEqual(['"2"', undefined]);
    expect(cache.get('/api/clients')?.etag).toBe('"2"');

    answers = [unchanged, unchanged];
    expect((await request('GET', '/api/clients', null, { 'If-None-Match': '"2"' })).status).toBe(304);
  });

  test('what was asked before the cache was emptied never reaches the next session', async () => {
    const signOut = (answer: () => ApiAnswer) => () => {
      cache.clear();
      return answer();
    };
    answers = [signOut(list('"a"', ['first user']))];
    await request('GET', '/api/clients');
    expect(cache.get('/api/clients')).toBeUndefined();

    cache.set('/api/clients', '"a"', ['first user']);
    answers = [
      signOut(() => {
        cache.set('/api/clients', '"b"', ['second user']);
        return unchanged();
      }),
      list('"a"', ['first user']),
    ];
    expect((await request('GET', '/api/clients')).body).toEqual(['first user']);
    expect(cache.get('/api/clients')?.body).toEqual(['second user']);
  });
});

test('compressed answers are asked for where the phone can read them, unless the caller chose', async () => {
  answers = [unchanged, unchanged, unchanged];
  await request('GET', '/api/products');
  await request('GET', '/api/products', null, { 'x-accept-compression': 'none' });
  phone.platform.gunzip = undefined;
  await request('GET', '/api/products');
  expect(sent).toEqual([{ 'X-Accept-Compression': 'gzip-b64' }, { 'x-accept-compression': 'none' }, {}]);
});

test('a compressed body is unpacked, or fails', async () => {
  const packed = (text: string) => gzipSync(text).toString('base64');
  expect(await gunzipBase64Json(packed('{"nom":"Aïcha ’ 张"}'))).toEqual({ nom: 'Aïcha ’ 张' });
  expect(await gunzipBase64Json(packed(''))).toBeNull();
  // As other programs write base64: in lines, and without "=" at the end.
  for (const text of ['a', 'ab', 'abc']) {
    const lines = packed(JSON.stringify(text)).replace(/=/g, '').replace(/.{10}/g, '$&\r\n');
    expect(await gunzipBase64Json(lines)).toBe(text);
  }
  for (const bad of ['é', btoa('plain'), packed('{'), packed('[1]').slice(0, 12)]) {
    await expect(gunzipBase64Json(bad)).rejects.toThrow();
  }
});
