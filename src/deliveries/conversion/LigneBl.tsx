import { IconButton, SmallButton } from '../../kit/Button';
import { Chip } from '../../kit/Chip';
import { formatAriary, formatNombre } from '../../kit/formats';
import { onTap } from '../../kit/gestures';
import { Icon } from '../../kit/icons';
import { Name, Num } from '../../kit/Num';
import type { Conversion } from './conversion';
import { type ConversionLine, packageSize } from './conversionLines';
import type { StockShown } from './conversionStock';
import { StockText } from './StockText';

interface LigneBlProps {
  ligne: ConversionLine;
  stock: StockShown;
  /** Where it leaves from: null until that is chosen, undefined when there is nothing to choose. */
  entrepot: string | null | undefined;
  disabled: boolean;
  conversion: Pick<Conversion, 'setQuantity' | 'removeLine'>;
  onQuantity: (id: string) => void;
  onWarehouse: (id: string) => void;
}

/** One article of the delivery. */
export function LigneBl({ ligne, stock, entrepot, disabled, conversion, onQuantity, onWarehouse }: LigneBlProps) {
  const { id, product, packagingLabel, quantity, unitPrice, totalPrice } = ligne;
  const { enManque, manque, max } = stock;
  const { setQuantity, removeLine } = conversion;
  return (
    <li className={enManque ? 'conversion-line is-short' : 'conversion-line'}>
      <p className="delivery-line">
        <span>
          <Name>{product?.name || '—'}</Name>
          {packagingLabel && (
            <>
              {' '}
              <span className="chip">
                <Name>{packagingLabel}</Name> <Num>{`(×${packageSize(ligne)})`}</Num>
              </span>
            </>
          )}
        </span>
        <Num>{formatAriary(totalPrice)}</Num>
      </p>
      <p className="conversion-line__detail">
        <Num>{formatAriary(unitPrice)}</Num>
        {' / '}
        {packagingLabel ? <Name>{packagingLabel}</Name> : <span>unité</span>}
        {' · '}
        {stock.colis === null && <span>Stock : </span>}
        <StockText stock={stock} packagingLabel={packagingLabel} dispo />
      </p>
      {enManque && (
        <div className="conversion-line__short">
          <Chip tone="danger">{`Stock insuffisant ${formatNombre(manque, 2)} bout.`}</Chip>
          {max > 0 && (
            <SmallButton label="Ajuster au stock disponible" disabled={disabled} onClick={() => setQuantity(id, max)}>
              <span className="onward">→</span> {max}
            </SmallButton>
          )}
        </div>
      )}
      <div className="conversion-line__controls">
        {entrepot !== undefined && (
          <button
            type="button"
            className="conversion-line__warehouse tap"
            disabled={disabled}
            onClick={onTap(() => onWarehouse(id), 6)}
          >
            <Icon name="warehouse" size={16} />
            <span>{entrepot === null ? 'Choisir entrepôt' : <Name>{entrepot}</Name>}</span>
            <Icon name="unfold" size={16} />
          </button>
        )}
        <span className="conversion-line__stepper">
          <IconButton icon="minus" label="Diminuer" disabled={disabled} onClick={() => setQuantity(id, quantity - 1)} />
          <button
            type="button"
            className="conversion-line__quantity tap"
            aria-label="Modifier la quantité"
            disabled={disabled}
            onClick={onTap(() => onQuantity(id), 6)}
          >
            {formatNombre(quantity, 2)}
          </button>
          <IconButton icon="add" label="Augmenter" disabled={disabled} onClick={() => setQuantity(id, quantity + 1)} />
        </span>
        <IconButton icon="delete" label="Retirer cet article" disabled={disabled} onClick={() => removeLine(id)} />
      </div>
    </li>
  );
}
