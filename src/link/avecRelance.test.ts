import { beforeEach, expect, test } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { avecRelance, type OptionsRelance } from './avecRelance';
import { installPlatform } from './platform';

let phone: TestPhone;
beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
});

/** What one launch does: after how long it answers or fails; undefined: it stays silent. */
type Launch = { after: number; fails?: { status: number } } | undefined;

/** Runs a read to its end: when its launches left, and when and how it ended (in ms from its start). */
async function run(options: OptionsRelance, launches: Launch[]) {
  const start = phone.now();
  const at: number[] = [];
  const read = () =>
    new Promise<string>((resolve, reject) => {
      const number = at.push(phone.now() - start);
      const launch = launches[number - 1];
      if (!launch) return;
      phone.platform.after(launch.after, () =>
        launch.fails
          ? reject(Object.assign(new Error(`failure ${number}`), launch.fails))
          : resolve(`answer ${number}`),
      );
    });
  let end: [number, string] | undefined;
  avecRelance(read, options).then(
    (value) => {
      end = [phone.now() - start, value];
    },
    (error: Error) => {
      end = [phone.now() - start, error.message];
    },
  );
  await phone.advance(60_000);
  expect(phone.timers()).toBe(0);
  return { at, end };
}

const setting: OptionsRelance = { relanceApresMs: 3000, essaisSupplementaires: 2, attenteFinaleMs: 6000 };
const list: OptionsRelance = {
  relanceApresMs: 8000,
  essaisSupplementaires: 1,
  relancerSurErreur: (error) => (error as { status: number }).status === 0,
};
const detail: OptionsRelance = { relanceApresMs: 8000, relancesSurSilence: 1, essaisSurErreur: 1 };
const lost = { status: 0 };

test.each<[string, OptionsRelance, Launch[], { at: number[]; end: [number, string] }]>([
  ['an answer at once', setting, [{ after: 0 }], { at: [0], end: [0, 'answer 1'] }],
  ['silence to the end', setting, [], { at: [0, 3000, 6000], end: [12_000, 'Délai de requête dépassé'] }],
  [
    'a failure, then silence',
    setting,
    [{ after: 500, fails: lost }],
    { at: [0, 1300, 4300], end: [10_300, 'failure 1'] },
  ],
  ['the first launch wins late', list, [{ after: 9000 }, { after: 5000 }], { at: [0, 8000], end: [9000, 'answer 1'] }],
  ['a failure not worth a retry', list, [{ after: 10, fails: { status: 404 } }], { at: [0], end: [10, 'failure 1'] }],
  [
    'the shared budget is spent',
    list,
    [
      { after: 1000, fails: lost },
      { after: 100, fails: lost },
    ],
    { at: [0, 1800], end: [1900, 'failure 2'] },
  ],
  [
    'separate budgets, and a last launch still on its way',
    detail,
    [{ after: 9000, fails: lost }, { after: 20_000 }, { after: 100, fails: lost }],
    { at: [0, 8000, 9800], end: [28_000, 'answer 2'] },
  ],
])('%s', async (_, options, launches, expected) => {
  expect(await run(options, launches)).toEqual(expected);
});

test('a read that fails before it starts is a failure like any other; the caller words the silence', async () => {
  const options = { relanceApresMs: 100, essaisSurErreur: 1, attenteFinaleMs: 500 };
  let calls = 0;
  const read = () => {
    if (calls++ === 0) throw new Error('no storage');
    return Promise.resolve('read');
  };
  const result = avecRelance(read, options);
  await phone.advance(800);
  expect(await result).toBe('read');

  const silent = avecRelance(() => new Promise(() => {}), { ...options, erreurAttenteFinale: () => new Error('slow') });
  const seen = expect(silent).rejects.toThrow('slow');
  await phone.advance(500);
  await seen;
});
