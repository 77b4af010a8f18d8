import { useCallback, useMemo, useState } from 'react';
import { IconButton, RoundButton } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { useGo } from '../kit/go';
import { ListSkeleton } from '../kit/lists/ListSkeleton';
import { PullToRefresh } from '../kit/lists/PullToRefresh';
import { TabBar } from '../kit/lists/TabBar';
import { PageHeader } from '../kit/PageHeader';
import { BandeauReessayer } from '../kit/reads/BandeauReessayer';
import { ReadView } from '../kit/reads/ReadView';
import { recordPath } from '../kit/reads/reads';
import { useSearchState, useSessionState } from '../kit/sessionState';
import { WarehouseBar } from '../kit/WarehouseBar';
import { useWarehouse } from '../kit/warehouses';
import { can } from '../shell/rights';
import { CatalogueRows } from './CatalogueRows';
import { type CatalogueItem, KINDS, type Kind } from './catalogueKinds';
import { shownItems } from './catalogueSearch';
import { archiveLinkedProduct } from './deleteItem';
import { EditedItem } from './EditedItem';
import { familyNames } from './families';
import { ItemActions } from './ItemActions';
import { ProductFamiliesNotice } from './ProductFamiliesNotice';
import { useCatalogue } from './useCatalogue';
import { useItemCommands } from './useItemCommands';
import { useProductFamilies } from './useProductFamilies';

/** `form` without an item: for a new one. */
type OpenSheet = { name: 'form'; item?: CatalogueItem } | { name: 'actions'; item: CatalogueItem };

/** What the business sells, and the crates and bottles that come back to it. */
export function ProductsList() {
  const { warehouseId, currentWarehouseName, changeWarehouse } = useWarehouse();
  const { lists, stocks, refresh, ...catalogue } = useCatalogue(warehouseId);
  const families = useProductFamilies();
  const [storedKind, setKind] = useSessionState<Kind>('products.tab', 'products');
  const kind = TABS.includes(storedKind) ? storedKind : 'products';
  const [search, setSearch] = useSearchState('products');
  const [showsArchived, setShowsArchived] = useState(false);
  const [sheet, setSheet] = useState<OpenSheet>();
  const close = () => setSheet(undefined);
  const commands = useItemCommands({
    onArchived: catalogue.setArchived,
    onDeleted: catalogue.remove,
    onDoubt: refresh,
    linkedProduct: archiveLinkedProduct,
  });
  const closeAnd = (command: () => Promise<void>) => () => {
    close();
    void command();
  };
  const go = useGo();
  const { itemType, icon, searchFor, count, nothing, add, rights } = KINDS[kind];
  const mayEdit = can(rights.edit);

  const { data, reading } = lists[kind];
  const { rows: familyRows } = families;
  const shown = useMemo(
    () => shownItems(data ?? [], { showsArchived, search }, familyNames(familyRows)),
    [data, showsArchived, search, familyRows],
  );
  const open = useCallback(
    (item: CatalogueItem) =>
      kind === 'products' ? go(recordPath('produits', item.id)) : setSheet({ name: 'form', item }),
    [kind, go],
  );
  const showActions = useCallback((item: CatalogueItem) => setSheet({ name: 'actions', item }), []);

  return (
    <main className="page">
      <PageHeader
        title="Produits"
        subtitle={data ? count(shown.length) : reading && 'Chargement…'}
        search={{ value: search, onChange: setSearch, placeholder: searchFor }}
        rightAction={
          <>
            {can('movements:view') && (
              <IconButton icon="movements" label="Mouvements de stock" onClick={() => go('/mouvements-stock')} />
            )}
            <IconButton
              icon="archive"
              className={showsArchived ? 'is-brand' : undefined}
              label={showsArchived ? 'Voir actifs' : 'Voir archivés'}
              onClick={() => setShowsArchived(!showsArchived)}
            />
          </>
        }
      />
      <WarehouseBar name={currentWarehouseName} onChange={changeWarehouse} />
      <TabBar
        label="Catalogue"
        options={TABS.map((tab) => ({ value: tab, label: KINDS[tab].label, badge: lists[tab].data?.length }))}
        value={kind}
        onChange={setKind}
      />
      <PullToRefresh onRefresh={refresh} className="list scroll--action">
        {kind === 'products' && (
          <ProductFamiliesNotice error={families.error} hasRows={families.rows !== null} onRetry={families.reload} />
        )}
        {data && stocks.error !== null && !stocks.reading && (
          <BandeauReessayer titre="Stock par entrepôt illisible" erreur={stocks.cause} onRetry={refresh} />
        )}
        <ReadView read={lists[kind]} waiting={<ListSkeleton rows={8} />}>
          {() =>
            stocks.loading ? (
              <ListSkeleton rows={8} />
            ) : shown.length === 0 ? (
              <EmptyState icon={icon} title={search ? 'Aucun résultat' : nothing} />
            ) : (
              <CatalogueRows
                kind={kind}
                items={shown}
                chosenBy={[kind, showsArchived, search].join()}
                stocks={stocks.error === null ? stocks.data?.[itemType] : undefined}
                familyOf={families.labelOf}
                onOpen={kind === 'products' || mayEdit ? open : undefined}
                onActions={mayEdit || can(rights.delete) ? showActions : undefined}
              />
            )
          }
        </ReadView>
      </PullToRefresh>
      {data && !showsArchived && can(rights.create) && (
        <RoundButton label={add} onClick={() => setSheet({ name: 'form' })} />
      )}

      {sheet?.name === 'actions' && (
        <ItemActions
          kind={kind}
          item={sheet.item}
          isDeleting={commands.deletingId === sheet.item.id}
          onEdit={() => setSheet({ name: 'form', item: sheet.item })}
          onArchive={closeAnd(() => commands.archive(kind, sheet.item))}
          onRestore={closeAnd(() => commands.restore(kind, sheet.item))}
          onDelete={closeAnd(() => commands.remove(kind, sheet.item))}
          onClose={close}
        />
      )}
      {sheet?.name === 'form' && (
        <EditedItem
          key={sheet.item?.id}
          kind={kind}
          item={sheet.item}
          onSaved={(saved) => catalogue.save(kind, saved)}
          onDoubt={() => void lists[kind].refresh()}
          onClose={close}
        />
      )}
    </main>
  );
}

const TABS = Object.keys(KINDS) as Kind[];
