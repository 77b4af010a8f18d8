import fc from 'fast-check';
import { beforeAll, expect, test } from 'vitest';
import type { Levers } from '../../dev-server/levers';
import { bundle } from './bundle';
import { type Application, INVOICE, MERGE, RECEIVE, Scene, SECOND } from './purchaseScene';

let start: Awaited<ReturnType<typeof bundle<Application>>>;
beforeAll(async () => {
  start = await bundle<Application>('purchaseApplication.ts');
});

type Play = (scene: Scene) => unknown;
const withLevers =
  (play: (levers: Levers) => void): Play =>
  ({ business }) =>
    play(business.levers);

/** What can become of the next request of a kind. */
const fatesOf = (name: string, path: string, method?: string): Record<string, Play> => ({
  [`the next ${name} travels for 80 s`]: (scene) => void scene.slow.add(path),
  [`the next ${name} is lost`]: withLevers((levers) => levers.loseNextAnswer({ path, method, after: false })),
  [`the next ${name} is lost without a word`]: withLevers((levers) =>
    levers.loseNextAnswer({ path, method, after: false, by: 'silence' }),
  ),
  [`the next ${name} arrives, and its answer is lost`]: withLevers((levers) => levers.loseNextAnswer({ path, method })),
  [`the next ${name} arrives, and no answer comes`]: withLevers((levers) =>
    levers.loseNextAnswer({ path, method, by: 'silence' }),
  ),
  [`the next ${name} waits 40 s at the server computer`]: withLevers((levers) =>
    levers.delayNext({ path, method, ms: 40 * SECOND, before: true }),
  ),
  [`the next ${name} is answered after 70 s`]: withLevers((levers) =>
    levers.delayNext({ path, method, ms: 70 * SECOND }),
  ),
  [`the next ${name} is refused`]: withLevers((levers) => levers.refuseNext({ path, method, error: 'Inventaire.' })),
  [`the next ${name} meets a failure`]: withLevers((levers) =>
    levers.refuseNext({ path, method, status: 500, error: 'Internal error' }),
  ),
});

const commonEvents: Record<string, Play> = {
  'close the sheets': (scene) => scene.closeSheets(),
  'wait 2 s': (scene) => scene.phone.advance(2 * SECOND),
  'wait 20 s': (scene) => scene.phone.advance(20 * SECOND),
  'wait 61 s': (scene) => scene.phone.advance(61 * SECOND),
  'wait 11 min': (scene) => scene.phone.advance(660 * SECOND),
  'reload the page': (scene) => scene.restart(false),
  'the phone ends the application': (scene) => scene.restart(true),
  'the phone loses its network': (scene) => scene.phone.setOnline(false),
  'the phone finds its network': (scene) => scene.phone.setOnline(true),
  'the link is cut': withLevers((levers) => levers.endLinks()),
};

/** What a buyer does, and what happens to it. The first event of each is his press. */
const eventsOf: Record<'reception' | 'invoicing' | 'merge', Record<string, Play>> = {
  reception: {
    'press for the reception': (scene) => scene.pressReception(),
    'choose the other warehouse': (scene) => scene.changeWarehouse(),
    'another station receives the order': (scene) => scene.receiveElsewhere(),
    'the next look at the order fails': withLevers((levers) =>
      levers.refuseNext({ path: '/purchase_orders/', method: 'GET', status: 503 }),
    ),
    ...fatesOf('reception', RECEIVE),
  },
  invoicing: {
    'press for the invoice': (scene) => scene.pressInvoicing(),
    'the office merges what was invoiced': (scene) => scene.mergeInvoiced(),
    'the next look at the order fails': withLevers((levers) =>
      levers.refuseNext({ path: '/purchase_orders/', method: 'GET', status: 503 }),
    ),
    'the next search fails': withLevers((levers) => levers.refuseNext({ path: '/query', status: 503 })),
    ...fatesOf('invoicing', INVOICE),
    // An older server computer needs three requests for it.
    ...fatesOf('new settlement', 'supplier_settlements', 'POST'),
    ...fatesOf('new document', 'supplier_documents', 'POST'),
    ...fatesOf('link of the order', 'purchase_orders', 'PATCH'),
  },
  merge: {
    'press for the merge': (scene) => scene.pressMerge(),
    'the office merges the pair': (scene) => scene.mergePair(),
    'the next look at the settlements fails': withLevers((levers) =>
      levers.refuseNext({ path: '/supplier_settlements', method: 'GET', status: 503 }),
    ),
    ...fatesOf('merge', MERGE),
  },
};

interface Sequence {
  isOld: boolean;
  names: string[];
}

const events = Object.assign({}, commonEvents, ...Object.values(eventsOf)) as Record<string, Play>;

async function play({ isOld, names }: Sequence): Promise<string[]> {
  const scene = new Scene(start, isOld);
  await scene.begin();
  for (const name of names) {
    await events[name]!(scene);
    await scene.phone.settle();
    scene.check();
  }
  await scene.end();
  return scene.wrong;
}

/** How an order could come into stock twice, or be owed twice. */
const remembered: Record<string, string[]> = {
  'the late answer about one warehouse is no leave to receive into the other': [
    ...['the next reception is answered after 70 s', 'press for the reception', 'wait 61 s'],
    ...['choose the other warehouse', 'press for the reception', 'wait 20 s', 'press for the reception'],
  ],
  'a new press meets the settlement that an earlier one has on its way': [
    ...['the next new settlement travels for 80 s', 'press for the invoice', 'the phone ends the application'],
    ...['press for the invoice', 'wait 61 s', 'wait 20 s'],
  ],
  'a new press meets the invoice that an earlier one has on its way': [
    ...['the next new document waits 40 s at the server computer', 'press for the invoice', 'wait 2 s'],
    ...['the link is cut', 'wait 2 s', 'press for the invoice', 'wait 61 s'],
  ],
};

test.each(Object.entries(remembered))('%s', async (_, names) => {
  expect(await play({ isOld: true, names })).toEqual([]);
});

const { SOAK_SEED, SOAK_PATH } = process.env;
const isSoak = import.meta.env.MODE === 'soak';

test('whatever happens, an order is in stock once and owed once, and nothing done is told as a failure in the end', async () => {
  // One kind of write after the other: the faults of one need several events that meet it.
  const anySequence = fc.constantFrom(...Object.values(eventsOf)).chain((own) => {
    const anyEvent = fc.oneof(
      { weight: 1, arbitrary: fc.constant(Object.keys(own)[0]!) },
      { weight: 2, arbitrary: fc.constantFrom(...Object.keys(own)) },
      { weight: 2, arbitrary: fc.constantFrom(...Object.keys(commonEvents)) },
    );
    return fc.record({ isOld: fc.boolean(), names: fc.array(anyEvent, { minLength: 1, maxLength: 25, size: 'max' }) });
  });
  const property = fc.asyncProperty(anySequence, async (sequence) => {
    const wrong = await play(sequence);
    if (wrong.length > 0) throw new Error(wrong.join('\n'));
  });
  const { failed, seed, counterexamplePath, counterexample, errorInstance } = await fc.check(property, {
    numRuns: isSoak ? 10_000 : 100,
    ...(SOAK_SEED && { seed: Number(SOAK_SEED), path: SOAK_PATH }),
  });
  if (!failed) return;
  throw new Error(
    `${(errorInstance as Error).message}
To remember: ${JSON.stringify(counterexample?.[0])}
To run it again: SOAK_SEED=${seed} SOAK_PATH=${counterexamplePath} npm run soak purchases`,
  );
}, 3_600_000);
