import fc from 'fast-check';
import { beforeAll, expect, test } from 'vitest';
import { bundle } from './bundle';
import { fatesOf, interruptions, playIn, waits } from './phoneScene';
import { type Application, INVOICE, MERGE, RECEIVE, Scene } from './purchaseScene';
import { soak } from './soak';

let start: Awaited<ReturnType<typeof bundle<Application>>>;
beforeAll(async () => {
  start = await bundle<Application>('purchaseApplication.ts');
});

type Play = (scene: Scene) => unknown;

const commonEvents: Record<string, Play> = {
  ...waits,
  ...interruptions,
  'close the sheets': (scene) => scene.closeSheets(),
};

/** What a buyer does, and what happens to it. The first event of each is his press. */
const eventsOf: Record<'reception' | 'invoicing' | 'merge', Record<string, Play>> = {
  reception: {
    'press for the reception': (scene) => scene.pressReception(),
    'choose the other warehouse': (scene) => scene.changeWarehouse(),
    'change the order': (scene) => scene.changeOrder(),
    'another station receives the order': (scene) => scene.receiveElsewhere(),
    'the next look at the order fails': ({ business }) =>
      business.levers.refuseNext({ path: '/purchase_orders/', method: 'GET', status: 503 }),
    ...fatesOf('reception', RECEIVE),
    ...fatesOf('change', 'purchase-order-save'),
  },
  invoicing: {
    'press for the invoice': (scene) => scene.pressInvoicing(),
    'the office merges what was invoiced': (scene) => scene.mergeInvoiced(),
    'the next look at the order fails': ({ business }) =>
      business.levers.refuseNext({ path: '/purchase_orders/', method: 'GET', status: 503 }),
    'the next search fails': ({ business }) => business.levers.refuseNext({ path: '/query', status: 503 }),
    ...fatesOf('invoicing', INVOICE),
    // An older server computer needs three requests for it.
    ...fatesOf('new settlement', 'supplier_settlements', 'POST'),
    ...fatesOf('new document', 'supplier_documents', 'POST'),
    ...fatesOf('link of the order', 'purchase_orders', 'PATCH'),
  },
  merge: {
    'press for the merge': (scene) => scene.pressMerge(),
    'the office merges the pair': (scene) => scene.mergePair(),
    'the next look at the settlements fails': ({ business }) =>
      business.levers.refuseNext({ path: '/supplier_settlements', method: 'GET', status: 503 }),
    ...fatesOf('merge', MERGE),
  },
};

interface Sequence {
  isOld: boolean;
  names: string[];
}

const events = Object.assign({}, commonEvents, ...Object.values(eventsOf)) as Record<string, Play>;

const play = ({ isOld, names }: Sequence) => playIn(new Scene(start, isOld), events, names);

/** How an order could come into stock twice, or be owed twice. */
const remembered: Record<string, string[]> = {
  'the late answer about one warehouse is no leave to receive into the other': [
    ...['the next reception is answered after 70 s', 'press for the reception', 'wait 61 s'],
    ...['choose the other warehouse', 'press for the reception', 'wait 20 s', 'press for the reception'],
  ],
  'an order is not changed under a reception that may still arrive': [
    ...['the next reception waits 40 s at the server computer', 'press for the reception', 'reload the page'],
    'change the order',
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
  await soak(anySequence, play, { only: 'purchases' });
}, 3_600_000);
