import { memo } from 'react';
import { Chip } from '../kit/Chip';
import { formatAriary, formatNombre } from '../kit/formats';
import { onTap } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { Name, Num } from '../kit/Num';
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
    <button
      type="button"
      className="action found-article tap"
      disabled={disabled}
      onClick={onTap(() => onChoose(product), 8)}
    >
      <span className="tile">
        <Icon name="products" />
      </span>
      <span className="action__text">
        <b className="clamp-2">
          <Name>{product.name || '—'}</Name>
        </b>
        <span className="found-article__prices">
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
        </span>
      </span>
      <span className="found-article__stock">
        <b className={`is-${stockTone(available)}`}>
          <Num>{formatNombre(available, 2)}</Num> <span>dispo</span>
        </b>
        {inCart > 0 && (
          <Chip tone="info">
            <Num>{`×${formatNombre(inCart, 2)} u.`}</Num>
          </Chip>
        )}
      </span>
      <Icon name="next" size={16} className="is-muted" />
    </button>
  );
});
