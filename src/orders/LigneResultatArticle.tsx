import { memo } from 'react';
import { formatAriary, formatNombre } from '../kit/formats';
import { Name, Num } from '../kit/Num';
import { FoundArticle } from '../products/article-search/FoundArticle';
import type { Product } from '../products/productRecord';
import { type ProductStocks, stockOfProduct, stockTone } from '../products/stockEntrepot';
import type { Pricing } from './cart';
import { colisParDefaut } from './colisDeVente';
import { prixRemise, resoudrePrixUnitaire } from './prices';

export interface LigneResultatArticleProps {
  product: Product;
  /** Both stay the same objects until something was read, or another customer chosen. */
  pricing: Pricing;
  stocks: ProductStocks;
  warehouseId: string | null;
  /** Its units in the cart. */
  inCart: number;
  disabled: boolean;
  onChoose: (product: Product) => void;
}

/** One article of the search. Its prices and its stock are worked out only here, where it is drawn. */
export const LigneResultatArticle = memo(function LigneResultatArticle({
  product,
  pricing,
  stocks,
  warehouseId,
  inCart,
  disabled,
  onChoose,
}: LigneResultatArticleProps) {
  const { categoryId, prices, packagings } = pricing;
  const { unitPrice, discount } = resoudrePrixUnitaire(product, null, categoryId, prices);
  const price = prixRemise(unitPrice, discount);
  const packaging = colisParDefaut(packagings.get(product.id));
  const packed = packaging && resoudrePrixUnitaire(product, packaging, categoryId, prices);
  const available = stockOfProduct(stocks, product.id, warehouseId).warehouse - inCart;
  return (
    <FoundArticle
      product={product}
      prices={
        <>
          {packaging && packed && (
            <span>
              <Name>{`★ ${packaging.label}`}</Name> <Num>×{packaging.unitsPerPackage}</Num>{' '}
              <Num>{formatAriary(prixRemise(packed.unitPrice, packed.discount))}</Num>
            </span>
          )}
          <Num>{packaging ? `${formatAriary(price)}/u.` : formatAriary(price)}</Num>
          {discount > 0 && <Num className="is-success">{`−${discount}%`}</Num>}
          {discount > 0 && price !== unitPrice && (
            <s className="is-muted">
              <Num>{formatAriary(unitPrice)}</Num>
            </s>
          )}
        </>
      }
      stock={
        <b className={`is-${stockTone(available)}`}>
          <Num>{formatNombre(available, 2)}</Num> <span>dispo</span>
        </b>
      }
      entered={inCart}
      disabled={disabled}
      onChoose={onChoose}
    />
  );
});
