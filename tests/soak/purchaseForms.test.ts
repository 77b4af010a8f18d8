import fc from 'fast-check';
import { beforeAll, expect, test } from 'vitest';
import { createBusiness, type Envelope } from '../../dev-server/core';
import { PRACTICE_SECRET } from '../../dev-server/settings';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import { connectPhone, pairPhone } from '../support/business';
import { createPhone } from '../support/phone';
import { bundle } from './bundle';
import { startPageLife } from './pageLife';

type Application = typeof import('./purchaseFormApplication');

let start: Awaited<ReturnType<typeof bundle<Application>>>;
beforeAll(async () => {
  start = await bundle<Application>('purchaseFormApplication.ts');
});

const SECOND = 1_000;
/** By then every request has ended. */
const CALM_MS = 600 * SECOND;
const SAVE = 'purchase-order-save';

/** One opening of the form. Its quantities begin with its number, and tell its order from all others. */
interface Opening {
  number: number;
  form: ReturnType<Application['openPurchase']>;
  /** What stood in the form when it closed without a question; undefined while it is open, or when one was asked. */
  left?: number;
}

/** A phone, a business, and somebody who orders, changes his mind, and believes what the phone says. */
class Scene {
  readonly wrong: string[] = [];
  readonly phone = createPhone();
  private readonly clock = { now: this.phone.now, after: this.phone.platform.after };
  readonly business = createBusiness({ clock: this.clock });
  private readonly samples = new Set(this.business.records('purchase_orders').map(({ id }) => id));
  /** Orders on their way: they arrive late, at the latest when the link ends. */
  private readonly travelling = new Set<() => void>();
  isNextSlow = false;
  private page!: ReturnType<typeof startPageLife>;
  private application!: Application;
  private readonly openings: Opening[] = [];
  private typed = 0;

  async begin(): Promise<void> {
    const { phone, business } = this;
    const handle = async (envelope: Envelope) => {
      if (this.isNextSlow && envelope.path.endsWith(SAVE)) {
        this.isNextSlow = false;
        await new Promise<void>((arrive) => {
          this.travelling.add(arrive);
          this.clock.after(80 * SECOND, arrive);
        });
      }
      return business.handle(envelope);
    };
    connectPhone(phone, { ...business, handle });
    await pairPhone(phone, business);
    this.page = startPageLife(phone, { clockError: () => 0, onLinkEnd: () => this.land() });
    this.application = start(this.page.platform);
    this.application.signIn('admin', PRACTICE_SECRET).catch(() => {});
    await phone.advance(SECOND);
    await this.open();
  }

  private land(): void {
    for (const arrive of this.travelling) arrive();
    this.travelling.clear();
  }

  // What the user does

  private get current(): Opening {
    return this.openings.at(-1)!;
  }

  /** A new order, or the last one that was recorded. */
  async open(isEdit = false): Promise<void> {
    if (this.openings.length > 0 && this.current.form.isOpen()) return;
    const last = isEdit ? this.orders().at(-1) : undefined;
    const number = last ? numberOf(last) : this.openings.length + 1;
    const hear = (order: PurchaseOrder) => {
      const opening = this.openings.find(({ form }) => form === own);
      const stored = this.orders().find(({ id }) => id === order.id);
      if (!stored) this.wrong.push(`${order.id} is told, and recorded nowhere`);
      // The form closes by itself.
      if (opening?.form.isOpen()) opening.left = opening.form.quantity();
    };
    const own = this.application.openPurchase(last, hear);
    this.openings.push({ number, form: own });
    await this.phone.advance(SECOND);
    this.type();
  }

  type(): void {
    this.typed++;
    this.current.form.enter(this.current.number * 10_000 + this.typed);
  }

  empty = () => this.current.form.enter(0);

  async press(): Promise<void> {
    this.current.form.press();
    await this.phone.settle();
  }

  close(): void {
    const { current } = this;
    if (!current.form.isOpen()) return;
    const quantity = current.form.quantity();
    if (current.form.close() === 'silent') current.left = quantity;
  }

  // What must hold

  private orders = () =>
    (this.business.records('purchase_orders') as unknown as PurchaseOrder[]).filter(({ id }) => !this.samples.has(id));

  check(): void {
    const numbers = this.orders().map(numberOf);
    if (new Set(numbers).size < numbers.length) this.wrong.push(`two orders for one entry: ${numbers}`);
  }

  /** The storm passes: all that is under way ends. */
  async end(): Promise<void> {
    this.business.levers.forget();
    this.isNextSlow = false;
    await this.phone.advance(CALM_MS);
    this.check();
    // Of several openings of one order the last one counts.
    for (const { number, left } of new Map(this.openings.map((opening) => [opening.number, opening])).values()) {
      if (left === undefined) continue;
      const stored = this.orders().find((order) => numberOf(order) === number)?.lines[0]?.quantity ?? 0;
      if (stored !== left)
        this.wrong.push(`a form was left with ${left} without a question, and ${stored} are ordered`);
    }
    this.page.end();
  }
}

const numberOf = ({ lines }: PurchaseOrder): number => Math.floor(lines[0]!.quantity / 10_000);

const events = {
  press: (scene) => scene.press(),
  'type another quantity': (scene) => scene.type(),
  'remove the line': (scene) => scene.empty(),
  'close the form': (scene) => scene.close(),
  'open a new order': (scene) => scene.open(),
  'open the last order': (scene) => scene.open(true),
  'wait 2 s': (scene) => scene.phone.advance(2 * SECOND),
  'wait 20 s': (scene) => scene.phone.advance(20 * SECOND),
  'wait 61 s': (scene) => scene.phone.advance(61 * SECOND),
  'the next order travels for 80 s': (scene) => {
    scene.isNextSlow = true;
  },
  'the next order is lost': ({ business }) => business.levers.loseNextAnswer({ path: SAVE, after: false }),
  'the next order arrives, and its answer is lost': ({ business }) => business.levers.loseNextAnswer({ path: SAVE }),
  'the next order arrives, and no answer comes': ({ business }) =>
    business.levers.loseNextAnswer({ path: SAVE, by: 'silence' }),
  'the next order is answered after 70 s': ({ business }) => business.levers.delayNext({ path: SAVE, ms: 70 * SECOND }),
  'the next order is refused': ({ business }) => business.levers.refuseNext({ path: SAVE, error: 'Période close.' }),
  'the server computer fails once it has the next order': ({ business }) =>
    business.levers.changeNextAnswer(() => ({ status: 500, body: { error: 'Base occupée' } }), { path: SAVE }),
  'the articles are read for 70 s': ({ business }) => business.levers.delayNext({ path: '/products', ms: 70 * SECOND }),
} satisfies Record<string, (scene: Scene) => unknown>;

type EventName = keyof typeof events;

async function play(names: readonly EventName[]): Promise<string[]> {
  const scene = new Scene();
  await scene.begin();
  for (const name of names) {
    await (events[name] as (scene: Scene) => unknown)(scene);
    await scene.phone.settle();
    scene.check();
  }
  await scene.end();
  return scene.wrong;
}

/** How an entry could be lost without a question. */
const remembered: Record<string, EventName[]> = {
  'a quantity typed after a lost answer is not taken for the recorded one': [
    ...(['the next order arrives, and its answer is lost', 'press', 'type another quantity', 'press'] as const),
    'close the form',
  ],
  'nor is an entry that was emptied since': [
    ...(['the next order arrives, and its answer is lost', 'press', 'remove the line', 'close the form'] as const),
  ],
  'nothing can be typed while an order travels that may still close the form': [
    ...(['the next order travels for 80 s', 'press', 'wait 61 s', 'type another quantity', 'wait 20 s'] as const),
  ],
  'a press whose time is over while it reads sends nothing': [
    ...(['the articles are read for 70 s', 'press', 'wait 61 s', 'type another quantity', 'wait 20 s'] as const),
  ],
};

test.each(Object.entries(remembered))('%s', async (_, names) => {
  expect(await play(names)).toEqual([]);
});

const { SOAK_SEED, SOAK_PATH } = process.env;
const isSoak = import.meta.env.MODE === 'soak';

test('whatever happens, no order lands twice, and no form goes silently while another order is recorded', async () => {
  const anyEvent = fc.oneof(
    { weight: 1, arbitrary: fc.constant<EventName>('press') },
    { weight: 3, arbitrary: fc.constantFrom(...(Object.keys(events) as EventName[])) },
  );
  const property = fc.asyncProperty(fc.array(anyEvent, { minLength: 1, maxLength: 25, size: 'max' }), async (names) => {
    const wrong = await play(names);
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
To run it again: SOAK_SEED=${seed} SOAK_PATH=${counterexamplePath} npm run soak purchaseForms`,
  );
}, 3_600_000);
