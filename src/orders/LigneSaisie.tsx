import { memo } from 'react';
import { IconButton } from '../kit/Button';
import { formatAriary, formatNombre } from '../kit/formats';
import { tapFeedback } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { Name, Num } from '../kit/Num';
import { BadgeTarifLigne } from './ChoixTarifLigne';
import { tarifDeLigne } from './lineTariffs';
import { type DocumentLine, effectiveUnits } from './orderRecord';

export interface LigneSaisieProps {
  line: DocumentLine;
  /** The product is sold in packages. */
  aDesColis: boolean;
  onUpdateQty: (lineId: string | undefined, quantity: number) => void;
  onEditQty: (line: DocumentLine) => void;
  onEditColis: (line: DocumentLine) => void;
  onRemove: (lineId: string | undefined) => void;
}

/** One line of the cart. */
export const LigneSaisie = memo(function LigneSaisie({
  line,
  aDesColis,
  onUpdateQty,
  onEditQty,
  onEditColis,
  onRemove,
}: LigneSaisieProps) {
  const { id, product, quantity, unitPrice, discount = 0, packagingLabel, unitsPerPackage } = line;
  const units = effectiveUnits(line);
  return (
    <li className="order-line">
      <div className="order-line__top">
        <p className="order-line__name clamp-2">
          <Name>{product?.name || '—'}</Name>{' '}
          {packagingLabel && <Name className="is-soft">{`[${packagingLabel}]`}</Name>}
        </p>
        <b>
          <Num>{formatAriary(line.totalPrice)}</Num>
        </b>
      </div>
      <p className="order-line__detail">
        <Num>{`${formatAriary(unitPrice)} × ${formatNombre(quantity)}`}</Num>
        {discount > 0 && <Num className="is-success">{`−${discount}%`}</Num>}
        {tarifDeLigne(line) && <BadgeTarifLigne name={line.linePricingCategoryName} />}
        {unitsPerPackage && (
          <span>{units > 1 ? `= ${formatNombre(units)} unités` : `= ${formatNombre(units)} unité`}</span>
        )}
      </p>
      <div className="order-line__controls">
        {(aDesColis || packagingLabel) && (
          <button
            type="button"
            className="order-line__package tap"
            aria-label="Changer le colis"
            onClick={(e) => {
              tapFeedback(e, 6);
              onEditColis(line);
            }}
          >
            <span className="clamp-2">{packagingLabel ? <Name>{packagingLabel}</Name> : 'Unité'}</span>
            <Icon name="unfold" size={16} />
          </button>
        )}
        <div className="order-line__stepper">
          <IconButton icon="minus" label="Diminuer" onClick={() => onUpdateQty(id, quantity - 1)} />
          <button
            type="button"
            className="order-line__quantity tap"
            aria-label="Modifier la quantité"
            onClick={(e) => {
              tapFeedback(e, 6);
              onEditQty(line);
            }}
          >
            <Num>{formatNombre(quantity)}</Num>
          </button>
          <IconButton icon="add" label="Augmenter" onClick={() => onUpdateQty(id, quantity + 1)} />
        </div>
        <IconButton icon="delete" label="Supprimer la ligne" className="is-danger" onClick={() => onRemove(id)} />
      </div>
    </li>
  );
});
