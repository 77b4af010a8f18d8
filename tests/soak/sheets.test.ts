// @vitest-environment happy-dom
import { beforeAll, expect, test } from 'vitest';
import { bundle } from './bundle';
import { playSheet, type SheetSequence, sheetSequences } from './sheetsEvents';
import { SHEETS, type SheetName } from './sheetsKinds';
import type { SheetsApplication } from './sheetsUser';
import { soak } from './soak';

let start: Awaited<ReturnType<typeof bundle<SheetsApplication>>>;
beforeAll(async () => {
  start = await bundle<SheetsApplication>('sheetsApplication.tsx');
});

test.each(Object.keys(SHEETS) as SheetName[])(
  'sheet %s: what is recorded is what its user believes',
  async (name) => {
    const only = `-- -t "^sheet ${name}:"`;
    await soak(sheetSequences, (sequence) => playSheet(start, name, sequence), { only, runs: [700, 20] });
  },
  7_200_000,
);

type Events = SheetSequence['events'];
const FOUND_UNDER_A_LOCK: Events = [
  'the next write travels for 70 s',
  'go on',
  'the phone ends the application',
  'reload the page',
  'go on',
];
const FOUND_ABSENT_TOO_EARLY: Events = [
  'the next write is lost without a word',
  'the next write is answered after 3 min',
  'go on',
  'wait 61 s',
  'open the page again',
  'wait 61 s',
  'go on',
  'wait 61 s',
  'correct it',
];

/** Sequences that once went wrong. Add what a failure prints, and say what was behind it. */
const remembered: [told: string, sheet: SheetName, events: Events][] = [
  [
    'a press was still reading the settlement when the one before it turned out to be paid, and paid the same again',
    'supplier payment',
    [
      'the next write is lost with the link',
      'the next write is answered after 3 min',
      'go on',
      'the relay falls silent',
      'wait 61 s',
      'go on',
      'wait 20 s',
      'wait 61 s',
      'go on',
    ],
  ],
  [
    'the clock had jumped while an entry waited for a new sign-in: it was called lost, and came beside the corrected one',
    'transfer',
    [
      'the next write travels for 70 s',
      'go on',
      'all sign-ins expire',
      'correct it',
      'the next write travels for 70 s',
      'open the page again',
      'the clock is an hour fast',
      'go on',
    ],
  ],
  [
    'the balance had changed by the payment in doubt, and its user read that nothing was recorded',
    'payment of both parts',
    [
      'the next write travels for 70 s',
      'the next write arrives, and no answer comes',
      'go on',
      'wait 61 s',
      'wait 61 s',
      'go on',
    ],
  ],
  [
    'an amount was corrected, and called recorded in place of the first one',
    'payment of both parts',
    [
      'the next write travels for 70 s',
      'go on',
      'the next write is answered after 3 min',
      'the clock is an hour slow',
      'wait 61 s',
      'correct it',
      'go on',
    ],
  ],
  [
    'the page told of a part, then of the whole payment',
    'payment of both parts',
    [
      'the next write is answered after 3 min',
      'go on',
      'wait 61 s',
      'the next write is answered after 3 min',
      'go on',
      'wait 61 s',
    ],
  ],
  [
    'a late question about one payment noted its amounts on the next one, which was then made twice',
    'payment of both parts',
    [
      'the next write is answered after 3 min',
      'go on',
      'wait 61 s',
      'the next write is answered after 3 min',
      'the next write travels for 70 s',
      'go on',
      'open the page again',
      'the next write is lost with the link',
      'go on',
      'go on',
      'the clock is a day fast',
    ],
  ],
  [
    '"this return is recorded" was read of the corrected quantity, which had never left',
    'return of packaging',
    ['the next write travels for 70 s', 'go on', 'correct it', 'the phone loses its network', 'go on'],
  ],
  [
    'the same, by a late answer',
    'return of packaging',
    [
      'the next write travels for 70 s',
      'go on',
      'wait 61 s',
      'correct it',
      'the relay falls silent',
      'go on',
      'the clock is an hour slow',
    ],
  ],
  [
    'a press that still read when its page was left found the return of the next press, and told nobody',
    'return of packaging',
    [
      'go on',
      'the next check is answered after 3 min',
      'go on',
      'open the page again',
      'the next write travels for 70 s',
      'go on',
      'the phone loses its network',
    ],
  ],
  [
    'an earlier return was found recorded while the next press read the slip, and that gave back the same again',
    'return of packaging',
    [
      'the next write is answered after 3 min',
      'go on',
      'the next check is answered after 3 min',
      'wait 61 s',
      'go on',
      'the next check arrives, and no answer comes',
      'wait 61 s',
    ],
  ],
  [
    'the same, of a payment to a supplier whose amount was corrected',
    'supplier payment',
    [
      'the next write is answered after 3 min',
      'go on',
      'wait 20 s',
      'wait 61 s',
      'correct it',
      'the relay falls silent',
      'go on',
      'the next check is lost with the link',
    ],
  ],
  [
    'a supplier had got the payment in doubt, and its user read that nothing was recorded as the balance had changed',
    'supplier payment of both parts',
    ['the next write is answered after 3 min', 'go on', 'the next check is lost with the link', 'wait 11 min', 'go on'],
  ],
  ['that an earlier entry had not arrived still stood there when it had', 'cash', FOUND_ABSENT_TOO_EARLY],
  [
    'the sheet took the cash box that it had opened for a closed one, to which the next press would add the money again',
    'opening',
    [
      'the next write is answered after 3 min',
      'the next write travels for 70 s',
      'go on',
      'wait 61 s',
      'go on',
      'wait 61 s',
      'go on',
      'wait 20 s',
      'the next write is answered after 3 min',
      'go on',
    ],
  ],
  ['the same, of a payment to a supplier', 'supplier payment', FOUND_ABSENT_TOO_EARLY],
  [
    'a lock took the sheet away before anybody could read that a supplier was paid',
    'supplier payment of both parts',
    FOUND_UNDER_A_LOCK,
  ],
  [
    'one part was paid by a press that another had followed, and nobody was told',
    'supplier payment of both parts',
    [
      'the next write travels for 70 s',
      'go on',
      'the next check arrives, then the relay forgets the server',
      'wait 61 s',
      'go on',
      'wait 11 min',
      'go on',
    ],
  ],
  [
    'a lock took the sheet away before anybody could read that the invoice was recorded',
    'supplier invoice',
    FOUND_UNDER_A_LOCK,
  ],
];

test.each(remembered)('sheet, remembered: %s', async (_, name, events) => {
  expect(await playSheet(start, name, { wifi: false, events })).toEqual([]);
  expect(await playSheet(start, name, { wifi: true, events })).toEqual([]);
});
