import { gzipSync } from 'node:zlib';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { createPhone, type TestPhone, type TestSocket } from '../../../tests/support/phone';
import type { RequestEnvelope } from '../envelope';
import { installPlatform } from '../platform';
import { RelayConnection } from './RelayConnection';
import { relayAddress, UnsentError } from './relayRoom';

const CODE = 'ERP-ABCDE-23456';
const OTHER_CODE = 'ERP-FGHJK-23456';

let phone: TestPhone;
let relay: RelayConnection;
/** What the relay does with a join and with a ping; undefined: it keeps silent. */
let onJoin: ((socket: TestSocket) => void) | undefined;
let onPing: ((socket: TestSocket) => void) | undefined;

beforeEach(() => start());

/** A phone in front of a relay that lets it in and answers pings. Requests are answered by the tests. */
function start({ paired = false, code = CODE } = {}) {
  phone = createPhone();
  if (paired) phone.local.set('zuvi.mobile.pairingToken', 'a'.repeat(64));
  onJoin = (socket) => socket.deliver({ type: 'connected' });
  onPing = (socket) => socket.deliver({ type: 'pong' });
  phone.onSocket = (socket) => {
    socket.peer = {
      receive(text) {
        const { type } = JSON.parse(text);
        if (type === 'join') onJoin?.(socket);
        if (type === 'ping') onPing?.(socket);
      },
    };
    phone.platform.after(0, () => socket.open());
  };
  installPlatform(phone.platform);
  relay = new RelayConnection('wss://relay.test/');
  relay.ecouter();
  relay.setRoomCode(code);
}

async function connected() {
  const socket = relay.connect();
  await phone.advance(0);
  return (await socket) as TestSocket;
}

const last = () => phone.sockets.at(-1)!;

/** The requests that reached the relay on a socket. */
const requests = (socket = last()): RequestEnvelope[] =>
  socket.sent.map((text) => JSON.parse(text)).filter(({ type }) => type === 'request');

const answer = (request: RequestEnvelope, body: unknown, socket = last()) =>
  socket.deliver({ type: 'response', requestId: request.requestId, status: 200, headers: {}, body });

/** The outcome of a request or a connection, readable at any time. */
function outcome(promise: Promise<unknown>) {
  const seen: { value?: unknown; error?: Error } = {};
  promise.then(
    (value) => {
      seen.value = value;
    },
    (error) => {
      seen.error = error;
    },
  );
  return seen;
}

const pay = () => outcome(relay.request('post', '/api/payments', { amount: 50_000 }));

describe('joining the room', () => {
  test('joins with the cleaned code, once for all callers', async () => {
    start({ code: '  erp-abcde-23456 ' });
    const changes: boolean[] = [];
    relay.onConnectionChange((online) => changes.push(online));
    const both = Promise.all([relay.connect(), relay.connect()]);
    await phone.advance(0);
    const [one, two] = await both;
    expect(one).toBe(two);
    expect(phone.sockets).toHaveLength(1);
    expect(last().url).toBe('wss://relay.test/v2/join');
    expect(last().sent).toEqual([JSON.stringify({ type: 'join', protocol: 'zuvi2', room: CODE })]);
    expect(changes).toEqual([true]);
  });

  test.each([
    ['', 'Code serveur non configuré'],
    ['ERP-ABCDE-2345O', 'Code serveur invalide : il s’écrit ERP-XXXXX-XXXXX (2 groupes de 5 caractères).'],
    ['erp-ab12-cd34', expect.stringContaining('Le code ERP-AB12-CD34 vient d’un serveur ZUVI V1 : mettez')],
  ])('refuses the code "%s" without trying', async (code, message) => {
    start({ code });
    await expect(relay.connect()).rejects.toMatchObject({ message });
    await phone.advance(60_000);
    expect(phone.sockets).toHaveLength(0);
  });

  test.each<[string, (socket: TestSocket) => void, string]>([
    ['silence', () => {}, 'Délai de connexion dépassé'],
    ['a refused socket', (socket) => socket.fail(), 'Erreur WebSocket'],
    ['a close without a reason', (socket) => socket.drop(1011), 'Connexion relay fermée'],
    ['no such room', (socket) => socket.drop(4004), expect.stringMatching(/^Code serveur introuvable/)],
    [
      'a server computer that is off',
      (socket) => socket.drop(4004, 'host_offline'),
      'Poste serveur éteint ou sans Internet : nouvel essai automatique',
    ],
    [
      'a known refusal',
      (socket) => socket.deliver({ type: 'error', code: 'room_full', error: 'No' }),
      expect.stringMatching(/^Trop d’appareils/),
    ],
    [
      'an unknown refusal',
      (socket) => socket.deliver({ type: 'error', error: 'Fermé le dimanche' }),
      'Fermé le dimanche',
    ],
    ['a refusal without a word', (socket) => socket.deliver({ type: 'error', code: 7 }), 'Erreur relay'],
  ])('tells the user about %s', async (_, refuse, message) => {
    onJoin = refuse;
    const attempt = outcome(relay.connect());
    await phone.advance(10_000);
    expect(attempt.error).toBeInstanceOf(UnsentError);
    expect(attempt.error?.message).toEqual(message);
  });

  test('comes back after 0.5, 1, 2, 4, 8, 15, 30, 30 … seconds, and afresh after a join', async () => {
    start({ paired: true });
    const attempts: number[] = [];
    onJoin = (socket) => {
      attempts.push(phone.now());
      socket.drop(4004);
    };
    relay.connect().catch(() => {});
    await phone.advance(95_000);
    const delays = attempts.slice(1).map((at, i) => at - attempts[i]!);
    expect(delays).toEqual([500, 1000, 2000, 4000, 8000, 15_000, 30_000, 30_000]);

    onJoin = (socket) => socket.deliver({ type: 'connected' });
    await phone.advance(30_000);
    expect(relay.isConnected()).toBe(true);
    const before = phone.sockets.length;
    last().drop();
    await phone.advance(500);
    expect(phone.sockets).toHaveLength(before + 1);
  });

  test('a phone that never joined gives up a room that does not exist, until it is asked again', async () => {
    onJoin = (socket) => socket.drop(4004, 'host_offline');
    relay.connect().catch(() => {});
    await phone.advance(600_000);
    expect(phone.sockets).toHaveLength(6);
    relay.connect().catch(() => {});
    expect(phone.sockets).toHaveLength(7);
  });

  test.each([
    ['is looked at', () => phone.setVisible(true)],
    ['is told so by the phone, while it still counts as hidden', async () => phone.emit('zuvi-resume')],
  ])('does not reconnect while the page is hidden, but at once when it %s', async (_, comeBack) => {
    await connected();
    await phone.setVisible(false);
    last().drop();
    await phone.advance(60_000);
    phone.emit('online');
    expect(phone.sockets).toHaveLength(1);
    await comeBack();
    expect(phone.sockets).toHaveLength(2);
  });
});

describe('requests', () => {
  test('answers find their request, in any order and form', async () => {
    await connected();
    const reads = ['/api/a', '/api/b', '/api/c', '/api/d'].map((path) => outcome(relay.request('get', path)));
    await phone.settle();
    const [a, b, c, d] = requests() as [RequestEnvelope, RequestEnvelope, RequestEnvelope, RequestEnvelope];
    expect(a).toMatchObject({
      method: 'GET',
      path: '/api/a',
      headers: { 'X-Accept-Compression': 'gzip-b64' },
      body: null,
    });

    const body = gzipSync(JSON.stringify(['é'])).toString('base64');
    last().deliver({ type: 'response', requestId: d.requestId, status: 200, body, bodyEncoding: 'gzip-b64' });
    last().deliver({
      status: 404,
      headers: { x: '1' },
      body: { error: 'no' },
      requestId: b.requestId,
      type: 'response',
    });
    last().deliver({ type: 'response', requestId: a.requestId, status: 200, body: '!', bodyEncoding: 'gzip-b64' });
    last().deliver(`{"type":"response","requestId":"${c.requestId}","status":200,"bo`);
    last().deliver('not a frame');
    await phone.settle();
    expect(reads).toEqual([
      { error: new Error('Réponse du serveur illisible') },
      { value: { status: 404, headers: { x: '1' }, body: { error: 'no' } } },
      { error: new Error('Réponse du serveur illisible') },
      { value: { status: 200, headers: {}, body: ['é'] } },
    ]);
  });

  test('an answer after the time limit is dropped unread', async () => {
    await connected();
    const payment = pay();
    await phone.advance(95_000);
    expect(payment.error?.message).toBe('Délai de requête dépassé');
    const [request] = requests();
    const parse = vi.spyOn(JSON, 'parse');
    answer(request!, 'late');
    expect(parse).not.toHaveBeenCalled();
    parse.mockRestore();
  });

  test('a failure tells whether the request may have left', async () => {
    await connected();
    const sent = pay();
    await phone.settle();
    last().drop();
    onJoin = (socket) => socket.drop();
    const unsent = pay();
    await phone.advance(0);
    expect(sent.error?.message).toBe('Connexion relay fermée');
    expect(sent.error).not.toBeInstanceOf(UnsentError);
    expect(unsent.error).toBeInstanceOf(UnsentError);

    onJoin = (socket) => socket.deliver({ type: 'connected' });
    await connected();
    last().send = () => {
      throw new Error('full');
    };
    const halfSent = pay();
    await phone.settle();
    expect(halfSent.error?.message).toBe("Échec d'envoi: full");
    expect(halfSent.error).not.toBeInstanceOf(UnsentError);

    relay.disconnect();
    relay.onConnectionChange(() => relay.disconnect());
    const closedAtOnce = pay();
    await phone.advance(0);
    expect(closedAtOnce.error).toEqual(new UnsentError('Connexion relay fermée'));
  });

  test('a link that is closing is replaced at once', async () => {
    const closing = await connected();
    const lost = pay();
    await phone.settle();
    closing.readyState = 2;
    const payment = pay();
    await phone.advance(0);
    expect(lost.error?.message).toBe('Connexion relay fermée');
    closing.drop();
    answer(requests()[0]!, 'paid');
    await phone.advance(60_000);
    expect(payment.value).toMatchObject({ body: 'paid' });
    expect(phone.sockets).toHaveLength(2);
  });

  test('the relay ends the session: waiting requests fail, the link comes back', async () => {
    await connected();
    const payment = pay();
    await phone.settle();
    last().deliver({ type: 'error', code: 'shutting_down' });
    await phone.advance(500);
    expect(payment.error?.message).toBe('Connexion relay fermée');
    expect(relay.isConnected()).toBe(true);
    expect(phone.sockets).toHaveLength(2);
  });
});

describe('a link that went silent', () => {
  test('without requests, it is dead 10 s after an unanswered ping', async () => {
    await connected();
    onPing = undefined;
    await phone.advance(34_999);
    expect(last().closed).toBeUndefined();
    await phone.advance(1);
    expect(phone.sockets[0]!.closed).toEqual({ code: 4000, reason: 'stale' });
    expect(phone.sockets).toHaveLength(2);
  });

  test.each([
    ['/api/payments', 50_000],
    ['/api/settlementSlips/list?page=1', 95_000],
  ])('a request for %s bears its own silence', async (path, deadAfter) => {
    await connected();
    onPing = undefined;
    const request = outcome(relay.request('GET', path));
    await phone.advance(deadAfter - 1);
    expect(request.error).toBeUndefined();
    await phone.advance(1);
    expect(request.error).toBeDefined();
  });

  test('requests that wait within their silence hold nobody up', async () => {
    await connected();
    onPing = undefined;
    pay();
    await phone.settle();
    phone.emit('online');
    pay();
    await phone.settle();
    expect(requests()).toHaveLength(2);
  });

  test('no request leaves while the link is checked', async () => {
    await connected();
    onPing = undefined;
    phone.emit('online');
    const payment = pay();
    await phone.advance(3_999);
    expect(requests()).toHaveLength(0);
    await phone.advance(1);
    expect(phone.sockets[0]!.closed?.reason).toBe('stale');
    expect(requests()).toHaveLength(1);
    answer(requests()[0]!, 'ok');
    await phone.settle();
    expect(payment.value).toMatchObject({ body: 'ok' });
  });

  describe('because the phone slept', () => {
    /** The relay's answer reaches the phone while the page is out of sight; the page reads it a little later. */
    const wakeUps: [string, () => Promise<void>][] = [
      [
        'hidden for a minute',
        async () => {
          await phone.setVisible(false);
          await phone.advance(60_000);
          await phone.setVisible(true);
        },
      ],
      [
        'frozen for a minute',
        async () => {
          phone.jump(60_000);
          await phone.advance(0);
        },
      ],
      [
        'frozen past the time limit of the request',
        async () => {
          phone.jump(200_000);
          await phone.advance(0);
        },
      ],
    ];

    test.each(wakeUps)('%s: the answer that waits on the phone is read', async (_, sleep) => {
      await connected();
      onPing = undefined;
      const payment = pay();
      await phone.settle();
      await sleep();
      await phone.advance(1_000);
      answer(requests()[0]!, 'paid');
      await phone.settle();
      expect(payment.value).toMatchObject({ body: 'paid' });
      expect(phone.sockets).toHaveLength(1);
    });

    test.each(wakeUps)('%s: without any sign of life the link is given up', async (_, sleep) => {
      await connected();
      onPing = undefined;
      const payment = pay();
      await phone.settle();
      await sleep();
      await phone.advance(5_000);
      expect(payment.error).toBeDefined();
      await phone.advance(5_000);
      expect(phone.sockets[0]!.closed?.reason).toBe('stale');
    });
  });

  test('a clock that is set back does not blind the watch', async () => {
    await connected();
    onPing = undefined;
    pay();
    await phone.settle();
    phone.platform.now = () => phone.now() - 3_600_000;
    await phone.advance(55_000);
    expect(phone.sockets[0]!.closed?.reason).toBe('stale');
  });
});

describe('leaving', () => {
  test('sleep waits for the last answer; a new connection calls it off', async () => {
    await connected();
    pay();
    pay();
    await phone.settle();
    const [one, two] = requests() as [RequestEnvelope, RequestEnvelope];
    relay.veille();
    answer(one, 1);
    await connected();
    answer(two, 2);
    expect(last().closed).toBeUndefined();

    pay();
    await phone.settle();
    relay.veille();
    expect(last().closed).toBeUndefined();
    answer(requests()[2]!, 3);
    expect(last().closed).toEqual({ code: 1000, reason: 'veille' });
    phone.emit('online');
    await phone.setVisible(true);
    await phone.advance(60_000);
    expect(phone.sockets).toHaveLength(1);
  });

  test('sleep that is asked while the link opens comes after it, and after the request that waits for it', async () => {
    relay.connect().catch(() => {});
    relay.veille();
    await phone.advance(0);
    expect(last().closed).toEqual({ code: 1000, reason: 'veille' });

    const payment = pay();
    relay.veille();
    await phone.advance(0);
    expect(last().closed).toBeUndefined();
    answer(requests()[0]!, 'paid');
    await phone.settle();
    expect(payment.value).toMatchObject({ body: 'paid' });
    expect(last().closed?.reason).toBe('veille');
    await phone.advance(60_000);
    expect(phone.sockets).toHaveLength(2);
  });

  test('a link that is wanted again while it is still being opened is kept up', async () => {
    const attempt = relay.connect();
    relay.veille();
    relay.connect().catch(() => {});
    await phone.advance(0);
    await attempt;
    last().drop();
    await phone.advance(500);
    expect(phone.sockets).toHaveLength(2);
  });

  test('disconnecting ends an attempt and everything that waits', async () => {
    const attempt = outcome(relay.connect());
    relay.disconnect();
    await phone.settle();
    expect(attempt.error?.message).toBe('Connexion interrompue');

    await connected();
    const payment = pay();
    await phone.settle();
    relay.disconnect();
    await phone.settle();
    expect(payment.error?.message).toBe('Connexion relay fermée');
    expect(last().closed).toEqual({ code: 1000, reason: 'Disconnect requested' });
    expect(phone.timers()).toBe(0);
  });

  test('another server code leaves the old room: nothing more goes to the old server', async () => {
    const old = await connected();
    const check = outcome(relay.request('GET', '/api/check'));
    await phone.settle();
    relay.setRoomCode(OTHER_CODE);
    await phone.advance(60_000);
    expect(old.closed).toEqual({ code: 1000, reason: 'Disconnect requested' });
    expect(check.error?.message).toBe('Connexion relay fermée');
    expect(phone.sockets).toHaveLength(1);

    const attempt = outcome(relay.connect());
    relay.setRoomCode(CODE);
    await phone.advance(60_000);
    expect(attempt.error?.message).toBe('Connexion interrompue');
    expect(phone.sockets).toHaveLength(2);

    pay();
    await phone.advance(0);
    expect(JSON.parse(last().sent[0]!)).toMatchObject({ room: CODE });
    expect(requests(old)).toHaveLength(1);
  });
});

test.each([
  ['wss://relay.test/base', 'file:///app/index.html', 'wss://relay.test/base/v2/join'],
  ['', 'https://host.test:8443/a/index.html#/slips', 'wss://host.test:8443/v2/join'],
  ['', 'http://192.168.1.5:5173/', 'ws://192.168.1.5:5173/v2/join'],
  ['ws://127.0.0.1:9000', 'http://localhost:5173/', 'ws://127.0.0.1:9000/v2/join'],
  ['ws://relay.test', 'http://localhost:5173/', undefined],
  ['ws://127.0.0.1.relay.test', 'http://localhost:5173/', undefined],
])('the relay "%s" of the page %s is at %s', (relayUrl, page, address) => {
  if (address) expect(relayAddress(relayUrl, page)).toBe(address);
  else expect(() => relayAddress(relayUrl, page)).toThrow('non chiffrée');
});
