import { memo } from 'react';
import { IconButton, SmallButton } from '../../kit/Button';
import { Chip } from '../../kit/Chip';
import { QuantityStepper } from '../../kit/fields/QuantityStepper';
import { formatAriary, formatNombre } from '../../kit/formats';
import { Name, Num } from '../../kit/Num';
import { type ReplenishLine, replenishLineAmount } from './replenishment';

interface ReplenishLineRowProps {
  line: ReplenishLine;
  isRecalculating: boolean;
  onUpdateQty: (productId: string, quantity: number) => void;
  onRemove: (productId: string) => void;
  onRecalc: (productId: string) => void;
}

/** An article that runs short: why, and how much of it is ordered. */
export const ReplenishLineRow = memo(function ReplenishLineRow({
  line,
  isRecalculating,
  onUpdateQty,
  onRemove,
  onRecalc,
}: ReplenishLineRowProps) {
  const { productId, product, quantity, suggestedQty, unitsPerPackage, minPurchaseQty } = line;
  return (
    <li className="entry-line">
      <div className="entry-line__top">
        <p className="entry-line__name clamp-2">
          <Name>{product.name || '—'}</Name>
        </p>
        <b>
          <Num>{formatAriary(replenishLineAmount(line))}</Num>
        </b>
      </div>
      <StockChips {...line} />
      <div className="replenish-line__controls">
        <IconButton
          icon="refresh"
          label="Recalculer cette ligne"
          busy={isRecalculating}
          onClick={() => onRecalc(productId)}
        />
        <QuantityStepper
          stepLabels={['Diminuer la quantité', 'Augmenter la quantité']}
          value={quantity || ''}
          onChange={(typed) => onUpdateQty(productId, Number(typed))}
          // What is typed now would be gone with the answer.
          disabled={isRecalculating}
        />
        <IconButton icon="delete" label="Supprimer" className="is-danger" onClick={() => onRemove(productId)} />
      </div>
      <div className="entry-line__detail">
        {unitsPerPackage > 1 && (
          <span>
            <Name>{line.supplierPackagingLabel}</Name> <span>{`= ${formatNombre(quantity * unitsPerPackage)} u.`}</span>
          </span>
        )}
        {quantity !== suggestedQty && (
          <SmallButton
            label="Restaurer la quantité suggérée"
            disabled={isRecalculating}
            onClick={() => onUpdateQty(productId, suggestedQty)}
          >
            {`Suggéré: ${formatNombre(suggestedQty)}`}
          </SmallButton>
        )}
        {minPurchaseQty !== null && <span>{`Achat minimum : ${formatNombre(minPurchaseQty)} colis`}</span>}
      </div>
    </li>
  );
});

function StockChips(stock: ReplenishLine) {
  const { currentStock, projectedStock, minStock, maxStock, pendingIn, pendingOut } = stock;
  return (
    <div className="entry-line__detail">
      <Chip>{`Actuel: ${formatNombre(currentStock, 2)}`}</Chip>
      <Chip tone={projectedStock < minStock ? 'danger' : undefined}>
        {`Projeté: ${formatNombre(projectedStock, 2)}`}
      </Chip>
      {pendingIn > 0 && <Chip tone="info">{`+${formatNombre(pendingIn, 2)} en cours`}</Chip>}
      {pendingOut > 0 && <Chip tone="warning">{`−${formatNombre(pendingOut, 2)} réservé`}</Chip>}
      <Chip>{`Min/Max: ${formatNombre(minStock, 2)}/${formatNombre(maxStock, 2)}`}</Chip>
    </div>
  );
}
