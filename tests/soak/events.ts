import fc from 'fast-check';
import type { FormName } from './forms';
import { FORMS, KINDS } from './kinds';
import type { Fault, Target } from './line';
import { Scene } from './scene';
import type { StartApplication } from './start';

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

type Events = Record<string, (scene: Scene) => unknown>;

const SECOND = 1000;
const MINUTE = 60 * SECOND;

const presses = Object.fromEntries(
  FORMS.map((form) => [`press ${form}`, (scene: Scene) => scene.press(form)]),
) as Record<`press ${FormName}`, (scene: Scene) => unknown>;

const waits = {
  'wait 2 s': (scene) => scene.phone.advance(2 * SECOND),
  'wait 20 s': (scene) => scene.phone.advance(20 * SECOND),
  'wait 61 s': (scene) => scene.phone.advance(61 * SECOND),
  'wait 11 min': (scene) => scene.phone.advance(11 * MINUTE),
} satisfies Events;

const faults = {
  'is lost with the link': (levers, path) => levers.loseNextAnswer({ path, after: false }),
  'is lost without a word': (levers, path) => levers.loseNextAnswer({ path, after: false, by: 'silence' }),
  'is lost behind the relay': (levers, path) => levers.loseNextAnswer({ path, after: false, by: 'timeout' }),
  'arrives, then the link is cut': (levers, path) => levers.loseNextAnswer({ path }),
  'arrives, and no answer comes': (levers, path) => levers.loseNextAnswer({ path, by: 'silence' }),
  'arrives, then the relay forgets the server': (levers, path) => {
    levers.loseNextAnswer({ path, by: 'timeout' });
    levers.host = 'gone';
  },
  'is answered after 50 s': (levers, path) => levers.delayNext({ path, ms: 50 * SECOND }),
  'is answered after 3 min': (levers, path) => levers.delayNext({ path, ms: 3 * MINUTE }),
  'is refused': (levers, path) => levers.refuseNext({ path, error: 'La caisse est fermée.' }),
} satisfies Record<string, Fault>;

const faultsOf = <T extends Target>(target: T) =>
  Object.fromEntries(
    Object.entries(faults).map(([name, fault]) => [
      `the next ${target} ${name}`,
      (scene: Scene) => void scene.line.next[target].push(fault),
    ]),
  ) as Record<`the next ${T} ${keyof typeof faults}`, (scene: Scene) => void>;

const writeFaults = {
  ...faultsOf('write'),
  'the next write travels for 70 s': (scene: Scene) => void scene.line.next.write.push('slow'),
};
const otherFaults = { ...faultsOf('check'), ...faultsOf('renewal') };

const surroundings = {
  'type other entries': (scene) => scene.typeOthers(),
  'close the sheets': (scene) => scene.closeSheets(),
  'reload the page': (scene) => scene.restart(),
  'the phone ends the application': (scene) => scene.restart({ ended: true }),
  'the phone sleeps for 2 min': (scene) => scene.sleep(2 * MINUTE),
  'the clock is an hour fast': (scene) => scene.setClock(60 * MINUTE),
  'the clock is an hour slow': (scene) => scene.setClock(-60 * MINUTE),
  'the clock is a day fast': (scene) => scene.setDay(1440 * MINUTE),
  'the clock is a day slow': (scene) => scene.setDay(-1440 * MINUTE),
  'another user signs in': (scene) => scene.changeUser(),
  'all sign-ins expire': (scene) => scene.business.levers.expireTokens(),
  'all sign-ins end': (scene) => scene.business.levers.endSessions(),
  'the link is cut': (scene) => scene.cutLink(),
  'the link is cut, with what travels': (scene) => scene.cutLink({ losing: true }),
  'the phone loses its network': (scene) => scene.setNetwork(false),
  'the phone finds its network': (scene) => scene.setNetwork(true),
  'the phone leaves the Wi-Fi': (scene) => scene.setWifi(false),
  'the phone is back on the Wi-Fi': (scene) => scene.setWifi(true),
  'the relay falls silent': ({ business }) => Object.assign(business.levers, { mute: true }),
  'the relay speaks again': ({ business }) => Object.assign(business.levers, { mute: false }),
  'the server is off': ({ business }) => Object.assign(business.levers, { host: 'left' }),
  'the relay forgets the server': ({ business }) => Object.assign(business.levers, { host: 'gone' }),
  'the server is back': ({ business }) => Object.assign(business.levers, { host: 'online' }),
} satisfies Events;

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
