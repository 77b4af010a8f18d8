import fc from 'fast-check';
import type { FormName } from './forms';
import { FORMS, KINDS } from './kinds';
import { Scene } from './scene';
import type { StartApplication } from './start';
import { interruptions, otherFaults, waits, writeFaults } from './storm';

/** A list of things that happen, one after the other, to somebody who records money. */
export interface Sequence {
  /** The phone can also reach the server computer over the Wi-Fi. */
  wifi: boolean;
  /**
   * Slow writes arrive whatever has become of their link, the page and the clock: then "not recorded" may turn out untrue, but
   * nothing may be recorded twice.
   */
  late?: boolean;
  events: EventName[];
}

const presses = Object.fromEntries(
  FORMS.map((form) => [`press ${form}`, (scene: Scene) => scene.press(form)]),
) as Record<`press ${FormName}`, (scene: Scene) => unknown>;

const surroundings = {
  'type other entries': (scene: Scene) => scene.typeOthers(),
  'close the sheets': (scene: Scene) => scene.closeSheets(),
  ...interruptions,
};

const events = { ...presses, ...waits, ...writeFaults, ...otherFaults, ...surroundings };
export type EventName = keyof typeof events;

/** Plays a sequence on a phone of its own, then lets the storm pass. Gives all that was wrong. */
export async function play(
  start: StartApplication,
  { wifi, late = false, events: names }: Sequence,
): Promise<string[]> {
  const scene = new Scene(start, wifi, late);
  await scene.begin();
  for (const name of names) {
    await (events[name] as (scene: Scene) => unknown)(scene);
    await scene.phone.settle();
  }
  await scene.end();
  return scene.wrong;
}

const INTERRUPTIONS = [
  'the next write travels for 70 s',
  'the phone ends the application',
  'another user signs in',
] as const;

const oneOf = <T extends object>(table: T) => fc.constantFrom(...(Object.keys(table) as (keyof T)[]));

/** Of this kind and at most one other: what goes wrong needs several presses of the same. */
export const sequencesOf = (form: FormName): fc.Arbitrary<Sequence> =>
  fc
    .record({
      wifi: fc.boolean(),
      late: fc.boolean(),
      forms: fc.tuple(fc.constant(form), fc.constantFrom(...FORMS)),
      events: fc.array(
        fc.oneof(
          { weight: 4, arbitrary: fc.constantFrom(0, 1) },
          { weight: 3, arbitrary: oneOf(waits) },
          { weight: 2, arbitrary: oneOf(writeFaults) },
          { weight: 1, arbitrary: oneOf(otherFaults) },
          { weight: 2, arbitrary: oneOf(surroundings) },
          // Faults in the journal show most often where these meet.
          { weight: 2, arbitrary: fc.constantFrom<EventName>(...INTERRUPTIONS) },
        ),
        { minLength: 1, maxLength: 30, size: 'max' },
      ),
    })
    .map(({ wifi, late, forms, events }) => ({
      wifi,
      late: late && !forms.some((form) => KINDS[form].isNeverLate),
      events: events.map((event) => (typeof event === 'number' ? (`press ${forms[event]!}` as const) : event)),
    }));
