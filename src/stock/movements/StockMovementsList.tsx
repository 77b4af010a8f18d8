import { useMemo, useState } from 'react';
import { Button, IconButton, SmallButton } from '../../kit/Button';
import { EmptyState } from '../../kit/EmptyState';
import { formatNombre } from '../../kit/formats';
import { Icon } from '../../kit/icons';
import { KpiTile } from '../../kit/KpiTile';
import { ListSkeleton } from '../../kit/lists/ListSkeleton';
import { LongList } from '../../kit/lists/LongList';
import { PullToRefresh } from '../../kit/lists/PullToRefresh';
import { TabBar } from '../../kit/lists/TabBar';
import { Name } from '../../kit/Num';
import { PageHeader } from '../../kit/PageHeader';
import { BandeauReessayer } from '../../kit/reads/BandeauReessayer';
import { consigneTotauxMouvements } from '../../kit/reads/consigneSuite';
import { classerErreurLecture } from '../../kit/reads/erreurLecture';
import { useRead } from '../../kit/reads/useRead';
import { useSearchState, useSessionState } from '../../kit/sessionState';
import { WarehouseBar } from '../../kit/WarehouseBar';
import { useWarehouse } from '../../kit/warehouses';
import { ItemPicker } from '../ItemPicker';
import { ITEM_TYPE_TABS, ITEM_TYPES, type ItemTypeTab, readItems } from '../stockItems';
import { MovementFilters } from './MovementFilters';
import { MovementRow } from './MovementRow';
import { type ItemType, type KindFilter, movementTotals } from './movementKinds';
import { type FollowedItem, useMovements } from './useMovements';
import './StockMovementsList.css';

const SKELETON_ROWS = 6;

type History = ReturnType<typeof useMovements>;

/** Where the stock of one article, bottle or crate came from, and where it went. */
export function StockMovementsList() {
  const { warehouseId, currentWarehouseName, changeWarehouse } = useWarehouse();
  const catalogue = useRead({ of: 'articles', read: readItems });
  const [storedTab, setTab] = useSessionState<ItemTypeTab>('stock_movements.tab', 'all');
  const tab = ITEM_TYPE_TABS.some(({ value }) => value === storedTab) ? storedTab : 'all';
  const [stored, follow] = useSessionState<FollowedItem | null>('stock_movements.selectedItem', null);
  const followed = typeof stored?.id === 'string' && Object.keys(ITEM_TYPES).includes(stored.type) ? stored : null;
  const [search, setSearch] = useSearchState('stock_movements');
  const [kind, setKind] = useState<KindFilter>('all');
  const [sheet, setSheet] = useState<'articles' | 'filters'>();
  const close = () => setSheet(undefined);
  const choose = () => setSheet('articles');

  const isFollowed = ({ id, type }: FollowedItem) => followed !== null && id === followed.id && type === followed.type;
  const name = catalogue.data?.items.find(isFollowed)?.name ?? followed?.id ?? '';

  const history = useMovements(followed, { kind, warehouseId, search });
  const { kept, isEnd, failure } = history;
  const filters = (kind === 'all' ? 0 : 1) + (warehouseId ? 1 : 0);
  const isLoading = catalogue.loading || (catalogue.reading && catalogue.error !== null);
  const isFailed = catalogue.error !== null || failure?.page === 'first';
  const hasNone = history.reading !== 'first' && kept.length === 0 && isEnd;
  return (
    <main className="page">
      <PageHeader
        title="Mouvements"
        subtitle={
          isLoading || history.reading === 'first'
            ? 'Chargement…'
            : !isFailed && (
                <>
                  <span>{movementsText(kept.length)}</span>
                  {followed && !isEnd && <span> (les plus récents)</span>}
                </>
              )
        }
        search={{ value: search, onChange: setSearch, placeholder: 'Article, document, note…' }}
        rightAction={
          <IconButton icon="filter" label="Filtres" badge={filters || undefined} onClick={() => setSheet('filters')} />
        }
      />
      <WarehouseBar name={currentWarehouseName} onChange={changeWarehouse} />
      <TabBar label="Type d’article" options={ITEM_TYPE_TABS} value={tab} onChange={setTab} />
      <PullToRefresh
        className={isLoading || !(isFailed || !followed || hasNone) ? 'list' : 'scroll--centre'}
        onRefresh={async () => {
          await catalogue.refresh();
          await history.readFirst();
        }}
      >
        {!isLoading && kept.length > 0 && <Totals history={history} />}
        {followed && <Followed item={followed} name={followed.name} onChange={choose} />}
        {isLoading ? (
          <ListSkeleton rows={SKELETON_ROWS} />
        ) : catalogue.error !== null ? (
          <Failure cause={catalogue.cause} onRetry={catalogue.refresh} />
        ) : followed ? (
          <MovementRows history={history} name={name} isFiltered={search.trim() !== '' || filters > 0} />
        ) : (
          <NoItem counts={catalogue.data?.counts} onChoose={choose} />
        )}
      </PullToRefresh>
      {sheet === 'articles' && (
        <ItemPicker
          items={catalogue.data?.items ?? []}
          followed={followed}
          tab={tab}
          onTab={setTab}
          onClose={close}
          onChoose={(item) => {
            follow(item);
            close();
          }}
        />
      )}
      {sheet === 'filters' && <MovementFilters kind={kind} count={filters} onChange={setKind} onClose={close} />}
    </main>
  );
}

/** Sums of what was read so far and passes the filter. */
function Totals({ history: { kept, rows, shown, isEnd } }: { history: History }) {
  const { entries, exits, transfers, adjustments } = useMemo(() => movementTotals(kept), [kept]);
  const counts = { retenus: kept.length, lus: rows.length, affiches: shown.length };
  return (
    <section className="move-totals">
      <div className="kpis">
        <KpiTile icon="money-in" tone="success" label="Entrées" value={formatNombre(entries, 3)} />
        <KpiTile icon="money-out" tone="brand" label="Sorties" value={formatNombre(exits, 3)} />
        <KpiTile icon="transfer" tone="info" label="Transferts" value={formatNombre(transfers)} />
        <KpiTile icon="adjustment" tone="warning" label="Ajust." value={formatNombre(adjustments)} />
      </div>
      {!isEnd && <p className="kpi__sub">{consigneTotauxMouvements(counts)}</p>}
    </section>
  );
}

function Followed({ item, name, onChange }: { item: FollowedItem; name: string; onChange: () => void }) {
  return (
    <section className="card card--row move-item" aria-label="Article suivi">
      <span className="tile">
        <Icon name={ITEM_TYPES[item.type].icon} />
      </span>
      <div className="action__text">
        <p className="action__sub">Article suivi</p>
        <p className="action__label clamp-2">
          <Name>{name}</Name>
        </p>
      </div>
      <SmallButton onClick={onChange}>Changer</SmallButton>
    </section>
  );
}

function MovementRows({ history, name, isFiltered }: { history: History; name: string; isFiltered: boolean }) {
  const { rows, kept, shown, isEnd, reading, failure, showMore, readNext, retry } = history;
  if (reading === 'first') return <ListSkeleton rows={SKELETON_ROWS} />;
  if (failure?.page === 'first') return <Failure cause={failure.cause} onRetry={retry} />;
  if (kept.length === 0 && isEnd) {
    return <EmptyState icon="families" title={isFiltered ? 'Aucun résultat' : 'Aucun mouvement pour cet article'} />;
  }
  const rest = kept.length - shown.length;
  return (
    <>
      <LongList items={shown} heightPx={150}>
        {(movement, index) => <MovementRow key={movement.id} movement={movement} name={name} position={index} />}
      </LongList>
      {kept.length === 0 && (
        <p className="move-end">
          <span>{`Aucun mouvement correspondant parmi les ${formatNombre(rows.length)} déjà lus.`}</span>{' '}
          <span>{reading ? 'Lecture des plus anciens…' : 'Appuyez sur « Charger plus » pour remonter.'}</span>
        </p>
      )}
      {failure && <BandeauReessayer erreur={failure.cause} onRetry={retry} />}
      {rest > 0 ? (
        <Button onClick={showMore}>{`Afficher ${Math.min(30, rest)} de plus (${formatNombre(rest)} restants)`}</Button>
      ) : isEnd ? (
        <p className="move-end">{movementsText(kept.length)}</p>
      ) : (
        <Button busy={reading === 'next'} onClick={readNext}>
          {reading ? 'Lecture en cours…' : 'Charger plus (mouvements plus anciens)'}
        </Button>
      )}
    </>
  );
}

function NoItem({ counts, onChoose }: { counts?: Record<ItemType, number>; onChoose: () => void }) {
  return (
    <>
      <EmptyState
        icon="families"
        title="Choisissez un article"
        message="Sélectionnez un produit, une bouteille ou un casier pour voir son historique de mouvements de stock."
        action={{ label: 'Choisir un article', onClick: onChoose }}
      />
      {counts && (
        <p className="move-end">
          {`${formatNombre(counts.product)} produits · ${formatNombre(counts.bottle)} bouteilles · ${formatNombre(counts.crate)} casiers`}
        </p>
      )}
    </>
  );
}

function Failure({ cause, onRetry }: { cause: unknown; onRetry: () => void }) {
  const { titre, message } = classerErreurLecture(cause);
  return (
    <EmptyState variant="error" title={titre} message={message} action={{ label: 'Réessayer', onClick: onRetry }} />
  );
}

const movementsText = (count: number): string =>
  count > 1 ? `${formatNombre(count)} mouvements` : `${formatNombre(count)} mouvement`;
