import { vibrate } from '../../kit/gestures';
import { keepingLast } from '../../kit/remembered';
import { createScreenState, type ScreenState } from '../../kit/screenState';
import type { Warehouse } from '../../kit/warehouses';
import type { Stop } from '../../link/platform';
import type { DocumentLine } from '../../orders/orderRecord';
import type { Product } from '../../products/productRecord';
import type { LineStandings } from '../order-lines/closedLines';
import {
  exclusionOf,
  findWarehouse,
  planDestinationWarehouses,
  type WarehouseExclusion,
  warehouseLabel,
} from '../order-lines/destinationWarehouse';
import { addArticle, changeQuantity, editLine, type LinesOrRefusal, removeLine } from '../order-lines/lineCommands';
import { contentOf, type EntryContent, enteredLines, type Lines, lineProductOf } from '../order-lines/orderLines';
import {
  createPurchaseReferences,
  type PurchaseReferences,
  type ReferenceReads,
} from '../order-lines/purchaseReferences';
import { type CatalogPackaging, linePriceOf } from '../order-lines/supplierCatalogue';
import { NO_TRANSPORT_FEE, type TransportFee } from '../order-lines/transportFee';
import type { PurchaseOrder } from '../purchaseOrder';
import type { Supplier } from '../supplierRecord';
import { createEditedOrder, type EditedOrder, type EditedOrderReads } from './editedOrder';
import { type PurchaseFigures, type PurchasePlan, purchaseFigures, purchasePlan, standingsOf } from './purchaseFigures';

/** What a form opens with. */
export interface OpenedOrder {
  supplier: Pick<Supplier, 'id' | 'name'>;
  /** The stored order to change, as its page has it; none for a new one. */
  order?: PurchaseOrder;
  /** What a new order begins with. */
  lines?: Lines;
  warehouseId?: string | null;
}

export interface Entered extends EntryContent {
  /** The warehouse that a new order began with, and why it is no longer for it; null when it still is. */
  setAside: { warehouse: string; reason: WarehouseExclusion } | null;
}

/** The entry, the lists that were read, and all that follows from them. The same object as long as those are the same. */
interface PurchaseView {
  entered: Entered;
  lists: PurchaseReferences;
  /** Of an order that is changed. */
  stored: EditedOrder | undefined;
  figures: PurchaseFigures;
  plan: PurchasePlan;
  standings: LineStandings;
}

/** The commands on lines give the reason why nothing was changed, if there is one. */
export interface PurchaseEntry extends ScreenState<Entered> {
  readonly opened: OpenedOrder;
  readonly references: ReferenceReads;
  /** Of an order that is changed. */
  readonly edited: EditedOrderReads | undefined;
  /** Starts reading; the result ends it. */
  open(): Stop;
  readonly view: Pick<ScreenState<PurchaseView>, 'read' | 'subscribe'>;
  chooseWarehouse(warehouseId: string): void;
  setExpectedDate(day: string): void;
  setTransport(fee: TransportFee): void;
  /** `isNew`: the order did not have the article in this package yet. */
  add(product: Product, quantity: number, packaging: CatalogPackaging | null): { refusal?: string; isNew?: boolean };
  changeQuantity(lineId: string, quantity: number): string | undefined;
  /** An absent package is unchanged, null is the single unit. */
  editLine(lineId: string, quantity: number, packaging: CatalogPackaging | null | undefined): string | undefined;
  removeLine(lineId: string): string | undefined;
}

interface Surroundings {
  /** As the application knows them already. */
  warehouses: readonly Warehouse[];
  /** Null places no restriction. */
  allowedIds: readonly string[] | null;
  activeId: string | null;
}

/** One order being entered, from the opening of its form to its end. */
export function createPurchaseEntry(opened: OpenedOrder, { warehouses, ...user }: Surroundings): PurchaseEntry {
  const { supplier, order } = opened;
  const state = createScreenState<Entered>({
    ...(order
      ? contentOf(order)
      : {
          lines: enteredLines(opened.lines ?? []),
          expectedDate: '',
          warehouseId: opened.warehouseId || null,
          transport: NO_TRANSPORT_FEE,
        }),
    setAside: null,
  });
  const { read, change } = state;
  const references = createPurchaseReferences(supplier.id, warehouses);
  const edited = order && createEditedOrder(order, (stored) => change(contentOf(stored)));

  /** A new order is for a warehouse that takes purchases, as soon as one is known. */
  function settleWarehouse(): void {
    const list = references.read().warehouses;
    if (order || !list?.length) return;
    const { warehouseId } = read();
    const plan = planDestinationWarehouses({ ...user, warehouses: list, currentId: warehouseId });
    const reason = warehouseId && exclusionOf(plan, warehouseId);
    if (warehouseId && !reason) return;
    const replacement = plan.defautId || null;
    if (replacement === warehouseId) return;
    const warehouse = warehouseLabel(findWarehouse(list, warehouseId), warehouseId);
    change({ warehouseId: replacement, ...(reason && { setAside: { warehouse, reason } }) });
  }
  settleWarehouse();

  const planOf = keepingLast(purchasePlan);
  const viewOf = keepingLast(
    (entered: Entered, lists: PurchaseReferences, stored: EditedOrder | undefined): PurchaseView => {
      const { warehouses, switches, rules } = lists;
      const plan = planOf(entered.warehouseId, stored?.order, user, warehouses, switches, rules);
      return {
        entered,
        lists,
        stored,
        plan,
        figures: purchaseFigures(entered, lists, stored?.order),
        standings: standingsOf(entered.lines, plan),
      };
    },
  );
  const view: PurchaseEntry['view'] = {
    read: () => viewOf(read(), references.read(), edited?.read()),
    subscribe(action) {
      const stops = [state, references, edited].map((part) => part?.subscribe(action));
      return () => {
        for (const stop of stops) stop?.();
      };
    },
  };

  const changeLine = (lineId: string, command: (line: DocumentLine, lines: Lines) => LinesOrRefusal) => {
    const { lines } = read();
    const line = lines.find(({ id }) => id === lineId);
    return line && accept(command(line, lines));
  };
  const accept = (result: LinesOrRefusal): string | undefined => {
    if (result.refusal === undefined) change({ lines: result.lines });
    else vibrate(80);
    return result.refusal;
  };
  const priceOf = (product: Product, packaging: CatalogPackaging | null) =>
    linePriceOf(references.read().catalog, product, packaging);

  return {
    ...state,
    opened,
    references,
    edited,
    view,
    open() {
      const stop = references.subscribe(settleWarehouse);
      references.load();
      void edited?.load();
      return () => {
        stop();
        references.close();
        edited?.close();
      };
    },
    chooseWarehouse: (warehouseId) => change({ warehouseId, setAside: null }),
    setExpectedDate: (expectedDate) => change({ expectedDate }),
    setTransport: (transport) => change({ transport }),
    add(product, quantity, packaging) {
      const price = priceOf(product, packaging);
      const result = addArticle(read().lines, { product, quantity, packaging, price });
      return { refusal: accept(result), isNew: result.isNew };
    },
    changeQuantity: (lineId, quantity) =>
      changeLine(lineId, (line, lines) => changeQuantity(lines, line, quantity, view.read().standings.get(lineId))),
    editLine: (lineId, quantity, packaging) =>
      changeLine(lineId, (line, lines) => {
        const product = lineProductOf(line, references.read().products);
        return editLine(lines, line, {
          quantity,
          packaging,
          product,
          priceOf,
          standing: view.read().standings.get(lineId),
        });
      }),
    removeLine: (lineId) => changeLine(lineId, (line, lines) => removeLine(lines, line)),
  };
}
