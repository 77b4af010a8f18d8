/** What the user of the form is told beside his entry. */
import type { FormNotice } from '../../kit/BandeauAvis';
import { enumerate } from '../../kit/enumerate';
import { isFalse } from '../../kit/reads/recordValues';
import { msgArticlesNonProposes, msgRepriseAchats } from '../../products/purchaseTexts';
import { closedReceivedLinesText, type LineStandings, replacedWarehouse } from '../order-lines/closedLines';
import { findWarehouse, isForEmpties, warehouseReplacedNotice } from '../order-lines/destinationWarehouse';
import type { UnreadableLists } from '../order-lines/purchaseChecks';
import type { MissingPackagingSheet } from '../order-lines/purchaseDeposits';
import type { PurchaseReferences } from '../order-lines/purchaseReferences';
import { type EditedOrder, editedOrderNotice } from './editedOrder';
import type { Entered } from './purchaseEntry';
import type { PurchaseFigures, PurchasePlan } from './purchaseFigures';

export interface NoticeInput {
  references: PurchaseReferences;
  figures: Pick<PurchaseFigures, 'problems' | 'missing'>;
  plan: PurchasePlan;
  standings: LineStandings;
  /** Of an edit. */
  stored: EditedOrder | undefined;
  setAside: Entered['setAside'];
  /** The foot of the form has just refused the closed lines. */
  tellsClosedLines: boolean;
  reload: () => void;
  rereadOrder: () => void;
}

export function formNotices(input: NoticeInput): FormNotice[] {
  const { references, figures, plan, stored, setAside, reload } = input;
  const { loading, unreadable, warehouses, warehousesError } = references;
  const { warehouseId, warehouse } = plan.choice;
  const lists = loading ? null : unreadableListsText(unreadable);
  const missing = loading ? null : missingSheetsText(figures.missing, unreadable);
  const current = findWarehouse(warehouses ?? [], warehouseId);
  const notices: (FormNotice | false | null)[] = [
    stored !== undefined && storedNotice(stored, input.rereadOrder),
    lists !== null && { ...error('listes', lists), action: { libelle: 'Recharger', onClick: reload } },
    figures.problems.length > 0 && {
      ...error(
        'emballages',
        `${figures.problems.join(' ')} Le bon ne peut pas être enregistré tant que ce n’est pas corrigé.`,
      ),
      action: { libelle: 'Recharger', onClick: reload },
    },
    ...(input.tellsClosedLines ? [] : closedLinesNotices(input)),
    warehousesError !== null &&
      !warehouses?.length && {
        ...error('entrepots', unreadableWarehousesText(warehousesError)),
        action: { libelle: 'Réessayer', onClick: reload },
      },
    current !== undefined &&
      isForEmpties(current) &&
      warning(
        'vides',
        `L’entrepôt actuel du bon (« ${warehouse} ») est réservé aux emballages vides : la marchandise pleine ne devrait pas y aller — choisissez un entrepôt de marchandise.`,
      ),
    setAside !== null &&
      warning('entrepot-ecarte', warehouseReplacedNotice(setAside.warehouse, setAside.reason, plan.choice.warehouse)),
    missing !== null && warning('manquants', missing),
  ];
  return notices.filter((notice) => Boolean(notice)) as FormNotice[];
}

function storedNotice(stored: EditedOrder, onClick: () => void): FormNotice | null {
  const text = editedOrderNotice(stored);
  const notice = text !== null && error('lecture', text);
  if (!notice) return null;
  return stored.etat === 'illisible' ? { ...notice, action: { libelle: 'Réessayer', onClick } } : notice;
}

function closedLinesNotices({ standings, plan: { choice } }: NoticeInput): FormNotice[] {
  const closed = [...standings.values()].filter(({ state }) => state === 'nouvelle');
  const stuck = closed.filter(({ isStuck }) => isStuck).length;
  const removable = closed.filter(({ frozen }) => frozen !== 'recue').length;
  const notices: FormNotice[] = [];
  if (removable > 0) notices.push(error('a-retirer', linesToRemoveText(removable, choice.warehouse)));
  if (stuck > 0) {
    const text = closedReceivedLinesText(stuck, choice.warehouse, replacedWarehouse(choice));
    notices.push(error('fermees-recues', text));
  }
  return notices;
}

/** What the search for articles may be missing. `closed`: how many articles of the supplier are not offered. */
export function searchNotices(
  references: PurchaseReferences,
  { choice }: PurchasePlan,
  closed: number,
  reload: () => void,
): FormNotice[] {
  const { loading, unreadable, switchesError, rules, warehouses, stockError } = references;
  const action = { libelle: 'Recharger', onClick: reload };
  const isInactive = isFalse(findWarehouse(warehouses ?? [], choice.warehouseId)?.isActive);
  const notProposed = msgArticlesNonProposes(closed, choice.warehouse, { inactive: isInactive });
  const lists = loading || unreadable.catalog || unreadable.products ? null : unreadableListsText(unreadable);
  const notices: (FormNotice | false)[] = [
    lists !== null && { ...error('listes', lists), action },
    !loading && switchesError !== null && { ...error('cases', switchesError), action },
    rules !== null && error('reprise', msgRepriseAchats(rules)),
    !loading && switchesError === null && notProposed !== null && warning('fermes', notProposed),
    stockError !== null && warning('stock', unreadableStockText(stockError)),
  ];
  return notices.filter((notice) => notice !== false);
}

const error = (cle: string, message: string): FormNotice => ({ cle, niveau: 'erreur', message });
const warning = (cle: string, message: string): FormNotice => ({ cle, niveau: 'avertissement', message });

export const unreadableStockText = (reason: string): string =>
  `Stock des entrepôts illisible (${reason}) : les stocks affichés peuvent être faux. La commande reste possible.`;

export const unreadableWarehousesText = (reason: string): string =>
  `La liste des entrepôts n’a pas pu être lue (${reason}) : vérifiez la connexion, puis touchez « Réessayer ».`;

/** What an order cannot be worked out without, or null when all lists were read. */
export function unreadableListsText({ catalog, products, bottles, crates }: UnreadableLists): string | null {
  const failed = [catalog, products, bottles, crates].filter(Boolean).length;
  if (failed === 0) return null;
  const lists = enumerate([
    catalog && { alone: 'Catalogue du fournisseur (produits associés, colis d’achat)' },
    products && {
      alone: 'Produits',
      next: (list) => `${list}, produits`,
      last: (list) => `${list} et produits`,
    },
    bottles && {
      alone: 'Bouteilles',
      next: (list) => `${list}, bouteilles`,
      last: (list) => `${list} et bouteilles`,
    },
    crates && { alone: 'Casiers', last: (list) => `${list} et casiers` },
  ]);
  const missing = catalog
    ? 'les prix d’achat du fournisseur et les emballages automatiques'
    : 'les emballages automatiques';
  return failed > 1
    ? `${lists} illisibles : impossible de calculer ${missing}. Un bon de commande qui en a besoin sera refusé (rien d’enregistré) — touchez « Recharger ».`
    : `${lists} illisible : impossible de calculer ${missing}. Un bon de commande qui en a besoin sera refusé (rien d’enregistré) — touchez « Recharger ».`;
}

/** Bottles and crates that the order leaves out, unless the whole list is missing. */
export function missingSheetsText(
  missing: readonly MissingPackagingSheet[],
  { bottles, crates }: UnreadableLists,
): string | null {
  const known = missing.filter(({ kind }) => !(kind === 'bottle' ? bottles : crates));
  if (known.length === 0) return null;
  const list = enumerate(
    known.map(({ kind, id, product }) =>
      kind === 'bottle'
        ? {
            alone: `bouteille de « ${product} » (${id})`,
            next: (before) => `${before}, bouteille de « ${product} » (${id})`,
            last: (before) => `${before} et bouteille de « ${product} » (${id})`,
          }
        : {
            alone: `casier de « ${product} » (${id})`,
            next: (before) => `${before}, casier de « ${product} » (${id})`,
            last: (before) => `${before} et casier de « ${product} » (${id})`,
          },
    ),
  );
  return `Fiche supprimée ou introuvable, non comptée dans les emballages automatiques (comme au bureau) : ${list}. Vérifiez la fiche produit ou le colis d’achat si ces emballages doivent être commandés.`;
}

function linesToRemoveText(lines: number, warehouse: string): string {
  if (lines > 1) {
    return warehouse
      ? `${lines} lignes sont fermées à l’achat pour l’entrepôt « ${warehouse} » : retirez-les (en rouge) avant d’enregistrer.`
      : `${lines} lignes ne sont ouvertes à l’achat dans aucun entrepôt : retirez-les (en rouge) avant d’enregistrer.`;
  }
  return warehouse
    ? `1 ligne est fermée à l’achat pour l’entrepôt « ${warehouse} » : retirez-la (en rouge) avant d’enregistrer.`
    : '1 ligne n’est ouverte à l’achat dans aucun entrepôt : retirez-la (en rouge) avant d’enregistrer.';
}
