import { beforeAll, describe, expect, test } from 'vitest';
import { type EventName, play, type Sequence, sequencesOf } from './events';
import { FORMS } from './kinds';
import { soak } from './soak';
import { bundleApplication, type StartApplication } from './start';

let start: StartApplication;
beforeAll(async () => {
  start = await bundleApplication();
});

describe.each(FORMS)('%s is recorded once, and the phone tells the truth', (form) => {
  const press: EventName = `press ${form}`;
  test.each<[string, EventName[]]>([
    [
      'when the phone ends the application between a lost answer and the next press',
      [
        'the next write arrives, then the relay forgets the server',
        press,
        'the phone ends the application',
        'the server is back',
        press,
      ],
    ],
    [
      'by a second press, and after a reload, while the first request still travels',
      ['the next write travels for 70 s', press, 'wait 61 s', press, 'reload the page', press, 'wait 20 s', press],
    ],
  ])('%s', async (_, events) => {
    expect(await play(start, { wifi: false, events })).toEqual([]);
    expect(await play(start, { wifi: true, events })).toEqual([]);
  });

  test('whatever happens', async () => {
    await soak(sequencesOf(form), (sequence) => play(start, sequence), { only: `-- -t "^${form} "`, runs: [700, 20] });
  }, 7_200_000);
});

/** Sequences that once went wrong. Add what a failure prints, and say what was behind it. */
const remembered: Record<string, Sequence> = {
  'a payslip arrived after its user was told that it had not, and stood in its own way': {
    wifi: false,
    late: true,
    events: ['press payslip', 'the next write travels for 70 s', 'press payslip', 'wait 2 s'],
  },
  'the answer came when the sheet had gone, and nobody was told': {
    wifi: false,
    events: ['the next write travels for 70 s', 'press cash', 'wait 61 s', 'close the sheets', 'wait 20 s'],
  },
  'a write that had to wait for a new sign-in left long after the press': {
    wifi: false,
    events: [
      'the next check is answered after 50 s',
      'press cash',
      'all sign-ins expire',
      'the next write is answered after 50 s',
      'the next renewal is answered after 50 s',
      'the next write travels for 70 s',
      'wait 61 s',
      'wait 61 s',
      'wait 20 s',
      'wait 20 s',
      'the phone ends the application',
      'press cash',
    ],
  },
  'the server computer had not yet received the write when it was asked, and its answer came late': {
    wifi: false,
    events: [
      'the next write travels for 70 s',
      'press cash',
      'the phone ends the application',
      'wait 61 s',
      'the next check is answered after 50 s',
      'press cash',
    ],
  },
  'a second press said that nothing was sent, while the first still prepared to send': {
    wifi: true,
    events: [
      'the next check is answered after 3 min',
      'the next write is answered after 3 min',
      'press cash',
      'the next check is refused',
      'wait 61 s',
      'press cash',
      'wait 61 s',
      'press cash',
    ],
  },
  'a slow check counted the next user’s entry, and called the lost one recorded': {
    wifi: true,
    events: [
      'the next write is lost with the link',
      'press cash',
      'press payment',
      'the next check is lost without a word',
      'another user signs in',
      'the next write is answered after 3 min',
      'press cash',
    ],
  },
  'a slow check counted the next user’s entry, whose marker was settled by then': {
    wifi: true,
    events: [
      'the next write is lost with the link',
      'press cash',
      'the next write is answered after 3 min',
      'the next check is lost without a word',
      'the next write arrives, then the link is cut',
      'press invoice',
      'another user signs in',
      'press cash',
      'type other entries',
    ],
  },
  'the check of a lost write found the next entry, which had been sent under the same record id': {
    wifi: true,
    events: [
      'the next write travels for 70 s',
      'the phone loses its network',
      'the next check is answered after 3 min',
      'press invoice',
      'wait 20 s',
      'the link is cut, with what travels',
      'type other entries',
      'wait 61 s',
      'the next write is answered after 3 min',
      'press invoice',
      'the next write is lost with the link',
    ],
  },
  'a clock that jumped by a day made the phone forget a write in doubt': {
    wifi: false,
    late: true,
    events: ['the next write travels for 70 s', 'press cash', 'the clock is a day fast', 'wait 2 s'],
  },
  'an absence was believed while an earlier request under the same key still travelled': {
    wifi: false,
    events: [
      'the next write travels for 70 s',
      'the next write is lost behind the relay',
      'press opening',
      'the phone ends the application',
      'press opening',
    ],
  },
  'a write was refused for its old sign-in when the next user had signed in': {
    wifi: false,
    events: ['all sign-ins end', 'the next write travels for 70 s', 'press invoice', 'another user signs in'],
  },
  'the payslip of one month arrived after that of another had been lost under its id, and the other was called paid': {
    wifi: true,
    late: true,
    events: [
      'the next write travels for 70 s',
      'press payslip',
      'another user signs in',
      'the next write is lost with the link',
      'type other entries',
      'wait 61 s',
      'another user signs in',
      'the next write is lost with the link',
      'wait 20 s',
      'press payslip',
      'press payslip',
      'type other entries',
    ],
  },
  'an advance that arrived so was taken for one that the office had changed, and never paid out': {
    wifi: true,
    late: true,
    events: [
      'the next write travels for 70 s',
      'press advance',
      'wait 61 s',
      'wait 20 s',
      'the next write is lost with the link',
      'type other entries',
      'press advance',
    ],
  },
  'a press that had read of no payslip yet gave up the one whose salary was still to be paid': {
    wifi: false,
    events: [
      'the next write travels for 70 s',
      'the next write is lost without a word',
      'press payslip',
      'wait 61 s',
      'the next check is answered after 50 s',
      'press payslip',
      'wait 61 s',
    ],
  },
};

test.each(Object.entries(remembered))('remembered: %s', async (_, sequence) => {
  expect(await play(start, sequence)).toEqual([]);
});
