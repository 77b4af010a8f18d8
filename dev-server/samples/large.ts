/** What the large business has beside the small one's records: for measuring. */

import type { Client } from '../../src/client-records/clientRecord';
import type { Entry, Movement, Treasury } from '../areas/cashBook';
import type { Slip } from '../areas/slipBook';
import { movementOf, type Payment } from '../areas/slipPayments';
import type { WarehouseStock } from '../areas/stock';
import type { AnyRow } from '../table';
import type { Calendar } from './calendar';
import { FAMILIES, PRICING_CATEGORIES, PRODUCTS } from './catalogue';
import { creditNote, type Draft, invoice, payment, slip } from './documents';
import { cashBox } from './treasuries';

const SLIPS = 5_000;
const MOVEMENTS = 100_000;
const ROUNDS = 10;
const DAYS = 400;
const MORE_PRODUCTS = 2_000 - PRODUCTS.length;
const ROWS_OF_EACH = 15;
const EMPTIES = { B1: 24, K1: 2 };

/** The collectors' rounds have treasuries of their own, so that the sample ones keep their balances. */
const roundId = (n: number) => `T${100 + (n % ROUNDS)}`;

export function manyTreasuries(payments: readonly Payment[]): Treasury[] {
  const balances = new Map<string, number>();
  for (const { treasuryId, amount } of payments) balances.set(treasuryId!, (balances.get(treasuryId!) ?? 0) + amount!);
  return Array.from({ length: ROUNDS }, (_, n) => {
    const id = roundId(n);
    return cashBox(id, `Tournée ${n + 1}`, '3', [], { isOpen: true, balance: balances.get(id) });
  });
}

/** Half of them are archived, and the others still owe something. */
export function manySlips(
  customers: readonly Client[],
  random: () => number,
  { day }: Calendar,
  known: number,
): Slip[] {
  return Array.from({ length: SLIPS - known }, (_, n) => {
    const { id: clientId, name: clientName } = customers[Math.floor(random() * customers.length)]!;
    const age = Math.ceil(random() * DAYS);
    const goods = 1_000 * Math.ceil(random() * 400);
    const isPaid = n % 2 === 0;
    const drafts: Draft[] = [invoice({ goods, deposits: EMPTIES })];
    if (isPaid || n % 3 === 0) drafts.push(payment(isPaid ? goods : goods / 2, 'product', roundId(n), day(age, 14)));
    if (isPaid) drafts.push(creditNote('packaging', { deposits: EMPTIES }, { date: day(age, 16) }));
    const status = isPaid ? 'archived' : n % 101 === 0 ? 'litige' : 'validated';
    return slip({ id: `S${1_000 + n}`, clientId, clientName, date: day(age), createdAt: day(age), status }, drafts);
  });
}

/** The payments, and before each one sales whose money leaves at once: balances stay those of the payments. */
export function* manyMovements(payments: readonly Payment[]): Iterable<Movement> {
  const balances = new Map<string, number>();
  let count = 0;
  const move = (entry: Entry, date: string): Movement => {
    const balance = (balances.get(entry.treasuryId) ?? 0) + (entry.type === 'in' ? entry.amount : -entry.amount);
    balances.set(entry.treasuryId, balance);
    return { id: `N${++count}`, date, createdAt: date, balance, ...entry };
  };

  const sales = Math.ceil((MOVEMENTS / payments.length - 1) / 2);
  for (const payment of [...payments].sort((a, b) => (a.date! < b.date! ? -1 : 1))) {
    for (let n = 0; n < sales; n++) {
      const sale = { treasuryId: roundId(n), amount: 500 * (1 + (count % 199)) };
      yield move({ ...sale, type: 'in', description: 'Vente comptoir' }, payment.date!);
      yield move({ ...sale, type: 'out', description: 'Versement en banque' }, payment.date!);
    }
    yield move(movementOf(payment, `Paiement client ${payment.clientName}`), payment.date!);
  }
}

const productIds = Array.from({ length: MORE_PRODUCTS }, (_, n) => `P${1_000 + n}`);
const BRANDS = ['Ranomamy', 'Manjavolo', 'Voasary', 'Tsiorano', 'Ambohitsara', 'Mahavelona', 'Tsilaitra'];

/** Articles in bottles and crates, of every family and price. */
export const manyProducts = (): AnyRow[] =>
  productIds.map((id, n) => {
    const family = FAMILIES[n % (FAMILIES.length - 1)]!;
    const purchasePrice = 400 + 10 * (n % 300);
    return {
      id,
      name: `${family.labelFr} ${BRANDS[n % BRANDS.length]} ${n}`,
      category: family.value,
      searchCode: `A${n}`,
      bottleId: `B${1 + (n % 3)}`,
      saleCrateId: `K${1 + (n % 3)}`,
      baseUnit: 'bouteille',
      currency: 'MGA',
      vatRate: 20,
      purchasePrice,
      salePrice: 2 * purchasePrice,
      actualStock: ROWS_OF_EACH * (n % 40),
      isArchived: n % 50 === 0,
    };
  });

export const manyPrices = (): AnyRow[] =>
  productIds.flatMap((productId, n) =>
    PRICING_CATEGORIES.filter(({ deletedAt }) => !deletedAt).map(({ id: categoryId }, rank) => {
      return { id: `${categoryId}-${productId}`, productId, categoryId, salePrice: 0, discount: (n + 3 * rank) % 12 };
    }),
  );

/** Every article lies in all warehouses, in two or three rows of each. */
export const manyStockRows = (): WarehouseStock[] =>
  productIds.flatMap((itemId, n) =>
    Array.from({ length: ROWS_OF_EACH }, (_, row) => {
      const warehouseId = String(3 + (row % 7));
      const rank = Math.floor(row / 7);
      const id = `${warehouseId}-${itemId}${rank > 0 ? `-${rank + 1}` : ''}`;
      return { id, warehouseId, itemType: 'product', itemId, quantity: n % 40 };
    }),
  );
