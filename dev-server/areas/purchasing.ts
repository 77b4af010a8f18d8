/*
 * Keeps suppliers and brings ordered goods into stock. A reception is checked in its handler and
 * then passed to receive, which moves the missing quantities into the warehouse, updates the lines
 * and marks the order as received. The returned controls share that path: one simulates a
 * reception at another station, the other switches off the check that recognises a repeated one.
 */
import { toNumber } from '../../src/kit/cents';
import { isTrue, parseList } from '../../src/kit/reads/recordValues';
import type { DocumentLine } from '../../src/orders/orderRecord';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import type { Supplier } from '../../src/purchasing/supplierRecord';
import type { Office, User } from '../area';
import { refuse } from '../refusal';
import { checkRight } from '../rights';
import { fillPurchases } from '../samples/fillPurchases';
import type { Warehouse } from './company';
import { type StockLine, stockBook } from './stock';

/**
 * What a phone sends to receive an order. The warehouse named here is also written to the order.
 */
interface Reception {
  orderId: string;
  /** With the whole quantity of each line, whatever has come in before. */
  receivedLines: readonly { id: string; receivedQuantity: number }[];
  warehouseId: string;
}

/** From whom the business buys, and what it has ordered. */
export function purchasing(office: Office) {
  const { collection, call, stamp } = office;
  const suppliers = collection<Supplier>('suppliers');
  const orders = collection<PurchaseOrder>('purchase_orders');
  const warehouses = collection<Warehouse>('warehouses');
  const moveStock = stockBook(office);
  fillPurchases(office);

  const controls = {
    /** Off: a server computer that knows a reception by its key alone. */
    checksStatus: true,

    /** Another station receives an order. */
    receiveElsewhere(orderId: string, warehouseId = '3') {
      // Goes straight to receive, without the handler's checks of rights and warehouse. An order
      // already received is left alone, so calling it twice adds no stock.
      const order = findOrder(orderId);
      if (order.status === 'received') return;
      const whole = parseList<DocumentLine>(order.lines).map(({ id = '', quantity }) => [id, quantity] as const);
      receive(order, new Map(whole), warehouseId, 'Toky Masoandrobe');
    },
  };

  call('POST /suppliers', ({ body, user }) => {
    checkRight(user, 'suppliers:create');
    return suppliers.insert(body as unknown as Supplier);
  });
  call('PATCH /suppliers/:id', ({ id, body, user }) => {
    checkRight(user, 'suppliers:edit');
    return suppliers.update(id, body);
  });
  call('DELETE /suppliers/:id', ({ id, user }) => {
    checkRight(user, 'suppliers:delete');
    suppliers.remove(id);
  });

  // Phones take any 404 for an older server computer.
  const findOrder = (id: string): PurchaseOrder => {
    const order = orders.get(id);
    return order && !order.deletedAt ? order : refuse(409, 'Ce bon de commande a été supprimé.');
  };

  const nextNumber = () => {
    // Deleted orders are included so that their numbers are not used again. After BLF000135 comes
    // BLF000136; with no orders at all, the 0 below makes the first one BLF000001.
    const numbers = orders.rows({ includeDeleted: true }).map(({ blNumber }) => toNumber(blNumber?.replace('BLF', '')));
    return `BLF${String(Math.max(0, ...numbers) + 1).padStart(6, '0')}`;
  };

  /** Brings in what had not come yet. */
  function receive(
    order: PurchaseOrder,
    quantities: ReadonlyMap<string, number>,
    warehouseId: string,
    userName: User['fullName'],
  ) {
    // A number given earlier is kept, so an order received again stays under the same one.
    const blNumber = order.blNumber ?? nextNumber();
    const by = { documentType: 'purchase_order', documentId: blNumber, userName };
    const lines = parseList<DocumentLine>(order.lines).map((line) => {
      // Lines that the request does not name keep what they had and move no stock.
      const receivedQuantity = quantities.get(line.id ?? '');
      if (receivedQuantity === undefined) return line;
      // Whoever does not look at the status does not look at this either.
      const earlier = order.status === 'received' ? 0 : toNumber(line.receivedQuantity);
      const productId = line.productId ?? line.product?.id;
      // The request gives totals, so 120 with 48 already there moves 72. Zero or less moves
      // nothing.
      const quantity = receivedQuantity - earlier;
      if (quantity > 0) moveStock([{ ...line, productId, quantity } as StockLine], warehouseId, 1, by);
      return { ...line, receivedQuantity };
    });
    // One stamp serves both fields, so the reception time and the version of the order agree.
    const receivedAt = stamp();
    const received = { status: 'received', lines, warehouseId, blNumber, receivedAt, updatedAt: receivedAt };
    return orders.update(order.id, received);
  }

  call<Reception>('POST /_operations/purchase-receive', ({ body, user }) => {
    checkRight(user, 'suppliers:receive_po');
    const order = findOrder(body.orderId);
    const answer = ({ receivedAt, blNumber }: PurchaseOrder) => ({ fullyReceived: true, receivedAt, blNumber });
    // Comes before the other checks so that a resend gets the first answer again, even if it names
    // another warehouse. Without it the goods would be booked twice.
    if (controls.checksStatus && order.status === 'received') return { ...answer(order), dejaRecu: true };
    if (order.status === 'cancelled') refuse(409, 'Ce bon de commande est annulé.');
    const warehouse = warehouses.get(body.warehouseId) ?? refuse(409, 'Entrepôt introuvable.');
    if (isTrue(warehouse.isEmptyPackagingOnly)) refuse(409, 'Cet entrepôt ne reçoit que des emballages vides.');

    // If a line id appears twice, the map keeps the last quantity; the two are not added.
    const quantities = body.receivedLines.map(({ id, receivedQuantity }) => [id, toNumber(receivedQuantity)] as const);
    return answer(receive(order, new Map(quantities), warehouse.id, user.fullName));
  });

  // Handed out so that a caller can change the behaviour while the server runs; the reception
  // handler reads checksStatus anew at each request.
  return controls;
}
