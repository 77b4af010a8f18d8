import type { Platform } from '../../src/link/platform';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import type { SupplierDocument, SupplierSettlement } from '../../src/purchasing/supplierRecord';
import { signIn } from '../support/business';
import { supplierContradictions } from '../support/supplierBooks';
import { PhoneScene, SECOND } from './phoneScene';

export type Application = typeof import('./purchaseApplication');

export const RECEIVE = 'purchase-receive';
export const INVOICE = 'supplier-invoice-orders';
export const MERGE = 'supplier-settlement-merge';
const SUPPLIER = { supplierId: 'SUP3', supplierName: 'Eaux Ranovelona' };

/**
 * A buyer receives one order after the other, invoices others, and merges settlements. `isOld`: a server computer that knows a
 * reception by its key alone, and cannot invoice orders.
 */
export class Scene extends PhoneScene<Application> {
  private readonly orders = this.business.collection<PurchaseOrder>('purchase_orders');
  private readonly settlements = this.business.collection<SupplierSettlement>('supplier_settlements');
  private reception: ReturnType<Application['openReception']> | undefined;
  private invoicing: ReturnType<Application['openInvoicing']> | undefined;
  private merge: ReturnType<Application['openMerge']> | undefined;
  private warehouseId = '3';
  private lastInvoicing = Number.NEGATIVE_INFINITY;
  /** How many there have been of each. */
  private readonly count = { reception: 0, invoicing: 0, merge: 0, office: 0 };

  constructor(
    startApplication: (platform: Platform) => Application,
    private readonly isOld: boolean,
  ) {
    super(startApplication);
  }

  override async begin(): Promise<void> {
    const { business } = this;
    business.areas.purchasing.checksStatus = !this.isOld;
    if (this.isOld) business.levers.unknownCalls.push(INVOICE);
    await super.begin();
    this.nextReception();
    this.nextInvoicing();
    this.nextMerge();
  }

  protected override forgetSheets(): void {
    this.reception = this.invoicing = this.merge = undefined;
  }

  // What there is to do

  private addOrder(id: string, fields: Partial<PurchaseOrder>): void {
    const line = {
      id: 'L1',
      type: 'product',
      productId: 'P3',
      quantity: 2,
      unitPrice: 500,
      totalPrice: 1_000,
    } as const;
    this.orders.insert({ id, number: `N-${id}`, ...SUPPLIER, total: 1_000, lines: [line], ...fields });
  }

  private nextReception(): void {
    const id = `R${++this.count.reception}`;
    // Without it the server computer lets an old change of the order undo what was received since.
    const updatedAt = '2027-01-01T08:00:00.000Z';
    this.addOrder(id, { blNumber: `BL-${id}`, status: 'pending', updatedAt });
  }

  private nextInvoicing(): void {
    this.addOrder(`I${++this.count.invoicing}`, { status: 'received' });
  }

  private nextMerge(): void {
    this.count.merge++;
    for (const id of this.pair()) this.addSettlement(id);
  }

  private addSettlement(id: string): string {
    this.settlements.insert({ id, ...SUPPLIER, amount: 1_000, status: 'pending' });
    const invoice = { id: `INV-${id}`, type: 'invoice', number: id, ...SUPPLIER, amount: 1_000, settlementId: id };
    this.business.collection<SupplierDocument>('supplier_documents').insert(invoice);
    return id;
  }

  private pair = () => ['a', 'b'].map((half) => `M${this.count.merge}${half}`);
  private toReceive = () => this.orders.get(`R${this.count.reception}`)!;
  private toInvoice = () => this.orders.get(`I${this.count.invoicing}`)!;

  // What the user does

  changeWarehouse(): void {
    this.warehouseId = this.warehouseId === '3' ? '4' : '3';
  }

  closeSheets(): void {
    for (const sheet of [this.reception, this.invoicing, this.merge]) sheet?.close();
  }

  async pressReception(): Promise<void> {
    const order = this.toReceive();
    if (!this.reception?.isFor(order.id)) {
      this.reception?.close();
      if (this.reception?.isOpen()) return;
      this.reception = this.application.openReception(order, (warehouseId) => this.hearReceived(order.id, warehouseId));
      await this.phone.advance(2 * SECOND);
    }
    this.reception.press(this.warehouseId);
    await this.phone.settle();
  }

  /** Less has come than was ordered: he leaves the reception, and corrects the order first. */
  async changeOrder(): Promise<void> {
    this.reception?.close();
    if (this.reception?.isOpen()) return;
    void this.application.changeOrder(this.toReceive());
    await this.phone.settle();
  }

  async pressInvoicing(): Promise<void> {
    // Records are told apart by their times: nobody presses twice at once.
    await this.phone.advance(1);
    // His list is as old as the order.
    const order = { ...this.toInvoice(), settlementId: null };
    if (!this.invoicing?.isFor(order.id)) {
      this.invoicing?.close();
      if (this.invoicing?.isOpen()) return;
      this.invoicing = this.application.openInvoicing(order, (id) => this.hearInvoiced(order.id, id));
    }
    this.invoicing.press();
    this.lastInvoicing = this.phone.now();
    await this.phone.settle();
  }

  async pressMerge(): Promise<void> {
    if (!this.merge?.isOpen()) {
      const pair = this.pair();
      // The page has read its list again since the sheet was closed.
      if (this.mergedInto() !== undefined) return this.nextMerge();
      const chosen = pair.map((id) => this.settlements.get(id)!);
      this.merge = this.application.openMerge(chosen, (id) => this.hearMerged(pair, id));
    }
    this.merge.press();
    await this.phone.settle();
  }

  // What happens at the office

  receiveElsewhere(): void {
    // Who knows a reception by its key alone receives twice what two stations receive.
    if (!this.isOld && this.toReceive().status === 'pending') {
      this.business.areas.purchasing.receiveElsewhere(this.toReceive().id, '6');
    }
  }

  async mergeAtOffice(ids: readonly string[]): Promise<void> {
    const id = `OFFICE${++this.count.office}`;
    const office = await signIn(this.business);
    // It may meet what was meant for the phone, and wait.
    const mergedSettlement = { id, ...SUPPLIER, status: 'pending', orderId: '__merged__' };
    void office('POST', `/_operations/${MERGE}`, { mergedSettlement, originalSettlementIds: ids });
  }

  mergePair = () => this.mergeAtOffice(this.pair());

  /** What an invoicing has made goes on into another settlement, finished or not. */
  async mergeInvoiced(): Promise<void> {
    // Nothing tells a phone that looks for the traces of an order that the office moves them under its eyes.
    const isUnderWay = this.invoicing?.isBusy() || this.phone.now() - this.lastInvoicing < 200 * SECOND;
    if (this.isOld && isUnderWay) return;
    const orderId = this.toInvoice().id;
    const [made] = this.settlements.query({ where: { orderId, status: 'pending' } });
    if (made) await this.mergeAtOffice([made.id, this.addSettlement(`O${this.count.office}`)]);
  }

  // What must hold

  private movesOf = (orderId: string) =>
    this.business.records('stock_movements').filter(({ documentId }) => documentId === `BL-${orderId}`);

  private hearReceived(id: string, warehouseId?: string): void {
    const [move] = this.movesOf(id);
    if (!move) this.wrong.push(`${id} is called received, and is not in stock`);
    else if (warehouseId && move.warehouseId !== warehouseId)
      this.wrong.push(`${id} is said to lie in ${warehouseId}, and lies in ${move.warehouseId}`);
    if (id === this.toReceive().id) this.nextReception();
  }

  private invoicesOf = (number: unknown) =>
    this.business.collection('supplier_documents').query({ where: { type: 'invoice', number } });

  private hearInvoiced(id: string, settlementId?: string): void {
    if (this.invoicesOf(`N-${id}`).length === 0) this.wrong.push(`${id} is called invoiced, and has no invoice`);
    if (settlementId && !this.settlements.get(settlementId)) this.wrong.push(`${id} has no settlement ${settlementId}`);
    if (id === this.toInvoice().id) this.nextInvoicing();
  }

  private mergedInto = () => this.settlements.get(this.pair()[0]!)?.mergedIntoId ?? undefined;

  private hearMerged(pair: readonly string[], id: string): void {
    const targets = pair.map((half) => this.settlements.get(half)?.mergedIntoId);
    if (targets.some((target) => target !== id)) this.wrong.push(`${pair} are said to be in ${id}: ${targets}`);
    if (pair[0] === this.pair()[0]) this.nextMerge();
  }

  check(): void {
    for (let n = 1; n <= this.count.reception; n++) {
      const { length } = this.movesOf(`R${n}`);
      if (length > 1) this.wrong.push(`R${n} came into stock ${length} times`);
      const { status, lines } = this.orders.get(`R${n}`)!;
      if (status === 'received' && lines.some((line) => line.receivedQuantity !== line.quantity))
        this.wrong.push(`R${n} is said to hold something else than has come`);
    }
    for (let n = 1; n <= this.count.invoicing; n++) {
      const { length } = this.invoicesOf(`N-I${n}`);
      if (length > 1) this.wrong.push(`I${n} has ${length} invoices`);
    }
  }

  protected override async insist(): Promise<void> {
    const { count } = this;
    const before = { ...count };
    for (let presses = 0; presses < 6; presses++) {
      if (count.reception === before.reception) await this.pressReception();
      if (count.invoicing === before.invoicing) await this.pressInvoicing();
      if (count.merge === before.merge) await this.pressMerge();
      await this.phone.advance(10 * SECOND);
    }
    if (count.reception === before.reception) this.wrong.push('the last order cannot be received');
    if (count.invoicing === before.invoicing) this.wrong.push('the last order cannot be invoiced');
    // What the office has merged cannot be merged again, and the phone says so.
    if (count.merge === before.merge && !this.mergedInto()?.startsWith('OFFICE'))
      this.wrong.push(`the last settlements cannot be merged: they are in ${this.mergedInto()}`);
    for (let n = 1; n <= count.invoicing; n++) {
      const { length } = this.settlements.query({ where: { orderId: `I${n}`, status: 'pending' } });
      if (length > 1) this.wrong.push(`I${n} is owed ${length} times`);
    }
    this.wrong.push(...supplierContradictions(this.business));
  }
}
