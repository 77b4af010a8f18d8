import { toNumber } from '../kit/cents';
import { addDaysToDayKey, localDayKey, utcDay } from '../kit/days';
import { correspondRecherche, normaliserRecherche } from '../kit/lists/search';
import { platform } from '../link/platform';
import type { PurchaseOrder } from './purchaseOrder';
import type { Supplier, SupplierDocument, SupplierSettlement } from './supplierRecord';

/** By name and e-mail as everywhere; a phone number counts only as it is typed, blanks included. */
export function searchSuppliers(suppliers: readonly Supplier[], search: string): readonly Supplier[] {
  const query = normaliserRecherche(search.trim());
  if (!query) return suppliers;
  return suppliers.filter(
    ({ name, email, phone }) =>
      correspondRecherche(name, query) || correspondRecherche(email, query) || String(phone ?? '').includes(search),
  );
}

// ---------- The page of one supplier ----------

export type SupplierTab = 'settlements' | 'documents' | 'orders' | 'info';

/** One for all tabs. */
export interface SupplierFilter {
  /** As it is typed. */
  search: string;
  /** The archived settlements and orders in place of the others. */
  isArchived: boolean;
  /** A status or a kind of document. An empty text filters nothing, here and below. */
  value: string;
  /** The first and the last day. */
  from: string;
  to: string;
}

export const NO_FILTER: SupplierFilter = { search: '', isArchived: false, value: '', from: '', to: '' };

/** What `value` may be, with its words. */
export const FILTER_VALUES_BY_TAB: Readonly<Record<SupplierTab, Readonly<Record<string, string>>>> = {
  settlements: { pending: 'En attente', paid: 'Payé', cancelled: 'Annulé' },
  documents: { invoice: 'Facture', creditNote: 'Avoir' },
  orders: { draft: 'Brouillon', pending: 'En attente', received: 'Reçue', cancelled: 'Annulée' },
  info: {},
};

const offers = (tab: SupplierTab, value: string): boolean => Object.keys(FILTER_VALUES_BY_TAB[tab]).includes(value);

/** What another tab keeps of the filter. */
export const filterOnTab = (filter: SupplierFilter, tab: SupplierTab): SupplierFilter =>
  offers(tab, filter.value) ? filter : { ...filter, value: '' };

/** Whether the tab has archived rows of its own. */
export const hasArchive = (tab: SupplierTab): boolean => tab === 'settlements' || tab === 'orders';

/** For the badge: the search stands in its own field. */
export const countFilters = ({ value, from, to, isArchived }: SupplierFilter, tab: SupplierTab): number =>
  [value, from, to, isArchived && hasArchive(tab)].filter(Boolean).length;

/** Whether an empty list may be the work of the filters. */
export const isFiltering = ({ search, value, from, to }: SupplierFilter): boolean =>
  Boolean(search.trim() || value || from || to);

// ---------- On the phone ----------

/** `settlements`: the supplier's own. */
export const filterSettlements = (settlements: readonly SupplierSettlement[], filter: SupplierFilter) =>
  settlements.filter(
    (settlement) =>
      isFound(filter, settlement.number, settlement.id) &&
      isSettled(settlement) === filter.isArchived &&
      hasValue(filter, settlement.status) &&
      isInPeriod(filter, settlement.date),
  );

const isSettled = ({ status, amount }: SupplierSettlement): boolean => status === 'paid' || toNumber(amount) === 0;

/** Those merged into another one live on in it. */
export const settlementsOf = (settlements: readonly SupplierSettlement[], supplierId: string) =>
  settlements.filter(
    (settlement) => settlement.supplierId === supplierId && settlement.status !== 'merged' && !settlement.mergedIntoId,
  );

export const filterDocuments = (documents: readonly SupplierDocument[], filter: SupplierFilter) =>
  documents.filter(
    ({ deletedAt, number, type, date }) =>
      !deletedAt && isFound(filter, number) && hasValue(filter, type) && isInPeriod(filter, date),
  );

export const filterOrders = (orders: readonly PurchaseOrder[], filter: SupplierFilter) =>
  orders.filter(
    ({ deletedAt, number, blNumber, settlementId, status, date }) =>
      !deletedAt &&
      isFound(filter, number, blNumber) &&
      Boolean(settlementId) === filter.isArchived &&
      hasValue(filter, status) &&
      isInPeriod(filter, date),
  );

/** Numbers and ids: accents count. */
function isFound({ search }: SupplierFilter, ...texts: (string | null | undefined)[]): boolean {
  const query = search.trim().toLowerCase();
  return !query || texts.some((text) => text?.toLowerCase().includes(query));
}

const hasValue = ({ value }: SupplierFilter, own: string | undefined): boolean => !value || own === value;

/** Days and times as texts; a row without a date is in each. */
const isInPeriod = ({ from, to }: SupplierFilter, date: string | null | undefined): boolean =>
  !date || (date >= from && (!to || date <= endOf(to)));

const endOf = (day: string): string => `${day}T23:59:59.999Z`;

// ---------- Asked of the server computer ----------

/** `search`: trimmed, once its user has stopped typing. */
type SentFilter = Pick<SupplierFilter, 'search' | 'value' | 'from' | 'to'>;

/** Payments are never among the documents. */
export const documentsWhere = (supplierId: string, { search, value, ...period }: SentFilter) => ({
  supplierId,
  type: offers('documents', value) ? value : { $ne: 'payment' },
  ...(search && { number: containing(search) }),
  ...dateWhere(period),
});

export const ordersWhere = (supplierId: string, { search, value, ...period }: SentFilter) => ({
  supplierId,
  ...(offers('orders', value) && { status: value }),
  // Only the numbers of delivery notes begin so.
  ...(search && { [/^blf/i.test(search) ? 'blNumber' : 'number']: containing(search) }),
  ...dateWhere(period),
});

const containing = (search: string) => ({ $like: `%${search}%` });

const dateWhere = ({ from, to }: Pick<SupplierFilter, 'from' | 'to'>) =>
  (from || to) && { date: { ...(from && { $gte: from }), ...(to && { $lte: endOf(to) }) } };

// ---------- Shortcuts ----------

const today = (): string => utcDay(new Date(platform.now()));

const lastDays = (days: number) => () => ({ from: addDaysToDayKey(today(), -days), to: today() });

export const PERIODS: readonly { label: string; period: () => Pick<SupplierFilter, 'from' | 'to'> }[] = [
  { label: '7 j', period: lastDays(7) },
  { label: '30 j', period: lastDays(30) },
  { label: '90 j', period: lastDays(90) },
  {
    label: 'Ce mois',
    period: () => ({ from: `${localDayKey(new Date(platform.now())).slice(0, 7)}-01`, to: today() }),
  },
];

// ---------- "Commandes" without an order ----------

interface NoOrders {
  title: string;
  message?: string;
  /** Turns to the other orders, or clears the filters. */
  action?: { label: string; does: 'turn' | 'clear' };
}

/** `isAnyRead`: any at all, whatever the filter keeps. `others`: how many the other side of the archive would show. */
export function noOrders(filter: SupplierFilter, isAnyRead: boolean, others: number, mayOrder: boolean): NoOrders {
  const { isArchived } = filter;
  const filters = isFiltering(filter);
  if (!isAnyRead && !filters && !isArchived) {
    return {
      title: 'Aucune commande',
      message: mayOrder ? 'Tapez sur + pour créer un bon de commande.' : undefined,
    };
  }
  if (others > 0 && isArchived) {
    return {
      title: 'Aucune commande archivée',
      message:
        others > 1
          ? `${others} commandes actives correspondent à ces filtres.`
          : `${others} commande active correspond à ces filtres.`,
      action: { label: 'Voir les actives', does: 'turn' },
    };
  }
  if (others > 0) {
    return {
      title: 'Aucune commande active',
      message:
        others > 1
          ? `${others} commandes archivées correspondent à ces filtres.`
          : `${others} commande archivée correspond à ces filtres.`,
      action: { label: 'Voir les archivées', does: 'turn' },
    };
  }
  return {
    title: 'Aucun résultat',
    message: isArchived
      ? 'Aucune commande archivée ne correspond à ces filtres.'
      : 'Aucune commande active ne correspond à ces filtres.',
    action: filters || isArchived ? { label: 'Effacer les filtres', does: 'clear' } : undefined,
  };
}
