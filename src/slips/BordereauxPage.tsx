import { type ComponentType, type ReactNode, useCallback, useDeferredValue, useEffect, useMemo, useState } from 'react';
import { useSearchParams } from 'react-router';
import { IconButton } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { formatAriary } from '../kit/formats';
import { vibrate } from '../kit/gestures';
import { useGo } from '../kit/go';
import { Icon } from '../kit/icons';
import { ListSkeleton } from '../kit/lists/ListSkeleton';
import { PullToRefresh } from '../kit/lists/PullToRefresh';
import { Num } from '../kit/Num';
import { useReloadOnReconnect } from '../kit/online';
import { PageHeader } from '../kit/PageHeader';
import { messageErreurAvecConseil } from '../kit/reads/erreurLecture';
import { OldData } from '../kit/reads/ReadView';
import { recordPath } from '../kit/reads/reads';
import { useSessionState } from '../kit/sessionState';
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
import type { AmountFilter } from './slipRecord';
import { useFilteredSlips } from './useFilteredSlips';
import { useSearchInUse } from './useSearchInUse';
import './BordereauxPage.css';

/** Until the second view is there. */
export const AgendaSkeleton = ({ children }: Pick<AgendaProps, 'children'>) => (
  <>
    {children}
    <div className="scroll">
      <ListSkeleton rows={6} />
    </div>
  </>
);

export interface AgendaProps {
  amountFilter: AmountFilter;
  /** `refreshNow` is running. */
  refreshing: boolean;
  /** Reads the slips again; the page does so by itself when the link comes back. */
  refreshNow: () => void;
  /** The tabs of the amounts. */
  children: ReactNode;
}

interface BordereauxPageProps {
  /** The second view, with code of its own. */
  Agenda: ComponentType<AgendaProps>;
}

/** Unlike the rest of the list's state, the view chosen last is never too old. */
const useView = () => useSessionState<ListViewState['view']>('bordereaux.view', DEFAULT_LIST_VIEW.view);

/**
 * The slips of the active warehouse, as a list or as the agenda of their collection. `?recherche=…` opens the list with
 * this search, as if it had been left so.
 */
export function BordereauxPage(page: BordereauxPageProps) {
  const search = useSearchParams()[0].get('recherche');
  const go = useGo();
  const [, show] = useView();
  useEffect(() => {
    if (search === null) return;
    saveListViewState({ state: { ...DEFAULT_LIST_VIEW, search }, scrollY: 0 });
    show('list');
    go('/bordereaux', { replace: true });
  }, [search, show, go]);
  return search === null && <SlipList {...page} />;
}

function SlipList({ Agenda }: BordereauxPageProps) {
  const [opening] = useState(readListViewState);
  const [filters, setFilters] = useState(opening.state);
  const [shown, show] = useView();
  const isAgenda = shown === 'agenda';
  // To find the day of thousands of slips takes a slow phone longer than a tap may wait for its answer.
  const AgendaView: ComponentType<AgendaProps> = useDeferredValue(isAgenda, false) ? Agenda : AgendaSkeleton;
  const view = useMemo(() => ({ ...filters, view: shown }), [filters, shown]);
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
    setFilters((current) => ({ ...current, ...changes, visibleCount: ROWS_PER_PAGE }));
    place.write(0);
  };
  const showMore = () =>
    setFilters((current) => ({
      ...current,
      visibleCount: Math.min(current.visibleCount + ROWS_PER_PAGE, filtered.length),
    }));

  const search = useSearchInUse();
  const go = useGo();
  const open = useCallback((id: string) => go(recordPath('bordereaux', id)), [go]);
  const amountTabs = !search.inUse && (
    <AmountTabs
      value={view.amountFilter}
      badges={isAgenda ? {} : slips.countByAmount}
      onChange={(amountFilter) => filter({ amountFilter })}
    />
  );

  return (
    <main className="page" onFocus={search.onFocus} onBlur={search.onBlur}>
      <PageHeader
        key={shown}
        title="Bordereaux"
        subtitle={
          isAgenda ? (
            'Agenda des recouvrements'
          ) : ready ? (
            <Num>
              {filtered.length} · {formatAriary(totalOf(filtered))}
            </Num>
          ) : content === 'waiting' ? (
            'Chargement…'
          ) : (
            'Non chargés'
          )
        }
        search={
          isAgenda
            ? undefined
            : {
                value: view.search,
                onChange: (text) => filter({ search: text }),
                placeholder: 'N° bordereau, client…',
              }
        }
        rightAction={
          <IconButton
            icon={isAgenda ? 'slips' : 'agenda'}
            label={isAgenda ? 'Liste' : 'Agenda'}
            onClick={() => {
              vibrate(15);
              show(isAgenda ? 'list' : 'agenda');
            }}
          />
        }
      />
      <WarehouseBar name={currentWarehouseName} onChange={changeWarehouse} />
      {!isAgenda && !search.inUse && (
        <StatusFilters
          value={view.statusFilter}
          counts={ready ? slips.countByStatus : undefined}
          onChange={(statusFilter) => filter({ statusFilter, amountFilter: 'all' })}
        />
      )}
      {!isAgenda && amountTabs}
      {isAgenda ? (
        <AgendaView amountFilter={view.amountFilter} refreshing={refreshing} refreshNow={reload}>
          {amountTabs}
        </AgendaView>
      ) : (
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
      )}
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
export function RefreshState({ lastReadAt, error, perimee, refreshing, onRetry }: RefreshStateProps) {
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
