import { beforeEach, expect, test } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { WAITING_PRESS } from '../../tests/support/press';
import { ErreurApi } from '../link/errors';
import { installPlatform } from '../link/platform';
import { lireEcriture, oublierEcriture } from './marker';
import { MSG_VERIFICATION_IMPOSSIBLE } from './record';
import { AGE_MAX_ENVOI_SIMPLE, readWhileInDoubt, sendVerified, type VerifiedWrite } from './sendVerified';

/** "unheard": done, and nobody can tell: its answer and the question about it are lost. */
type Fate = 'fine' | 'lost' | 'unanswered' | 'unheard' | 'refused' | 'never left' | 'under way' | 'out of reach';

let phone: TestPhone;
let server: ReturnType<typeof createServer>;

beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
  server = createServer();
  oublierEcriture('ouverture', 'T1');
});

/** A record that is opened with a fund. It answers a key that it knows with its first answer, and does nothing. */
function createServer() {
  const known = new Set<string>();
  const self = {
    record: { fund: '', openedAt: 0, history: [] as string[] },
    /** The funds with which it was opened, and the keys and dates of all requests. */
    done: [] as string[],
    keys: [] as string[],
    dates: [] as string[],
    fate: 'fine' as Fate,
    isSilent: false,
    /** Somebody else closes it. */
    close: () => void Object.assign(self.record, { fund: '' }),
    async open(key: string, date: string, fund: string) {
      const { fate } = self;
      self.keys.push(key);
      self.dates.push(date);
      if (fate === 'under way') return new Promise<void>(() => {});
      if (fate === 'refused') throw new ErreurApi(409, 'Refusé');
      if (fate === 'never left') throw new ErreurApi(0, 'Rien n’a été enregistré');
      if (fate !== 'lost' && !known.has(key)) {
        known.add(key);
        self.done.push(fund);
        Object.assign(self.record, { fund, openedAt: self.record.openedAt + 1 });
        self.record.history.push(date);
      }
      self.isSilent = fate === 'unheard';
      if (fate !== 'fine') throw new ErreurApi(0, 'Réponse perdue', { peutEtreEnregistre: true });
    },
  };
  return self;
}

/** One press, as the sheet makes it that opens the record: it knows the `openedAt` of the page's last read. */
async function press(fund: string, fate: Fate, options: Partial<VerifiedWrite> = {}): Promise<string> {
  Object.assign(server, { fate, isSilent: fate === 'out of reach' });
  const { openedAt } = server.record;
  const write = sendVerified(WAITING_PRESS, 'ouverture', 'T1', {
    content: { fund },
    before: openedAt,
    isDone: async ({ extra }) =>
      server.isSilent ? null : server.record.fund !== '' && server.record.openedAt !== extra!.avantLe,
    send: (key, { date }) => server.open(key, date, fund),
    neverReceived: 'Jamais reçue',
    ...options,
  });
  let told = 'rien encore';
  write.then(
    () => {
      told = 'faite';
    },
    (error) => {
      told = error.message;
    },
  );
  await phone.settle();
  return told;
}

const MINUTE = 60_000;
type Event = [fund: string, fate: Fate, told: string] | 'closed by somebody else' | number;

test.each<[string, Partial<VerifiedWrite>, Event[], { done: string[]; keys: number[] }]>([
  ['found after a lost answer', {}, [['a', 'unanswered', 'faite']], { done: ['a'], keys: [1] }],
  [
    'repeated under its key after a verified absence',
    {},
    [
      ['a', 'lost', 'Jamais reçue'],
      ['a', 'fine', 'faite'],
    ],
    { done: ['a'], keys: [1, 1] },
  ],
  [
    'or under a new one, where that is asked for',
    { renewsKey: true },
    [
      ['a', 'lost', 'Jamais reçue'],
      ['a', 'fine', 'faite'],
    ],
    { done: ['a'], keys: [1, 2] },
  ],
  [
    'under a new key after a refusal',
    {},
    [
      ['a', 'refused', 'Refusé'],
      ['a', 'fine', 'faite'],
    ],
    { done: ['a'], keys: [1, 2] },
  ],
  [
    'repeated without a question while it is under way, and other content is not',
    {},
    [['a', 'under way', 'rien encore'], MINUTE, ['b', 'fine', MSG_VERIFICATION_IMPOSSIBLE], ['a', 'fine', 'faite']],
    { done: ['a'], keys: [1, 1] },
  ],
  [
    'new when its user has chosen something else: the server computer would answer the old key with "done"',
    { before: null, isDone: undefined },
    [
      ['a', 'unheard', 'Réponse perdue'],
      ['b', 'fine', 'faite'],
    ],
    { done: ['a', 'b'], keys: [1, 2] },
  ],
  [
    'new when the record shows that the earlier one is settled',
    {},
    [['a', 'unheard', 'Réponse perdue'], 'closed by somebody else', ['a', 'fine', 'faite']],
    { done: ['a', 'a'], keys: [1, 2] },
  ],
  [
    'repeated in vain when it was undone since, and told so',
    { before: null },
    [['a', 'unheard', 'Réponse perdue'], 'closed by somebody else', ['a', 'fine', 'Jamais reçue']],
    { done: ['a'], keys: [1, 1] },
  ],
  [
    'still in doubt after a press that never left',
    { before: null },
    [
      ['a', 'never left', 'Rien n’a été enregistré'],
      ['a', 'unheard', 'Réponse perdue'],
      ['a', 'never left', MSG_VERIFICATION_IMPOSSIBLE],
      ['a', 'fine', 'faite'],
    ],
    { done: ['a'], keys: [1, 2, 2, 2] },
  ],
  [
    'asked about when its repeat is refused under a key that the server computer has forgotten',
    { before: null },
    [['a', 'unheard', 'Réponse perdue'], 11 * MINUTE, ['a', 'refused', 'faite']],
    { done: ['a'], keys: [1, 1] },
  ],
  [
    'given a new key after its age limit, counted from the first send',
    { maxAgeMs: AGE_MAX_ENVOI_SIMPLE },
    [['a', 'lost', 'Jamais reçue'], 20 * MINUTE, ['a', 'lost', 'Jamais reçue'], 11 * MINUTE, ['a', 'fine', 'faite']],
    { done: ['a'], keys: [1, 1, 2] },
  ],
  [
    'asked about first where only its key prevents a second one, and the server computer would not know it',
    { keyLifeMs: 10 * MINUTE, before: null },
    [
      ['a', 'unheard', 'Réponse perdue'],
      ['b', 'out of reach', MSG_VERIFICATION_IMPOSSIBLE],
      11 * MINUTE,
      ['a', 'out of reach', MSG_VERIFICATION_IMPOSSIBLE],
      ['a', 'fine', 'faite'],
    ],
    { done: ['a'], keys: [1] },
  ],
])('a write is %s', async (_, options, events, { done, keys }) => {
  for (const event of events) {
    if (typeof event === 'number') await phone.advance(event);
    else if (typeof event === 'string') server.close();
    else expect(await press(event[0], event[1], options)).toBe(event[2]);
  }
  expect(server.done).toEqual(done);
  const seen = [...new Set(server.keys)];
  expect(server.keys.map((key) => seen.indexOf(key) + 1)).toEqual(keys);
  // A date belongs to its key: records that are written twice carry the same.
  expect(new Set(server.dates).size).toBeLessThanOrEqual(seen.length);
  expect(lireEcriture('ouverture', 'T1') === null).toBe(events.at(-1)![2 as never] === 'faite');
});

test('an entry of a history is appended once: its date tells that the earlier send has landed', async () => {
  const move = (day: string, fate: Fate) => {
    const { history, fund: standing } = server.record;
    const hasLanded = history.includes(lireEcriture('ouverture', 'T1')?.date ?? '');
    const isThere = hasLanded && standing === day;
    return press(day, fate, {
      before: hasLanded,
      isDone: async () => (server.isSilent ? null : server.record.fund === day),
      ...(isThere && { send: async () => {} }),
    });
  };
  expect([await move('lundi', 'unheard'), await move('lundi', 'fine')]).toEqual(['Réponse perdue', 'faite']);
  expect(server.done).toEqual(['lundi']);
  await move('mardi', 'unheard');
  // A press that never left takes no new date, however old the first one is.
  await phone.advance(31 * MINUTE);
  const neverLeft = press('mardi', 'never left', { before: false, maxAgeMs: AGE_MAX_ENVOI_SIMPLE });
  expect([await neverLeft, await move('mardi', 'fine')]).toEqual([MSG_VERIFICATION_IMPOSSIBLE, 'faite']);
  expect(server.done).toEqual(['lundi', 'mardi']);
  await move('mercredi', 'unheard');
  // Moved elsewhere since: the same choice is another entry.
  server.record.fund = 'jeudi';
  await phone.advance(MINUTE);
  expect(await move('mercredi', 'fine')).toBe('faite');
  expect(server.done).toEqual(['lundi', 'mardi', 'mercredi', 'mercredi']);
});

test('another write can read what an earlier one in doubt has made of the record', async () => {
  const read = (answer: () => Promise<string>) =>
    readWhileInDoubt('ouverture', 'T1', answer).catch((error) => error.message);
  const refuse = async () => {
    throw new Error('Connexion perdue');
  };
  expect(await read(refuse)).toBeUndefined();
  await press('T8', 'unheard');
  expect([await read(async () => 'T8'), await read(refuse)]).toEqual(['T8', MSG_VERIFICATION_IMPOSSIBLE]);
  await press('T8', 'under way');
  expect(await read(async () => 'T2')).toBe(MSG_VERIFICATION_IMPOSSIBLE);
});
