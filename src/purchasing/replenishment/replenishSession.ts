import { vibrate } from '../../kit/gestures';
import { derniereLecture } from '../../kit/reads/derniereLecture';
import { readHealth } from '../../kit/reads/reads';
import { createScreenState } from '../../kit/screenState';
import { messageOf } from '../../link/errors';
import type { DocumentLine } from '../../orders/orderRecord';
import { reasonOfFailure } from '../../orders/references';
import { etatRepriseAchats, planAchatOuvert } from '../../products/colisAchatParDefaut';
import { msgReapproFermes } from '../../products/purchaseTexts';
import type { Supplier } from '../supplierRecord';
import {
  orderedOf,
  proposeReplenishment,
  purchaseLineOf,
  type ReplenishAim,
  type ReplenishLine,
  type ReplenishProposal,
  recalculatedLine,
} from './replenishment';
import { loadSupplierCatalog, readProjectedStock, readPurchaseSwitches, type SupplierGoods } from './replenishReads';

export interface Replenishment extends ReplenishAim {
  /** Null until one is chosen, or calculated for. */
  warehouseId: string | null;
  isCalculating: boolean;
  /** None before a calculation, and after another choice. */
  proposal: ReplenishProposal | null;
  /** Articles that run short and may not be bought. */
  closedNotice: string | null;
  /** Why the last request was in vain. */
  alert: string | undefined;
  /** The products whose stock is being read again. */
  recalculating: readonly string[];
}

export type ReplenishChoice = Partial<Pick<Replenishment, 'warehouseId' | 'mode' | 'percent'>>;

export type ReplenishSession = ReturnType<typeof createReplenishSession>;

/** What one supplier is to deliver to one warehouse, from the opening of its sheet to the order. It writes nothing. */
export function createReplenishSession(supplier: Pick<Supplier, 'id' | 'name'>) {
  const state = createScreenState<Replenishment>({
    warehouseId: null,
    mode: 'toMax',
    percent: 50,
    isCalculating: false,
    proposal: null,
    closedNotice: null,
    alert: undefined,
    recalculating: [],
  });
  const { read, change } = state;
  const calculations = derniereLecture();
  /** An answer that was asked for under an earlier choice is none: its needs would be ordered for another warehouse. */
  let latest = 0;

  let goods: Promise<SupplierGoods> | undefined;
  function loadGoods(): Promise<SupplierGoods> {
    goods ??= loadSupplierCatalog(supplier.id).then(
      (loaded) => {
        if (loaded.catalog.size === 0) change({ alert: noGoodsText(supplier.name) });
        return loaded;
      },
      (error) => {
        goods = undefined;
        throw new Error(unreadableGoodsText(reasonOfFailure(error)));
      },
    );
    return goods;
  }

  const changeLines = (update: (lines: readonly ReplenishLine[]) => readonly ReplenishLine[]): void => {
    const { proposal } = read();
    if (proposal) change({ proposal: { ...proposal, lines: update(proposal.lines) } });
  };
  const changeLine = (productId: string, update: (line: ReplenishLine) => ReplenishLine): void =>
    changeLines((lines) => lines.map((line) => (line.productId === productId ? update(line) : line)));

  return {
    ...state,
    /** What the supplier sells is read while the user chooses. */
    open(): void {
      loadGoods().catch((error) => change({ alert: messageOf(error) }));
    },
    choose(choice: ReplenishChoice): void {
      latest = calculations.demarrer();
      const nothing = { isCalculating: false, proposal: null, closedNotice: null, recalculating: [] };
      change({ ...nothing, alert: undefined, ...choice });
    },

    /** `warehouse`: its name. */
    async calculate(warehouseId: string, warehouse: string): Promise<void> {
      if (!warehouseId) return change({ alert: 'Sélectionnez au moins un entrepôt' });
      const asked = calculations.demarrer();
      latest = asked;
      change({ warehouseId, isCalculating: true, closedNotice: null, alert: undefined, recalculating: [] });
      const { mode, percent } = read();
      try {
        const [switches, { products, catalog }, items, health] = await Promise.all([
          readPurchaseSwitches(),
          loadGoods(),
          readProjectedStock(warehouseId),
          readHealth(),
        ]);
        if (!calculations.estLaDerniere(asked)) return;
        const plan = planAchatOuvert(etatRepriseAchats(health), switches, warehouseId, null);
        const proposal = proposeReplenishment({ items, catalog, products, plan, aim: { mode, percent } });
        change({ isCalculating: false, proposal, closedNotice: msgReapproFermes(proposal.closed, warehouse) });
        vibrate(20);
      } catch (error) {
        if (!calculations.estLaDerniere(asked)) return;
        change({ isCalculating: false, alert: messageOf(error) || 'Erreur lors du calcul' });
      }
    },

    /** Its stock may have changed since. */
    async recalculate(productId: string): Promise<void> {
      const { warehouseId, mode, percent, recalculating } = read();
      if (!warehouseId) return;
      const asked = latest;
      const end = (changes: Partial<Replenishment> = {}) =>
        change({ ...changes, recalculating: read().recalculating.filter((id) => id !== productId) });
      change({ alert: undefined, recalculating: [...recalculating, productId] });
      try {
        const items = await readProjectedStock(warehouseId);
        if (!calculations.estLaDerniere(asked)) return;
        changeLine(productId, (line) => recalculatedLine(line, items, { mode, percent }));
        end();
        vibrate(15);
      } catch (error) {
        if (!calculations.estLaDerniere(asked)) return;
        const reason = reasonOfFailure(error);
        end({
          alert: `Cette ligne n'a pas pu être recalculée (${reason}) : elle garde ses valeurs précédentes.`,
        });
      }
    },

    setQuantity: (productId: string, quantity: number) =>
      changeLine(productId, (line) => ({ ...line, quantity: Math.max(0, quantity) })),
    remove: (productId: string) => changeLines((lines) => lines.filter((line) => line.productId !== productId)),

    /** The lines of the new order, unless there are none. */
    orderLines(): DocumentLine[] | undefined {
      const ordered = orderedOf(read().proposal?.lines ?? []);
      if (ordered.length > 0) return ordered.map(purchaseLineOf);
      change({ alert: 'Aucun article à commander' });
      return undefined;
    },
  };
}

const noGoodsText = (supplier: string): string =>
  `Aucun produit lié au fournisseur "${supplier}". Liez d'abord des articles depuis la fiche produit (Fournisseurs).`;

const unreadableGoodsText = (reason: string): string =>
  `Les données du fournisseur n'ont pas pu être lues (${reason}) : aucun besoin n'est calculé sans elles. Vérifiez la connexion puis touchez « Calculer les besoins » pour réessayer.`;
