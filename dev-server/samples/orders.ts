import { roundToCent } from '../../src/kit/cents';
import type { Order, OrderLine } from '../areas/orders';
import type { Calendar } from './calendar';
import { PACKAGINGS, PRODUCTS } from './catalogue';
import { NAMED_CUSTOMERS } from './customers';
import { depositLine } from './documents';

/**
 * Two orders that were worked out by hand, one delivered and one deleted at the office; then those that the list of
 * deliveries has to bear, and old forms of lines.
 */
export const sampleOrders = ({ day }: Calendar): readonly Order[] => [
  order(
    'DO1767000000101',
    'C1',
    day(1),
    [goods('P1', 3, 10_260, 5, 'PP1'), goods('P1', 7, 855, 5), goods('P2', 25, 1_125, 10)],
    { B1: 43, B2: 25, K1: 4, K2: 1 },
    { deliveryFee: 3_000 },
  ),
  order(
    'DO1767000000102',
    'C2',
    day(1, 11),
    [goods('P1', 3, 12_000, 0, 'PP1')],
    { B1: 36, K1: 3 },
    { deliveryFee: 2_000 },
  ),
  order('DO1767000000103', 'C4', day(6), [goods('P3', 4, 4_500)], {}, { status: 'delivered' }),
  order('DO1767000000104', 'C4', day(5), [goods('P1', 12, 1_000)], { B1: 12, K1: 1 }, { deletedAt: day(4) }),
  // A long name, and a ceiling that is reached and not exceeded. The goods lie in the other warehouse.
  order('DO1767000000105', 'C7', day(2), [goods('P6', 1, 112_450_000)], {}),
  order('DO1767000000106', 'C4', day(3), [goods('P3', 2, 4_500)], {}, { warehouseId: null }),
  order('DO1767000000107', 'C4', day(2, 10), [goods('P3', 1, 4_500)], {}, { warehouseId: '4' }),
  order('DO1767000000108', 'C4', day(2, 11), [goods('P3', 1, 4_500)], {}, { type: 'pos' }),
  order('DO1767000000109', 'C4', day(2, 12), [goods('P3', 1, 4_500)], {}, { status: 'confirmed' }),
  order('DO1767000000110', 'C4', day(2, 13), [goods('P3', 1, 4_500)], {}, { status: 'cancelled' }),
  inOlderForm(
    order(
      'DO1767000000111',
      'C10',
      day(7),
      // The first line has no type, the second no copy of its product, the third a shortened one.
      [
        { ...goods('P1', 6, 1_000), type: undefined },
        { ...goods('P1', 2, 1_000), product: undefined, productName: 'Limonade Ranomamy' },
        { ...goods('P2', 2, 1_250), product: { id: 'P2', name: 'Cidre Manjavolo' } },
      ],
      { B1: 8, B2: 2, K1: 1 },
    ),
  ),
];

/** For measuring: as many lines as the largest orders have. */
export const largeOrder = ({ day }: Calendar): Order =>
  order(
    'DO1767000000199',
    'C10',
    day(1, 16),
    Array.from({ length: 25 }, (_, n) => goods(n % 2 ? 'P1' : 'P3', 1 + n, 1_000)),
    { B1: 156, K1: 13 },
  );

/** Older stations stored the lines as one text. */
const inOlderForm = (row: Order): Order => ({ ...row, lines: JSON.stringify(row.lines) as unknown as OrderLine[] });

type Goods = Omit<OrderLine, 'id'>;

/** `unitPrice` holds the discount already. */
function goods(productId: string, quantity: number, unitPrice: number, discount = 0, packagingId?: string): Goods {
  const packaging = PACKAGINGS.find(({ id }) => id === packagingId);
  return {
    type: 'product',
    productId,
    product: PRODUCTS.find(({ id }) => id === productId),
    quantity,
    unitPrice,
    totalPrice: quantity * unitPrice,
    discount,
    vatRate: 20,
    currency: 'MGA',
    warehouseId: '3',
    ...(packaging && {
      packagingId,
      packagingLabel: packaging.label,
      unitsPerPackage: packaging.unitsPerPackage,
    }),
  };
}

function order(
  id: string,
  clientId: string,
  date: string,
  products: readonly Goods[],
  deposits: Readonly<Record<string, number>>,
  fields: Partial<Order> = {},
): Order {
  const packaging = Object.entries(deposits).map(([item, pieces]) => ({
    ...depositLine(item, pieces),
    discount: 0,
    currency: 'MGA',
    warehouseId: null,
  }));
  const subtotal = sum(products.map(({ totalPrice = 0 }) => totalPrice));
  const vatAmount = sum(products.map(({ totalPrice = 0, vatRate }) => (totalPrice * (vatRate ?? 0)) / 100));
  const packagingDeposit = sum(packaging.map(({ totalPrice = 0 }) => totalPrice));
  const { deliveryFee = 0 } = fields;
  const total = sum([subtotal, vatAmount, packagingDeposit, deliveryFee]);
  return {
    id,
    number: `BC${id.slice(-6)}`,
    type: 'delivery',
    clientId,
    clientName: NAMED_CUSTOMERS.find((customer) => customer.id === clientId)!.name,
    date,
    status: 'pending',
    currency: 'MGA',
    lines: [...products, ...packaging].map((line, index) => ({ ...line, id: `L${id.slice(2)}_${index + 1}` })),
    returns: [],
    subtotal,
    vatAmount,
    discount: 0,
    total,
    packagingDeposit,
    deliveryFee,
    returnsTotal: 0,
    netTotal: total,
    warehouseId: '3',
    createdAt: date,
    updatedAt: date,
    ...fields,
  };
}

const sum = (amounts: readonly number[]) => roundToCent(amounts.reduce((total, amount) => total + amount, 0));
