/** Why a purchase order cannot be saved as it stands: the reasons in the order in which its user is told. */
import { enumerate } from '../../kit/enumerate';
import { ligneAchatValide, produitsFermesNouveaux } from '../../products/colisAchatParDefaut';
import { msgLignesFermees } from '../../products/purchaseTexts';
import {
  closedReceivedLinesText,
  keptKeys,
  type LineStandings,
  type PurchaseChoice,
  replacedWarehouse,
} from './closedLines';
import { type Lines, lineCrateOf, lineProductOf, productIdOf } from './orderLines';
import type { DepositReferences } from './purchaseDeposits';
import { type TransportFee, transportRefusal } from './transportFee';

/** Why lists could not be read; absent when they were. `catalog`: the supplier's links and packages. */
export type UnreadableLists = Partial<Record<'catalog' | 'products' | 'bottles' | 'crates', string>>;

export interface CheckedOrder {
  warehouseId: string | null;
  /** The stored order has none either. */
  warehouseOptional: boolean;
  expectedDate: string;
  lines: Lines;
  catalogLoading: boolean;
  unreadable: UnreadableLists;
  references: DepositReferences;
  depositProblems: readonly string[];
  transport: TransportFee;
}

/**
 * Gives the first reason that applies, or null when the order may go on to `refuseLines`, which
 * looks at line values and closed articles. What the user left out comes first. The catalogue
 * follows, since prices and deposits rest on it, then the deposits, then transport.
 */
export function validatePurchaseOrder(order: CheckedOrder): string | null {
  const { warehouseId, warehouseOptional, expectedDate, lines, catalogLoading, depositProblems, transport } = order;
  if (!warehouseId && !warehouseOptional) return 'Sélectionnez un entrepôt destinataire';
  if (!expectedDate) return 'La date prévue de réception est requise';
  if (lines.length === 0) return 'Ajoutez au moins une ligne produit';
  // Comes before the unreadable lists: a new read keeps the old reasons until it ends, so they may
  // no longer hold.
  if (catalogLoading) {
    return 'Chargement du catalogue en cours : patientez quelques secondes puis réessayez (rien n’a été enregistré).';
  }
  const reasons = unreadableReasons(order.unreadable, lines, order.references);
  if (reasons) {
    return `Les prix d’achat et les emballages automatiques n’ont pas pu être calculés (${reasons}) : rien n’a été enregistré. Vérifiez la connexion, touchez « Recharger » puis réessayez.`;
  }
  if (depositProblems.length > 0) return problemsRefusal(depositProblems);
  return transportRefusal(transport);
}

export const problemsRefusal = (problems: readonly string[]): string =>
  `${problems.join(' ')} Rien n’a été enregistré.`;

/** What the lines need and nobody could read, with the reasons; empty when there is nothing. */
export function unreadableReasons(
  { catalog, products, bottles, crates }: UnreadableLists,
  lines: Lines,
  references: DepositReferences,
): string {
  const productOf = (line: Lines[number]) => lineProductOf(line, references.products);
  // The two needs are functions so that the lines are searched only when the list in question has
  // failed. An unread crate list does not block an order in which no line has a crate.
  const needsBottles = () => lines.some((line) => productOf(line)?.bottleId);
  const needsCrates = () => lines.some((line) => lineCrateOf(line, references.catalog, productOf(line)));
  // The catalogue and the products count as soon as they fail, whatever the lines hold, while
  // bottles and crates count only if a line uses them. Lists that were read leave a falsy entry,
  // and with none but those the caller takes the result as "nothing to tell".
  return enumerate([
    catalog && { alone: `catalogue du fournisseur illisible : ${catalog}` },
    products && {
      alone: `liste des produits illisible : ${products}`,
      next: (list) => `${list} ; liste des produits illisible : ${products}`,
    },
    bottles &&
      needsBottles() && {
        alone: `liste des bouteilles illisible : ${bottles}`,
        next: (list) => `${list} ; liste des bouteilles illisible : ${bottles}`,
      },
    crates &&
      needsCrates() && {
        alone: `liste des casiers illisible : ${crates}`,
        next: (list) => `${list} ; liste des casiers illisible : ${crates}`,
      },
  ]);
}

/** What follows once the order is complete: wrong values, and articles that may not be bought for its warehouse. */
export function refuseLines(
  lines: Lines,
  choice: PurchaseChoice,
  standings: LineStandings,
): { text: string; isClosed: boolean } | null {
  // One bad line refuses the whole order: a discount of 101 is enough.
  const isValid = lines.every(({ discount, unitPrice, unitsPerPackage }) =>
    ligneAchatValide({ discount, purchasePrice: unitPrice, unitsPerPackage }),
  );
  if (!isValid) {
    const text =
      "Une remise hors de −100 à 100, un prix négatif ou moins d'une unité par colis : rien n'a été enregistré.";
    return { text, isClosed: false };
  }
  const closed = produitsFermesNouveaux(lines, keptKeys(choice), choice.plan);
  if (closed.length === 0) return null;
  // Counted over all standings, and told before the names: naming articles asks for their removal,
  // which `removeLine` refuses once a part has come in. One such line beside an ordinary closed
  // one therefore gives the text about received lines.
  const stuck = [...standings.values()].filter(({ isStuck }) => isStuck).length;
  if (stuck > 0) {
    return { text: closedReceivedLinesText(stuck, choice.warehouse, replacedWarehouse(choice)), isClosed: true };
  }
  // `closed` holds product ids. The name is taken from the first line with that id, and the id
  // itself stands in for a missing or empty name, as in « P1 ».
  const names = closed.map((id) => lines.find((line) => productIdOf(line) === id)?.product?.name || id);
  return { text: msgLignesFermees(names, choice.warehouse), isClosed: true };
}
