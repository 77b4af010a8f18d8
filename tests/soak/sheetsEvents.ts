import fc from 'fast-check';
import type { Platform } from '../../src/link/platform';
import { SHEETS, type SheetName } from './sheetsKinds';
import { type SheetsApplication, SheetUser } from './sheetsUser';
import { interruptions, otherFaults, waits, writeFaults } from './storm';

export interface SheetSequence {
  wifi: boolean;
  events: SheetEvent[];
}

const acts = {
  'go on': (user: SheetUser) => user.goOn(),
  'correct it': (user: SheetUser) => user.correct(),
  'close the sheet': (user: SheetUser) => user.closeSheet(),
  'open the page again': (user: SheetUser) => user.openPage(),
  'give it up': (user: SheetUser) => user.giveUp(),
  'somebody else changes the record': (user: SheetUser) => user.changeElsewhere(),
};

const events = { ...acts, ...waits, ...writeFaults, ...otherFaults, ...interruptions };
type SheetEvent = keyof typeof events;

/** Gives all that was wrong. */
export async function playSheet(
  start: (platform: Platform) => SheetsApplication,
  sheet: SheetName,
  { wifi, events: names }: SheetSequence,
): Promise<string[]> {
  const user = new SheetUser(start, SHEETS[sheet], wifi);
  await user.begin();
  for (const name of names) {
    await (events[name] as (user: SheetUser) => unknown)(user);
    await user.phone.settle();
    user.look();
    if (user.wrong.length > 0) break;
  }
  if (user.wrong.length === 0) await user.end();
  user.endPage();
  return user.wrong;
}

const oneOf = <T extends object>(table: T) => fc.constantFrom(...(Object.keys(table) as (keyof T)[]));

export const sheetSequences: fc.Arbitrary<SheetSequence> = fc.record({
  wifi: fc.boolean(),
  events: fc.array(
    fc.oneof(
      { weight: 5, arbitrary: fc.constant('go on' as const) },
      { weight: 3, arbitrary: oneOf(acts) },
      { weight: 3, arbitrary: oneOf(waits) },
      { weight: 3, arbitrary: oneOf(writeFaults) },
      { weight: 1, arbitrary: oneOf(otherFaults) },
      { weight: 1, arbitrary: oneOf(interruptions) },
    ),
    { minLength: 1, maxLength: 25, size: 'max' },
  ),
});
