import { memo } from 'react';
import { Chip } from '../../kit/Chip';
import { toNumber } from '../../kit/cents';
import { LineControls } from '../../kit/entry/LineControls';
import { formatAriary, formatNombre } from '../../kit/formats';
import { Name, Num } from '../../kit/Num';
import type { DocumentLine } from '../../orders/orderRecord';
import { goodsName } from '../purchaseLines';
import { compactDiscount, lineUnits } from '../purchaseTotals';
import type { LineStanding } from './closedLines';
import { MinimumPurchaseNotice } from './MinimumPurchaseNotice';
import { receivedQuantityOf } from './orderLines';
import type { CatalogPackaging } from './supplierCatalogue';

interface PurchaseLineRowProps {
  line: DocumentLine;
  /** As the supplier sells it today; null for a line by the unit. */
  packaging: CatalogPackaging | null;
  /** The supplier sells the article in packages. */
  hasPackages: boolean;
  state: LineStanding['state'];
  chip: string | undefined;
  onQuantity: (lineId: string, quantity: number) => void;
  onEdit: (lineId: string, focusQuantity: boolean) => void;
  onRemove: (lineId: string) => void;
}

/** One article of the order. */
export const PurchaseLineRow = memo(function PurchaseLineRow({
  line,
  packaging,
  hasPackages,
  state,
  chip,
  onQuantity,
  onEdit,
  onRemove,
}: PurchaseLineRowProps) {
  const { quantity, unitPrice, totalPrice, supplierPackagingLabel: label } = line;
  const id = line.id!;
  const units = lineUnits(line);
  const [discount, vatRate, received] = [toNumber(line.discount), toNumber(line.vatRate), receivedQuantityOf(line)];
  return (
    <li className={state ? `entry-line purchase-line purchase-line--${state}` : 'entry-line'}>
      <div className="entry-line__top">
        <p className="entry-line__name clamp-2">
          <Name>{goodsName(line) || '—'}</Name> {label && <Name className="is-soft">{`[${label}]`}</Name>}
        </p>
        <b>
          <Num>{formatAriary(totalPrice)}</Num>
        </b>
      </div>
      <p className="entry-line__detail">
        <Num>{`${formatAriary(unitPrice)} × ${formatNombre(quantity, 2)}`}</Num>
        {discount !== 0 && (
          <Num className={discount > 0 ? 'is-success' : 'is-warning'}>{compactDiscount(discount)}</Num>
        )}
        {line.supplierPackagingId && (
          <span>{units > 1 ? `= ${formatNombre(units, 2)} unités` : `= ${formatNombre(units, 2)} unité`}</span>
        )}
        {vatRate > 0 && <span className="purchase-line__vat">{`TVA ${formatNombre(vatRate, 2)} %`}</span>}
      </p>
      {(received > 0 || chip) && (
        <p className="entry-line__detail">
          {received > 0 && (
            <span>
              {received > 1 ? `${formatNombre(received, 2)} déjà reçus` : `${formatNombre(received, 2)} déjà reçu`}
            </span>
          )}
          {chip && <Chip tone={state === 'gardee' ? 'warning' : 'danger'}>{chip}</Chip>}
        </p>
      )}
      <LineControls
        packageLabel={hasPackages || label ? label || '' : null}
        quantity={quantity}
        onQuantity={(changed) => onQuantity(id, changed)}
        onEditQuantity={() => onEdit(id, true)}
        onEditPackage={() => onEdit(id, false)}
        onRemove={() => onRemove(id)}
      />
      <MinimumPurchaseNotice
        quantity={quantity}
        packaging={packaging}
        onLine
        onQuantity={(minimum) => onQuantity(id, minimum)}
      />
    </li>
  );
});
