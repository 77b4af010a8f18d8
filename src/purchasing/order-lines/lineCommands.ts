/** What can be done to the goods of a purchase order: from one list of lines to the next, or to the reason against it. */
import type { DocumentLine } from '../../orders/orderRecord';
import { nouvelIdLigne } from '../../products/colisAchatParDefaut';
import type { Product } from '../../products/productRecord';
import { lineWithQuantity } from '../purchaseTotals';
import { frozenPackagingText, type LineStanding } from './closedLines';
import { isBelowReceived, type Lines, lineForPackaging, productIdOf, receivedQuantityOf } from './orderLines';
import type { CatalogPackaging, LinePrice } from './supplierCatalogue';

/**
 * The success arm declares `refusal` as undefined, so a caller can test it on either arm and then
 * read `lines`.
 */
export type LinesOrRefusal = { lines: Lines; refusal?: undefined } | { refusal: string };

export const MSG_RECU_PARTIEL =
  'Une partie de cette ligne est déjà entrée en stock : elle ne se retire pas, et sa quantité ne descend pas sous le reçu. Rien n’a été enregistré.';
export const MSG_FICHE_ARTICLE_ILLISIBLE =
  'Fiche de l’article introuvable ou illisible : le colis de cette ligne ne change pas ici (seule la quantité change).';

/** An article that the order has in this package already takes the new quantity, at its own price. */
export function addArticle(
  lines: Lines,
  added: { product: Product; quantity: number; packaging: CatalogPackaging | null; price: LinePrice },
): LinesOrRefusal & { isNew?: boolean } {
  const { product, quantity, packaging, price } = added;
  // Without a package the key is the product id alone, so an article bought by the unit and the
  // same one in a package are separate lines.
  const existing = lineForPackaging(lines, product.id, packaging?.id);
  if (existing) {
    // The quantity given replaces the old one: a line of 5 that is added again with 8 becomes 8,
    // not 13. Hence it is checked against what was received.
    if (isBelowReceived(existing, quantity)) return { refusal: MSG_RECU_PARTIEL };
    return { lines: replaceLine(lines, existing, lineWithQuantity(existing, quantity)) };
  }
  const line = { id: nouvelIdLigne(), type: 'product', productId: product.id, product } as const;
  return { lines: [...lines, pricedLine(line, quantity, packaging, price)], isNew: true };
}

/** "−", "+" and "Mettre au minimum". At 0 the line goes, unless it might not come back. */
export function changeQuantity(
  lines: Lines,
  line: DocumentLine,
  quantity: number,
  standing?: LineStanding,
): LinesOrRefusal {
  // With 3 received, 2 is refused and 3 passes. A negative quantity is refused too, since the
  // received one counts as at least 0.
  if (isBelowReceived(line, quantity)) return { refusal: MSG_RECU_PARTIEL };
  if (quantity > 0) return { lines: replaceLine(lines, line, lineWithQuantity(line, quantity)) };
  // A line in state 'nouvelle' is not held back here: it blocks the save, so it may go.
  if (standing?.state === 'gardee') {
    return {
      refusal:
        'Ligne gardée d’un article fermé à l’achat : « − » ne la retire pas (retirée, elle ne pourrait pas être ajoutée de nouveau tant que l’achat reste fermé). Pour la retirer, touchez la corbeille.',
    };
  }
  // Only lines that the stored order held get this reason; one added since is removed even while
  // the switches are unread.
  if (standing?.frozen === 'inconnu') {
    return {
      refusal:
        'Cases « BC (achat) » des fiches produit pas encore lues : « − » ne retire pas cette ligne du bon enregistré (retirée, elle pourrait ne plus revenir si l’achat de l’article est fermé). Pour la retirer, touchez la corbeille.',
    };
  }
  return removeLine(lines, line);
}

/**
 * The standing is not asked for, so this also removes the kept lines that `changeQuantity` refuses
 * to drop at 0.
 */
export const removeLine = (lines: Lines, line: DocumentLine): LinesOrRefusal =>
  receivedQuantityOf(line) > 0 ? { refusal: MSG_RECU_PARTIEL } : { lines: lines.filter((other) => other !== line) };

export interface LineEdit {
  quantity: number;
  /** Null is the single unit; absent: the package of the line stays. */
  packaging?: CatalogPackaging | null;
  standing?: LineStanding;
  product: Product | undefined;
  priceOf: (product: Product, packaging: CatalogPackaging | null) => LinePrice;
}

/** What the sheet of one line gives back. */
export function editLine(lines: Lines, line: DocumentLine, edit: LineEdit): LinesOrRefusal {
  const { quantity, packaging, standing, product, priceOf } = edit;
  if (isBelowReceived(line, quantity)) return { refusal: MSG_RECU_PARTIEL };
  // Comes before the check for a frozen package, so that a frozen line can still change its
  // quantity. Null on a line without a package counts as no change, and the recorded price and
  // units stay.
  if (packaging === undefined || (packaging?.id ?? '') === (line.supplierPackagingId ?? '')) {
    return { lines: replaceLine(lines, line, lineWithQuantity(line, quantity)) };
  }
  if (standing?.frozen) return { refusal: frozenPackagingText(standing.frozen) };
  if (!product) return { refusal: MSG_FICHE_ARTICLE_ILLISIBLE };

  // If another line already has the chosen package, the two become one: 4 moved onto a line of 6
  // gives 10 there, and the edited line goes with its id.
  const others = lines.filter((other) => other !== line);
  const twin = lineForPackaging(others, productIdOf(line), packaging?.id);
  if (twin) return { lines: replaceLine(others, twin, lineWithQuantity(twin, twin.quantity + quantity)) };
  return { lines: replaceLine(lines, line, pricedLine(line, quantity, packaging, priceOf(product, packaging))) };
}

/** The price that was recorded for an article in one package, on the lines that buy it so. */
export const withUnitPrice = (lines: Lines, priced: Lines, unitPrice: number): Lines =>
  lines.map((line) => (priced.includes(line) ? lineWithQuantity({ ...line, unitPrice }, line.quantity) : line));

/**
 * The old package's id and label are taken out first, or a line changed to the single unit would
 * keep them. `price` is spread after `line`, so its fields win over the recorded ones.
 */
function pricedLine(
  { supplierPackagingId, supplierPackagingLabel, ...line }: Partial<DocumentLine>,
  quantity: number,
  packaging: CatalogPackaging | null,
  price: LinePrice,
): DocumentLine {
  const priced = {
    ...line,
    ...price,
    ...(packaging && { supplierPackagingId: packaging.id, supplierPackagingLabel: labelWithUnits(packaging) }),
    unitsPerPackage: packaging?.unitsPerPackage ?? 1,
    quantity,
    totalPrice: 0,
  };
  return lineWithQuantity(priced, quantity);
}

/**
 * `frozenPackagingView` strips this "(×12)" ending from stored labels, so both must change
 * together.
 */
export const labelWithUnits = ({ label, unitsPerPackage }: CatalogPackaging): string =>
  `${label} (×${unitsPerPackage})`;

/**
 * Matches by object identity: a line that is not from this very list changes nothing, and no
 * refusal tells of it.
 */
const replaceLine = (lines: Lines, line: DocumentLine, changed: DocumentLine): Lines =>
  lines.map((other) => (other === line ? changed : other));
