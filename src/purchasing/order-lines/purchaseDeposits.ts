/** The bottles and crates that come with the goods of a purchase order. Nobody enters them. */
import { toNumber } from '../../kit/cents';
import { formatNombre, roundTo } from '../../kit/formats';
import type { DocumentLine } from '../../orders/orderRecord';
import type { Bottle, Crate, Product, Returnable } from '../../products/productRecord';
import { type ById, type Lines, lineCrateOf, lineProductOf, productIdOf } from './orderLines';
import type { SupplierCatalog } from './supplierCatalogue';

export interface DepositReferences {
  catalog: SupplierCatalog;
  products: ById<Product>;
  bottles: ById<Bottle>;
  crates: ById<Crate>;
}

/**
 * `lines` can be filled although `problems` is not empty: one unreadable crate does not stop the
 * bottles from being worked out. Whoever saves must therefore look at `problems` and not just at
 * the lines.
 */
export interface PackagingComputation {
  lines: DocumentLine[];
  /** Why a deposit cannot be worked out: the order cannot be saved. */
  problems: string[];
  /** Deleted records, which are left out. */
  missing: MissingPackagingSheet[];
}

export interface MissingPackagingSheet {
  kind: 'bottle' | 'crate';
  id: string;
  /** The product that names it. */
  product: string;
}

/** `stored`: the deposits of the order before. What has come in of them stays noted, or it would be received again. */
export function computePackagingLines(
  goods: Lines,
  { catalog, products, bottles, crates }: DepositReferences,
  stored: Lines = [],
): PackagingComputation {
  // Units are added up per record over all goods before crates are counted, so that products share
  // them: 10 and 10 units in crates of 24 need one crate, not two. The maps also fix the order of
  // the result, first use first, on which `packagingFingerprint` depends.
  const bottleUnits = new Map<Bottle, number>();
  const crateUnits = new Map<Crate, number>();
  const problems: string[] = [];
  // Keyed by kind and id, so a bottle and a crate with the same id stay apart, and a record named
  // by several products is listed once, under the first of them.
  const missing = new Map<string, MissingPackagingSheet>();

  for (const line of goods) {
    const product = lineProductOf(line, products);
    if (!product) continue;
    const name = product.name || productIdOf(line) || '?';
    // Undefined has three causes here: the product names no record, the record is not in the list,
    // or it is disposable. Only the second is noted as missing.
    const find = <Row extends Returnable>(kind: 'bottle' | 'crate', id: string | undefined | null, rows: ById<Row>) => {
      if (!id) return undefined;
      const row = rows.get(id);
      if (!row && !missing.has(`${kind} ${id}`)) missing.set(`${kind} ${id}`, { kind, id, product: name });
      // Whatever is thrown away carries no deposit.
      return row?.packagingType === 'disposable' ? undefined : row;
    };
    const bottle = find('bottle', product.bottleId, bottles);
    const crate = find('crate', lineCrateOf(line, catalog, product), crates);
    // Deposits count single units, not packages: 2 packages of 12 make 24. An absent or zero
    // package size counts as 1. An unreadable number gives NaN, which fails the test below and
    // ends among the problems, as zero and negative quantities do.
    const units = Number(line.quantity) * Number(line.unitsPerPackage || 1);
    if (units > 0) {
      if (bottle) bottleUnits.set(bottle, (bottleUnits.get(bottle) ?? 0) + units);
      if (crate) crateUnits.set(crate, (crateUnits.get(crate) ?? 0) + units);
    } else if (bottle || crate) {
      problems.push(
        `Ligne « ${name} » : nombre d’unités invalide (${line.quantity} × ${line.unitsPerPackage ?? 1}) — ses emballages ne sont pas calculés.`,
      );
    }
  }

  const lines: DocumentLine[] = [];
  for (const [bottle, units] of bottleUnits) {
    const { id, designation } = bottle;
    // No price counts as 0, but text such as "abc" becomes NaN and would spoil the totals, so it
    // is reported and the bottle gets no line.
    const price = Number(bottle.unitPrice ?? 0);
    if (!Number.isFinite(price)) {
      problems.push(
        `Bouteille « ${designation || id} » : prix illisible (${bottle.unitPrice}) — montant de la consigne incalculable. Corrigez la fiche, touchez « Recharger » puis réessayez.`,
      );
      continue;
    }
    const fields = { id: `pkg-bottle-${id}`, packagingType: 'bottle', bottleId: id, designation, bottle } as const;
    lines.push(depositLine(fields, units, price, stored));
  }
  for (const [crate, units] of crateUnits) {
    const { id, designation } = crate;
    // An absent or zero capacity counts as 1, so 3 units take 3 crates. The check is written as
    // `!(capacity > 0)` because NaN fails every comparison: `capacity <= 0` would let an
    // unreadable capacity through to the division.
    const capacity = Number(crate.capacity || 1);
    const price = Number(crate.unitPrice ?? 0);
    if (!(capacity > 0)) {
      problems.push(
        `Casier « ${designation || id} » : capacité invalide (${crate.capacity}) — nombre de casiers incalculable. Corrigez la capacité du casier, touchez « Recharger » puis réessayez.`,
      );
    } else if (!Number.isFinite(price)) {
      problems.push(
        `Casier « ${designation || id} » : prix illisible (${crate.unitPrice}) — montant de la consigne incalculable. Corrigez la fiche, touchez « Recharger » puis réessayez.`,
      );
    } else {
      const fields = { id: `pkg-crate-${id}`, packagingType: 'crate', crateId: id, designation, crate } as const;
      // A crate that is begun counts whole: 25 units at 24 a crate make 2.
      lines.push(depositLine(fields, Math.ceil(units / capacity), price, stored));
    }
  }
  return { lines, problems, missing: [...missing.values()] };
}

function depositLine(fields: Partial<DocumentLine>, quantity: number, unitPrice: number, stored: Lines): DocumentLine {
  const { bottleId, crateId } = fields;
  // Matched by the bottle or crate, not by line id or price. Only the received quantity is carried
  // over from the stored line; quantity and price are those just computed.
  const before = stored.find((line) => (bottleId ? line.bottleId === bottleId : line.crateId === crateId));
  const receivedQuantity = toNumber(before?.receivedQuantity);
  return {
    ...fields,
    type: 'packaging',
    quantity,
    unitPrice,
    totalPrice: roundTo(quantity * unitPrice),
    vatRate: 0,
    ...(receivedQuantity > 0 && { receivedQuantity }),
  };
}

/** Two computations with the same one are the same. */
export const packagingFingerprint = (deposits: Lines): string =>
  deposits
    .map(({ packagingType, bottleId, crateId, quantity, unitPrice, totalPrice }) =>
      [`${packagingType}:${bottleId || crateId}`, quantity, unitPrice, totalPrice].join('|'),
    )
    .join('\n');

/** The deposits are no longer those on the screen. `isInDoubt`: an earlier send of the order may be recorded. */
export function depositsChangedText(now: Lines, shown: Lines, isInDoubt = false): string {
  const total = (lines: Lines) => amount(lines.reduce((sum, { totalPrice }) => sum + totalPrice, 0));
  const list = now.map(describe).join(' ; ') || 'aucun emballage';
  // After an earlier send that may have been recorded, the text must not claim that nothing was
  // saved, so that sentence is left out.
  if (isInDoubt) {
    return `Les emballages ont changé depuis l’affichage (${total(now)} au lieu de ${total(shown)} : fiche produit, bouteille ou casier modifiée entre-temps — emballages recalculés : ${list}). Vérifiez les montants affichés, puis enregistrez à nouveau.`;
  }
  return `Les emballages ont changé depuis l’affichage (${total(now)} au lieu de ${total(shown)} : fiche produit, bouteille ou casier modifiée entre-temps — emballages recalculés : ${list}) : rien n’a été enregistré. Vérifiez les montants affichés, puis enregistrez à nouveau.`;
}

function describe({ packagingType, designation, bottleId, crateId, quantity, unitPrice }: DocumentLine): string {
  return packagingType === 'crate'
    ? `${designation || crateId} (casier) ${quantity} × ${amount(unitPrice)}`
    : `${designation || bottleId} (bouteille) ${quantity} × ${amount(unitPrice)}`;
}

const amount = (value: number): string => formatNombre(value, 2);
