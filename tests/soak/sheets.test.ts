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
    await soak(sheetSequences, (sequence) => playSheet(start, name, sequence), {
      only: `-- -t "^sheet ${name}:"`,
      runs: [700, 20],
    });
  },
  7_200_000,
);

/** Sequences that once went wrong. Add what a failure prints, and say what was behind it. */
const remembered: Record<string, [SheetName, SheetSequence]> = {
  'the balance had changed by the payment in doubt, and its user was told that nothing had been recorded': [
    'payment of both parts',
    {
      wifi: false,
      events: [
        'the next write travels for 70 s',
        'the next write arrives, and no answer comes',
        'go on',
        'wait 61 s',
        'wait 61 s',
        'go on',
      ],
    },
  ],
};

test.each(Object.entries(remembered))('sheet, remembered: %s', async (_, [name, sequence]) => {
  expect(await playSheet(start, name, sequence)).toEqual([]);
});
