/**
 * The rules of buying: what may be bought for which warehouse, in which package, and how much of it at least. They ask
 * nobody and keep nothing; their sentences stand in purchaseTexts.
 */

import type { ServerHealth } from '../kit/reads/reads';
import { isFalse, isTrue, isYes } from '../kit/reads/recordValues';
import type { Warehouse } from '../kit/warehouses';
import { randomBelow } from '../link/keys';
import { platform } from '../link/platform';
import type { ProductWarehouse, SupplierPackaging } from './productRecord';
import { isKnownToLack } from './sale-packages/salePackageStates';

/** The version of these rules. The server computer judges a purchase order by it. */
export const REGLE_ACHAT = 2;

type Id = string | number | null | undefined;
type Rows<T> = readonly T[] | null | undefined;

const textOf = (id: Id): string => String(id ?? '');
const isLive = ({ deletedAt }: { deletedAt?: string | null }): boolean => !deletedAt;

// ---------- Which products may be bought for a warehouse ----------

type PurchaseSwitch = Pick<ProductWarehouse, 'productId' | 'warehouseId' | 'forPurchase' | 'deletedAt'>;
type ListedWarehouse = Pick<Warehouse, 'id' | 'isActive' | 'isEmptyPackagingOnly' | 'deletedAt'>;

/** What may be bought: everything with `open: null`. Null while that cannot be told. */
export type PlanAchat = { open: ReadonlySet<string> | null } | null;

function produitsOuvertsAchat(rows: readonly PurchaseSwitch[], warehouseId: Id): Set<string> {
  const wanted = textOf(warehouseId);
  const first = new Map<string, boolean>();
  for (const row of rows) {
    const productId = textOf(row.productId);
    if (!wanted || !isLive(row) || textOf(row.warehouseId) !== wanted || first.has(productId)) continue;
    first.set(productId, isYes(row.forPurchase));
  }
  return new Set([...first].filter(([, isOpen]) => isOpen).map(([id]) => id));
}

/** Those that hold goods, not only empties. */
export function entrepotsMarchandise(warehouses: Rows<ListedWarehouse>): string[] {
  const forEmpties = new Set(
    (warehouses ?? []).filter((row) => row && isYes(row.isEmptyPackagingOnly)).map(({ id }) => textOf(id)),
  );
  return entrepotsActifs(warehouses).filter((id) => !forEmpties.has(id));
}

function entrepotsActifs(warehouses: Rows<ListedWarehouse>): string[] {
  const active = (warehouses ?? []).filter((row) => row?.id && isLive(row) && !isFalse(row.isActive));
  return [...new Set(active.map(({ id }) => textOf(id)))];
}

/** An order without a warehouse may hold what is open in any of them. */
export function planAchatOuvert(
  state: EtatRepriseAchats,
  rows: Rows<PurchaseSwitch>,
  warehouseId: Id,
  warehouses: Rows<ListedWarehouse>,
): PlanAchat {
  if (!rows || (!textOf(warehouseId) && !warehouses)) return null;
  // A server computer that knows no purchase switches yet closes nothing.
  if (state === 'serveur_ancien') return { open: null };
  if (textOf(warehouseId)) return { open: produitsOuvertsAchat(rows, warehouseId) };
  const active = entrepotsActifs(warehouses);
  if (active.length === 0) return { open: null };
  return { open: new Set(active.flatMap((id) => [...produitsOuvertsAchat(rows, id)])) };
}

export const estOuvertAchat = (plan: PlanAchat, productId: Id): boolean =>
  plan !== null && (plan.open === null || plan.open.has(textOf(productId)));

// ---------- The lines of a purchase order ----------

export interface PurchaseLine {
  productId?: Id;
  product?: { id?: Id } | null;
  type?: string | null;
  /** Only deposit lines of crates and bottles have one. */
  packagingType?: string | null;
  supplierPackagingId?: Id;
}

type Lines = Rows<PurchaseLine | null | undefined>;

const productIdOf = ({ productId, product }: PurchaseLine): string => textOf(productId) || textOf(product?.id);

/** Deposits are bought wherever their goods are. */
const productLines = (lines: Lines): PurchaseLine[] =>
  (lines ?? []).filter(
    (line): line is PurchaseLine =>
      Boolean(line) && !line?.packagingType && line?.type !== 'packaging' && productIdOf(line as PurchaseLine) !== '',
  );

export const cleLigneAchat = (line: PurchaseLine): string =>
  `${productIdOf(line)}__${textOf(line.supplierPackagingId)}`;

/** The lines that an order had when it was last saved. In another warehouse, none of them counts any more. */
export function clesLignesGardees(
  savedLines: Lines,
  savedWarehouseId: Id,
  currentWarehouseId: Id,
  { tolerateNoWarehouse = false }: { tolerateNoWarehouse?: boolean } = {},
): Set<string> {
  const [saved, current] = [textOf(savedWarehouseId), textOf(currentWarehouseId)];
  const hasMoved = saved ? saved !== current : current !== '' && !tolerateNoWarehouse;
  return new Set(hasMoved ? [] : productLines(savedLines).map(cleLigneAchat));
}

/** A closed line that was there before stays; a new one has to go. */
export function etatLignesFermees(
  lines: Lines,
  plan: PlanAchat,
  keptKeys: ReadonlySet<string>,
): Map<string, 'gardee' | 'nouvelle'> {
  const keys = closedLines(lines, plan).map(cleLigneAchat);
  return new Map(keys.map((key) => [key, keptKeys.has(key) ? 'gardee' : 'nouvelle']));
}

/** With these products an order is not saved. */
export function produitsFermesNouveaux(lines: Lines, keptKeys: ReadonlySet<string>, plan: PlanAchat): string[] {
  const added = closedLines(lines, plan).filter((line) => !keptKeys.has(cleLigneAchat(line)));
  return [...new Set(added.map(productIdOf))];
}

const closedLines = (lines: Lines, plan: PlanAchat): PurchaseLine[] =>
  plan ? productLines(lines).filter((line) => !estOuvertAchat(plan, productIdOf(line))) : [];

/** Whether each value that is given lies within its limits. */
export function ligneAchatValide(line: {
  discount?: unknown;
  purchasePrice?: unknown;
  unitsPerPackage?: unknown;
}): boolean {
  const lies = (value: unknown, from: number, to = Number.POSITIVE_INFINITY) =>
    value === null || value === undefined || value === '' || (Number(value) >= from && Number(value) <= to);
  return lies(line.discount, -100, 100) && lies(line.purchasePrice, 0) && lies(line.unitsPerPackage, 1);
}

let lastLineTime = 0;

/** Two lines made in the same millisecond differ all the same. */
export function nouvelIdLigne(): string {
  lastLineTime = Math.max(platform.now(), lastLineTime + 1);
  return `L${lastLineTime}${randomBelow(1_000)}`;
}

// ---------- The packages of a supplier ----------

export const estColisDefaut = (packaging: Pick<SupplierPackaging, 'isDefault'> | null | undefined): boolean =>
  isTrue(packaging?.isDefault);

/** The one that is proposed first: without a star, the first of all. */
export function colisAchatDefaut<P extends Pick<SupplierPackaging, 'isDefault' | 'deletedAt'>>(
  packagings: Rows<P>,
): P | null {
  const live = (packagings ?? []).filter(isLive);
  return live.find(estColisDefaut) ?? live[0] ?? null;
}

export function colisDefautEnTete<P extends Pick<SupplierPackaging, 'isDefault'>>(packagings: Rows<P>): P[] {
  const list = [...(packagings ?? [])];
  const starred = list.findIndex(estColisDefaut);
  return starred > 0 ? [...list.splice(starred, 1), ...list] : list;
}

/** Groups of packages with the same name and units: one of each is enough. */
export function colisEnDouble<P extends Pick<SupplierPackaging, 'label' | 'unitsPerPackage' | 'deletedAt'>>(
  packagings: Rows<P>,
): P[][] {
  const groups = new Map<string, P[]>();
  for (const packaging of packagings ?? []) {
    const name = String(packaging.label ?? '')
      .normalize('NFKC')
      .trim()
      .replace(/\s+/g, ' ')
      .toLocaleLowerCase('fr');
    if (!name || !isLive(packaging)) continue;
    const key = `${name}|${Math.max(1, Math.trunc(Number(packaging.unitsPerPackage)) || 1)}`;
    groups.set(key, [...(groups.get(key) ?? []), packaging]);
  }
  return [...groups.values()].filter(({ length }) => length > 1);
}

type WithMinimum = { minPurchaseQty?: unknown } | null | undefined;

/** In packages; null for none. */
export function achatMinimum(packaging: WithMinimum): number | null {
  const minimum = Number(packaging?.minPurchaseQty || Number.NaN);
  return Number.isFinite(minimum) && minimum >= 1 ? Math.trunc(minimum) : null;
}

const LARGEST_MINIMUM = 100_000;

/** A typed minimum; nothing and 0 stand for none. */
export function lireAchatMinimum(typed: unknown): { ok: true; valeur: number | null } | { ok: false } {
  const text = String(typed ?? '').replace(/\s/g, '');
  const value = Number(text);
  if (!Number.isInteger(value) || value < 0 || value > LARGEST_MINIMUM) return { ok: false };
  return { ok: true, valeur: value || null };
}

/** How many packages are missing. Nobody who buys none is short of any. */
export function manqueAchatMinimum(
  quantity: unknown,
  packaging: WithMinimum,
): { minimum: number; manque: number } | null {
  const minimum = achatMinimum(packaging);
  if (minimum === null || !isAboveZero(quantity) || quantity >= minimum) return null;
  return { minimum, manque: minimum - quantity };
}

export const appliquerAchatMinimum = (quantity: unknown, packaging: WithMinimum): number =>
  isAboveZero(quantity) ? Math.max(quantity, achatMinimum(packaging) ?? 0) : 0;

const isAboveZero = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0;

// ---------- What the server computer can do ----------

/** Why it does not apply these rules: it is too old, or its upgrade has failed. Null: it does, or nothing is known. */
export type EtatRepriseAchats = 'serveur_ancien' | 'disque_plein' | 'copie_bloquee' | 'autre' | null;

export function etatRepriseAchats(health: ServerHealth | null | undefined): EtatRepriseAchats {
  const failure = health?.repriseAchats;
  if (typeof failure === 'object' && failure !== null) {
    const { raison } = failure as { raison?: unknown };
    return raison === 'disque_plein' || raison === 'copie_bloquee' ? raison : 'autre';
  }
  if (health?.ok !== true) return null;
  return Number(health.regleAchat) >= REGLE_ACHAT ? null : 'serveur_ancien';
}

/** Whether it is known to be too old to store stars and minimums. */
export const serveurSansColisDefaut = (health: unknown): boolean => isKnownToLack(health, 'colisAchatParDefaut');
