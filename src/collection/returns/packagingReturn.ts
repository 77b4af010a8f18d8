/* The bottles and crates that a customer may bring back: all that carry a deposit, sold on his slip or not. */
import { toNumber } from '../../kit/cents';
import { formatAriary } from '../../kit/formats';
import { nameOrder } from '../../kit/lists/nameOrder';
import { recordsOf } from '../../kit/reads/recordValues';
import { apiRequest } from '../../link/apiRequest';
import type { PackagingAggregate } from '../../slips/slipCalculations';
import { type ReturnEntry, returnedLine } from './returnWrite';

export interface PackagingReturnItem extends Pick<PackagingAggregate, 'delivered' | 'returned' | 'remaining'> {
  key: string;
  id: string;
  type: 'bottle' | 'crate';
  designation: string;
  /** The deposit of one. */
  unitPrice: number;
  /** Sold on this slip. */
  fromInvoice: boolean;
}

interface CatalogueItem {
  id: string;
  designation?: string | null;
  name?: string | null;
  unitPrice?: number;
  packagingType?: string | null;
}

export interface PackagingCatalogue {
  bottles: readonly CatalogueItem[];
  crates: readonly CatalogueItem[];
}

/** Never fails: what cannot be read is empty. */
export async function readCatalogue(): Promise<PackagingCatalogue> {
  const read = (path: string) => apiRequest(path).then(recordsOf<CatalogueItem>, () => []);
  const [bottles, crates] = await Promise.all([read('/bottles'), read('/crates')]);
  return { bottles, crates };
}

/** First those that are still with the customer, then the others of his slip, then the rest of the catalogue. */
export function packagingItems(
  { bottles, crates }: PackagingCatalogue,
  aggregates: readonly PackagingAggregate[],
): PackagingReturnItem[] {
  const onSlip = new Map(aggregates.map((aggregate) => [`${aggregate.itemType}:${aggregate.itemId}`, aggregate]));
  const itemsOf = (records: readonly CatalogueItem[], type: 'bottle' | 'crate', noName: string) =>
    records
      .filter(({ packagingType }) => packagingType === 'consigned')
      .map(({ id, designation, name, unitPrice }): PackagingReturnItem => {
        const key = `${type}:${id}`;
        const aggregate = onSlip.get(key);
        const { delivered = 0, returned = 0, remaining = 0 } = aggregate ?? {};
        return {
          key,
          id,
          type,
          delivered,
          returned,
          remaining,
          designation: designation || name || noName,
          // At the price of the slip, whatever the catalogue says today.
          unitPrice: aggregate?.unitPrice || toNumber(unitPrice),
          fromInvoice: aggregate !== undefined,
        };
      });
  const rank = ({ fromInvoice, remaining }: PackagingReturnItem) => (fromInvoice ? (remaining > 0 ? 0 : 1) : 2);
  return [...itemsOf(bottles, 'bottle', 'Bouteille'), ...itemsOf(crates, 'crate', 'Casier')].sort(
    (a, b) => rank(a) - rank(b) || nameOrder().compare(a.designation, b.designation),
  );
}

/** By the key of the item. */
export type PackagingQuantities = Readonly<Record<string, number>>;

export function packagingTotal(items: readonly PackagingReturnItem[], quantities: PackagingQuantities) {
  const units = Object.values(quantities).reduce((sum, quantity) => sum + quantity, 0);
  const amount = items.reduce((sum, { key, unitPrice }) => sum + (quantities[key] ?? 0) * unitPrice, 0);
  return { units, amount };
}

export function packagingReturn(
  items: readonly PackagingReturnItem[],
  quantities: PackagingQuantities,
  warehouseId: string,
): ReturnEntry {
  const back = items.filter(({ key }) => quantities[key]);
  const { units, amount } = packagingTotal(items, quantities);
  const credit = formatAriary(amount);
  return {
    libelle:
      units > 1
        ? `Retour d’emballages : ${units} unités, ${credit}`
        : `Retour d’emballages : ${units} unité, ${credit}`,
    signature: JSON.stringify([warehouseId, back.map(({ key }) => `${key}:${quantities[key]}`).sort()]),
    lines: back.map(({ key, id, type, designation, unitPrice }) =>
      returnedLine(quantities[key]!, unitPrice, {
        type: 'packaging',
        ...(type === 'bottle' ? { bottleId: id } : { crateId: id }),
        designation,
        warehouseId,
      }),
    ),
    warehouseId,
  };
}
