import { beforeAll, expect, test } from 'vitest';
import type { Order } from '../../dev-server/areas/orders';
import type { Envelope } from '../../dev-server/core';
import { bundle } from './bundle';
import { fatesOf, interruptions, PhoneScene, playIn, SECOND, waits } from './phoneScene';
import { eventsWithPresses, soak } from './soak';

type Application = typeof import('./orderApplication');

let start: Awaited<ReturnType<typeof bundle<Application>>>;
beforeAll(async () => {
  start = await bundle<Application>('orderApplication.ts');
});

const SAVE = 'delivery-order-save';

/** A customer’s order as its user wants it: the number of units tells it from all others. */
interface Wanted {
  quantity: number;
  /** What he knew to be recorded when he last pressed. */
  knownAtPress: readonly string[];
}

/** Somebody wants one order recorded after the other. */
class Scene extends PhoneScene<Application> {
  private readonly samples = this.business.records('orders').length;
  private sheet: ReturnType<Application['openOrder']> | undefined;
  private readonly wanted: Wanted[] = [];
  private readonly known: string[] = [];

  override async begin(): Promise<void> {
    await super.begin();
    this.changeCart();
  }

  protected override async handle(envelope: Envelope) {
    if (envelope.path.endsWith(SAVE) && !this.sheet?.isOpen()) this.wrong.push('an order left a closed sheet');
    return super.handle(envelope);
  }

  protected override forgetSheets(): void {
    this.sheet = undefined;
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

  protected override async insist(): Promise<void> {
    const before = this.known.length;
    for (let presses = 0; presses < 5 && this.known.length === before; presses++) {
      await this.press();
      await this.phone.advance(10 * SECOND);
      this.sheet?.reload();
      await this.phone.advance(10 * SECOND);
    }
    if (this.known.length === before) this.wrong.push('the last order cannot be recorded');
  }
}

const events = {
  ...waits,
  ...interruptions,
  ...fatesOf('order', SAVE),
  // A cart that is changed meanwhile gets an id of its own, and both orders land: no phone can hold the first one back.
  'the next order waits 40 s at the server computer': () => {},
  press: (scene: Scene) => scene.press(),
  'change the cart': (scene: Scene) => scene.changeCart(),
  'close the sheet': (scene: Scene) => scene.closeSheet(),
  'the next check is lost': ({ business }: Scene) => business.levers.loseNextAnswer({ path: '/orders/DO' }),
  'the next check is answered after 70 s': ({ business }: Scene) =>
    business.levers.delayNext({ path: '/orders/DO', ms: 70 * SECOND }),
  'the customer is read for 70 s': ({ business }: Scene) =>
    business.levers.delayNext({ path: '/clients/C1', ms: 70 * SECOND }),
};

type EventName = keyof typeof events;

const play = (names: readonly EventName[]) => playIn(new Scene(start), events, names);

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

test('whatever happens, no order lands twice, and none is reported that does not exist', async () => {
  await soak(eventsWithPresses(['press'], Object.keys(events) as EventName[]), play, { only: 'orders' });
}, 3_600_000);
