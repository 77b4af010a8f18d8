import { toNumber } from '../../kit/cents';
import { isTrue } from '../../kit/reads/recordValues';
import type { Warehouse } from '../../kit/warehouses';
import { type DocumentLine, effectiveUnits } from '../../orders/orderRecord';
import type { WarehouseStockRow } from '../../products/productRecord';
import { type ConversionLine, type LineWarehouses, packageSize, productIdOf } from './conversionLines';

/** The stock of the products of an order, in all warehouses. */
export type StockRead =
  { etat: 'enCours' } | { etat: 'lu'; lignes: readonly WarehouseStockRow[] } | { etat: 'illisible'; cause: string };

/** What a line's source warehouse holds of its product, in units. */
export interface LineStock {
  /** Null when it is not known. */
  dispo: number | null;
  unites: number;
  /** What all lines take of this product there. */
  besoinCumul: number;
  /** What is missing for all of them. */
  manque: number;
  /** The most that this line can have, in its own counting. */
  max: number;
}

interface Shortage {
  productId: string;
  nom: string;
  entrepotId: string;
  besoin: number;
  dispo: number;
  manque: number;
}

export interface StockCheck {
  etat: StockRead['etat'];
  cause?: string;
  parLigne: ReadonlyMap<string, LineStock>;
  /** Each product that is short in a warehouse. */
  manques: readonly Shortage[];
  ok: boolean;
}

/** Lines of one product from one warehouse share what lies there. */
export function controleStockLignes(
  lines: readonly ConversionLine[],
  warehouses: LineWarehouses,
  stock: StockRead,
): StockCheck {
  const groups = new Map<string, ConversionLine[]>();
  for (const line of lines) {
    const key = JSON.stringify([warehouses[line.id] ?? '', productIdOf(line)]);
    groups.set(key, [...(groups.get(key) ?? []), line]);
  }

  const parLigne = new Map<string, LineStock>();
  const manques: Shortage[] = [];
  for (const [key, group] of groups) {
    const [entrepotId, productId] = JSON.parse(key) as [string, string];
    const besoin = sumUnits(group);
    const dispo = entrepotId && stock.etat === 'lu' ? stockIn(stock.lignes, entrepotId, productId) : null;
    const manque = dispo === null ? 0 : Math.max(0, besoin - dispo);
    if (dispo !== null && manque > 0) {
      manques.push({ productId, nom: group[0]!.product?.name ?? '', entrepotId, besoin, dispo, manque });
    }
    for (const line of group) {
      const unites = effectiveUnits(line);
      const left = dispo === null ? 0 : Math.max(0, dispo - (besoin - unites));
      const max = Math.floor(left / Math.max(1, packageSize(line)));
      parLigne.set(line.id, { dispo, unites, besoinCumul: besoin, manque, max });
    }
  }
  return {
    etat: stock.etat,
    ...(stock.etat === 'illisible' && { cause: stock.cause }),
    parLigne,
    manques,
    ok: stock.etat === 'lu' && lines.length > 0 && manques.length === 0 && lines.every(({ quantity }) => quantity > 0),
  };
}

const sumUnits = (lines: readonly DocumentLine[]): number => lines.reduce((sum, line) => sum + effectiveUnits(line), 0);

/** A row without a kind is one of a product. */
const stockIn = (rows: readonly WarehouseStockRow[], warehouseId: string, productId: string): number =>
  rows
    .filter((row) => String(row.warehouseId) === warehouseId && String(row.itemId) === productId)
    .filter(({ itemType }) => !itemType || itemType === 'product')
    .reduce((sum, { quantity }) => sum + toNumber(quantity), 0);

/** The stock of a line as its card shows it. */
export interface StockShown {
  etat: 'lu' | 'lecture' | 'illisible';
  dispo: number;
  /** Whole packages, where a package holds more than one unit. */
  colis: number | null;
  enManque: boolean;
  manque: number;
  max: number;
}

export function infoStockLigne(
  info: LineStock | undefined,
  line: DocumentLine,
  etatStock: StockRead['etat'],
): StockShown {
  if (!info || info.dispo === null) {
    const etat = etatStock === 'illisible' ? 'illisible' : 'lecture';
    return { etat, dispo: 0, colis: null, enManque: false, manque: 0, max: 0 };
  }
  const { dispo, manque, max } = info;
  const size = packageSize(line);
  return { etat: 'lu', dispo, colis: size > 1 ? Math.floor(dispo / size) : null, enManque: manque > 0, manque, max };
}

// ---------- The warehouse chooser ----------

export interface WarehouseChoice {
  id: string;
  nom: string;
  principal: boolean;
  choisi: boolean;
  /** Units of the product there; null when they could not be read. */
  quantite: number | null;
  etat: 'assez' | 'manque' | 'aucun' | 'illisible';
  manque: number;
}

/** Where a line can leave from. `noneHasEnough`: no warehouse holds enough for this line alone. */
export function warehouseChoices(
  line: ConversionLine,
  lines: readonly ConversionLine[],
  chosen: LineWarehouses,
  warehouses: readonly Warehouse[],
  stock: StockRead,
): { choix: WarehouseChoice[]; noneHasEnough: boolean } {
  const productId = productIdOf(line);
  const demanded = effectiveUnits(line);
  const others = lines.filter((other) => other.id !== line.id && productIdOf(other) === productId);
  const choix = warehouses.map((warehouse): WarehouseChoice => {
    const id = String(warehouse.id);
    const about = {
      id,
      nom: warehouse.name,
      principal: isTrue(warehouse.isPrimaryMerchandise),
      choisi: chosen[line.id] === id,
    };
    if (stock.etat !== 'lu') return { ...about, quantite: null, etat: 'illisible', manque: 0 };
    const quantite = stockIn(stock.lignes, id, productId);
    const manque = demanded + sumUnits(others.filter((other) => chosen[other.id] === id)) - quantite;
    if (manque <= 0) return { ...about, quantite, etat: 'assez', manque: 0 };
    return { ...about, quantite, etat: quantite > 0 ? 'manque' : 'aucun', manque };
  });
  const isShort = ({ quantite }: WarehouseChoice) => quantite !== null && quantite < demanded;
  return { choix, noneHasEnough: choix.length > 0 && choix.every(isShort) };
}
