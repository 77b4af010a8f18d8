import { memo, useEffect, useMemo, useState } from 'react';
import { useScreenState } from '../kit/screenState';
import { ArticleResults, ArticleSearch, useAdditions } from '../products/article-search/ArticleSearch';
import { searchArticles } from '../products/article-search/searchArticles';
import type { Product, ProductPackaging } from '../products/productRecord';
import { stockOfProduct } from '../products/stockEntrepot';
import type { ProductFamilies } from '../products/useProductFamilies';
import { AjoutArticleSheet } from './AjoutArticleSheet';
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
  const additions = useAdditions(msgArticlesAjoutes);
  useEffect(() => entry.refreshForSearch(), [entry]);

  const { products, packagings, prices, stocks, colis, loading, error } = catalogue;
  const categoryId = client?.pricingCategoryId;
  const pricing = useMemo(
    () => ({ categoryId, prices, packagings, products }),
    [categoryId, prices, packagings, products],
  );
  const stock = adding && stockOfProduct(stocks, adding.id, entry.warehouseId);

  return (
    <>
      <ArticleSearch
        search={search}
        onSearch={setSearch}
        onClose={onClose}
        additions={additions}
        notices={searchNotices(catalogue, entry)}
        families={families}
        loading={loading}
        error={error}
        onReload={entry.reload}
      >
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
      </ArticleSearch>
      {adding && stock && (
        <AjoutArticleSheet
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
            additions.countAddition();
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

const Results = memo(function Results({ search, families, cart, ...row }: ResultsProps) {
  const { products } = row.pricing;
  const { matches, labelOf } = families;
  const rows = useMemo(
    () => searchArticles(products, search, { matches, labelOf }),
    [products, search, matches, labelOf],
  );
  return (
    <ArticleResults rows={rows} search={search} heightPx={80}>
      {({ product }) => (
        <LigneResultatArticle key={product.id} product={product} inCart={unitsInCart(cart, product.id)} {...row} />
      )}
    </ArticleResults>
  );
});
