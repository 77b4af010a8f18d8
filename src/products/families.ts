/** Product families: a product keeps the key of its family, and pages show the label. */
import { listOf } from '../kit/reads/reads';
import { remembered } from '../kit/remembered';

export interface ProductFamily {
  /** The key; a row without one says nothing. */
  value?: string | null;
  labelFr?: string | null;
  /** A deleted family is no longer offered, but still names the products that keep its key. */
  deletedAt?: string | null;
}

/** What pages ask of the families, whether the server computer's list was read or not. */
export interface FamilyNames {
  /** Labels by key. */
  map: ReadonlyMap<string, string>;
  /** The label, or the key itself where no family has it. */
  labelOf: (key: string | null | undefined) => string;
  /** Whether a search text finds the family, by its key or its label. */
  matches: (key: string | null | undefined, query: string) => boolean;
}

/** Without rows, the families that the phone brings along. */
export const familyNames = (rows: readonly ProductFamily[] | null): FamilyNames => namesOf(rows ?? BUILT_IN);

const namesOf = remembered((rows: readonly ProductFamily[]): FamilyNames => {
  const map = labelsByKey(rows);
  const labelOf: FamilyNames['labelOf'] = (key) => {
    const trimmed = trim(key);
    return map.get(trimmed) ?? trimmed;
  };
  return { map, labelOf, matches: familySearch(labelOf) };
});

function labelsByKey(rows: readonly ProductFamily[]): Map<string, string> {
  const named = rows.filter((row) => trim(row?.value));
  // A later entry replaces an earlier one: the label of a live family wins, then that of the one deleted last.
  const deleted = named.filter((row) => row.deletedAt).sort((a, b) => compare(a.deletedAt, b.deletedAt));
  const live = named.filter((row) => !row.deletedAt);
  return new Map([...deleted, ...live].map((row) => [trim(row.value), libelleFamille(row)]));
}

/** A catalogue has thousands of products and some sixty families: each family is tested once for a search text. */
function familySearch(labelOf: FamilyNames['labelOf']): FamilyNames['matches'] {
  let searched: string | undefined;
  let contains = (_text: string): boolean => true;
  const found = new Map<string, boolean>();
  return (key, query) => {
    if (query !== searched) {
      searched = query;
      contains = containing(query);
      found.clear();
    }
    const family = String(key ?? '');
    let isFound = found.get(family);
    if (isFound === undefined) {
      isFound = contains(family) || contains(labelOf(family));
      found.set(family, isFound);
    }
    return isFound;
  };
}

function containing(query: string): (text: string) => boolean {
  const wanted = normaliserFamille(query);
  if (wanted) return (text) => normaliserFamille(text).includes(wanted);
  const plain = query.toLowerCase();
  return (text) => text.toLowerCase().includes(plain);
}

const normaliserFamille = (text: string): string =>
  text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[’‘`´]/g, "'")
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase()
    .replace(/œ/g, 'oe')
    .replace(/æ/g, 'ae');

export const libelleFamille = (row: ProductFamily): string => trim(row.labelFr) || trim(row.value);

/** In the order in which families are offered: the two general ones, then by label. */
export function trierFamilles(rows: readonly ProductFamily[]): ProductFamily[] {
  const { compare: compareLabels } = new Intl.Collator('fr', { sensitivity: 'base' });
  return [...rows].sort(
    (a, b) => rank(a) - rank(b) || compareLabels(libelleFamille(a), libelleFamille(b)) || compare(a.value, b.value),
  );
}

/** The answer of the server computer, which always has at least one family in use. */
export function checkFamilies(answer: unknown): ProductFamily[] {
  const rows = listOf<ProductFamily>(answer, 'réponse inattendue du serveur (liste attendue)');
  if (!rows.some((row) => trim(row.value) && !row.deletedAt)) throw new Error('le serveur a renvoyé une liste vide');
  return rows;
}

const RANKS: Record<string, number> = { Others: 0, Food: 1 };
const rank = ({ value }: ProductFamily): number => RANKS[trim(value)] ?? 2;

const trim = (text: unknown): string => String(text ?? '').trim();
const compare = (a: unknown, b: unknown): number => {
  const [first, second] = [String(a ?? ''), String(b ?? '')];
  return first < second ? -1 : Number(first > second);
};

const LABELS: Record<string, string> = {
  Others: 'Autres',
  Food: 'Alimentaire',
  Accessories: 'Accessoires',
  Aperitif: 'Apéritif',
  Beer: 'Bière',
  Brandy: 'Brandy',
  Champagne: 'Champagne',
  Cider: 'Cidre',
  'Cleaning Products': 'Produits d’entretien',
  Cocktail: 'Cocktail',
  Coffee: 'Café',
  Cola: 'Cola',
  Concentrate: 'Concentré',
  Condiments: 'Condiments',
  Confectionery: 'Confiserie',
  'Craft Beer': 'Bière artisanale',
  Dairy: 'Produits laitiers',
  Digestif: 'Digestif',
  'Energy Drink': 'Boisson énergisante',
  'Fermented Drink': 'Boisson fermentée',
  'Flavored Water': 'Eau aromatisée',
  Frozen: 'Surgelés',
  'Fruit Juice': 'Jus de fruits',
  Gin: 'Gin',
  'Hot Chocolate': 'Chocolat chaud',
  'Iced Coffee': 'Café glacé',
  'Iced Tea': 'Thé glacé',
  'Isotonic Drink': 'Boisson isotonique',
  Kombucha: 'Kombucha',
  Lemonade: 'Limonade',
  Liqueur: 'Liqueur',
  Mead: 'Hydromel',
  Milk: 'Lait',
  'Mineral Water': 'Eau minérale',
  Nectar: 'Nectar',
  'Non-alcoholic Beer': 'Bière sans alcool',
  'Non-alcoholic Drink': 'Sans alcool',
  Packaging: 'Emballage',
  'Plant-based Drink': 'Boisson végétale',
  'Pre-mixed Cocktail': 'Cocktail prêt à boire',
  Prosecco: 'Prosecco',
  'Rosé Wine': 'Vin rosé',
  Rum: 'Rhum',
  Sake: 'Saké',
  Smoothie: 'Smoothie',
  Snacks: 'Snacks',
  Soda: 'Soda',
  'Sparkling Water': 'Eau gazeuse',
  'Sparkling Wine': 'Vin pétillant',
  Spirits: 'Spiritueux',
  'Sports Drink': 'Boisson sportive',
  Syrup: 'Sirop',
  Tea: 'Thé',
  Tequila: 'Tequila',
  'Tonic Water': 'Tonic',
  'Traditional Drink': 'Boisson traditionnelle',
  Vermouth: 'Vermouth',
  Vodka: 'Vodka',
  Whisky: 'Whisky',
  Wine: 'Vin',
};

/** The families that the phone brings along, for as long as the server computer's list was never read. */
export const famillesIntegrees = (): ProductFamily[] =>
  Object.entries(LABELS).map(([value, labelFr]) => ({ value, labelFr }));

const BUILT_IN = famillesIntegrees();
