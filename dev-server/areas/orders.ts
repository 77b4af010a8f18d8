import { parseList } from '../../src/kit/reads/recordValues';
import type { SlipLine } from '../../src/slips/slipRecord';
import type { Office, User } from '../area';
import { refuse } from '../refusal';
import { checkRight } from '../rights';
import { calendarOf } from '../samples/calendar';
import { largeOrder, sampleOrders } from '../samples/orders';
import type { Row } from '../table';
import type { Warehouse } from './company';

/** A customer's order, with the amounts that the phone worked out. */
export interface Order extends Row {
  number: string;
  /** The office has orders of other kinds. */
  type: 'delivery' | 'pos';
  clientId: string;
  clientName: string;
  date: string;
  status: 'pending' | 'confirmed' | 'delivered' | 'cancelled';
  currency: string;
  lines: readonly OrderLine[];
  returns: readonly OrderLine[];
  subtotal: number;
  vatAmount: number;
  discount: number;
  total: number;
  packagingDeposit: number;
  deliveryFee: number;
  returnsTotal: number;
  netTotal: number;
  warehouseId: string | null;
  createdAt: string;
  updatedAt: string;
}

export interface OrderLine extends SlipLine {
  id: string;
  /** In percent. On goods it is inside `unitPrice` already. */
  discount?: number;
  currency?: string;
  /** A tariff chosen for this line, in place of the customer's. */
  linePricingCategoryId?: string;
  linePricingCategoryName?: string;
}

/** What customers have ordered. An order moves no stock: its delivery note will. */
export function orders({ clock, collection, call, size }: Office) {
  const orders = collection<Order>('orders');
  const packagings = collection('product_packagings');
  const categories = collection('pricing_categories');
  const warehouses = collection<Warehouse>('warehouses');
  const calendar = calendarOf(clock.now());
  for (const order of sampleOrders(calendar)) orders.insert(order);
  if (size === 'large') orders.insert(largeOrder(calendar));

  const checkLine = ({ packagingId, linePricingCategoryId }: OrderLine, order: Order, user: User) => {
    const packaging = packagings.get(packagingId ?? '');
    if (packaging?.deletedAt) {
      const error = `Le colis « ${packaging.label} » a été supprimé : rien n’a été enregistré.`;
      refuse(409, error, { code: 'COLIS_SUPPRIME' });
    }
    if (!linePricingCategoryId) return;
    checkRight(user, 'deliveries:line_pricing_category');
    const category = categories.get(linePricingCategoryId);
    const allowed = parseList(warehouses.get(order.warehouseId ?? '')?.allowedPricingCategoryIds);
    if (!category || category.deletedAt || (allowed.length > 0 && !allowed.includes(linePricingCategoryId)))
      refuse(403, 'Le tarif choisi pour une ligne n’est pas permis : rien n’a été enregistré.');
  };

  call<{ order: Order }>('POST /_operations/delivery-order-save', ({ body: { order }, user }) => {
    // Stored before it is judged: a resend must meet its first copy, whatever has changed since.
    const saved = orders.insert(order);
    checkRight(user, 'deliveries:create_order');
    for (const line of order.lines) checkLine(line, order, user);
    return { ok: true, order: saved };
  });
}
