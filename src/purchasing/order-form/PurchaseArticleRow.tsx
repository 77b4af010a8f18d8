import { memo } from 'react';
import { formatAriary, formatNombre } from '../../kit/formats';
import { Icon } from '../../kit/icons';
import { Name, Num } from '../../kit/Num';
import { FoundArticle } from '../../products/article-search/FoundArticle';
import { colisAchatDefaut } from '../../products/colisAchatParDefaut';
import type { Product } from '../../products/productRecord';
import { texteAchatFerme } from '../../products/purchaseTexts';
import { stockTone } from '../../products/stockEntrepot';
import { linePriceOf, type SupplierCatalog } from '../order-lines/supplierCatalogue';
import { compactDiscount } from '../purchaseTotals';
import type { WarehouseStock } from './purchaseFigures';

interface PurchaseArticleRowProps {
  product: Product;
  catalog: SupplierCatalog;
  stock: WarehouseStock | undefined;
  /** Its units on the order. */
  units: number;
  onChoose: (product: Product) => void;
}

/** One article of the supplier. Its prices are worked out only here, where it is drawn. */
export const PurchaseArticleRow = memo(function PurchaseArticleRow({
  product,
  catalog,
  stock,
  units,
  onChoose,
}: PurchaseArticleRowProps) {
  const packaging = colisAchatDefaut(catalog.get(product.id)?.packagings);
  const { unitPrice } = linePriceOf(catalog, product, null);
  const { unitPrice: packagePrice, discount } = linePriceOf(catalog, product, packaging);
  return (
    <FoundArticle
      product={product}
      prices={
        <>
          {packaging && (
            <span>
              <Name>{packaging.isDefault ? `★ ${packaging.label}` : packaging.label}</Name>{' '}
              <Num>×{packaging.unitsPerPackage}</Num> <Num>{formatAriary(packagePrice)}</Num>
            </span>
          )}{' '}
          <b>
            <Num>{packaging ? `${formatAriary(unitPrice)}/u.` : formatAriary(unitPrice)}</Num>
          </b>{' '}
          {discount !== 0 && (
            <Num className={discount > 0 ? 'is-success' : 'is-warning'}>{compactDiscount(discount)}</Num>
          )}
        </>
      }
      stock={
        stock && (
          <>
            <b className={`is-${stockTone(stock.stock)}`}>{`Stock : ${formatNombre(stock.stock, 2)}`}</b>
            <span>{`Prévu : ${formatNombre(stock.prevu, 2)}`}</span>
          </>
        )
      }
      entered={units}
      onChoose={onChoose}
    />
  );
});

/** An article that may not be bought for the warehouse, and why. */
export const ClosedArticleRow = ({ product, warehouse }: { product: Product; warehouse: string }) => (
  <div className="action found-article closed-article">
    <span className="tile">
      <Icon name="lock" />
    </span>
    <span className="action__text">
      <b className="clamp-2">
        <Name>{product.name || '—'}</Name>
      </b>
      <span className="action__sub">{texteAchatFerme(warehouse)}</span>
    </span>
  </div>
);
