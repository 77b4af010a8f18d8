import fc from 'fast-check';
import { beforeAll, expect, test } from 'vitest';
import type { Envelope } from '../../dev-server/core';
import type { StockTransfer } from '../../src/deliveries/transfers/stockTransfer';
import type { DocumentLine, Order } from '../../src/orders/orderRecord';
import { signIn } from '../support/business';
import { bundle } from './bundle';
import type { DeliveryNews } from './deliveryApplication';
import { fatesOf, interruptions, PhoneScene, playIn, SECOND, waits } from './phoneScene';
import { eventsWithPresses, soak } from './soak';

type Application = typeof import('./deliveryApplication');

let start: Awaited<ReturnType<typeof bundle<Application>>>;
beforeAll(async () => {
  start = await bundle<Application>('deliveryApplication.ts');
});

const [CONVERT, RECEIVE] = ['delivery-convert', 'transfer-receive'];
const [WAREHOUSE, ARTICLE, RECEIVED] = ['3', 'P1', 'P3'];

/**
 * A keeper delivers one order after the other, and receives one transfer after the other. `byKeyAlone`: a server computer that
 * tests no status.
 */
class Scene extends PhoneScene<Application> {
  private conversion: ReturnType<Application['openConversion']> | undefined;
  private reception: ReturnType<Application['openReception']> | undefined;
  private orders = 0;
  private transfers = 0;
  private quantity = 5;
  /** What the user saw when he last pressed. */
  private pressed: number | undefined;
  private stockBefore = 0;

  constructor(readonly byKeyAlone: boolean) {
    super(start);
  }

  override async begin(): Promise<void> {
    const { business } = this;
    business.areas.stockTransfers.checksStatus = false;
    business.areas.deliveries.checksStatus = !this.byKeyAlone;
    const plenty = 1_000_000;
    business.collection('warehouse_stock').update(`${WAREHOUSE}-${ARTICLE}`, { quantity: plenty });
    business.collection('products').update(ARTICLE, { actualStock: plenty });
    business.collection('warehouse_stock').update(`${WAREHOUSE}-K1`, { quantity: plenty });
    business.collection('crates').update('K1', { stock: plenty });
    this.stockBefore = this.stock();

    await super.begin();
    this.nextOrder();
    this.nextTransfer();
  }

  protected override isQuestion = ({ body }: Envelope): boolean =>
    Boolean((body as { verifierCle?: boolean } | null)?.verifierCle);

  protected override forgetSheets(): void {
    this.conversion = undefined;
    this.reception = undefined;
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

  protected override async insist(): Promise<void> {
    const before = [this.orders, this.transfers] as const;
    for (let presses = 0; presses < 6; presses++) {
      if (this.orders === before[0]) await this.deliver();
      if (this.transfers === before[1]) await this.receive();
      await this.phone.advance(10 * SECOND);
    }
    if (this.orders === before[0]) this.wrong.push('the last order cannot be delivered');
    if (this.transfers === before[1]) this.wrong.push('the last transfer cannot be received');
  }
}

type Play = (scene: Scene) => unknown;

const events: Record<string, Play> = {
  ...waits,
  ...interruptions,
  ...fatesOf('conversion', CONVERT),
  ...fatesOf('reception', RECEIVE),
  'the next conversion is refused'({ business, byKeyAlone }) {
    // A refusal ends the key, though an earlier send may still land: only the order's status then prevents a second note.
    if (!byKeyAlone) business.levers.refuseNext({ path: CONVERT, error: 'Inventaire.' });
  },
  'press for the delivery': (scene) => scene.deliver(),
  'press for the reception': (scene) => scene.receive(),
  'change the quantity': (scene) => scene.changeQuantity(),
  'close the sheets': (scene) => scene.closeSheets(),
  'another station converts the order': (scene) => scene.convertElsewhere(),
  'the next look at the stock fails': ({ business }) =>
    business.levers.refuseNext({ path: '/warehouse_stock/', status: 503 }),
  'the next look at the order fails': ({ business }) => business.levers.refuseNext({ path: '/orders/DO', status: 503 }),
  'the next look at the transfer fails': ({ business }) =>
    business.levers.refuseNext({ path: '/stock_transfers/', status: 503 }),
};

interface Sequence {
  byKeyAlone: boolean;
  names: string[];
}

const play = ({ byKeyAlone, names }: Sequence) => playIn(new Scene(byKeyAlone), events, names);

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

test('whatever happens, an order has one note and a transfer is in stock once', async () => {
  const presses = ['press for the delivery', 'press for the reception'];
  const anySequence = fc.record({
    byKeyAlone: fc.boolean(),
    names: eventsWithPresses(presses, Object.keys(events)),
  });
  await soak(anySequence, play, { only: 'deliveries' });
}, 3_600_000);
