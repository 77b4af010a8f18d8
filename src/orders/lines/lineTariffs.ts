/** The tariff of a single line. Who has the right to it can price one line at another tariff than the customer’s. */
import { sameAmount, toNumber } from '../../kit/cents';
import { UNREADABLE_ANSWER } from '../../kit/reads/erreurLecture';
import { parseList } from '../../kit/reads/recordValues';
import type { Product, ProductPackaging } from '../../products/productRecord';
import type { DocumentLine } from '../orderRecord';
import { hasOwnPrice, type PrixParCategorie, type PrixResolu, prixEffectif } from '../prices';

/** How far the tariffs that lines may have are read. */
export type EtatTarifs = { etat: 'repos' | 'lecture' } | TariffsRead | { etat: 'erreur'; erreur: string };

export interface TariffsRead {
  etat: 'ok';
  /** All tariffs in their order, deleted ones included. */
  categories: readonly LineCategory[];
  /** Those that the order's warehouse allows; none means all of them. */
  permises: ReadonlySet<string> | null;
  /** "inconnu": the server computer does not know the active warehouse. "absent": there is none. */
  entrepot: 'connu' | 'inconnu' | 'absent';
}

interface LineCategory {
  id: string;
  name: string;
  sortOrder: number;
  deleted: boolean;
}

/** What the user chose for a line: a tariff, or back to the customer's. */
export interface ChosenTariff {
  categoryId: string | null;
  name: string | null;
}

/** One row of the tariffs that a line can have. */
export interface ChoixTarif {
  /** "client", or "cat:" and the id of the tariff. */
  cle: string;
  categoryId: string | null;
  name: string | null;
  estClient: boolean;
  unitPrice: number;
  discount: number;
  source: PrixResolu['source'];
  /** The tariff has no price for this article or package. */
  sansTarif: boolean;
  /** The line has this tariff, but may no longer have it. */
  nonPropose?: boolean;
  /** What the customer's tariff would give today, where the line keeps an older price. */
  aujourdhui?: { unitPrice: number; discount: number };
}

// ---------- The tariffs as they are read ----------

/** From the list of tariffs and the record of the active warehouse; no record when the server computer has none. */
export function readTariffs(
  categories: unknown,
  warehouseId: string | null,
  warehouse: { allowedPricingCategoryIds?: unknown } | null,
): TariffsRead {
  if (!Array.isArray(categories)) throw new Error(UNREADABLE_ANSWER);
  const allowed = parseList(warehouse?.allowedPricingCategoryIds).map(trim).filter(Boolean);
  const entrepot = warehouse ? 'connu' : warehouseId ? 'inconnu' : 'absent';
  return {
    etat: 'ok',
    categories: categories.flatMap(readCategory).sort(inOrder),
    permises: warehouse && allowed.length === 0 ? null : new Set(allowed),
    entrepot,
  };
}

function readCategory(row: Record<string, unknown> | null): LineCategory[] {
  const id = trim(row?.id);
  if (!row || !id) return [];
  return [{ id, name: trim(row.name), sortOrder: toNumber(row.sortOrder), deleted: trim(row.deletedAt) !== '' }];
}

const inOrder = (a: LineCategory, b: LineCategory): number =>
  a.sortOrder - b.sortOrder || byCharacters(a.name, b.name) || byCharacters(a.id, b.id);

const byCharacters = (a: string, b: string): number => (a < b ? -1 : Number(a > b));

// ---------- The tariff of a line ----------

/** The line's own tariff, or null when it follows the customer's. */
export const tarifDeLigne = (line: DocumentLine): string | null => trim(line.linePricingCategoryId) || null;

/** The tariff that a line is priced at, and the one that it will carry as its own. */
export function categorieDeLigne(
  line: DocumentLine,
  clientCategoryId: string | null | undefined,
  choice?: ChosenTariff,
): { categoryId: string | null; marque: string | null } {
  const marque = choice ? trim(choice.categoryId) || null : tarifDeLigne(line);
  return { marque, categoryId: marque ?? (trim(clientCategoryId) || null) };
}

/** Whether the line's package cannot take a tariff: it is gone, has changed, or would be priced like one unit. */
export function colisIndisponiblePourTarif(
  line: Pick<DocumentLine, 'packagingId' | 'unitsPerPackage'>,
  packaging: ProductPackaging | null | undefined,
): boolean {
  const units = toNumber(line.unitsPerPackage) || 1;
  if (!line.packagingId) return units !== 1;
  if (!packaging || packaging.id !== line.packagingId) return true;
  const current = toNumber(packaging.unitsPerPackage) || 1;
  return current !== units || (current > 1 && !hasOwnPrice(packaging));
}

// ---------- The choices ----------

/** What a line and a package cost at each tariff that the line may have: the customer's first. */
export function choixTarifsLigne(
  line: DocumentLine,
  packaging: ProductPackaging | null,
  { tarifs, product, categoryId, prices }: TariffContext,
): ChoixTarif[] {
  const clientCategory = trim(categoryId) || null;
  const own = tarifDeLigne(line);
  const nameOf = (id: string | null) => tarifs.categories.find((category) => category.id === id)?.name || null;
  const choice = (cle: string, id: string | null): ChoixTarif => {
    const { unitPrice, discount, resolved } = prixEffectif(product, packaging, id, prices);
    const { source } = resolved;
    const sansTarif = id !== null && source !== 'category';
    return {
      cle,
      categoryId: id,
      name: nameOf(id),
      estClient: cle === 'client',
      unitPrice,
      discount,
      source,
      sansTarif,
    };
  };
  const offered = tarifs.categories.filter(
    ({ id, deleted }) =>
      !deleted && (!tarifs.permises || tarifs.permises.has(id)) && (id !== clientCategory || id === own),
  );
  const choices = [choice('client', clientCategory), ...offered.map(({ id }) => choice(keyOf(id), id))];
  if (own && !offered.some(({ id }) => id === own)) {
    const { unitPrice, discount = 0, linePricingCategoryName } = line;
    choices.splice(1, 0, {
      cle: keyOf(own),
      categoryId: own,
      name: linePricingCategoryName || nameOf(own),
      estClient: false,
      unitPrice,
      discount,
      source: 'category',
      sansTarif: false,
      nonPropose: true,
    });
  }
  return choices;
}

export interface TariffContext {
  tarifs: TariffsRead;
  /** The line's product as it was read last. */
  product: Product;
  /** The customer's tariff. */
  categoryId: string | null | undefined;
  prices: PrixParCategorie;
}

/**
 * The choices for a line that keeps its package. One that follows the customer's tariff keeps its price too: that is what
 * the customer's choice then shows, beside the price of today.
 */
export function withOwnPrice(choices: readonly ChoixTarif[], line: DocumentLine): readonly ChoixTarif[] {
  if (tarifDeLigne(line)) return choices;
  return choices.map((choice) => {
    if (!choice.estClient || memeTarif(choice, line)) return choice;
    const { unitPrice, discount } = choice;
    const own = { unitPrice: line.unitPrice, discount: line.discount ?? 0 };
    return { ...choice, ...own, sansTarif: false, aujourdhui: { unitPrice, discount } };
  });
}

/** The choice with this key, if it changes anything on the line. */
export function tariffChange(choices: readonly ChoixTarif[], key: string, line: DocumentLine): ChoixTarif | undefined {
  const choice = choices.find(({ cle }) => cle === key);
  if (!choice || choice.nonPropose) return undefined;
  const own = tarifDeLigne(line);
  const isOther = chosenTariff(choice).categoryId !== own;
  return isOther || (own && !memeTarif(choice, line)) ? choice : undefined;
}

/** The choice as the line takes it: one for the customer's tariff leaves the line without one of its own. */
export const chosenTariff = ({ estClient, categoryId, name }: ChoixTarif): ChosenTariff =>
  estClient ? { categoryId: null, name: null } : { categoryId, name };

/** Whether the choice would leave the line's price as it is. */
const memeTarif = (choice: Pick<ChoixTarif, 'unitPrice' | 'discount'>, line: DocumentLine): boolean =>
  sameAmount(choice.unitPrice, toNumber(line.unitPrice)) && Math.abs(choice.discount - toNumber(line.discount)) < 1e-9;

/** The key of a tariff's choice. The customer's is "client". */
export const keyOf = (categoryId: string): string => `cat:${categoryId}`;

const trim = (value: unknown): string =>
  value === null || value === undefined || typeof value === 'object' ? '' : String(value).trim();
