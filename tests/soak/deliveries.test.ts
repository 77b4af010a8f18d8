import fc from 'fast-check';
import { beforeAll, expect, test } from 'vitest';
import { createBusiness, type Envelope } from '../../dev-server/core';
import type { Levers } from '../../dev-server/levers';
import { PRACTICE_SECRET } from '../../dev-server/settings';
import type { StockTransfer } from '../../src/deliveries/stockTransfer';
import type { DocumentLine, Order } from '../../src/orders/orderRecord';
import { connectPhone, pairPhone, signIn } from '../support/business';
import { createPhone } from '../support/phone';
import { bundle } from './bundle';
import type { DeliveryNews } from './deliveryApplication';
import { startPageLife } from './pageLife';

type Application = typeof import('./deliveryApplication');

let start: Awaited<ReturnType<typeof bundle<Application>>>;
beforeAll(async () => {
  start = await bundle<Application>('deliveryApplication.ts');
});

const SECOND = 1_000;
/** By then every request has ended. */
const CALM_MS = 600 * SECOND;
const [CONVERT, RECEIVE] = ['delivery-convert', 'transfer-receive'];
const [WAREHOUSE, ARTICLE, RECEIVED] = ['3', 'P1', 'P3'];

/**
 * A phone, a business, and a keeper who delivers one order after the other, receives one transfer after the other, and
 * believes what the phone says. `byKeyAlone`: a server computer that tests no status.
 */
class Scene {
  readonly wrong: string[] = [];
  readonly phone = createPhone();
  private readonly clock = { now: this.phone.now, after: this.phone.platform.after };
  readonly business = createBusiness({ clock: this.clock });
  /** Requests on their way: they arrive late, at the latest when the link ends. */
  private readonly travelling = new Set<() => void>();
  readonly slow = new Set<string>();
  private page!: ReturnType<typeof startPageLife>;
  private application!: Application;
  private conversion: ReturnType<Application['openConversion']> | undefined;
  private reception: ReturnType<Application['openReception']> | undefined;
  private orders = 0;
  private transfers = 0;
  private quantity = 5;
  /** What the user saw when he last pressed. */
  private pressed: number | undefined;
  private stockBefore = 0;

  constructor(readonly byKeyAlone: boolean) {}

  async begin(): Promise<void> {
    const { phone, business } = this;
    const handle = async (envelope: Envelope) => {
      const name = envelope.path.split('/').pop()!;
      const isQuestion = (envelope.body as { verifierCle?: boolean } | null)?.verifierCle;
      if (!isQuestion && this.slow.delete(name)) {
        await new Promise<void>((arrive) => {
          this.travelling.add(arrive);
          this.clock.after(80 * SECOND, arrive);
        });
      }
      return business.handle(envelope);
    };
    connectPhone(phone, { ...business, handle });
    business.areas.stockTransfers.checksStatus = false;
    business.areas.deliveries.checksStatus = !this.byKeyAlone;
    const plenty = 1_000_000;
    business.collection('warehouse_stock').update(`${WAREHOUSE}-${ARTICLE}`, { quantity: plenty });
    business.collection('products').update(ARTICLE, { actualStock: plenty });
    business.collection('warehouse_stock').update(`${WAREHOUSE}-K1`, { quantity: plenty });
    business.collection('crates').update('K1', { stock: plenty });
    this.stockBefore = this.stock();

    await pairPhone(phone, business);
    this.start();
    this.application.signIn('admin', PRACTICE_SECRET).catch(() => {});
    await phone.advance(SECOND);
    this.nextOrder();
    this.nextTransfer();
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
    this.conversion = undefined;
    this.reception = undefined;
    if (isEnded) this.phone.session.clear();
    await this.phone.settle();
    this.start();
  }

  // What there is to do

  private orderId = () => `DO${this.orders}`;
  private transferId = () => `TR-${this.transfers}`;

  private nextOrder(): void {
    const sample = this.business.collection('orders').get('DO1767000000102') as unknown as Order;
    this.orders++;
    this.pressed = undefined;
    const line = { ...sample.lines[0]!, id: 'L1', quantity: 5, unitsPerPackage: null, packagingLabel: null };
    const order = { ...sample, id: this.orderId(), number: this.orderId(), clientId: 'C10', lines: [line] };
    this.business.collection('orders').insert(order as never);
  }

  private nextTransfer(): void {
    this.transfers++;
    const lines = [{ id: 'L1', itemType: 'product', itemId: RECEIVED, itemName: 'Sirop', quantity: 1 }];
    const transfer = { id: this.transferId(), number: '', status: 'validated', toWarehouseId: WAREHOUSE, lines };
    this.business.collection('stock_transfers').insert(transfer as never);
  }

  // What the user does

  changeQuantity(): void {
    this.quantity = (this.quantity % 7) + 1;
  }

  closeSheets(): void {
    this.conversion?.close();
    this.reception?.close();
  }

  async deliver(): Promise<void> {
    if (!this.conversion?.isOpen()) {
      const order = this.business.collection('orders').get(this.orderId()) as unknown as Order;
      const { id } = order;
      this.conversion = this.application.openConversion(order, (news) => this.hear(id, news));
      await this.phone.advance(2 * SECOND);
    }
    const { quantity } = this;
    if (this.conversion.press(quantity)) this.pressed = quantity;
    await this.phone.settle();
  }

  async receive(): Promise<void> {
    const id = this.transferId();
    if (!this.reception?.isOpen()) {
      const transfer = this.business.collection('stock_transfers').get(id) as unknown as StockTransfer;
      this.reception = this.application.openReception(transfer, () => this.hearReceived(id));
    }
    this.reception.press();
    await this.phone.settle();
  }

  async convertElsewhere(): Promise<void> {
    if (this.byKeyAlone) return;
    const orderId = this.orderId();
    const { lines } = this.business.collection('orders').get(orderId) as unknown as Order;
    const office = await signIn(this.business);
    const body = { orderId, lines, lineWarehouseMap: { L1: WAREHOUSE }, idempotencyKey: `office-${orderId}` };
    // It may meet what was meant for the phone, and wait.
    void office('POST', '/_operations/delivery-convert', body);
  }

  // What must hold

  private notesOf = (orderId: string) =>
    this.business.records('delivery_notes').filter((note) => note.orderId === orderId);

  private hear(orderId: string, { result, atOpening }: DeliveryNews): void {
    if (orderId !== this.orderId()) return;
    const [note] = this.notesOf(orderId);
    if (!note) this.wrong.push(`${orderId} is called delivered, and has no note`);
    else if (result) {
      if (result.id !== note.id) this.wrong.push(`${orderId} has another note than the one that is told`);
      const isOther = (note.lines as DocumentLine[])[0]!.quantity !== this.pressed;
      if (!atOpening && isOther !== (result.modifie !== null)) {
        this.wrong.push(`${orderId}: ${this.pressed} units were pressed for, and the note is called ${result.modifie}`);
      }
    }
    this.nextOrder();
  }

  private hearReceived(id: string): void {
    const { status } = this.business.collection('stock_transfers').get(id)!;
    if (status !== 'received') this.wrong.push(`${id} is called received, and is not`);
    if (id === this.transferId()) this.nextTransfer();
  }

  private stock = () =>
    this.business
      .records('warehouse_stock')
      .filter(({ warehouseId, itemId }) => warehouseId === WAREHOUSE && itemId === RECEIVED)
      .reduce((sum, { quantity }) => sum + Number(quantity), 0);

  check(): void {
    for (let n = 1; n <= this.orders; n++) {
      const { length } = this.notesOf(`DO${n}`);
      if (length > 1) this.wrong.push(`DO${n} has ${length} notes`);
    }
    const isReceived = ({ id, status }: { id: string; status?: unknown }) =>
      id.startsWith('TR-') && status === 'received';
    const received = this.business.records('stock_transfers').filter(isReceived).length;
    const inStock = this.stock() - this.stockBefore;
    if (inStock !== received) this.wrong.push(`${received} transfers were received, and ${inStock} are in stock`);
  }

  /** The storm passes: all that is under way ends, and an insistent user gets both done. */
  async end(): Promise<void> {
    const { phone, business } = this;
    business.levers.forget();
    this.slow.clear();
    await phone.setOnline(true);
    await phone.advance(CALM_MS);
    this.check();
    const before = [this.orders, this.transfers] as const;
    for (let presses = 0; presses < 6; presses++) {
      if (this.orders === before[0]) await this.deliver();
      if (this.transfers === before[1]) await this.receive();
      await phone.advance(10 * SECOND);
    }
    if (this.orders === before[0]) this.wrong.push('the last order cannot be delivered');
    if (this.transfers === before[1]) this.wrong.push('the last transfer cannot be received');
    this.check();
    this.page.end();
  }
}

type Play = (scene: Scene) => unknown;
const withLevers =
  (play: (levers: Levers) => void): Play =>
  ({ business }) =>
    play(business.levers);

/** What can become of the next conversion, and of the next reception. */
const fatesOf = <Name extends string>(name: Name, path: string) =>
  ({
    [`the next ${name} travels for 80 s`]: (scene: Scene) => void scene.slow.add(path),
    [`the next ${name} is lost`]: withLevers((levers) => levers.loseNextAnswer({ path, after: false })),
    [`the next ${name} is lost without a word`]: withLevers((levers) =>
      levers.loseNextAnswer({ path, after: false, by: 'silence' }),
    ),
    [`the next ${name} arrives, and its answer is lost`]: withLevers((levers) => levers.loseNextAnswer({ path })),
    [`the next ${name} arrives, and no answer comes`]: withLevers((levers) =>
      levers.loseNextAnswer({ path, by: 'silence' }),
    ),
    [`the next ${name} waits 40 s at the server computer`]: withLevers((levers) =>
      levers.delayNext({ path, ms: 40 * SECOND, before: true }),
    ),
    [`the next ${name} is answered after 70 s`]: withLevers((levers) => levers.delayNext({ path, ms: 70 * SECOND })),
    [`the next ${name} is refused`](scene: Scene) {
      // A refusal ends the key, though an earlier send may still land: only the order's status then prevents a second note.
      if (path !== CONVERT || !scene.byKeyAlone) scene.business.levers.refuseNext({ path, error: 'Inventaire.' });
    },
  }) as Record<string, Play>;

const events: Record<string, Play> = {
  'press for the delivery': (scene) => scene.deliver(),
  'press for the reception': (scene) => scene.receive(),
  'change the quantity': (scene) => scene.changeQuantity(),
  'close the sheets': (scene) => scene.closeSheets(),
  'wait 2 s': (scene) => scene.phone.advance(2 * SECOND),
  'wait 20 s': (scene) => scene.phone.advance(20 * SECOND),
  'wait 61 s': (scene) => scene.phone.advance(61 * SECOND),
  'wait 11 min': (scene) => scene.phone.advance(660 * SECOND),
  'reload the page': (scene) => scene.restart(false),
  'the phone ends the application': (scene) => scene.restart(true),
  'the phone loses its network': (scene) => scene.phone.setOnline(false),
  'the phone finds its network': (scene) => scene.phone.setOnline(true),
  'another station converts the order': (scene) => scene.convertElsewhere(),
  'the link is cut': withLevers((levers) => levers.endLinks()),
  'the next look at the stock fails': withLevers((levers) =>
    levers.refuseNext({ path: '/warehouse_stock/', status: 503 }),
  ),
  'the next look at the order fails': withLevers((levers) => levers.refuseNext({ path: '/orders/DO', status: 503 })),
  'the next look at the transfer fails': withLevers((levers) =>
    levers.refuseNext({ path: '/stock_transfers/', status: 503 }),
  ),
  ...fatesOf('conversion', CONVERT),
  ...fatesOf('reception', RECEIVE),
};

interface Sequence {
  byKeyAlone: boolean;
  names: string[];
}

async function play({ byKeyAlone, names }: Sequence): Promise<string[]> {
  const scene = new Scene(byKeyAlone);
  await scene.begin();
  for (const name of names) {
    await events[name]!(scene);
    await scene.phone.settle();
    scene.check();
  }
  await scene.end();
  return scene.wrong;
}

/** How two notes could be made of one order, or a transfer come in twice. */
const remembered: Record<string, string[]> = {
  'a check refuses the second press, while the server computer still works on the first': [
    ...[
      'the next conversion waits 40 s at the server computer',
      'press for the delivery',
      'wait 2 s',
      'the link is cut',
    ],
    ...['wait 20 s', 'the next look at the stock fails', 'press for the delivery', 'wait 2 s'],
    ...['press for the delivery', 'wait 20 s', 'wait 20 s'],
  ],
  'a press without a link wipes out the doubt about the one before it': [
    ...['the next reception arrives, and its answer is lost', 'press for the reception', 'wait 20 s'],
    ...['the phone loses its network', 'press for the reception', 'wait 2 s', 'the phone finds its network'],
    ...['wait 11 min', 'press for the reception', 'wait 20 s'],
  ],
};

test.each(Object.entries(remembered))('%s', async (_, names) => {
  expect(await play({ byKeyAlone: true, names })).toEqual([]);
});

const { SOAK_SEED, SOAK_PATH } = process.env;
const isSoak = import.meta.env.MODE === 'soak';

test('whatever happens, an order has one note and a transfer is in stock once', async () => {
  const anyEvent = fc.oneof(
    { weight: 1, arbitrary: fc.constantFrom('press for the delivery', 'press for the reception') },
    { weight: 3, arbitrary: fc.constantFrom(...Object.keys(events)) },
  );
  const anySequence = fc.record({
    byKeyAlone: fc.boolean(),
    names: fc.array(anyEvent, { minLength: 1, maxLength: 25, size: 'max' }),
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
To run it again: SOAK_SEED=${seed} SOAK_PATH=${counterexamplePath} npm run soak deliveries`,
  );
}, 3_600_000);
