import type { Fault, Target } from './line';
import type { Surroundings } from './surroundings';

// What can happen to a phone, its link and the server computer, whatever their user does.

type Events = Record<string, (scene: Surroundings) => unknown>;

const SECOND = 1000;
const MINUTE = 60 * SECOND;

export const waits = {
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
      (scene: Surroundings) => void scene.line.next[target].push(fault),
    ]),
  ) as Record<`the next ${T} ${keyof typeof faults}`, (scene: Surroundings) => void>;

export const writeFaults = {
  ...faultsOf('write'),
  'the next write travels for 70 s': (scene: Surroundings) => void scene.line.next.write.push('slow'),
};
export const otherFaults = { ...faultsOf('check'), ...faultsOf('renewal') };

export const interruptions = {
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
