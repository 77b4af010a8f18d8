import fc from 'fast-check';
import { beforeAll, expect, test } from 'vitest';
import type { Fate } from '../support/database';
import { createPhone } from '../support/phone';
import { attempt, receipt } from '../support/receipts';
import { bundle } from './bundle';

type Application = typeof import('./receiptStore');

let start: Awaited<ReturnType<typeof bundle<Application>>>;
beforeAll(async () => {
  start = await bundle<Application>('receiptStore.ts');
});

/** What happens to a collector, one after the other. */
type Event =
  | { does: 'save' | 'save another' | 'settle' }
  | { does: 'wait'; ms: number }
  | { does: 'end'; lostMs: number; landing: boolean };

interface Sequence {
  events: Event[];
  /** What becomes of the operations of the database, in turn. */
  fates: Fate[];
}

/** Plays a sequence on a phone of its own. Gives the receipts that were lost or paid twice. */
async function play({ events, fates }: Sequence): Promise<string[]> {
  const phone = createPhone();
  const saved = new Set<string>();
  const paid = new Map<string, number>();
  let operations = 0;
  let entry = 1;
  let isBusy = false;
  let app = start(phone.platform);
  phone.database.fate = () => fates[operations++ % fates.length] ?? {};

  const save = async () => {
    const id = `OFP_${entry}`;
    const outcome = await app.keepReceipt(receipt(id));
    if (outcome !== null) return;
    saved.add(id);
    entry++;
  };
  /** Pays whole receipts at the server computer. An attempt that was cut off is taken for paid. */
  const settle = async () => {
    if (!(await app.waitForTakeOver())) return;
    for (const { id, amount, reconciliations } of app.readOfflinePayments()) {
      const cutOff = reconciliations.find(({ status }) => status === 'sending');
      if (cutOff) app.completeReconciliation(id, cutOff.sessionId);
      const sessionId = `${id}-${reconciliations.length}`;
      const begun = app.startReconciliation(id, attempt(sessionId, { nuAmount: amount, embAmount: 0 }));
      if (!begun.ok || (await app.attendreCopieDurable()) !== true) continue;
      paid.set(id, (paid.get(id) ?? 0) + 1);
      await new Promise<void>((answer) => phone.platform.after(500, answer));
      app.completeReconciliation(id, sessionId);
    }
  };
  const press = (action: () => Promise<void>) => {
    if (isBusy) return;
    isBusy = true;
    const life = app;
    void action().finally(() => {
      if (life === app) isBusy = false;
    });
  };
  const restart = ({ lostMs, landing }: { lostMs: number; landing: boolean }) => {
    phone.kill({ lostMs, landing });
    isBusy = false;
    app = start(phone.platform);
  };

  for (const event of events) {
    if (event.does === 'wait') await phone.advance(event.ms);
    if (event.does === 'end') restart(event);
    if (event.does === 'save another' && !isBusy) entry++;
    if (event.does === 'save' || event.does === 'save another') press(save);
    if (event.does === 'settle') press(settle);
    await phone.settle();
  }

  restart({ lostMs: 5_000, landing: false });
  phone.database.fate = () => ({});
  restart({ lostMs: 0, landing: false });
  await phone.settle();
  const kept = app.readOfflinePayments();
  const untouched = kept.filter(app.isOfflinePaymentIntact);
  return [
    ...[...saved]
      .filter((id) => kept.every((each) => each.id !== id))
      .map((id) => `${id} was called saved and is lost`),
    ...untouched.filter(({ id }) => paid.has(id)).map(({ id }) => `${id} was paid and looks as if it were not`),
    ...[...paid].filter(([, times]) => times > 1).map(([id, times]) => `${id} was paid ${times} times`),
  ];
}

const anyEvent: fc.Arbitrary<Event> = fc.oneof(
  { weight: 5, arbitrary: fc.constant({ does: 'save' as const }) },
  { weight: 1, arbitrary: fc.constant({ does: 'save another' as const }) },
  { weight: 2, arbitrary: fc.constant({ does: 'settle' as const }) },
  { weight: 5, arbitrary: fc.record({ does: fc.constant('wait' as const), ms: fc.constantFrom(300, 2_000, 6_000) }) },
  {
    weight: 4,
    arbitrary: fc.record({
      does: fc.constant('end' as const),
      lostMs: fc.constantFrom(0, 1_000, 5_000),
      landing: fc.boolean(),
    }),
  },
);

const anyFate: fc.Arbitrary<Fate> = fc.oneof(
  { weight: 6, arbitrary: fc.constant({}) },
  { weight: 2, arbitrary: fc.record({ ms: fc.constantFrom(100, 1_500, 4_000, 8_000) }) },
  { weight: 2, arbitrary: fc.record({ ms: fc.constantFrom(0, 1_000), fails: fc.constant(true) }) },
);

const anySequence: fc.Arbitrary<Sequence> = fc.record({
  events: fc.array(anyEvent, { minLength: 1, maxLength: 30, size: 'max' }),
  fates: fc.array(anyFate, { minLength: 1, maxLength: 15, size: 'max' }),
});

test('a receipt that was called saved outlives every end of the application, and is paid once', async () => {
  const property = fc.asyncProperty(anySequence, async (sequence) => {
    expect(await play(sequence)).toEqual([]);
  });
  await fc.assert(property, { numRuns: import.meta.env.MODE === 'soak' ? 50_000 : 500 });
}, 3_600_000);
