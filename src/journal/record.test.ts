import { beforeEach, describe, expect, test } from 'vitest';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { openSheet } from '../../tests/support/press';
import { ErreurApi } from '../link/errors';
import { installPlatform } from '../link/platform';
import { openSession, watchSignIn } from '../link/session';
import { type EarlierSend, watchEarlierSend } from './earlierSend';
import { lireEcriture, oublierEcriture } from './marker';
import { findOne, MSG_VERIFICATION_IMPOSSIBLE, recordCashEntry, recordDocument } from './record';
import { recordSteps } from './recordSteps';

/** What becomes of a request. A late one arrives when the test says so. */
type Fate = 'lost' | 'late' | 'unanswered' | 'refused' | 'offline' | 'failing' | 'broken';

interface Server {
  records: { id: string; entry: unknown }[];
  keys: string[];
  fates: Fate[];
  /** It answers no questions. */
  isSilent: boolean;
  arrive(): void;
  remove(): void;
  post(key: string, id: string | undefined, entry: unknown): Promise<void>;
  holds(id: string): Promise<boolean | null>;
}

let phone: TestPhone;
/** The one that shows. */
let sheet: ReturnType<typeof openSheet>;
let server: Server;

beforeEach(() => {
  phone = createPhone();
  installPlatform(phone.platform);
  server = createServer();
  sheet = openSheet(watchSignIn);
  for (const id of ['F1', 'T1', 'E1', 'E2'])
    for (const type of ['facture', 'mouvement', 'avance']) oublierEcriture(type, id);
});

/** It answers a key that it knows with its first answer, and refuses a second record with the same id. */
function createServer(): Server {
  const answers = new Map<string, ErreurApi | undefined>();
  const used = new Set<string>();
  let late = () => {};
  const self: Server = {
    records: [],
    keys: [],
    fates: [],
    isSilent: false,
    arrive: () => late(),
    remove: () => void self.records.pop(),
    holds: async (id) => (self.isSilent ? null : self.records.some((record) => record.id === id)),
    async post(key, id = `made-${self.keys.length}`, entry) {
      self.keys.push(key);
      const take = (refusal?: ErreurApi) => {
        if (!answers.has(key)) {
          const isDouble = used.has(id) ? new ErreurApi(409, 'Déjà enregistré', { dejaEnregistre: true }) : undefined;
          answers.set(key, refusal ?? isDouble);
          if (!answers.get(key)) self.records.push({ id, entry });
          if (!refusal) used.add(id);
        }
        const error = answers.get(key);
        if (error) throw error;
      };
      const lost = new ErreurApi(0, 'Réponse perdue', { peutEtreEnregistre: true });
      const failure = new ErreurApi(500, 'Erreur du serveur');
      const fate = self.fates.shift();
      if (fate === 'offline') throw new ErreurApi(0, 'Rien n’a été enregistré');
      if (fate === 'broken') throw failure;
      if (fate === 'late') late = take;
      if (fate === 'lost' || fate === 'late') throw lost;
      take(fate === 'refused' ? new ErreurApi(409, 'Caisse fermée') : undefined);
      if (fate === 'unanswered') throw lost;
      if (fate === 'failing') throw failure;
    },
  };
  return self;
}

const signIn = (id: string) =>
  openSession({ id, username: id, fullName: id, role: 'cashier', warehouseIds: [], modules: null }, id);

const entries = () => server.records.map(({ entry }) => entry);

describe('a document', () => {
  const record = (signature: string, whileItTravels = () => {}) =>
    recordDocument(sheet.press(), 'facture', 'F1', {
      entry: { signature },
      find: (_, { id }) => server.holds(id),
      send(key, { id }) {
        whileItTravels();
        return server.post(key, id, signature);
      },
      neverReceived: 'Jamais reçu',
    }).then(
      ({ outcome }) => outcome,
      (error) => error.message,
    );

  test.each<[Fate, string, string, string[]]>([
    ['unanswered', 'recorded', 'recorded', ['a', 'a']],
    ['lost', 'Jamais reçu', 'recorded', ['a']],
    ['refused', 'Caisse fermée', 'recorded', ['a']],
    ['offline', 'Rien n’a été enregistré', 'recorded', ['a']],
    // A 5xx does not tell what became of it.
    ['failing', 'recorded', 'recorded', ['a', 'a']],
    ['broken', 'Erreur du serveur', 'recorded', ['a']],
  ])('%s: told "%s", and pressed again "%s"', async (fate, first, second, recorded) => {
    server.fates.push(fate);
    expect([await record('a'), await record('a')]).toEqual([first, second]);
    expect(entries()).toEqual(recorded);
  });

  test('that arrives after all meets its own id, whatever was entered since, also from another opening', async () => {
    server.fates.push('late');
    expect(await record('a')).toBe('Jamais reçu');
    // That this one never left says nothing of the one before.
    server.fates.push('offline');
    await record('a');
    sheet.close();
    sheet = openSheet();
    const sending = record('b');
    server.arrive();
    expect(await sending).toBe('sameId');
    expect(entries()).toEqual(['a']);
  });

  test('found under an id that two entries have used may be either: the user has to look', async () => {
    server.fates.push('late', 'unanswered');
    await record('a');
    expect(await record('b')).toBe('sameId');
    server.fates.push('lost', 'late');
    await record('c');
    await record('d');
    server.arrive();
    expect(await record('d')).toBe('sameId');
  });

  test('waits for a press of its own when its user has changed while the question travelled', async () => {
    server.fates.push('lost');
    await record('a');
    const sending = record('a');
    signIn('U2');
    expect(await sending).toBe(MSG_VERIFICATION_IMPOSSIBLE);
    expect(await record('a')).toBe('recorded');
  });

  test('that the office has removed gets another id', async () => {
    server.fates.push('unanswered');
    server.isSilent = true;
    await record('a');
    server.isSilent = false;
    server.remove();
    expect([await record('a'), await record('a')]).toEqual(['Jamais reçu', 'recorded']);
  });

  test('leaves nothing behind once its user has read why it was refused', async () => {
    server.fates.push('refused', 'offline');
    expect([await record('a'), await record('a')]).toEqual(['Caisse fermée', 'Rien n’a été enregistré']);
    expect(lireEcriture('facture', 'F1')).toBeNull();
  });

  test.each<[string, Fate, EarlierSend['state'][]]>([
    ['the sign-in ended', 'lost', ['checking', 'absent']],
    ['the sign-in ended', 'unanswered', ['checking', 'recorded']],
    ['the sheet was closed', 'refused', ['checking', 'absent']],
    ['the sheet was closed', 'failing', ['checking', 'recorded']],
  ])('of which nobody was told, as %s before its answer (%s), is told by the next form', async (event, fate, told) => {
    server.fates.push(fate);
    await record('a', event === 'the sheet was closed' ? sheet.close : () => signIn('U2'));

    const states: unknown[] = [];
    const find = findOne(({ id }) => server.holds(id));
    await watchEarlierSend('facture', 'F1', find, (earlier) => states.push(earlier?.state)).check();
    expect(states).toEqual(told);
  });
});

describe('a cash entry', () => {
  const record = (amount: number) =>
    recordCashEntry(sheet.press(), 'mouvement', 'T1', {
      entry: amount as unknown as object,
      count: async () => ({ n: entries().filter((entry) => entry === amount).length }),
      find: async (entry, { extra }) =>
        entries().filter((other) => other === entry).length > (extra!.repere as { n: number }).n,
      send: (key) => server.post(key, undefined, amount),
      neverReceived: 'Jamais reçu',
    }).then(
      ({ outcome }) => outcome,
      (error) => error.message,
    );

  test('that arrives after all is recorded once: it went out again under its key, against its first count', async () => {
    server.fates.push('late', 'offline');
    expect([await record(500), await record(500)]).toEqual(['Jamais reçu', 'Rien n’a été enregistré']);
    const sending = record(500);
    server.arrive();
    expect(await sending).toBe('recorded');
    expect(entries()).toEqual([500]);
  });

  test('removed at the office is not told as recorded because the server computer remembers its key', async () => {
    server.fates.push('late');
    await record(500);
    const sending = record(500);
    server.arrive();
    server.remove();
    expect([await sending, await record(500)]).toEqual(['Jamais reçu', 'recorded']);
    expect(entries()).toEqual([500]);
  });

  test('of another amount has a key of its own, and so has one that was refused', async () => {
    server.fates.push('lost', 'refused');
    for (const amount of [500, 700, 700]) await record(amount);
    expect(new Set(server.keys).size).toBe(3);
    expect(entries()).toEqual([700]);
  });
});

describe('a plan of several requests', () => {
  const dates = new Map<string, unknown>();
  const record = (entry: string) => {
    let begun = entry;
    return recordSteps(sheet.press(), 'avance', 'E1', {
      entry,
      find: async ({ id }) =>
        ['document', 'mouvement'].filter((name) => server.records.some((record) => record.id === `${id}${name}`)),
      sentAt: async ({ id }) => dates.get(`${server.records.find((record) => record.id === `${id}document`)?.entry}`),
      steps: (chosen) => {
        begun = chosen;
        const names = chosen === 'alone' ? ['document'] : ['document', 'mouvement', 'lien'];
        return names.map((name) => ({
          name,
          keepsKey: name === 'mouvement',
          unchecked: name === 'lien',
          send(key, { id, date }) {
            dates.set(`${chosen} ${name}`, date);
            return server.post(key, `${id}${name}`, `${chosen} ${name}`);
          },
        }));
      },
    }).then(
      () => begun,
      (error) => error.message,
    );
  };
  const suffixes = () => server.keys.map((key) => key.slice(37, 39));

  test('finishes what was begun, before another entry', async () => {
    server.fates.push('unanswered', 'refused');
    expect(await record('a')).toBe('Caisse fermée — 1 étape sur 3 enregistrée : appuyez sur Reprendre pour finir.');
    expect([await record('b'), await record('b')]).toEqual(['a', 'b']);
    expect(entries()).toEqual(['a document', 'a mouvement', 'a lien', 'b document', 'b mouvement', 'b lien']);
  });

  test('goes on at once when the page was loaded anew between two requests', async () => {
    const { post } = server;
    server.post = (...request) => post(...request).then(() => new Promise(() => {}));
    void record('a');
    server.post = post;
    expect(await record('a')).toBe('a');
    expect(entries()).toEqual(['a document', 'a mouvement', 'a lien']);
  });

  test.each<[string, Fate[]]>([
    ['b', []],
    ['b', ['lost']],
    ['alone', []],
  ])('finishes an earlier entry that arrives while another one is sent (%s %j)', async (other, fates) => {
    server.fates.push('late', ...fates);
    await record('a');
    await phone.advance(1);
    const { post } = server;
    server.post = (...request) => {
      server.arrive();
      return post(...request);
    };
    expect(await record(other)).toMatch(/^Impossible de vérifier/);
    expect(entries()).toEqual(['a document']);
    expect(await record(other)).toBe('a');
    expect(entries()).toEqual(['a document', 'a mouvement', 'a lien']);
  });

  test('finishes the entry that has arrived, though others have left under its id since', async () => {
    server.fates.push('lost', 'late', 'offline');
    for (const entry of ['a', 'b', 'c']) {
      await record(entry);
      await phone.advance(1);
    }
    server.arrive();
    expect([await record('c'), await record('c')]).toEqual(['b', 'c']);
    expect(entries()).toEqual(['b document', 'b mouvement', 'b lien', 'c document', 'c mouvement', 'c lien']);
  });

  test('repeats under its key what has no id of its own, and what nobody can check', async () => {
    server.fates.push('lost', 'lost');
    await record('a');
    server.fates.splice(0, 1, ...([undefined, 'lost'] as never[]));
    await record('a');
    server.fates.push(undefined as never, 'lost');
    await record('a');
    await record('a');
    expect(suffixes()).toEqual(['1', '1r', '2', '2', '3', '3']);
  });

  test('that ends after its user has gone on leaves the next entry alone', async () => {
    let answer = () => {};
    const send = () =>
      new Promise<void>((end) => {
        answer = end;
      });
    const begin = (name: string) =>
      recordSteps(sheet.press(), 'avance', 'E2', { entry: name, find: async () => [], steps: () => [{ name, send }] });
    const first = begin('a');
    const answerFirst = answer;
    oublierEcriture('avance', 'E2');
    void begin('b');
    answerFirst();
    await first;
    expect(lireEcriture('avance', 'E2')).toMatchObject({ incertaine: 'b' });
  });

  test('sends nothing more once its user has left', async () => {
    const sending = record('a');
    sheet.close();
    expect(await sending).toContain('Rien n’est renvoyé');
    expect(entries()).toEqual(['a document']);
    sheet = openSheet();
    expect(await record('a')).toBe('a');
    expect(entries()).toHaveLength(3);
  });
});

test('a marker of the older form is asked about as before', () => {
  const sent = { cle: 'x'.repeat(36), id: 'i', date: '2027-01-04T08:00:00.000Z', creeLe: phone.now(), envoye: true };
  const read = (facts: object) => {
    phone.local.set('zuvi.mobile.ecriture.k.1', JSON.stringify({ ...sent, etapes: [], ...facts }));
    const { requests } = lireEcriture('k', '1')!;
    return Object.entries(requests).map(([name, { state }]) => `${name} ${state}`);
  };
  expect(read({})).toEqual(['envoi unanswered']);
  expect(read({ plan: ['a', 'b', 'c'], etapes: ['a'], incertaine: 'b' })).toEqual([
    'a recorded',
    'b unanswered',
    'c planned',
  ]);
});
