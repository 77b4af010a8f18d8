import { beforeAll, expect, test } from 'vitest';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import { bundle } from './bundle';
import { fatesOf, PhoneScene, playIn, SECOND, waits } from './phoneScene';
import { eventsWithPresses, soak } from './soak';

type Application = typeof import('./purchaseFormApplication');

let start: Awaited<ReturnType<typeof bundle<Application>>>;
beforeAll(async () => {
  start = await bundle<Application>('purchaseFormApplication.ts');
});

/** One opening of the form. Its quantities begin with its number, and tell its order from all others. */
interface Opening {
  number: number;
  form: ReturnType<Application['openPurchase']>;
  /** What stood in the form when it closed without a question; undefined while it is open, or when one was asked. */
  left?: number;
}

/** Somebody orders, and changes his mind. */
class Scene extends PhoneScene<Application> {
  private readonly samples = new Set(this.business.records('purchase_orders').map(({ id }) => id));
  private readonly openings: Opening[] = [];
  private typed = 0;

  override async begin(): Promise<void> {
    await super.begin();
    await this.open();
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

  /** Nobody insists. */
  protected override async insist(): Promise<void> {
    // Of several openings of one order the last one counts.
    for (const { number, left } of new Map(this.openings.map((opening) => [opening.number, opening])).values()) {
      if (left === undefined) continue;
      const stored = this.orders().find((order) => numberOf(order) === number)?.lines[0]?.quantity ?? 0;
      if (stored !== left)
        this.wrong.push(`a form was left with ${left} without a question, and ${stored} are ordered`);
    }
  }
}

const numberOf = ({ lines }: PurchaseOrder): number => Math.floor(lines[0]!.quantity / 10_000);

const events = {
  ...waits,
  ...fatesOf('order', 'purchase-order-save'),
  press: (scene: Scene) => scene.press(),
  'type another quantity': (scene: Scene) => scene.type(),
  'remove the line': (scene: Scene) => scene.empty(),
  'close the form': (scene: Scene) => scene.close(),
  'open a new order': (scene: Scene) => scene.open(),
  'open the last order': (scene: Scene) => scene.open(true),
  'the server computer fails once it has the next order': ({ business }: Scene) =>
    business.levers.changeNextAnswer(() => ({ status: 500, body: { error: 'Base occupée' } }), {
      path: 'purchase-order-save',
    }),
  'the articles are read for 70 s': ({ business }: Scene) =>
    business.levers.delayNext({ path: '/products', ms: 70 * SECOND }),
};

type EventName = keyof typeof events;

const play = (names: readonly EventName[]) => playIn(new Scene(start), events, names);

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

test('whatever happens, no order lands twice, and no form goes silently while another order is recorded', async () => {
  await soak(eventsWithPresses(['press'], Object.keys(events) as EventName[]), play, { only: 'purchaseForms' });
}, 3_600_000);
