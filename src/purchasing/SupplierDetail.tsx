import { type ReactNode, useCallback, useEffect, useMemo, useState } from 'react';
import { useLocation, useParams } from 'react-router';
import { Button, IconButton, RoundButton } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { useGo } from '../kit/go';
import { ListSkeleton } from '../kit/lists/ListSkeleton';
import { PullToRefresh } from '../kit/lists/PullToRefresh';
import { Name } from '../kit/Num';
import { useReloadOnReconnect } from '../kit/online';
import { PageHeader } from '../kit/PageHeader';
import { BandeauReessayer } from '../kit/reads/BandeauReessayer';
import { classerErreurLecture } from '../kit/reads/erreurLecture';
import { recordPath } from '../kit/reads/reads';
import type { DatedPages } from '../kit/reads/useDatedPages';
import { useLatest } from '../kit/useLatest';
import { usePermissions } from '../shell/rights';
import { DocumentsTab } from './DocumentsTab';
import { InfoTab } from './InfoTab';
import { useMergeSelection } from './merge/useMergeSelection';
import { OrdersTab } from './OrdersTab';
import { deletePurchaseOrder } from './order/deletePurchaseOrder';
import { SavedOrderNotice } from './order-form/SavedOrderNotice';
import type { PurchaseOrder } from './purchaseOrder';
import { SettlementsTab } from './SettlementsTab';
import { type OpenSheet, SupplierSheets } from './SupplierSheets';
import { SupplierTabs, SupplierTools } from './SupplierTools';
import { filterOnTab, filterSettlements, NO_FILTER, type SupplierTab, settlementsOf } from './supplierFilters';
import type { SupplierDocument, SupplierSettlement } from './supplierRecord';
import { PAGE_WORDS, useSupplierCommands } from './useSupplierCommands';
import { useSupplierPapers } from './useSupplierPapers';
import { useSuppliers } from './useSuppliers';
import './purchasing.css';

/** One supplier: what he is owed, his documents, what was ordered from him, and who he is. */
export function SupplierDetail() {
  const { id = '' } = useParams();
  return <SupplierPage key={id} id={id} />;
}

function SupplierPage({ id }: { id: string }) {
  const lists = useSuppliers();
  const supplier = lists.suppliers.find((row) => String(row.id) === id);
  const own = useMemo(() => settlementsOf(lists.settlements, id), [lists.settlements, id]);

  const [tab, setTab] = useState<SupplierTab>('settlements');
  const [filter, setFilter] = useState(NO_FILTER);
  const changeFilter = (changes: Partial<typeof filter>) => setFilter((before) => ({ ...before, ...changes }));
  const clearFilter = () => setFilter(NO_FILTER);
  const settlements = useMemo(() => filterSettlements(own, filter), [own, filter]);
  const { documents, orders, isTyping, ...papers } = useSupplierPapers(id, tab, filter);
  const selection = useMergeSelection(own);
  const refresh = () => Promise.all([lists.refresh(), papers.refresh()]);
  useReloadOnReconnect(lists.error !== null, lists.refresh);

  const [sheet, setSheet] = useState<OpenSheet>();
  const go = useGo();
  const commands = useSupplierCommands({
    words: PAGE_WORDS,
    onArchived: lists.refresh,
    onDeleted: () => go('/fournisseurs', { replace: true }),
    onDoubt: refresh,
  });
  const { can } = usePermissions();
  const mayOrder = can('suppliers:create_po');
  const showTab = (next: SupplierTab) => {
    setTab(next);
    setFilter(filterOnTab(filter, next));
  };
  const newOrder = () => setSheet({ name: 'orderForm' });
  const replenish = () => setSheet({ name: 'replenish' });
  const [savedOrder, setSavedOrder] = useState<PurchaseOrder>();
  useActionOfAddress((action) => {
    const begin = { 'new-order': newOrder, 'auto-replenish': replenish }[action];
    if (!begin || !mayOrder) return;
    showTab('orders');
    begin();
  });
  const openSettlement = useCallback(
    (settlement: Pick<SupplierSettlement, 'id'>) =>
      go(`${recordPath('fournisseurs', id)}${recordPath('bordereaux', settlement.id)}`),
    [go, id],
  );
  const openDocument = useCallback((document: SupplierDocument) => setSheet({ name: 'document', document }), []);
  const openOrder = useCallback((order: PurchaseOrder) => setSheet({ name: 'order', order }), []);
  const deleteOrder = (order: PurchaseOrder) =>
    commands.run(order.id, async () => {
      if (await deletePurchaseOrder(order, commands.confirm)) void refresh();
    });

  if (!supplier) return <NoSupplier lists={lists} onRetry={refresh} />;

  const common = { of: JSON.stringify(filter), filter, isTyping, onClearFilter: clearFilter };
  const rows: Record<SupplierTab, () => ReactNode> = {
    settlements: () => (
      <SettlementsTab
        settlements={settlements}
        hasAny={own.length > 0}
        of={common.of}
        mayMerge={can('supplier_settlements:merge') || can('suppliers:create_settlement')}
        selection={selection}
        onOpen={openSettlement}
      />
    ),
    documents: () => <DocumentsTab {...common} pages={documents} onOpen={openDocument} />,
    orders: () => (
      <OrdersTab
        {...common}
        pages={orders}
        isBusy={commands.busyId !== undefined}
        onTurn={() => changeFilter({ isArchived: !filter.isArchived })}
        onOpen={openOrder}
        onDelete={can('suppliers:delete_po') || mayOrder ? deleteOrder : undefined}
        mayOrder={mayOrder}
      />
    ),
    info: () => <InfoTab supplier={supplier} />,
  };

  const hasOrderButton = tab === 'orders' && mayOrder;
  return (
    <main className="page">
      <PageHeader
        title={
          <span className="clamp-2 header__name">
            <Name>{supplier.name}</Name>
          </span>
        }
        subtitle={Boolean(supplier.paymentTerms) && `${supplier.paymentTerms} jours`}
        showBack
        rightAction={
          (can('suppliers:edit') || can('suppliers:delete')) && (
            <IconButton icon="other-actions" label="Plus d'actions" onClick={() => setSheet({ name: 'actions' })} />
          )
        }
      />
      {lists.error !== null && (
        <BandeauReessayer
          className="supplier-notice"
          titre="Bordereaux non actualisés"
          erreur={lists.erreurLecture}
          onRetry={lists.refresh}
        />
      )}
      <SupplierTabs
        tab={tab}
        counts={{
          settlements: settlements.length > 0 ? String(settlements.length) : undefined,
          documents: countOf(documents),
          orders: countOf(orders),
        }}
        onChange={showTab}
      />
      {tab !== 'info' && (
        <SupplierTools
          tab={tab}
          filter={filter}
          onChange={changeFilter}
          onFilters={() => setSheet({ name: 'filters' })}
        />
      )}
      <PullToRefresh key={tab} onRefresh={refresh} className={hasOrderButton ? 'list scroll--actions' : 'list'}>
        {rows[tab]()}
      </PullToRefresh>
      {hasOrderButton && (
        <>
          <RoundButton
            icon="replenishment"
            label="Réapprovisionnement automatique"
            hint="Calcul auto des besoins"
            isSecond
            onClick={replenish}
          />
          <RoundButton label="Nouveau bon de commande" onClick={newOrder} />
        </>
      )}
      {tab === 'settlements' && selection.chosen.length > 1 && (
        <footer className="merge-bar">
          <Button
            look="main"
            icon="merge"
            onClick={() => setSheet({ name: 'merge', settlements: selection.chosen })}
          >{`Fusionner ${selection.chosen.length} bordereaux`}</Button>
        </footer>
      )}
      <SupplierSheets
        sheet={sheet}
        onSheet={setSheet}
        supplier={supplier}
        orders={orders.rows}
        tab={tab}
        filter={filter}
        onFilter={changeFilter}
        onClearFilter={clearFilter}
        commands={commands}
        onRefresh={refresh}
        onSettlement={(settlementId) => openSettlement({ id: settlementId })}
        onDeleteOrder={deleteOrder}
        onOrderSaved={setSavedOrder}
        onMerged={selection.end}
      />
      {savedOrder && <SavedOrderNotice order={savedOrder} onEnd={() => setSavedOrder(undefined)} />}
    </main>
  );
}

const countOf = ({ shown, isEnd }: DatedPages<unknown> & { shown: readonly unknown[] }): string | undefined => {
  if (shown.length === 0) return undefined;
  return isEnd ? String(shown.length) : `${shown.length}+`;
};

interface NoSupplierProps {
  lists: ReturnType<typeof useSuppliers>;
  onRetry: () => void;
}

/** He is not in the list: it may not have been read yet, or he was archived. */
function NoSupplier({ lists, onRetry }: NoSupplierProps) {
  const { loading, rafraichissement, error, erreurLecture } = lists;
  const isWaiting = loading || rafraichissement;
  const { titre, message } = classerErreurLecture(erreurLecture);
  return (
    <main className="page">
      <PageHeader
        title={isWaiting || error !== null ? 'Fournisseur' : 'Introuvable'}
        subtitle={isWaiting && 'Chargement…'}
        showBack
      />
      <div className="scroll list">
        {isWaiting ? (
          <ListSkeleton rows={6} />
        ) : error !== null ? (
          <EmptyState
            variant="error"
            title={titre}
            message={message}
            action={{ label: 'Réessayer', onClick: onRetry }}
          />
        ) : (
          <EmptyState
            variant="error"
            title="Fournisseur introuvable"
            message="Cette fiche n’existe plus ou n’est pas accessible."
          />
        )}
      </div>
    </main>
  );
}

/** What the list asked for is done once, not again after a step back. */
function useActionOfAddress(onAction: (action: string) => void): void {
  const { pathname, search } = useLocation();
  const go = useGo();
  const act = useLatest(onAction);
  const action = new URLSearchParams(search).get('action');
  useEffect(() => {
    if (action === null) return;
    go(pathname, { replace: true });
    act.current(action);
  }, [action, pathname, go, act]);
}
