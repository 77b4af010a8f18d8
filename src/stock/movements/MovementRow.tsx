import { memo } from 'react';
import { Chip } from '../../kit/Chip';
import { COLORS } from '../../kit/colors';
import { formatDateHeure, formatNombre } from '../../kit/formats';
import { ListCard } from '../../kit/lists/ListCard';
import { Code, Name, Num } from '../../kit/Num';
import { nomEntrepot } from '../../kit/warehouses';
import { ITEM_TYPES } from '../stockItems';
import { documentLabel, movementKind, type StockMovement } from './movementKinds';

interface MovementRowProps {
  movement: StockMovement;
  /** Of the article. */
  name: string;
  /** In the list. */
  position: number;
}

const ENTER_AFTER_MS = 20;
const ENTER_AT_MOST_MS = 400;

const STOCK_KINDS: Record<string, string> = { empty: 'vide', full: 'plein' };

export const MovementRow = memo(function MovementRow({ movement, name, position }: MovementRowProps) {
  const { type, itemType, quantity, warehouseId, toWarehouseId, stockKind } = movement;
  const { label, tone, sign } = movementKind(type);
  const isTransfer = type === 'transfer';
  const moved = formatNombre(quantity, 3);
  return (
    <ListCard
      title={
        <>
          <Name>{name}</Name>
          {stockKind && STOCK_KINDS[stockKind] && <> ({STOCK_KINDS[stockKind]})</>}
        </>
      }
      titleRight={<Chip tone={tone}>{label}</Chip>}
      breakdown={[
        { label: 'Qté', value: sign ? `${sign} ${moved}` : moved, color: COLORS[tone] },
        { label: 'Type', value: (ITEM_TYPES as Record<string, { label: string }>)[itemType]?.label ?? 'Casier' },
        {
          label: isTransfer ? 'Transfert' : 'Entrepôt',
          value: (
            <Name>
              {isTransfer && warehouseId && toWarehouseId
                ? `${nomEntrepot(warehouseId)} → ${nomEntrepot(toWarehouseId)}`
                : nomEntrepot(warehouseId)}
            </Name>
          ),
        },
      ]}
      statusColor={COLORS[tone]}
      animationDelay={Math.min(ENTER_AFTER_MS * position, ENTER_AT_MOST_MS)}
      footer={<Origin movement={movement} />}
    />
  );
});

/** What moved the stock, when, and by whom. */
function Origin({ movement }: { movement: StockMovement }) {
  const { documentType, documentId, date, userName, description } = movement;
  return (
    <div className="row-card__meta">
      {documentId && (
        <>
          <span>{documentLabel(documentType)}</span> <Code>{`#${documentId}`}</Code>
          {' · '}
        </>
      )}
      <Num>{formatDateHeure(date)}</Num>
      {userName && (
        <>
          {' · '}
          <Name>{userName}</Name>
        </>
      )}
      {description && (
        <p>
          <Name>{description}</Name>
        </p>
      )}
    </div>
  );
}
