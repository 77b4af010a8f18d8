import { beforeEach, expect, test } from 'vitest';
import { createPhone, type TestPhone } from '../../../tests/support/phone';
import { answered, CERTIFICATE, createWifiPhone, failed } from '../../../tests/support/wifi';
import { installPlatform } from '../platform';
import { lanProbe, lanRequest, onReseauWifi, pontLanPresent, type RequeteLan, telephoneSurWifi } from './pontLan';

let phone: TestPhone;
let wifi: ReturnType<typeof createWifiPhone>['wifi'];

beforeEach(() => {
  ({ phone, wifi } = createWifiPhone());
  installPlatform(phone.platform);
});

const request = (changes: Partial<RequeteLan> = {}): RequeteLan => ({
  host: '192.168.1.10',
  port: 3443,
  method: 'GET',
  path: '/api/_network/ping',
  empreinte: CERTIFICATE,
  connectTimeoutMs: 1500,
  timeoutMs: 1500,
  ...changes,
});

/** What a call has come to, readable while it still runs. */
function watch<T>(call: Promise<T>) {
  const seen: { result?: T } = {};
  void call.then((result) => {
    seen.result = result;
  });
  return seen;
}

test('a long answer is taken in chunks, whether the bridge sends records or texts', async () => {
  wifi.switches.chunk = 3;
  wifi.answer = () => answered('0123456789');
  const success = { ok: true, status: 200, texte: '0123456789', empreinte: CERTIFICATE };
  for (const texts of [false, true]) {
    wifi.switches.texts = texts;
    const call = watch(lanRequest(request()));
    await phone.advance(0);
    expect(call.result).toEqual(success);
  }
  expect(phone.timers()).toBe(0);
});

test.each([
  ['an unknown code', failed('NOUVEAU', false), { code: 'ERREUR_INTERNE', envoye: false }],
  ['no word about sending', { ok: false, code: 'COUPE' } as never, { code: 'COUPE', envoye: true }],
  [
    'another certificate',
    failed('EMPREINTE_DIFFERENTE', false, 'DD:'.repeat(31).concat('DD')),
    { code: 'EMPREINTE_DIFFERENTE', envoye: false, empreinte: 'd'.repeat(64) },
  ],
  [
    'a success without a certificate',
    { ...answered('x'), empreinte: '' } as never,
    { code: 'ERREUR_INTERNE', envoye: true },
  ],
])('a failure with %s', async (_, answer, expected) => {
  wifi.answer = () => answer;
  expect(await lanRequest(request())).toEqual({ ok: false, ...expected });
});

test('an answer that does not add up may have been acted on', async () => {
  wifi.switches.wrongLength = 1;
  expect(await lanRequest(request())).toEqual({ ok: false, code: 'ERREUR_INTERNE', envoye: true });
});

test('a silent bridge is given up after the time limit and 5 s, and its late answer is ignored', async () => {
  wifi.answer = () => undefined;
  const call = watch(lanRequest(request({ timeoutMs: 500 })));
  await phone.advance(5999);
  expect(call.result).toBeUndefined();
  await phone.advance(1);
  expect(call.result).toEqual({ ok: false, code: 'DELAI', envoye: true });
  expect(wifi.cancelled).toEqual(['192.168.1.10']);
  expect(wifi.calls[0]?.timeoutMs).toBe(500);
});

test('an answer whose event was lost is found at the return to the application, or by the guard', async () => {
  wifi.switches.losesEvents = true;
  const [first, second] = [watch(lanRequest(request())), watch(lanProbe('192.168.1.10', 3443, Number.NaN))];
  await phone.settle();
  expect(first.result).toBeUndefined();
  phone.emit('zuvi-resume');
  await phone.settle();
  expect([first.result?.ok, second.result?.ok]).toEqual([true, true]);

  const third = watch(lanRequest(request()));
  await phone.advance(6500);
  expect(third.result?.ok).toBe(true);
});

test('the caller can stop a call, once', async () => {
  wifi.answer = () => undefined;
  let stop = () => {};
  const call = lanRequest(request(), (cancel) => {
    stop = cancel;
  });
  stop();
  expect(await call).toMatchObject({ ok: false, code: 'ANNULE' });
  stop();
  expect(wifi.cancelled).toHaveLength(1);
});

test('a phone without a working bridge sends nothing', async () => {
  const absent = { ok: false, code: 'PONT_INDISPONIBLE', envoye: false };
  for (const version of [0, 'broken']) {
    wifi.switches.version = version;
    expect(await lanRequest(request())).toEqual(absent);
    expect([pontLanPresent(), telephoneSurWifi()]).toEqual([false, null]);
  }
  installPlatform(createPhone().platform);
  expect(await lanProbe('192.168.1.10', 3443, 4000)).toEqual(absent);

  const refusing = () => {
    throw new Error('no');
  };
  phone.bridges.ZuviLan = { version: () => 1, request: refusing };
  installPlatform(phone.platform);
  expect(await lanRequest(request())).toEqual({ ok: false, code: 'ERREUR_INTERNE', envoye: false });
  expect(telephoneSurWifi()).toBe(false);
});

test('network changes reach their listener until it leaves', () => {
  const seen: boolean[] = [];
  const leave = onReseauWifi((onWifi) => {
    seen.push(onWifi);
    throw new Error('a failing listener');
  });
  for (const detail of [{ wifi: true }, '{"wifi":false}', undefined]) phone.emit('zuvi-lan-reseau', detail);
  leave();
  phone.emit('zuvi-lan-reseau', { wifi: true });
  expect(seen).toEqual([true, false, false]);
});
