/** The save of a purchase order: it lands with the deposits that its user saw, or not at all. */
import { NothingSent } from '../../journal/record';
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

export interface PurchaseSave {
  productLines: Lines;
  shownPackagingLines: Lines;
  /** The deposits that the order had before. */
  storedPackagingLines: Lines;
  references: DepositReferences;
  transportTotal: number;
  /** Asked before anything is sent: the save may have been overtaken, or given up. */
  stillCurrent: () => boolean;
  /** An earlier send may be recorded: nobody may say that nothing was. */
  isInDoubt: boolean;
  /** Gets the lists by which the order no longer looks as it does on the screen. */
  show: (fresh: FreshLists) => void;
  buildOrder: (lines: DocumentLine[], totals: PurchaseOrderTotals) => PurchaseOrder;
  postOrder: (order: PurchaseOrder) => Promise<PurchaseOrder>;
}

/** Gives the order as it was recorded; nothing when the save was given up. Fails with the sentence to show. */
export async function savePurchaseOrder(save: PurchaseSave): Promise<PurchaseOrder | undefined> {
  const { productLines, references, isInDoubt } = save;
  const { fresh, unreadable } = await readFresh();
  if (!save.stillCurrent()) return undefined;
  const current: DepositReferences = {
    catalog: references.catalog,
    products: byId(fresh.productList),
    bottles: byId(fresh.bottleList ?? []),
    crates: byId(fresh.crateList ?? []),
  };
  // Without the products nobody can tell what else is needed.
  const needed = unreadable.products ? { products: unreadable.products } : unreadable;
  const reasons = unreadableReasons(needed, productLines, current);
  if (reasons) throw new NothingSent(packagingCheckFailedText(reasons));

  const { lines: deposits, problems } = computePackagingLines(productLines, current, save.storedPackagingLines);
  if (problems.length > 0 || packagingFingerprint(deposits) !== packagingFingerprint(save.shownPackagingLines)) {
    save.show(fresh);
    if (problems.length > 0) throw new Error(isInDoubt ? problems.join(' ') : problemsRefusal(problems));
    throw new Error(depositsChangedText(deposits, save.shownPackagingLines, isInDoubt));
  }

  const totals = computeOrderTotals(productLines, deposits, save.transportTotal);
  return save.postOrder(save.buildOrder([...productLines, ...deposits], totals));
}

async function readFresh() {
  const unreadable: UnreadableLists = {};
  const read = async <Row extends object>(name: keyof UnreadableLists): Promise<readonly Row[] | null> => {
    try {
      return await readList<Row>(`/${name}`);
    } catch (error) {
      unreadable[name] = reasonOfFailure(error);
      return null;
    }
  };
  const [productList, bottleList, crateList] = await Promise.all([
    read<Product>('products'),
    read<Bottle>('bottles'),
    read<Crate>('crates'),
  ]);
  const fresh: FreshLists = { productList: productList ?? [], bottleList, crateList };
  return { fresh, unreadable };
}

const packagingCheckFailedText = (reasons: string): string =>
  `Les emballages automatiques n’ont pas pu être vérifiés au moment d’enregistrer (${reasons}) : rien n’a été enregistré. Vérifiez la connexion puis réessayez.`;
