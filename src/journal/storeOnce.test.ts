import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { ErreurApi } from '../link/errors';
import { MSG_VERIFICATION_IMPOSSIBLE } from './record';
import { type NewEntry, storeOnce } from './storeOnce';

type Row = { id: string; name?: string; stock?: number };

/** What becomes of a request: whether and when it arrives, and what the phone hears. */
const FATES = {
  fine: [true, 'answer'],
  refused: [false, 'refusal'],
  'never left': [false, 'offline'],
  lost: [false, 'silence'],
  'its answer lost': [true, 'silence'],
  'arrives after the next presses': ['late', 'silence'],
  'answered when the next one is under way': [true, 'late answer'],
  'arrives when the next one is under way': ['late', 'late answer'],
  'recorded, and answered 500': [true, 'failure'],
  'not recorded, and answered 500': [false, 'failure'],
} as const;
type Fate = keyof typeof FATES;

const server = vi.hoisted(() => ({ ask: async (_path: string, _options: object): Promise<unknown> => null }));
vi.mock('../link/apiRequest', () => ({ apiRequest: (path: string, options: object) => server.ask(path, options) }));

/** A collection that knows no repeat keys, and refuses an id that it has. */
function startServer(fates: Fate[]) {
  const rows = new Map<string, Row>();
  const late: (() => void)[] = [];
  server.ask = async (path, { method, body }: { method?: string; body?: Row }) => {
    const take = () => {
      const id = method === 'POST' ? body!.id : path.split('/')[2]!;
      if (method === 'POST' && rows.has(id)) throw new ErreurApi(409, 'Déjà là', { dejaEnregistre: true });
      rows.set(id, { ...rows.get(id), ...body, id });
    };
    const [arrives, heard] = FATES[fates.shift() ?? 'fine'];
    // No phone can hold back a change that arrives after the next one: only creations are late.
    const isLate = arrives === 'late' && method === 'POST';
    if (heard === 'late answer') {
      if (!isLate) take();
      await new Promise<void>((answer) => late.push(answer));
      if (isLate) take();
      return;
    }
    if (isLate) late.push(() => void (rows.has(body!.id) || take()));
    else if (arrives) take();
    if (heard === 'refusal') throw new ErreurApi(400, 'Refusé');
    if (heard === 'offline') throw new ErreurApi(0, 'Rien n’a été enregistré');
    if (heard === 'silence') throw new ErreurApi(0, 'Réponse perdue', { peutEtreEnregistre: true });
    if (heard === 'failure') throw new ErreurApi(500, 'Erreur du serveur');
  };
  const arrive = () => {
    for (const end of late.splice(0)) end();
  };
  return { rows, arrive };
}

const pause = () => new Promise<void>((done) => setImmediate(done));

test('whatever gets lost, an entry becomes one record with the values of its last press', async () => {
  let ids = 0;
  const fates = fc.array(fc.constantFrom(...(Object.keys(FATES) as Fate[])), { maxLength: 8 });
  await fc.assert(
    fc.asyncProperty(fates, fc.nat(3), async (planned, patience) => {
      const { rows, arrive } = startServer([...planned]);
      const entry: NewEntry = {};
      let press = 0;
      let stored = 0;
      while (stored < press || press === 0) {
        const number = ++press;
        const values = { name: `${number}` };
        storeOnce(entry, () => `C${++ids}`, 'clients', values, { stock: 0 }).then(
          () => {
            stored = Math.max(stored, number);
          },
          () => {},
        );
        await pause();
        // What is under way ends now, or after the next presses.
        if (press > patience) arrive();
        await pause();
      }
      arrive();
      await pause();
      expect([...rows.values()]).toEqual([{ id: entry.id, name: `${stored}`, stock: 0 }]);
    }),
    { numRuns: 2_000 },
  );
});

test('a press that never left does not say that nothing was recorded while an earlier one is in doubt', async () => {
  startServer(['never left', 'its answer lost', 'never left', 'fine', 'never left', 'fine', 'fine']);
  const entry: NewEntry = {};
  const told: string[] = [];
  for (let press = 0; press < 5; press++) {
    await storeOnce(entry, () => 'C1', 'clients', {}).then(
      () => told.push('recorded'),
      (error) => told.push(error.message),
    );
  }
  const [nothing, doubt] = ['Rien n’a été enregistré', MSG_VERIFICATION_IMPOSSIBLE];
  // The fourth finds the record, and cannot bring its values up to date.
  expect(told).toEqual([nothing, 'Réponse perdue', doubt, doubt, 'recorded']);
});
