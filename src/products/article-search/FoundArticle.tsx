import type { ReactNode } from 'react';
import { Chip } from '../../kit/Chip';
import { formatNombre } from '../../kit/formats';
import { onTap } from '../../kit/gestures';
import { Icon } from '../../kit/icons';
import { Name, Num } from '../../kit/Num';
import type { Product } from '../productRecord';

interface FoundArticleProps {
  product: Product;
  prices: ReactNode;
  stock: ReactNode;
  /** Its units on the document that is being entered. */
  entered: number;
  disabled?: boolean;
  onChoose: (product: Product) => void;
}

/** One article of the search from which a document is filled. */
export const FoundArticle = ({ product, prices, stock, entered, disabled, onChoose }: FoundArticleProps) => (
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
      <span className="found-article__prices">{prices}</span>
    </span>
    <span className="found-article__stock">
      {stock}
      {entered > 0 && (
        <Chip tone="info">
          <Num>{`×${formatNombre(entered, 2)} u.`}</Num>
        </Chip>
      )}
    </span>
    <Icon name="next" size={16} className="is-muted" />
  </button>
);
