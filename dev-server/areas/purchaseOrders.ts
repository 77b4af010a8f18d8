/*
 * Serves the purchasing operations of the development server: saving and deleting orders, setting
 * supplier prices and projecting stock. Handlers check rights and stored state, then answer or
 * refuse; edits and price changes also compare what the phone last saw with what is recorded, so a
 * stale phone overwrites nothing it did not know of. The projection adds open purchases to the
 * stock of a warehouse and subtracts pending sales, product by product. The stock list reuses that
 * projection to put a forecast on its rows.
 */
import { toNumber } from '../../src/kit/cents';
import { parseList } from '../../src/kit/reads/recordValues';
import type { Warehouse } from '../../src/kit/warehouses';
import { type DocumentLine, effectiveUnits } from '../../src/orders/orderRecord';
import {
  clesLignesGardees,
  planAchatOuvert,
  produitsFermesNouveaux,
  REGLE_ACHAT,
} from '../../src/products/colisAchatParDefaut';
import type { ProductSupplier, ProductWarehouse, SupplierPackaging } from '../../src/products/productRecord';
import type { PurchaseOrder } from '../../src/purchasing/purchaseOrder';
import type { Office } from '../area';
import { refuse } from '../refusal';
import { checkAnyRight, checkRight } from '../rights';
import type { Row } from '../table';
import type { Order } from './orders';
import type { WarehouseStock } from './stock';

interface Saving {
  order: PurchaseOrder;
  /**
   * True inserts the order and may change its number; false updates the stored order with the same
   * id.
   */
  isNew: boolean;
  /** Of the order that was changed. */
  expectedUpdatedAt?: string;
}

interface PriceChange {
  supplierId: string;
  productId: string;
  /** None: the price of one unit. */
  supplierPackagingId?: string | null;
  /**
   * Must be above 0.
   */
  purchasePrice: number;
  /** The price that the phone shows as recorded. */
  expectedPrice: number;
}

/** What is ordered from suppliers: what runs short, the orders themselves, and the prices that they are made with. */
export function purchaseOrders(office: Office) {
  const { collection, call, stamp, ability } = office;
  const orders = collection<PurchaseOrder>('purchase_orders');
  const links = collection<ProductSupplier>('product_suppliers');
  const packagings = collection<SupplierPackaging>('supplier_packagings');

  /** Closed articles may stay on an order that had them. */
  const checkPurchase = ({ lines, warehouseId }: PurchaseOrder, saved?: PurchaseOrder) => {
    // An ability below the rule's level is passed on as a state of its own, so the plan can tell
    // an older server from one that applies the rule.
    const state = ability('regleAchat') < REGLE_ACHAT ? 'serveur_ancien' : null;
    const switches = collection<ProductWarehouse>('product_warehouses').rows();
    const plan = planAchatOuvert(state, switches, warehouseId, collection<Warehouse & Row>('warehouses').rows());
    // A new order has no saved copy, so no line counts as kept and each one is judged by the plan.
    const kept = clesLignesGardees(saved ? linesOf(saved) : [], saved?.warehouseId, warehouseId);
    if (produitsFermesNouveaux(lines, kept, plan).length > 0)
      refuse(409, 'Un article de ce bon est fermé à l’achat : rien n’a été enregistré.');
  };

  /** Two phones may draw the same number on one day. */
  const freeNumber = (number: string): string => {
    // Deleted orders count too, so their numbers are not given out again. The function calls
    // itself until a number is free: if BC261201135 is taken, it cuts off BC, adds 1 and tries
    // BC261201136.
    const isTaken = orders.rows({ includeDeleted: true }).some((order) => order.number === number);
    return isTaken ? freeNumber(`BC${toNumber(number.slice(2)) + 1}`) : number;
  };

  call<Saving>('POST /_operations/purchase-order-save', ({ body: { order, isNew, expectedUpdatedAt }, user }) => {
    if (isNew) {
      const number = freeNumber(String(order.number));
      // Stored before it is judged: a resend must meet its first copy, whatever has changed since.
      orders.insert({ ...order, number });
      checkRight(user, 'suppliers:create_po');
      checkPurchase(order);
      // The number goes back because it may differ from the one the phone drew.
      return { ok: true, number };
    }
    checkRight(user, 'suppliers:create_po');
    const saved = orders.get(order.id);
    if (!saved || saved.deletedAt) refuse(409, 'Ce bon de commande a été supprimé.');
    // The check runs only when the phone sends the version it opened. Any save in between has
    // changed updatedAt, so the two differ.
    if (expectedUpdatedAt && expectedUpdatedAt !== saved.updatedAt) {
      const error = 'Ce bon a été modifié depuis son ouverture : rien n’a été enregistré. Fermez-le, puis rouvrez-le.';
      refuse(409, error);
    }
    checkPurchase(order, saved);
    // Sent fields replace stored ones, and fields left out stay. The new stamp comes after the
    // spread so that it wins over the updatedAt inside the sent order; otherwise later stale edits
    // would not be noticed.
    return { ok: true, number: orders.update(order.id, { ...order, updatedAt: stamp() }).number };
  });

  call<{ orderId: string }>('POST /_operations/purchase-order-delete', ({ body: { orderId }, user }) => {
    checkAnyRight(user, 'suppliers:delete_po', 'suppliers:create_po');
    const order = orders.get(orderId);
    // Deleting twice gives the same answer, so a phone can resend without an error.
    if (!order || order.deletedAt) return { ok: true };
    // One line with a received quantity is enough: an order still pending with 4 of 10 packages
    // delivered cannot be deleted, because that stock has already come in.
    const isReceived = linesOf(order).some((line) => toNumber(line.receivedQuantity) > 0);
    if (order.status === 'received' || order.settlementId || isReceived)
      refuse(409, 'Ce bon est déjà reçu : il ne se supprime plus.');
    // The record stays and is only marked, which keeps its number taken for freeNumber.
    const deletedAt = stamp();
    orders.update(orderId, { deletedAt, updatedAt: deletedAt });
    return { ok: true };
  });

  call<PriceChange>('POST /_operations/supplier-purchase-price-set', ({ body, user }) => {
    checkRight(user, 'purchases:edit_purchase_price');
    const { supplierId, productId, supplierPackagingId, purchasePrice, expectedPrice } = body;
    // Written as a negation so that a missing price or NaN is refused too; a test for
    // purchasePrice <= 0 would let both through.
    if (!(purchasePrice > 0)) refuse(400, 'Le prix doit être supérieur à 0.');
    const [link] = links.query({ where: { supplierId, productId } });
    // Table and row are chosen by the same condition, so the id used in the update belongs to the
    // table it is applied to. The link must exist even when the price is that of a package.
    const table = supplierPackagingId ? packagings : links;
    const row = supplierPackagingId ? packagings.get(supplierPackagingId) : link;
    const before = toNumber(row?.purchasePrice);
    // A missing link, a missing or deleted row and a different price get the same refusal. After a
    // change from 14 900 to 15 250, a resend that still expects 14 900 ends here.
    if (!link || !row || row.deletedAt || !isSame(before, expectedPrice))
      refuse(409, 'Le prix enregistré a changé entre-temps : rien n’a été enregistré.');
    const discount = toNumber(row.discount);
    // Nothing is written when the price stays the same, so updatedAt does not move either.
    if (isSame(before, purchasePrice)) return { before, after: before, discount, unchanged: true };
    table.update(row.id, { purchasePrice, updatedAt: stamp() });
    return { before, after: purchasePrice, discount };
  });

  call<{ warehouseIds: readonly string[] }>('POST /_operations/projected-stock', ({ body: { warehouseIds } }) => {
    return { items: warehouseIds.flatMap((warehouseId) => projectedStock(office, warehouseId)) };
  });

  call('GET /warehouse_stock', () => withForecast(office));
}

/** What lies in all warehouses. Of several rows of a product in one of them, the first counts what comes and what leaves. */
function withForecast(office: Office) {
  const rows = office.collection<WarehouseStock>('warehouse_stock').rows();
  const pending = new Map<string, number>();
  // The set makes each warehouse projected once, however many rows it has.
  for (const warehouseId of new Set(rows.map((row) => row.warehouseId))) {
    for (const { productId, pendingIn, pendingOut } of projectedStock(office, warehouseId))
      pending.set(`${warehouseId} ${productId}`, pendingIn - pendingOut);
  }
  return rows.map((row) => {
    const place = `${row.warehouseId} ${row.itemId}`;
    const expected = pending.get(place);
    // Taken out once used, so a second row of the same product finds nothing and the expected
    // units are not counted twice.
    pending.delete(place);
    // A net of 0 is treated like no entry: with 36 coming and 36 leaving, the row goes back
    // without forecastQuantity.
    return expected ? { ...row, forecastQuantity: row.quantity + expected } : row;
  });
}

/** Of each product, also of those that never lay there. */
function projectedStock({ collection }: Office, warehouseId: string) {
  const held = new Map<string, Pick<WarehouseStock, 'quantity' | 'minStock' | 'maxStock'>>();
  const rows = collection<WarehouseStock>('warehouse_stock').query({ where: { warehouseId, itemType: 'product' } });
  // The first row has the thresholds.
  for (const { itemId, quantity, minStock, maxStock } of rows) {
    // Quantities add up while the spread keeps the earlier thresholds: rows of 300 and 140 give
    // 440 with the minimum and maximum of the first.
    const earlier = held.get(itemId);
    held.set(
      itemId,
      earlier ? { ...earlier, quantity: earlier.quantity + quantity } : { quantity, minStock, maxStock },
    );
  }
  const ordered = collection<PurchaseOrder>('purchase_orders').query({ where: { warehouseId } });
  // Only drafts and pending orders still bring something. Of 10 packages of 12 with 4 received, 6
  // remain, so 72 units. A line delivered beyond its order counts as 0 and does not reduce what
  // other lines bring.
  const pendingIn = unitsByProduct(
    ordered
      .filter(({ status }) => status === 'draft' || status === 'pending')
      .flatMap(linesOf)
      .map((line) => ({ ...line, quantity: Math.max(0, line.quantity - toNumber(line.receivedQuantity)) })),
  );
  const sold = collection<Order>('orders').query({ where: { warehouseId, status: 'pending' } });
  const pendingOut = unitsByProduct(sold.flatMap((order) => parseList<DocumentLine>(order.lines)));

  return collection('products')
    .rows()
    .map(({ id: productId }) => {
      // Starting from the products rather than the stock rows lists those without a row as well,
      // with zeros.
      const { quantity: currentStock = 0, minStock = 0, maxStock = 0 } = held.get(productId) ?? {};
      const [coming, leaving] = [pendingIn.get(productId) ?? 0, pendingOut.get(productId) ?? 0];
      // Not held at 0: a negative result means that more is promised than is there and coming.
      const projectedStock = currentStock + coming - leaving;
      const pending = { pendingIn: coming, pendingOut: leaving };
      return { productId, warehouseId, currentStock, projectedStock, minStock, maxStock, ...pending };
    });
}

/**
 * Adds up the lines of each product in units, whatever the line is counted in. Packaging lines and
 * lines without a product id are left out.
 */
function unitsByProduct(lines: readonly DocumentLine[]): Map<string, number> {
  const units = new Map<string, number>();
  for (const line of lines) {
    const productId = line.productId ?? line.product?.id;
    if (productId && line.type !== 'packaging') {
      units.set(productId, (units.get(productId) ?? 0) + effectiveUnits(line));
    }
  }
  return units;
}

const linesOf = ({ lines }: PurchaseOrder): DocumentLine[] => parseList(lines);
/**
 * Half a cent of tolerance, so that rounding in decimal fractions does not make equal prices look
 * changed.
 */
const isSame = (a: number, b: number) => Math.abs(a - b) <= 0.005;
