import { toNumber } from '../../kit/cents';
import { nameOrder } from '../../kit/lists/nameOrder';
import type { DocumentLine } from '../../orders/orderRecord';
import type { SupplierDocument } from '../../purchasing/supplierRecord';

/** One crate or bottle of a settlement. */
export interface PackagingItem {
  id: string;
  packagingType: 'crate' | 'bottle';
  designation: string;
  /** Else the designation is a text of the interface. */
  isNamed: boolean;
  /** The first that was met. */
  unitPrice: number;
  /** Each that was met, once. */
  prices: number[];
  delivered: number;
  returned: number;
  /** What came less what went back, each at its own price. */
  value: number;
}

export interface PackagingBreakdown {
  /** Crates before bottles, each by name. */
  items: PackagingItem[];
  /** Of the items. */
  delivered: number;
  returned: number;
  /** The value of what names no crate and no bottle, such as a balance brought in from elsewhere. */
  initialBalance: number;
  totalValue: number;
}

/** What a supplier's crates and bottles have come to, before what was paid for them. */
export function packagingBreakdown(
  invoices: readonly SupplierDocument[],
  creditNotes: readonly SupplierDocument[],
): PackagingBreakdown {
  const items = new Map<string, PackagingItem>();
  let initialBalance = 0;
  const add = (documents: readonly SupplierDocument[], field: 'delivered' | 'returned', sign: 1 | -1) => {
    for (const line of documents.flatMap(({ lines = [] }) => lines)) {
      if (line.type !== 'packaging') continue;
      const value = sign * toNumber(line.totalPrice);
      const named = itemOf(line);
      if (!named) {
        initialBalance += value;
        continue;
      }
      // A crate and a bottle may have the same id.
      const key = `${named.packagingType} ${named.id}`;
      const item = items.get(key) ?? named;
      items.set(key, item);
      item[field] += toNumber(line.quantity);
      item.value += value;
      if (!item.prices.includes(named.unitPrice)) item.prices.push(named.unitPrice);
    }
  };
  add(invoices, 'delivered', 1);
  add(creditNotes, 'returned', -1);

  const sorted = [...items.values()].sort(
    (a, b) =>
      Number(a.packagingType === 'bottle') - Number(b.packagingType === 'bottle') ||
      nameOrder().compare(a.designation, b.designation),
  );
  const sum = (field: 'delivered' | 'returned' | 'value') => sorted.reduce((total, item) => total + item[field], 0);
  return {
    items: sorted,
    delivered: sum('delivered'),
    returned: sum('returned'),
    initialBalance,
    totalValue: sum('value') + initialBalance,
  };
}

/** As the line tells it, with nothing counted yet. */
function itemOf({ packagingType, bottleId, bottle, crateId, crate, unitPrice }: DocumentLine) {
  const isBottle = packagingType === 'bottle';
  const id = isBottle ? bottleId : crateId;
  if (!id) return undefined;
  const name = (isBottle ? bottle : crate)?.designation;
  const item: PackagingItem = {
    id,
    packagingType: isBottle ? 'bottle' : 'crate',
    designation: name || (isBottle ? 'Bouteille inconnue' : 'Casier inconnu'),
    isNamed: Boolean(name),
    unitPrice: toNumber(unitPrice),
    prices: [],
    delivered: 0,
    returned: 0,
    value: 0,
  };
  return item;
}
