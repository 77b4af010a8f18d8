import { toNumber } from '../kit/cents';
import { roundTo } from '../kit/formats';
import type { Bottle, Crate } from '../products/productRecord';
import { type DocumentLine, effectiveUnits } from './orderRecord';

type ById<T> = ReadonlyMap<string, T>;

/**
 * The deposits on the bottles and crates in which the goods are sold: bottles first, then crates, each once. Without
 * `newId` the lines have no ids: they get them when their document is built.
 */
export function lignesConsigne(
  lines: readonly DocumentLine[],
  bottles: ById<Bottle>,
  crates: ById<Crate>,
  newId?: () => string,
  currency = 'MGA',
): DocumentLine[] {
  const inBottles = new Map<Bottle, number>();
  const inCrates = new Map<Crate, number>();
  for (const line of lines) {
    if (!line.product) continue;
    const { bottleId, saleCrateId } = line.product;
    count(inBottles, bottles.get(bottleId ?? ''), effectiveUnits(line));
    count(inCrates, crates.get(saleCrateId ?? ''), effectiveUnits(line));
  }
  const depositLine = (item: Bottle | Crate, quantity: number, reference: Partial<DocumentLine>): DocumentLine => {
    const unitPrice = toNumber(item.unitPrice);
    return {
      ...(newId && { id: newId() }),
      type: 'packaging',
      ...reference,
      quantity,
      unitPrice,
      totalPrice: roundTo(quantity * unitPrice),
      discount: 0,
      vatRate: 0,
      currency,
      warehouseId: null,
    };
  };
  return [
    ...[...inBottles].map(([bottle, units]) => depositLine(bottle, units, { bottleId: bottle.id, bottle })),
    ...[...inCrates]
      .map(([crate, units]) => ({ crate, quantity: cratesFor(units, toNumber(crate.capacity)) }))
      .filter(({ quantity }) => quantity > 0)
      .map(({ crate, quantity }) => depositLine(crate, quantity, { crateId: crate.id, crate })),
  ];
}

/** Only consigned bottles and crates carry a deposit. */
function count<Item extends Bottle>(counts: Map<Item, number>, item: Item | undefined, units: number): void {
  if (item?.packagingType === 'consigned') counts.set(item, (counts.get(item) ?? 0) + units);
}

/** A crate is lent once half of it is filled. */
function cratesFor(bottles: number, capacity: number): number {
  const threshold = Math.max(1, Math.floor(capacity / 2));
  return capacity > 0 && bottles >= threshold ? Math.floor((bottles - threshold) / capacity) + 1 : 0;
}
