import { memo, type RefObject, useEffect, useMemo, useRef, useState } from 'react';
import { BandeauAvis } from '../kit/BandeauAvis';
import { IconButton } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { SearchField } from '../kit/fields/SearchField';
import { vibrate } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { LongList } from '../kit/LongList';
import { Num } from '../kit/Num';
import { useScreenState } from '../kit/screenState';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { platform } from '../link/platform';
import { ProductFamiliesNotice } from '../products/ProductFamiliesNotice';
import type { Product, ProductPackaging } from '../products/productRecord';
import { stockOfProduct } from '../products/stockEntrepot';
import type { ProductFamilies } from '../products/useProductFamilies';
import { AjoutArticleSheet } from './AjoutArticleSheet';
import { type FamilyHeading, headingAt, searchArticles } from './articleSearch';
import type { Cart } from './cart';
import { msgArticlesAjoutes, trouverColis } from './colisDeVente';
import { LigneResultatArticle, type LigneResultatArticleProps } from './LigneResultatArticle';
import type { OrderEntry } from './orderEntry';
import { unitsInCart } from './orderFigures';
import { searchNotices } from './orderNotices';
import { resoudrePrixUnitaire } from './prices';

interface ArticleSearchSheetProps {
  entry: OrderEntry;
  families: ProductFamilies;
  onClose: () => void;
}

const NO_PACKAGINGS: readonly ProductPackaging[] = [];

/** The catalogue, from which one article after the other is put into the cart. */
export function ArticleSearchSheet({ entry, families, onClose }: ArticleSearchSheetProps) {
  const catalogue = useScreenState(entry.catalogue);
  const { client, cart } = useScreenState(entry);
  const [search, setSearch] = useState('');
  const [adding, setAdding] = useState<Product>();
  const [showsNotices, setShowsNotices] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  const { feedback, countAddition } = useAddFeedback(field);
  useEffect(() => {
    vibrate(8);
    entry.refreshForSearch();
  }, [entry]);

  const { products, packagings, prices, stocks, colis, loading, error } = catalogue;
  const categoryId = client?.pricingCategoryId;
  const pricing = useMemo(
    () => ({ categoryId, prices, packagings, products }),
    [categoryId, prices, packagings, products],
  );
  const stock = adding && stockOfProduct(stocks, adding.id, entry.warehouseId);

  return (
    <>
      <BottomSheet
        open
        onClose={onClose}
        initialHeightPct={95}
        header={
          <>
            <div className="order-search__head">
              {feedback ? (
                <p className="order-search__feedback" role="status">
                  {feedback}
                </p>
              ) : (
                <>
                  <Icon name="search" />
                  <h2 className="sheet__title">Rechercher un article</h2>
                </>
              )}
              <IconButton icon="close" label="Fermer la recherche" onClick={onClose} />
            </div>
            <SearchField
              ref={field}
              value={search}
              onChange={setSearch}
              placeholder="Produit, code, catégorie…"
              ariaLabel="Rechercher un article"
              autoFocus
            />
          </>
        }
      >
        <BandeauAvis
          avis={searchNotices(catalogue, entry)}
          deplies={showsNotices}
          onBasculer={() => setShowsNotices(!showsNotices)}
        />
        <ProductFamiliesNotice error={families.error} hasRows={families.rows !== null} onRetry={families.reload} />
        {loading && (
          <p className="order-waiting">
            <Icon name="waiting" size={16} />
            <span>Chargement du catalogue…</span>
          </p>
        )}
        {!loading && error !== null && (
          <EmptyState variant="error" title={error} action={{ label: 'Recharger', onClick: entry.reload }} />
        )}
        {!loading && error === null && (
          <Results
            // Each search begins at its first article.
            key={search}
            search={search}
            families={families}
            pricing={pricing}
            stocks={stocks}
            cart={cart}
            warehouseId={entry.warehouseId}
            disabled={!client}
            onChoose={setAdding}
          />
        )}
      </BottomSheet>
      {adding && stock && (
        <AjoutArticleSheet
          open
          onClose={() => setAdding(undefined)}
          product={adding}
          packagings={packagings.get(adding.id) ?? NO_PACKAGINGS}
          resolvePrice={(product, packagingId) => {
            const packaging = trouverColis(packagings.get(product.id), packagingId);
            return resoudrePrixUnitaire(product, packaging, categoryId, prices);
          }}
          stockInfo={stock}
          forecast={stock.warehouse - unitsInCart(cart, adding.id)}
          stockBreakdown={stock.others}
          colisEtat={colis.etat}
          colisErreur={colis.etat === 'erreur' ? colis.erreur : null}
          onReessayerColis={() => void entry.catalogue.relireColisEtPrix(true)}
          onAdd={(quantity, packaging) => {
            entry.add(adding, quantity, packaging);
            setAdding(undefined);
            countAddition();
          }}
        />
      )}
    </>
  );
}

interface ResultsProps extends Omit<LigneResultatArticleProps, 'product' | 'inCart'> {
  search: string;
  families: ProductFamilies;
  cart: Cart;
}

/**
 * The articles under their families. The heading of those in sight stays above them: the one in the list goes with the rows
 * around it.
 */
const Results = memo(function Results({ search, families, cart, ...row }: ResultsProps) {
  const { products } = row.pricing;
  const { matches, labelOf } = families;
  const rows = useMemo(
    () => searchArticles(products, search, { matches, labelOf }),
    [products, search, matches, labelOf],
  );
  const [passed, setPassed] = useState<FamilyHeading>();
  const place = useMemo(
    () => ({ read: () => 0, write: (row: number) => setPassed(headingAt(rows, Math.floor(row))) }),
    [rows],
  );
  const heading = passed ?? headingAt(rows, 0);
  if (!heading) return <p className="picker__none">{search ? 'Aucun produit trouvé' : 'Catalogue vide'}</p>;
  return (
    <div>
      <div className="order-search__heading" aria-hidden="true">
        <Heading {...heading} />
      </div>
      <LongList items={rows} heightPx={80} place={place}>
        {(found) =>
          'family' in found ? (
            <Heading key={`#${found.family}`} {...found} />
          ) : (
            <LigneResultatArticle
              key={found.product.id}
              product={found.product}
              inCart={unitsInCart(cart, found.product.id)}
              {...row}
            />
          )
        }
      </LongList>
    </div>
  );
});

const Heading = ({ family, count }: FamilyHeading) => (
  <h3 className="order-search__family">
    <span>{family}</span> <Num>({count})</Num>
  </h3>
);

const FEEDBACK_MS = 4_000;
/** The sheet of the article has slid away. */
const REFOCUS_MS = 250;

/** Counts the articles added since the search was opened, tells so for a while, and leads back to the search field. */
function useAddFeedback(field: RefObject<HTMLInputElement | null>) {
  const [added, setAdded] = useState(0);
  const [forgotten, setForgotten] = useState(0);
  useEffect(() => {
    if (added === 0) return;
    const stops = [
      platform.after(FEEDBACK_MS, () => setForgotten(added)),
      platform.after(REFOCUS_MS, () => {
        field.current?.focus();
        field.current?.select();
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [added, field]);
  return { feedback: added > forgotten && msgArticlesAjoutes(added), countAddition: () => setAdded(added + 1) };
}
