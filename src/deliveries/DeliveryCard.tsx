import { memo, type ReactNode, useState } from 'react';
import { SmallButton } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { toNumber } from '../kit/cents';
import { formatAriary, formatDateHeure, formatNombre } from '../kit/formats';
import { ListCard } from '../kit/lists/ListCard';
import { Name, Num } from '../kit/Num';
import type { Order } from '../orders/orderRecord';
import { LIBELLE_TRANSFORMER_BL } from './conversion/conversionRule';
import { type DeliveryDocument, type DeliveryNote, documentFigures, statusOf } from './deliveryRecord';
import { type StockTransfer, transferUnits } from './transfers/stockTransfer';
import { TransferKind } from './transfers/TransferKind';

interface CardProps<Row> {
  row: Row;
  /** In ms: the first cards of the page enter one after another, those of a search are simply there. */
  enterAfter?: number;
  onOpen: (row: Row) => void;
}

interface OrderCardProps extends CardProps<Order> {
  /** Whether it offers its delivery note. */
  offer: 'active' | 'disabled' | undefined;
  onConvert: (order: Order) => void;
}

export const OrderCard = memo(function OrderCard({ row, offer, onConvert, ...card }: OrderCardProps) {
  return (
    <DocumentCard
      {...card}
      row={row}
      number={row.number || 'BC—'}
      footer={
        offer && (
          <SmallButton icon="deliveries" disabled={offer === 'disabled'} onClick={() => onConvert(row)}>
            {LIBELLE_TRANSFORMER_BL}
          </SmallButton>
        )
      }
    />
  );
});

export const NoteCard = memo(function NoteCard(card: CardProps<DeliveryNote>) {
  return <DocumentCard {...card} number={card.row.number || 'BL—'} />;
});

interface DocumentCardProps<Row> extends CardProps<Row> {
  number: string;
  footer?: ReactNode;
}

function DocumentCard<Row extends DeliveryDocument>(props: DocumentCardProps<Row>) {
  const { row, onOpen, number, footer } = props;
  const [animationDelay] = useState(props.enterAfter);
  const { goods, packaging, total } = documentFigures(row);
  const { label, tone, icon } = statusOf(row);
  return (
    <ListCard
      title={row.clientName ? <Name>{row.clientName}</Name> : 'Sans client'}
      titleRight={
        <Chip tone={tone} icon={icon}>
          {label}
        </Chip>
      }
      breakdown={[
        { label: 'NU', value: formatAriary(goods) },
        { label: 'Emb', value: formatAriary(packaging), muted: packaging === 0 },
        { label: 'Somme', value: formatAriary(total), emphasis: true },
      ]}
      reference={number}
      dateTime={formatDateHeure(row.date)}
      animationDelay={animationDelay}
      onClick={() => onOpen(row)}
      footer={footer}
    />
  );
}

export const TransferCard = memo(function TransferCard({ row, enterAfter, onOpen }: CardProps<StockTransfer>) {
  const [animationDelay] = useState(enterAfter);
  const { number, fromWarehouseName, toWarehouseName, validatedAt, validatedByName } = row;
  const goods = toNumber(row.totalNU);
  return (
    <ListCard
      title={
        <>
          <Name>{fromWarehouseName || '—'}</Name> <span className="onward">→</span>{' '}
          <Name>{toWarehouseName || '—'}</Name>
        </>
      }
      titleRight={<TransferKind transfer={row} />}
      breakdown={[
        { label: 'Unités', value: formatNombre(transferUnits(row), 2) },
        { label: 'NU', value: formatAriary(goods), muted: goods === 0 },
        { label: 'Total', value: formatAriary(row.totalAmount), emphasis: true },
      ]}
      animationDelay={animationDelay}
      onClick={() => onOpen(row)}
      footer={
        <p className="row-card__meta row-card__meta--ruled">
          <b className="num" data-zuvi-brut="">
            {number}
          </b>
          {' · '}
          <span>Validé</span> <Num>{formatDateHeure(validatedAt)}</Num>
          {validatedByName && (
            <>
              {' '}
              <span>par</span> <Name>{validatedByName}</Name>
            </>
          )}
        </p>
      }
    />
  );
});
