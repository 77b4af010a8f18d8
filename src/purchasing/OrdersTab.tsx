import { memo } from 'react';
import { IconButton } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { formatNombre } from '../kit/formats';
import { ORDER_STATE_CHIPS, orderDocumentState } from './orderState';
import { PagedRows, type PagedTabProps } from './PagedRows';
import { PaperCard } from './PaperCard';
import { orderDisplayNumber, type PurchaseOrder } from './purchaseOrder';
import { filterOrders, noOrders } from './supplierFilters';

interface OrdersTabProps extends PagedTabProps<PurchaseOrder> {
  /** Shows the archived orders in place of the others, or the others again. */
  onTurn: () => void;
  /** None for a user who may not. */
  onDelete?: (order: PurchaseOrder) => void;
  isBusy: boolean;
  mayOrder: boolean;
}

/** What was ordered from the supplier. */
export function OrdersTab({
  filter,
  onClearFilter,
  onTurn,
  onOpen,
  onDelete,
  isBusy,
  mayOrder,
  ...rows
}: OrdersTabProps) {
  const { pages } = rows;
  const { isArchived } = filter;
  const read = formatNombre(pages.rows.length);
  return (
    <PagedRows
      {...rows}
      failed="Commandes illisibles"
      more="Charger plus (commandes plus anciennes)"
      hint={
        isArchived
          ? `Archivées : parmi les ${read} commandes les plus récentes déjà lues. « Charger plus » pour remonter.`
          : `Actives : parmi les ${read} commandes les plus récentes déjà lues. « Charger plus » pour remonter.`
      }
      empty={
        <NoOrders pages={pages} filter={filter} onTurn={onTurn} onClearFilter={onClearFilter} mayOrder={mayOrder} />
      }
      emptyHint={
        isArchived
          ? `Archivées : aucun résultat parmi les ${read} commandes déjà lues.`
          : `Actives : aucun résultat parmi les ${read} commandes déjà lues.`
      }
    >
      {(order) => (
        <OrderCard
          key={order.id}
          order={order}
          onOpen={onOpen}
          onDelete={order.status === 'pending' ? onDelete : undefined}
          isBusy={isBusy}
        />
      )}
    </PagedRows>
  );
}

type NoOrdersProps = Pick<OrdersTabProps, 'pages' | 'filter' | 'onTurn' | 'onClearFilter' | 'mayOrder'>;

function NoOrders({ pages, filter, onTurn, onClearFilter, mayOrder }: NoOrdersProps) {
  const others = filterOrders(pages.rows, { ...filter, isArchived: !filter.isArchived }).length;
  const { action, ...texts } = noOrders(filter, pages.rows.length > 0, others, mayOrder);
  return (
    <EmptyState
      icon="purchase-order"
      {...texts}
      action={action && { label: action.label, onClick: action.does === 'turn' ? onTurn : onClearFilter }}
    />
  );
}

interface OrderCardProps extends Pick<OrdersTabProps, 'onOpen' | 'onDelete' | 'isBusy'> {
  order: PurchaseOrder;
}

const OrderCard = memo(function OrderCard({ order, onOpen, onDelete, isBusy }: OrderCardProps) {
  const { number, date, total, lines } = order;
  const count = lines.length;
  return (
    <PaperCard
      number={orderDisplayNumber(order)}
      state={ORDER_STATE_CHIPS[orderDocumentState(order)]}
      date={date}
      detail={count > 0 && <span>{count > 1 ? `${count} lignes` : `${count} ligne`}</span>}
      amount={total}
      button={
        onDelete && (
          <IconButton
            icon="delete"
            label={`Supprimer ${number || '—'}`}
            disabled={isBusy}
            onClick={() => onDelete(order)}
          />
        )
      }
      onClick={() => onOpen(order)}
    />
  );
});
