import fc from 'fast-check';
import { beforeAll, expect, test } from 'vitest';
import type { Order } from '../../dev-server/areas/orders';
import { createBusiness, type Envelope } from '../../dev-server/core';
import type { Levers } from '../../dev-server/levers';
import { PRACTICE_SECRET } from '../../dev-server/settings';
import { connectPhone, pairPhone } from '../support/business';
import { createPhone } from '../support/phone';
import { bundle } from './bundle';
import { startPageLife } from './pageLife';

type Application = typeof import('./orderApplication');

let start: Awaited<ReturnType<typeof bundle<Application>>>;
beforeAll(async () => {
  start = await bundle<Application>('orderApplication.ts');
});

const SECOND = 1_000;
/** By then every request has ended. */
const CALM_MS = 600 * SECOND;

/** A customer’s order as its user wants it: the number of units tells it from all others. */
interface Wanted {
  quantity: number;
  /** What he knew to be recorded when he last pressed. */
  knownAtPress: readonly string[];
}

/** A phone, a business, and somebody who wants one order recorded after the other, and believes what the phone says. */
class Scene {
  readonly wrong: string[] = [];
  readonly phone = createPhone();
  private readonly clock = { now: this.phone.now, after: this.phone.platform.after };
  readonly business = createBusiness({ clock: this.clock });
  private readonly samples = this.business.records('orders').length;
  /** Requests on their way: they arrive late, at the latest when the link ends. */
  private readonly travelling = new Set<() => void>();
  isNextSlow = false;
  private page!: ReturnType<typeof startPageLife>;
  private application!: Application;
  private sheet: ReturnType<Application['openOrder']> | undefined;
  private readonly wanted: Wanted[] = [];
  private readonly known: string[] = [];

  async begin(): Promise<void> {
    const { phone, business } = this;
    const handle = async (envelope: Envelope) => {
      if (envelope.path.endsWith(SAVE) && !this.sheet?.isOpen()) this.wrong.push('an order left a closed sheet');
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
    this.start();
    this.application.signIn('admin', PRACTICE_SECRET).catch(() => {});
    await phone.advance(SECOND);
    this.changeCart();
  }

  private start(): void {
    this.page = startPageLife(this.phone, { clockError: () => 0, onLinkEnd: () => this.land() });
    this.application = start(this.page.platform);
  }

  private land(): void {
    for (const arrive of this.travelling) arrive();
    this.travelling.clear();
  }

  async restart(isEnded: boolean): Promise<void> {
    this.page.end();
    this.sheet = undefined;
    if (isEnded) this.phone.session.clear();
    await this.phone.settle();
    this.start();
  }

  // What the user does

  changeCart(): void {
    this.wanted.push({ quantity: this.wanted.length + 1, knownAtPress: [] });
    this.sheet?.enter(this.wanted.length);
  }

  closeSheet(): void {
    this.sheet?.close();
  }

  async press(): Promise<void> {
    if (!this.sheet?.isOpen()) {
      this.sheet = this.application.openOrder('C1', this.hear);
      await this.phone.advance(SECOND);
    }
    const wish = this.wanted[this.wanted.length - 1]!;
    if (!this.sheet.enter(wish.quantity)) return;
    const known = [...this.known];
    if (this.sheet.press()) wish.knownAtPress = known;
    await this.phone.settle();
  }

  private readonly hear = (orderId: string) => {
    if (this.known.includes(orderId)) return;
    this.known.push(orderId);
    if (!this.business.collection('orders').get(orderId)) this.wrong.push(`${orderId} is told, and recorded nowhere`);
    // He has what he wanted: what he presses next is another order.
    this.changeCart();
  };

  // What must hold

  /** Whoever pressed for a second order knew of the first. */
  check(): void {
    const orders = (this.business.records('orders') as unknown as Order[]).slice(this.samples);
    orders.forEach(({ lines }, index) => {
      const quantity = lines[0]!.quantity!;
      const { knownAtPress } = this.wanted[quantity - 1]!;
      for (const earlier of orders.slice(0, index)) {
        if (knownAtPress.includes(earlier.id)) continue;
        this.wrong.push(`${quantity} units were recorded while nobody knew of ${earlier.lines[0]!.quantity} units`);
      }
    });
  }

  /** The storm passes: all that is under way ends, and an insistent user gets his order recorded. */
  async end(): Promise<void> {
    const { phone, business } = this;
    business.levers.forget();
    this.isNextSlow = false;
    await phone.advance(CALM_MS);
    this.check();
    const before = this.known.length;
    for (let presses = 0; presses < 5 && this.known.length === before; presses++) {
      await this.press();
      await phone.advance(10 * SECOND);
    }
    if (this.known.length === before) this.wrong.push('the last order cannot be recorded');
    this.check();
    this.page.end();
  }
}

const lose = (levers: Levers, path: string) => levers.loseNextAnswer({ path });
const SAVE = 'delivery-order-save';

const events = {
  press: (scene) => scene.press(),
  'change the cart': (scene) => scene.changeCart(),
  'close the sheet': (scene) => scene.closeSheet(),
  'wait 2 s': (scene) => scene.phone.advance(2 * SECOND),
  'wait 20 s': (scene) => scene.phone.advance(20 * SECOND),
  'wait 61 s': (scene) => scene.phone.advance(61 * SECOND),
  'reload the page': (scene) => scene.restart(false),
  'the phone ends the application': (scene) => scene.restart(true),
  'the next order travels for 80 s': (scene) => {
    scene.isNextSlow = true;
  },
  'the next order is lost': ({ business }) => business.levers.loseNextAnswer({ path: SAVE, after: false }),
  'the next order is lost without a word': ({ business }) =>
    business.levers.loseNextAnswer({ path: SAVE, after: false, by: 'silence' }),
  'the next order arrives, and its answer is lost': ({ business }) => lose(business.levers, SAVE),
  'the next order arrives, and no answer comes': ({ business }) =>
    business.levers.loseNextAnswer({ path: SAVE, by: 'silence' }),
  'the next order is answered after 70 s': ({ business }) => business.levers.delayNext({ path: SAVE, ms: 70 * SECOND }),
  'the next order is refused': ({ business }) => business.levers.refuseNext({ path: SAVE, error: 'Client bloqué.' }),
  'the next check is lost': ({ business }) => lose(business.levers, '/orders/DO'),
  'the next check is answered after 70 s': ({ business }) =>
    business.levers.delayNext({ path: '/orders/DO', ms: 70 * SECOND }),
  'the customer is read for 70 s': ({ business }) =>
    business.levers.delayNext({ path: '/clients/C1', ms: 70 * SECOND }),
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

/** How two orders could land for one, or one be called recorded that is not. */
const remembered: Record<string, EventName[]> = {
  'a press that still reads sends nothing once its sheet is closed': [
    ...(['the customer is read for 70 s', 'press', 'wait 61 s', 'close the sheet', 'wait 20 s'] as const),
  ],
  'nor does a press that still asks about an earlier one': [
    ...(['the next order is lost', 'press', 'change the cart', 'the next check is answered after 70 s'] as const),
    ...(['press', 'wait 61 s', 'close the sheet', 'wait 20 s'] as const),
  ],
  'a changed cart does not overtake the order that still travels': [
    ...(['the next order travels for 80 s', 'press', 'wait 61 s', 'change the cart', 'press', 'wait 20 s'] as const),
  ],
  'nor does it after the phone has ended the application': [
    ...(['the next order travels for 80 s', 'press', 'the phone ends the application', 'change the cart'] as const),
    ...(['press', 'wait 61 s', 'wait 20 s'] as const),
  ],
  'the success of an earlier entry does not pass for that of the next one': [
    ...(['the next order travels for 80 s', 'press', 'wait 61 s', 'close the sheet', 'change the cart'] as const),
    ...(['the next check is lost', 'press', 'wait 20 s', 'press', 'wait 2 s', 'press'] as const),
  ],
  'an order whose answer was lost is remembered when the phone ends the application': [
    ...(['the next order arrives, and its answer is lost', 'press', 'the phone ends the application'] as const),
    ...(['change the cart', 'press'] as const),
  ],
};

test.each(Object.entries(remembered))('%s', async (_, names) => {
  expect(await play(names)).toEqual([]);
});

const { SOAK_SEED, SOAK_PATH } = process.env;
const isSoak = import.meta.env.MODE === 'soak';

test('whatever happens, no order lands twice, and none is reported that does not exist', async () => {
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
To run it again: SOAK_SEED=${seed} SOAK_PATH=${counterexamplePath} npm run soak orders`,
  );
}, 3_600_000);
