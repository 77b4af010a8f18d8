import { useCallback, useEffect, useState } from 'react';
import { useSearchParams } from 'react-router';
import { EmptyState } from '../kit/EmptyState';
import { messageErreurAvecConseil } from '../kit/erreurLecture';
import { formatAriary } from '../kit/formats';
import { useGo } from '../kit/go';
import { Icon } from '../kit/icons';
import { ListSkeleton } from '../kit/ListSkeleton';
import { Num } from '../kit/Num';
import { useReloadOnReconnect } from '../kit/online';
import { PageHeader } from '../kit/PageHeader';
import { PullToRefresh } from '../kit/PullToRefresh';
import { OldData } from '../kit/ReadView';
import { recordPath } from '../kit/reads';
import { WarehouseBar } from '../kit/WarehouseBar';
import { useWarehouse } from '../kit/warehouses';
import {
  DEFAULT_LIST_VIEW,
  type ListViewState,
  ROWS_PER_PAGE,
  readListViewState,
  saveListViewState,
  useScrollRestore,
} from './listViewState';
import { AmountTabs, StatusFilters } from './SlipFilters';
import { SlipRows } from './SlipRows';
import { totalOf } from './slipList';
import { useFilteredSlips } from './useFilteredSlips';
import { useSearchInUse } from './useSearchInUse';
import './BordereauxPage.css';

/** The slips of the active warehouse. `?recherche=…` opens the list with this search, as if it had been left so. */
export function BordereauxPage() {
  const search = useSearchParams()[0].get('recherche');
  const go = useGo();
  useEffect(() => {
    if (search === null) return;
    saveListViewState({ state: { ...DEFAULT_LIST_VIEW, search }, scrollY: 0 });
    go('/bordereaux', { replace: true });
  }, [search, go]);
  return search === null && <SlipList />;
}

function SlipList() {
  const [opening] = useState(readListViewState);
  const [view, setView] = useState(opening.state);
  const place = useScrollRestore(opening, view);
  const { warehouseId, currentWarehouseName, changeWarehouse } = useWarehouse();
  const slips = useFilteredSlips({ ...view, byWarehouseId: warehouseId });
  const { filtered, ready, error, refresh } = slips;

  const [refreshing, setRefreshing] = useState(false);
  const reload = async () => {
    setRefreshing(true);
    await refresh();
    setRefreshing(false);
  };
  useReloadOnReconnect(error !== null && !refreshing, reload);

  const content = ready ? (filtered.length > 0 ? 'rows' : 'none') : slips.loading || refreshing ? 'waiting' : 'failed';
  const filter = (changes: Partial<ListViewState>) => {
    setView((current) => ({ ...current, ...changes, visibleCount: ROWS_PER_PAGE }));
    place.write(0);
  };
  const showMore = () =>
    setView((current) => ({
      ...current,
      visibleCount: Math.min(current.visibleCount + ROWS_PER_PAGE, filtered.length),
    }));

  const search = useSearchInUse();
  const go = useGo();
  const open = useCallback((id: string) => go(recordPath('bordereaux', id)), [go]);

  return (
    <main className="page" onFocus={search.onFocus} onBlur={search.onBlur}>
      <PageHeader
        title="Bordereaux"
        subtitle={
          ready ? (
            <Num>
              {filtered.length} · {formatAriary(totalOf(filtered))}
            </Num>
          ) : content === 'waiting' ? (
            'Chargement…'
          ) : (
            'Non chargés'
          )
        }
        search={{
          value: view.search,
          onChange: (text) => filter({ search: text }),
          placeholder: 'N° bordereau, client…',
        }}
      />
      <WarehouseBar name={currentWarehouseName} onChange={changeWarehouse} />
      {!search.inUse && (
        <>
          <StatusFilters
            value={view.statusFilter}
            counts={ready ? slips.countByStatus : undefined}
            onChange={(statusFilter) => filter({ statusFilter, amountFilter: 'all' })}
          />
          <AmountTabs
            value={view.amountFilter}
            badges={slips.countByAmount}
            onChange={(amountFilter) => filter({ amountFilter })}
          />
        </>
      )}
      <PullToRefresh onRefresh={refresh} className={content === 'rows' ? 'list slips' : 'slips--message'}>
        {ready && <RefreshState {...slips} refreshing={refreshing} onRetry={reload} />}
        {content === 'rows' && (
          <SlipRows
            slips={filtered}
            filters={`${view.statusFilter} ${view.amountFilter} ${view.search}`}
            visibleCount={view.visibleCount}
            place={place}
            onOpen={open}
            onMore={showMore}
          />
        )}
        {content === 'none' && <NoSlip view={view} warehouse={currentWarehouseName} />}
        {content === 'waiting' && <ListSkeleton rows={8} />}
        {content === 'failed' && (
          <EmptyState
            variant="error"
            title="Bordereaux non chargés"
            message={messageErreurAvecConseil(error, 'Vérifiez la connexion.')}
            action={{ label: 'Réessayer', onClick: reload }}
          />
        )}
      </PullToRefresh>
    </main>
  );
}

interface RefreshStateProps {
  lastReadAt: number | null;
  error: string | null;
  perimee: boolean;
  refreshing: boolean;
  onRetry: () => void;
}

/** Says when the slips shown are older than they should be. */
function RefreshState({ lastReadAt, error, perimee, refreshing, onRetry }: RefreshStateProps) {
  if (error !== null) return <OldData error={error} readAt={lastReadAt} reading={refreshing} onRetry={onRetry} />;
  return (
    perimee && (
      <p className="slips__state" role="status">
        <span>
          <Icon name="waiting" size={16} />
          Mise à jour…
        </span>
      </p>
    )
  );
}

function NoSlip({ view: { search, statusFilter }, warehouse }: { view: ListViewState; warehouse: string }) {
  if (search.trim()) return <EmptyState icon="search" title="Aucun résultat" message="Essayez un autre terme" />;
  const messages = {
    validated: `Aucun bordereau en cours pour ${warehouse}.`,
    archived: `Aucun bordereau archivé pour ${warehouse}.`,
    litige: 'Aucun bordereau en litige.',
  };
  return <EmptyState icon="slips" title="Aucun bordereau" message={messages[statusFilter]} />;
}
