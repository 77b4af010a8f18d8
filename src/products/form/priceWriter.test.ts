import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { ErreurApi } from '../../link/errors';
import { createPriceWriter, type Price } from './priceWriter';

type Row = { id: string } & Record<string, unknown>;

/** Whether a request arrives, and what the phone hears. */
const FATES = {
  fine: [true, undefined],
  refused: [false, new ErreurApi(400, 'Refusé')],
  'never left': [false, new ErreurApi(0, 'Rien n’a été enregistré')],
  lost: [false, new ErreurApi(0, 'Perdue', { peutEtreEnregistre: true })],
  'its answer lost': [true, new ErreurApi(0, 'Perdue', { peutEtreEnregistre: true })],
} as const;
type Fate = keyof typeof FATES;

const server = vi.hoisted(() => ({ ask: async (_path: string, _options: object): Promise<unknown> => null }));
vi.mock('../../link/apiRequest', () => ({ apiRequest: (path: string, options: object) => server.ask(path, options) }));

function startServer(fates: Fate[], rows: Map<string, Row>) {
  const waiting: (() => void)[] = [];
  server.ask = async (path, { method, body }: { method?: string; body?: Row }) => {
    const [arrives, failure] = FATES[fates.shift() ?? 'fine'];
    await new Promise<void>((go) => waiting.push(go));
    const id = method === 'POST' ? body!.id : path.split('/')[2]!;
    if (arrives) {
      if (method === 'POST' && rows.has(id)) throw new ErreurApi(409, 'Déjà là', { dejaEnregistre: true });
      if (method === 'PATCH' && !rows.has(id)) throw new ErreurApi(404, 'Introuvable');
      rows.set(id, { ...rows.get(id), ...body, id });
    }
    if (failure) throw failure;
  };
  return () => waiting.shift()?.();
}

const pause = () => new Promise<void>((done) => setImmediate(done));

test('whatever is typed and whatever fails, a price ends as one record with the last values typed', async () => {
  const typing = fc.record({
    field: fc.constantFrom<keyof Price>('salePrice', 'discount'),
    value: fc.nat(9),
    /** How many requests end before the next key is pressed. */
    patience: fc.nat(2),
  });
  const fates = fc.array(fc.constantFrom(...(Object.keys(FATES) as Fate[])), { maxLength: 8 });
  await fc.assert(
    fc.asyncProperty(
      fc.array(typing, { minLength: 1, maxLength: 6 }),
      fates,
      fc.boolean(),
      async (keys, plan, isOld) => {
        const rows = new Map<string, Row>(isOld ? [['PCP1', { id: 'PCP1', salePrice: 900, discount: 5 }]] : []);
        const answer = startServer([...plan], rows);
        const failures: unknown[] = [];
        const owner = { categoryId: 'TG', productId: 'P1' };
        const writer = createPriceWriter(owner, isOld ? 'PCP1' : undefined, (failure) => failures.push(failure));
        const last: Price = isOld ? { salePrice: 900, discount: 5 } : { salePrice: 0, discount: 0 };
        for (const { field, value, patience } of keys) {
          writer.write({ [field]: value });
          last[field] = value;
          for (let answers = 0; answers < patience; answers++) {
            answer();
            await pause();
          }
        }
        // The user presses "Réessayer" for as long as something is owed.
        while (!writer.isIdle()) {
          void writer.send();
          answer();
          await pause();
        }
        expect(failures.at(-1)).toBeUndefined();
        expect([...rows.values()]).toMatchObject([last]);
      },
    ),
    { numRuns: 1_000 },
  );
});
