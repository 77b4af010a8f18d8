import { memo, useMemo, useState } from 'react';
import { EmptyState } from '../../kit/EmptyState';
import { Name } from '../../kit/Num';
import { isFalse } from '../../kit/reads/recordValues';
import { useScreenState } from '../../kit/screenState';
import { msgArticlesAjoutes } from '../../orders/colisDeVente';
import { unitsInCart } from '../../orders/orderFigures';
import { ArticleResults, ArticleSearch, useAdditions } from '../../products/article-search/ArticleSearch';
import { estOuvertAchat } from '../../products/colisAchatParDefaut';
import type { Product } from '../../products/productRecord';
import { msgAchatFermeFournisseur, msgArticlesNonProposes } from '../../products/purchaseTexts';
import type { ProductFamilies } from '../../products/useProductFamilies';
import { findWarehouse } from '../order-lines/destinationWarehouse';
import type { Lines } from '../order-lines/orderLines';
import type { SupplierCatalog } from '../order-lines/supplierCatalogue';
import { AddArticleSheet } from './AddArticleSheet';
import { type ArticleOffer, articleOffer, searchOffer } from './articleOffer';
import { ClosedArticleRow, PurchaseArticleRow } from './PurchaseArticleRow';
import type { PurchaseEntry } from './purchaseEntry';
import { type WarehouseStock, warehouseStocks } from './purchaseFigures';
import { searchNotices, unreadableListsText } from './purchaseNotices';
import { SheetSubtitle } from './SheetSubtitle';

interface PurchaseArticleSearchProps {
  entry: PurchaseEntry;
  families: ProductFamilies;
  canEditPrice: boolean;
  onReload: () => void;
  onClose: () => void;
}

/** The catalogue of the supplier, from which one article after the other is put into the order. */
export function PurchaseArticleSearch({
  entry,
  families,
  canEditPrice,
  onReload,
  onClose,
}: PurchaseArticleSearchProps) {
  const { entered, lists: references, plan } = useScreenState(entry.view);
  const [search, setSearch] = useState('');
  const [adding, setAdding] = useState<Product>();
  const additions = useAdditions(msgArticlesAjoutes);

  const { warehouseId, warehouse, plan: openPlan } = plan.choice;
  const { catalog, loading, unreadable, switchesError, stockRows } = references;
  const offer = useMemo(() => articleOffer(references, openPlan, warehouseId), [references, openPlan, warehouseId]);
  const stocks = useMemo(
    () => (stockRows && warehouseId ? warehouseStocks(stockRows, warehouseId) : null),
    [stockRows, warehouseId],
  );
  const isUndecided = openPlan === null && switchesError === null && warehouseId !== null;
  const names = [entry.opened.supplier.name, warehouse].map((name) => name && <Name key={name}>{name}</Name>);
  const family = families.labelOf(adding?.category);

  return (
    <>
      <ArticleSearch
        search={search}
        onSearch={setSearch}
        onClose={onClose}
        subtitle={<SheetSubtitle parts={names} />}
        additions={additions}
        notices={searchNotices(references, plan, offer.closed.length, onReload)}
        families={families}
        loading={loading || isUndecided}
        error={unreadable.catalog || unreadable.products ? unreadableListsText(unreadable) : null}
        onReload={onReload}
      >
        <Results
          // Each search begins at its first article.
          key={search}
          search={search}
          families={families}
          offer={offer}
          catalog={catalog}
          stocks={stocks}
          lines={entered.lines}
          warehouse={warehouse}
          isInactive={isFalse(findWarehouse(references.warehouses ?? [], warehouseId)?.isActive)}
          hasFailed={switchesError !== null}
          onChoose={setAdding}
        />
      </ArticleSearch>
      {adding && estOuvertAchat(openPlan, adding.id) && (
        <AddArticleSheet
          key={adding.id}
          entry={entry}
          product={adding}
          subtitle={<SheetSubtitle parts={[family && <span key="family">{family}</span>, ...names]} />}
          stock={stocks ? stockIn(stocks, adding) : undefined}
          canEditPrice={canEditPrice}
          onClose={() => setAdding(undefined)}
          onAdded={(isNew) => {
            setAdding(undefined);
            if (isNew) additions.countAddition();
          }}
        />
      )}
    </>
  );
}

type Stocks = ReadonlyMap<string, WarehouseStock>;

const NO_STOCK: WarehouseStock = { stock: 0, prevu: 0 };
const stockIn = (stocks: Stocks, { id }: Product): WarehouseStock => stocks.get(id) ?? NO_STOCK;

interface ResultsProps {
  search: string;
  families: ProductFamilies;
  offer: ArticleOffer;
  catalog: SupplierCatalog;
  stocks: Stocks | null;
  lines: Lines;
  warehouse: string;
  isInactive: boolean;
  /** Nobody knows what may be bought. */
  hasFailed: boolean;
  onChoose: (product: Product) => void;
}

const Results = memo(function Results({ search, families, offer, catalog, stocks, lines, ...results }: ResultsProps) {
  const { matches, labelOf } = families;
  const rows = useMemo(() => searchOffer(offer, search, { matches, labelOf }), [offer, search, matches, labelOf]);
  return (
    <ArticleResults rows={rows} search={search} heightPx={92} empty={whyEmpty(catalog, offer, search, results)}>
      {({ product, isClosed }) =>
        isClosed ? (
          <ClosedArticleRow key={product.id} product={product} warehouse={results.warehouse} />
        ) : (
          <PurchaseArticleRow
            key={product.id}
            product={product}
            catalog={catalog}
            stock={stocks ? stockIn(stocks, product) : undefined}
            units={unitsInCart(lines, product.id)}
            onChoose={results.onChoose}
          />
        )
      }
    </ArticleResults>
  );
});

/** Nothing where the search itself explains it. */
function whyEmpty(
  catalog: SupplierCatalog,
  { closed }: ArticleOffer,
  search: string,
  { warehouse, isInactive, hasFailed }: Pick<ResultsProps, 'warehouse' | 'isInactive' | 'hasFailed'>,
) {
  if (catalog.size === 0) {
    return (
      <EmptyState
        title="Aucun produit lié"
        message="Ce fournisseur n'a aucun produit dans son catalogue. Configurez les prix d'achat depuis la fiche produit (Desktop)."
      />
    );
  }
  if (hasFailed) {
    return (
      <EmptyState
        title="Liste des articles indisponible"
        message="Les articles ne sont proposés que lorsque les cases « Achats » des fiches produit sont lues : appuyez sur « Recharger »."
      />
    );
  }
  if (closed.length === 0 || search.trim()) return undefined;
  return (
    <EmptyState
      title="Aucun article proposé"
      message={
        isInactive
          ? msgArticlesNonProposes(closed.length, warehouse, { inactive: true })
          : msgAchatFermeFournisseur(closed.length, warehouse)
      }
    />
  );
}
