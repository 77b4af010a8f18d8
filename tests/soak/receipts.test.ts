import fc from 'fast-check';
import { beforeAll, test } from 'vitest';
import type { Clock } from '../../dev-server/area';
import { createBusiness } from '../../dev-server/core';
import type { Levers } from '../../dev-server/levers';
import { PRACTICE_SECRET } from '../../dev-server/settings';
import { contradictions } from '../support/books';
import { connectPhone, pairPhone } from '../support/business';
import type { Fate } from '../support/database';
import { createPhone, type TestPhone } from '../support/phone';
import { receipt } from '../support/receipts';
import { bundle } from './bundle';
import { startPageLife } from './pageLife';
import { soak } from './soak';

type Application = typeof import('./receiptApplication');

let start: Awaited<ReturnType<typeof bundle<Application>>>;
beforeAll(async () => {
  start = await bundle<Application>('receiptApplication.ts');
});

const MINUTE = 60_000;
/** By then every request has arrived or is lost. */
const CALM_MS = 10 * MINUTE;

/** What can become of the next write. */
const faults = {
  'is lost': (levers) => levers.loseNextAnswer({ ...WRITE, after: false }),
  'loses its answer': (levers) => levers.loseNextAnswer(WRITE),
  'is refused': (levers) => levers.refuseNext({ ...WRITE, error: 'La caisse est fermée.' }),
  'arrives after 1 min': (levers) => levers.delayNext({ ...WRITE, ms: MINUTE, before: true }),
  'arrives after 9 min': (levers) => levers.delayNext({ ...WRITE, ms: 9 * MINUTE, before: true }),
  'is answered after 40 s': (levers) => levers.delayNext({ ...WRITE, ms: 40_000 }),
  'cannot be checked': (levers) => levers.refuseNext({ path: '/api/payments/', status: 503, times: 2 }),
} satisfies Record<string, (levers: Levers) => void>;
const WRITE = { path: '/_operations/settlement-' };

/** What happens to a collector, one after the other. */
type Event =
  | { does: 'save' | 'save another' | 'settle' | 'abandon' | 'close' | 'look' }
  | { does: 'wait'; ms: number }
  | { does: 'end'; lostMs: number; landing: boolean }
  | { does: 'clock'; error: number }
  | { does: 'fault'; fault: keyof typeof faults };

interface Sequence {
  events: Event[];
  /** What becomes of the operations of the phone's database, in turn. */
  fates: Fate[];
}

/** Plays a sequence on a phone of its own. Gives the receipts that were lost, or whose money the server computer has wrong. */
async function play({ events, fates }: Sequence): Promise<string[]> {
  const phone = createPhone();
  const office = lastingClock(phone);
  const business = createBusiness({ clock: office.clock });
  connectPhone(phone, business);
  await pairPhone(phone, business);

  let clockError = 0;
  let clockChangedAt = Number.NEGATIVE_INFINITY;
  let restartedAt = Number.NEGATIVE_INFINITY;
  /** A start between a send and a change of the clock leaves nothing that tells how long ago that send was. */
  const calmSince = async (time: number) => {
    if (phone.now() - time < CALM_MS) await phone.advance(CALM_MS);
  };
  const live = () => startPageLife(phone, { clockError: () => clockError, onLinkEnd() {} });
  let page = live();
  let app = start(page.platform);
  await phone.settle();
  void app.login('recouvre', PRACTICE_SECRET);
  await phone.advance(10_000);

  const saved = new Set<string>();
  let entry = 1;
  let isSaving = false;
  let operations = 0;
  phone.database.fate = () => fates[operations++ % fates.length] ?? {};

  const save = async () => {
    if (isSaving) return;
    isSaving = true;
    const life = app;
    const id = `OFP_${entry}`;
    const own = { clientId: 'C3', amount: 30_000, collectedByUserId: 'U-recouvre' };
    const outcome = await app.keepReceipt(receipt(id, own));
    if (life !== app) return;
    isSaving = false;
    if (outcome !== null) return;
    saved.add(id);
    entry++;
  };
  let sheet: ReturnType<Application['openSheet']> | undefined;
  /** The sheet of the first receipt that is not settled. */
  const sheetNow = () => {
    if (sheet?.shows()) return sheet;
    const open = app.offlinePaymentsOfUser('U-recouvre').find(({ status }) => status === 'pending');
    sheet = open && app.openSheet(open.id);
    return sheet;
  };
  const restart = async ({ lostMs, landing }: { lostMs: number; landing: boolean }) => {
    await calmSince(clockChangedAt);
    page.end();
    phone.kill({ lostMs, landing });
    office.goOn();
    isSaving = false;
    sheet = undefined;
    page = live();
    app = start(page.platform);
    restartedAt = phone.now();
    await phone.advance(1_000);
  };

  const act = async (event: Event) => {
    switch (event.does) {
      case 'wait':
        return phone.advance(event.ms);
      case 'end':
        return restart(event);
      case 'clock':
        await calmSince(restartedAt);
        clockError = event.error;
        clockChangedAt = phone.now();
        return;
      case 'fault':
        return faults[event.fault](business.levers);
      case 'save another':
        if (!isSaving) entry++;
        return void save();
      case 'save':
        return void save();
      case 'look':
        return void app.lookAtReceipts();
      case 'close':
        return sheet?.close();
      case 'settle':
        return sheetNow()?.press();
      case 'abandon':
        return sheetNow()?.abandon();
    }
  };
  const first: Event[] = [{ does: 'save' }, { does: 'wait', ms: 6_000 }];
  for (const event of [...first, ...events]) {
    await act(event);
    await phone.settle();
  }

  business.levers.forget();
  phone.database.fate = () => ({});
  clockError = 0;
  await phone.advance(2 * CALM_MS);
  await restart({ lostMs: 5_000, landing: false });
  await phone.advance(10_000);
  // The page now counts all that has arrived.
  app.lookAtReceipts();
  await phone.advance(MINUTE);

  const paid = (id: string) =>
    business
      .records('payments')
      .filter((payment) => payment.id.startsWith(`${id}-`))
      .reduce((sum, { amount }) => sum + Number(amount), 0);
  const wrong = [...saved].filter((id) => !app.getOfflinePayment(id)).map((id) => `${id} was called saved and is lost`);
  for (const { id, amount, reconciledAmount } of app.offlinePaymentsOfUser('U-recouvre')) {
    const held = paid(id);
    if (held > amount) wrong.push(`${id}: ${held} are paid of ${amount}`);
    if (held < reconciledAmount) wrong.push(`${id} says ${reconciledAmount}, and ${held} are paid`);
  }
  page.end();
  return [...wrong, ...contradictions(business)];
}

/** The phone's clock for a business: what is planned there goes on when the phone has ended its own timers. */
function lastingClock({ now, platform }: TestPhone) {
  const planned = new Set<{ at: number; run: () => void }>();
  const plan = (entry: { at: number; run: () => void }) =>
    platform.after(entry.at - now(), () => planned.delete(entry) && entry.run());
  const clock: Clock = {
    now,
    after(ms, run) {
      const entry = { at: now() + ms, run };
      planned.add(entry);
      plan(entry);
      return () => void planned.delete(entry);
    },
  };
  return { clock, goOn: () => planned.forEach(plan) };
}

const oneOf = <T>(...values: T[]) => fc.constantFrom(...values);
const does = <Name extends Event['does']>(...names: Name[]) => oneOf(...names).map((name) => ({ does: name }) as Event);

const anyEvent: fc.Arbitrary<Event> = fc.oneof(
  { weight: 2, arbitrary: does('save', 'save another') },
  { weight: 8, arbitrary: does('settle') },
  { weight: 3, arbitrary: does('abandon') },
  { weight: 2, arbitrary: does('close', 'look') },
  {
    weight: 8,
    arbitrary: fc.record({ does: oneOf('wait' as const), ms: oneOf(300, 6_000, 30_000, 2 * MINUTE, 11 * MINUTE) }),
  },
  {
    weight: 2,
    arbitrary: fc.record({ does: oneOf('end' as const), lostMs: oneOf(0, 1_000, 5_000), landing: fc.boolean() }),
  },
  {
    weight: 3,
    arbitrary: fc.record({ does: oneOf('clock' as const), error: oneOf(0, 60 * MINUTE, -60 * MINUTE) }),
  },
  {
    weight: 6,
    arbitrary: fc.record({
      does: oneOf('fault' as const),
      fault: oneOf(...(Object.keys(faults) as (keyof typeof faults)[])),
    }),
  },
);

const anyFate: fc.Arbitrary<Fate> = fc.oneof(
  { weight: 8, arbitrary: fc.constant({}) },
  { weight: 2, arbitrary: fc.record({ ms: oneOf(100, 1_500, 4_000, 8_000) }) },
  { weight: 1, arbitrary: fc.record({ ms: oneOf(0, 1_000), fails: fc.constant(true) }) },
);

const anySequence: fc.Arbitrary<Sequence> = fc.record({
  events: fc.array(anyEvent, { minLength: 1, maxLength: 30, size: 'max' }),
  fates: fc.array(anyFate, { minLength: 1, maxLength: 15, size: 'max' }),
});

test('a receipt that was called saved outlives every end of the application, and its money is paid once', async () => {
  await soak(anySequence, play, { only: 'receipts' });
}, 3_600_000);
