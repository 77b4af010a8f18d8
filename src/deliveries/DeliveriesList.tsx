import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { useLocation } from 'react-router';
import { RoundButton } from '../kit/Button';
import { formatNombre } from '../kit/formats';
import { useGo } from '../kit/go';
import { ListSkeleton } from '../kit/lists/ListSkeleton';
import { PullToRefresh } from '../kit/lists/PullToRefresh';
import { TabBar } from '../kit/lists/TabBar';
import { DocumentLockBlocker } from '../kit/locks/DocumentLockBlocker';
import { Note } from '../kit/Note';
import { Num } from '../kit/Num';
import { useOnline } from '../kit/online';
import { PageHeader } from '../kit/PageHeader';
import { recordPath } from '../kit/reads/reads';
import type { Read } from '../kit/reads/useRead';
import { useSearchState, useSessionState } from '../kit/sessionState';
import { WarehouseBar } from '../kit/WarehouseBar';
import { useWarehouse } from '../kit/warehouses';
import { OrderFormSheet } from '../orders/OrderFormSheet';
import type { Order } from '../orders/orderRecord';
import { usePermissions } from '../shell/rights';
import { AvisResultatBl } from './AvisResultatBl';
import type { ConversionResult } from './conversion/confirmDelivery';
import { PERMISSION_CONVERTIR_BL, regleTransformerBl } from './conversion/conversionRule';
import { TransformerBlSheet } from './conversion/TransformerBlSheet';
import { NoteCard, OrderCard, TransferCard } from './DeliveryCard';
import { DeliveryRows } from './DeliveryRows';
import { inWarehouse, searchDocuments, searchTransfers, transfersTo } from './deliveryFilters';
import type { DeliveryNote } from './deliveryRecord';
import { useInvoicedNotes } from './invoicedNotes';
import { ReceptionTransfertSheet } from './transfers/ReceptionTransfertSheet';
import type { StockTransfer } from './transfers/stockTransfer';
import { useDeliveries, useHiddenOrders } from './useDeliveries';
import './deliveries.css';

const TABS = ['orders', 'notes', 'invoiced', 'transfers'] as const;
type Tab = (typeof TABS)[number];

const NONE = {
  orders: { icon: 'order', title: 'Aucun bon de commande à livrer' },
  notes: { icon: 'deliveries', title: 'Aucun bon de livraison à facturer' },
  transfers: { icon: 'transfer', title: 'Aucun transfert à recevoir' },
  invoiced: { icon: 'invoice', title: 'Aucun bon facturé' },
} as const;

type OpenSheet = { name: 'convert'; order: Order } | { name: 'receive'; transfer: StockTransfer } | { name: 'order' };

/** What must leave the active warehouse, and what must come in. */
export function DeliveriesList() {
  const { warehouseId, currentWarehouseName, changeWarehouse } = useWarehouse();
  const { can } = usePermissions();
  const { online } = useOnline();
  const mayReceive = can('warehouses:receive_transfer');

  const [storedTab, setTab] = useSessionState<Tab>('deliveries.tab', 'orders');
  const tab = TABS.includes(storedTab) ? storedTab : 'orders';
  const [search, setSearch] = useSearchState('deliveries');

  const lists = useDeliveries(mayReceive);
  const invoiced = useInvoicedNotes(tab === 'invoiced', warehouseId);
  const { hidden, hide } = useHiddenOrders(lists.orders.data);
  const [result, setResult] = useResultOfPage();
  const [sheet, setSheet] = useState<OpenSheet>();
  const close = () => setSheet(undefined);

  const waiting = (lists.orders.data ?? []).filter(({ id }) => !hidden.has(id));
  const orders = searchDocuments(inWarehouse(waiting, warehouseId), search);
  const notes = searchDocuments(inWarehouse(lists.notes.data ?? [], warehouseId), search);
  const invoicedNotes = searchDocuments(inWarehouse(invoiced.rows, warehouseId), search);
  const ownTransfers = transfersTo(lists.transfers.data ?? [], warehouseId);
  const transfers = searchTransfers(ownTransfers, search);

  const mayConvert = can(PERMISSION_CONVERTIR_BL);
  const offers = orders.map((order) => regleTransformerBl(order, { peut: () => mayConvert, enLigne: online }));
  const whyNot = tab === 'orders' ? offers.find(({ visible, actif }) => visible && !actif)?.raison : undefined;

  const go = useGo();
  const openOrder = useCallback(({ id }: Order) => go(recordPath('livraisons', `order-${id}`)), [go]);
  const openNote = useCallback(({ id }: DeliveryNote) => go(recordPath('livraisons', `note-${id}`)), [go]);
  const convert = useCallback((order: Order) => setSheet({ name: 'convert', order }), []);
  const receive = useCallback((transfer: StockTransfer) => setSheet({ name: 'receive', transfer }), []);

  const isInvoiced = tab === 'invoiced';
  const isUnread = isInvoiced && !invoiced.wasRead && !invoiced.failure;
  const waits = lists.loading || isUnread || (isInvoiced && invoiced.reading && invoiced.rows.length === 0);
  const rows = { orders, notes, invoiced: invoicedNotes, transfers }[tab];
  const failure = isInvoiced ? invoiced.failure : failureOf(lists[tab]);
  const isOpenEnded = isInvoiced && !invoiced.isEnd;

  const subtitle = () => {
    if (lists.loading || isUnread) return 'Chargement…';
    if (failure && rows.length === 0) return 'Lecture impossible';
    if (isOpenEnded && rows.length === 0) {
      if (invoiced.reading) return 'Lecture des bons plus anciens…';
      return `Aucun parmi les ${formatNombre(invoiced.rows.length)} plus récents`;
    }
    const count = `${rows.length}${isOpenEnded ? '+' : ''}`;
    return rows.length > 1 ? `${count} documents` : `${count} document`;
  };

  const drawRows = () => {
    const common = { of: `${tab} ${search}`, isSearching: search !== '', none: NONE[tab], failure };
    switch (tab) {
      case 'orders':
        return (
          <DeliveryRows
            {...common}
            rows={orders}
            onRetry={lists.refresh}
            draw={(order, index, enterAfter) => (
              <OrderCard
                key={order.id}
                row={order}
                enterAfter={enterAfter}
                offer={offers[index]!.visible ? (offers[index]!.actif ? 'active' : 'disabled') : undefined}
                onOpen={openOrder}
                onConvert={convert}
              />
            )}
          />
        );
      case 'transfers':
        return (
          <DeliveryRows
            {...common}
            rows={transfers}
            onRetry={lists.refresh}
            draw={(transfer, _, enterAfter) => (
              <TransferCard key={transfer.id} row={transfer} enterAfter={enterAfter} onOpen={receive} />
            )}
          />
        );
      default: {
        const drawNote = (note: DeliveryNote, _: number, enterAfter?: number) => (
          <NoteCard key={note.id} row={note} enterAfter={enterAfter} onOpen={openNote} />
        );
        if (!isInvoiced) return <DeliveryRows {...common} rows={notes} onRetry={lists.refresh} draw={drawNote} />;
        const { rows: read, isEnd, reading, readNext, retry } = invoiced;
        return (
          <DeliveryRows
            {...common}
            rows={invoicedNotes}
            onRetry={retry}
            draw={drawNote}
            pages={{ lus: read.length, isEnd, reading: reading !== undefined, onMore: readNext }}
          />
        );
      }
    }
  };

  const refresh = () => {
    if (!isInvoiced) invoiced.forget();
    return Promise.all([lists.refresh(), isInvoiced && invoiced.readFirst()]);
  };

  return (
    <main className="page">
      <PageHeader
        title="Livraisons"
        subtitle={subtitle()}
        search={{ value: search, onChange: setSearch, placeholder: 'N° doc, client…' }}
      />
      <WarehouseBar name={currentWarehouseName} onChange={changeWarehouse} />
      <TabBar
        label="Livraisons"
        value={tab}
        onChange={setTab}
        options={[
          { value: 'orders', label: withCount('BC', countIn(lists.orders, orders)) },
          { value: 'notes', label: withCount('BL', countIn(lists.notes, notes)) },
          {
            value: 'invoiced',
            label: withCount(
              'Facturés',
              invoiced.wasRead && !(isOpenEnded && invoicedNotes.length === 0)
                ? `${invoicedNotes.length}${invoiced.isEnd ? '' : '+'}`
                : undefined,
            ),
          },
          ...(mayReceive
            ? [{ value: 'transfers', label: withCount('Transferts', countIn(lists.transfers, ownTransfers)) } as const]
            : []),
        ]}
      />
      {(result || whyNot) && (
        <div className="deliveries__banners stack">
          {result && <AvisResultatBl resultat={result} onFermer={() => setResult(undefined)} />}
          {whyNot && <Note tone="warning" icon="offline" text={whyNot} />}
        </div>
      )}
      <PullToRefresh onRefresh={refresh} className="list scroll--action">
        {waits ? <ListSkeleton rows={6} /> : drawRows()}
      </PullToRefresh>

      {can('deliveries:create_order') && (
        <RoundButton label="Nouveau bon de commande" onClick={() => setSheet({ name: 'order' })} />
      )}

      {sheet?.name === 'order' && (
        <OrderFormSheet
          onClose={close}
          onSuccess={() => {
            // It may come when the sheet is long closed, and another one open.
            setSheet((open) => (open === sheet ? undefined : open));
            void lists.refresh();
          }}
        />
      )}
      {sheet?.name === 'receive' && (
        <DocumentLockBlocker
          docType="stockTransfer"
          docId={sheet.transfer.id}
          title={
            <>
              Transfert <Num>{sheet.transfer.number}</Num>
            </>
          }
          onBlocked={close}
        >
          <ReceptionTransfertSheet
            transfer={sheet.transfer}
            onClose={close}
            onSuccess={lists.refresh}
            onDoubt={lists.refresh}
          />
        </DocumentLockBlocker>
      )}
      {sheet?.name === 'convert' && (
        <TransformerBlSheet
          bc={sheet.order}
          onClose={close}
          onFait={(done) => {
            hide(sheet.order.id);
            close();
            setResult(done);
            void lists.refresh();
          }}
          onHorsAttente={() => {
            hide(sheet.order.id);
            void lists.refresh();
          }}
        />
      )}
    </main>
  );
}

type ReadList = Pick<Read<readonly unknown[]>, 'data' | 'error' | 'cause'>;

const failureOf = ({ error, cause }: ReadList) => (error === null ? undefined : { cause });

/** Nothing while it is not known. */
const countIn = ({ data, error }: ReadList, shown: readonly unknown[]): number | undefined =>
  data === undefined || (error !== null && data.length === 0) ? undefined : shown.length;

const withCount = (label: string, count: ReactNode) => (
  <>
    <span>{label}</span>
    {count !== undefined && <span className="badge">{count}</span>}
  </>
);

/** What the page of an order hands over once it has become a delivery note. It is shown once, not again after a step back. */
function useResultOfPage() {
  const { pathname, state } = useLocation();
  const given = (state as { avisBl?: ConversionResult } | null)?.avisBl;
  const go = useGo();
  useEffect(() => {
    if (given) go(pathname, { replace: true });
  }, [given, pathname, go]);
  return useState(given);
}
