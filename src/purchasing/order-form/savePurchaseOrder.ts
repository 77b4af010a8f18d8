/** The save of a purchase order: it lands with the deposits that its user saw, or not at all. */
import { type ErreurApi, messageOf } from '../../link/errors';
import type { DocumentLine } from '../../orders/orderRecord';
import { reasonOfFailure } from '../../orders/references';
import type { Bottle, Crate, Product } from '../../products/productRecord';
import type { Lines } from '../order-lines/orderLines';
import { problemsRefusal, type UnreadableLists, unreadableReasons } from '../order-lines/purchaseChecks';
import {
  computePackagingLines,
  type DepositReferences,
  depositsChangedText,
  packagingFingerprint,
} from '../order-lines/purchaseDeposits';
import { byId, type FreshLists, readList } from '../order-lines/purchaseReferences';
import type { PurchaseOrder } from '../purchaseOrder';
import { computeOrderTotals, type PurchaseOrderTotals } from '../purchaseTotals';
import { isDuplicateOrderIdError } from './orderSends';

export interface PurchaseSave {
  productLines: Lines;
  shownPackagingLines: Lines;
  /** The deposits that the order had before. */
  storedPackagingLines: Lines;
  references: DepositReferences;
  transportTotal: number;
  isNew: boolean;
  /** Asked before anything is sent: the save may have been overtaken, or given up. */
  stillCurrent: () => boolean;
  buildOrder: (lines: DocumentLine[], totals: PurchaseOrderTotals) => PurchaseOrder;
  postOrder: (order: PurchaseOrder) => Promise<PurchaseOrder>;
}

export type PurchaseSaveOutcome =
  | { status: 'saved'; order: PurchaseOrder }
  | { status: 'refused'; message: string }
  /** Nothing has left. `fresh`: the lists, by which the order no longer looks as it does on the screen; else they are unread. */
  | { status: 'unsent'; message: string; fresh?: FreshLists; isOffline?: boolean }
  | { status: 'abandoned' };

export async function savePurchaseOrder(save: PurchaseSave): Promise<PurchaseSaveOutcome> {
  const { productLines, references } = save;
  const { fresh, unreadable, isOffline } = await readFresh();
  if (!save.stillCurrent()) return { status: 'abandoned' };
  const current: DepositReferences = {
    catalog: references.catalog,
    products: byId(fresh.productList),
    bottles: byId(fresh.bottleList ?? []),
    crates: byId(fresh.crateList ?? []),
  };
  // Without the products nobody can tell what else is needed.
  const needed = unreadable.products ? { products: unreadable.products } : unreadable;
  const reasons = unreadableReasons(needed, productLines, current);
  if (reasons) return { status: 'unsent', message: packagingCheckFailedText(reasons), isOffline };

  const { lines: deposits, problems } = computePackagingLines(productLines, current, save.storedPackagingLines);
  if (problems.length > 0) return { status: 'unsent', message: problemsRefusal(problems), fresh };
  if (packagingFingerprint(deposits) !== packagingFingerprint(save.shownPackagingLines)) {
    return { status: 'unsent', message: depositsChangedText(deposits, save.shownPackagingLines), fresh };
  }

  const totals = computeOrderTotals(productLines, deposits, save.transportTotal);
  try {
    return { status: 'saved', order: await save.postOrder(save.buildOrder([...productLines, ...deposits], totals)) };
  } catch (error) {
    return { status: 'refused', message: refusalOf(error, save.isNew) };
  }
}

async function readFresh() {
  const unreadable: UnreadableLists = {};
  let isOffline = false;
  const read = async <Row extends object>(name: keyof UnreadableLists): Promise<readonly Row[] | null> => {
    try {
      return await readList<Row>(`/${name}`);
    } catch (error) {
      unreadable[name] = reasonOfFailure(error);
      isOffline ||= (error as Partial<ErreurApi>).status === 0;
      return null;
    }
  };
  const [productList, bottleList, crateList] = await Promise.all([
    read<Product>('products'),
    read<Bottle>('bottles'),
    read<Crate>('crates'),
  ]);
  const fresh: FreshLists = { productList: productList ?? [], bottleList, crateList };
  return { fresh, unreadable, isOffline };
}

const packagingCheckFailedText = (reasons: string): string =>
  `Les emballages automatiques n’ont pas pu être vérifiés au moment d’enregistrer (${reasons}) : rien n’a été enregistré. Vérifiez la connexion puis réessayez.`;

function refusalOf(error: unknown, isNew: boolean): string {
  if (isNew && isDuplicateOrderIdError(error)) {
    return 'Ce bon de commande est déjà enregistré (un envoi précédent, parti pendant la coupure, est arrivé au serveur) : rien n’a été enregistré en double. Fermez cette fenêtre et vérifiez la liste des bons de commande.';
  }
  return messageOf(error) || 'Erreur lors de l’enregistrement';
}
