import { memo } from 'react';
import { LineControls } from '../../kit/entry/LineControls';
import { formatAriary, formatNombre } from '../../kit/formats';
import { Name, Num } from '../../kit/Num';
import { type DocumentLine, effectiveUnits } from '../orderRecord';
import { BadgeTarifLigne } from './ChoixTarifLigne';
import { tarifDeLigne } from './lineTariffs';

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
    <li className="entry-line">
      <div className="entry-line__top">
        <p className="entry-line__name clamp-2">
          <Name>{product?.name || '—'}</Name>{' '}
          {packagingLabel && <Name className="is-soft">{`[${packagingLabel}]`}</Name>}
        </p>
        <b>
          <Num>{formatAriary(line.totalPrice)}</Num>
        </b>
      </div>
      <p className="entry-line__detail">
        <Num>{`${formatAriary(unitPrice)} × ${formatNombre(quantity)}`}</Num>
        {discount > 0 && <Num className="is-success">{`−${discount}%`}</Num>}
        {tarifDeLigne(line) && <BadgeTarifLigne name={line.linePricingCategoryName} />}
        {unitsPerPackage && (
          <span>{units > 1 ? `= ${formatNombre(units)} unités` : `= ${formatNombre(units)} unité`}</span>
        )}
      </p>
      <LineControls
        packageLabel={aDesColis || packagingLabel ? packagingLabel || '' : null}
        quantity={quantity}
        onQuantity={(changed) => onUpdateQty(id, changed)}
        onEditQuantity={() => onEditQty(line)}
        onEditPackage={() => onEditColis(line)}
        onRemove={() => onRemove(id)}
      />
    </li>
  );
});
